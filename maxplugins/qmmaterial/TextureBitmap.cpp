/*
 * Loads the picture, finds the frame for a time, samples it for shading and makes the handle for
 * the viewports. Everything that needs pixels goes through loadBitmap, which loads once and
 * afterwards only moves to the wanted frame. Dropping the bitmap also drops the display handle
 * made from it, and m_bitmapInfo stays, so the next request can load again. The Eval methods work
 * on whatever frame is current and load nothing themselves.
 */
#include "maxplugins/qmmaterial/Resources.h"
#include "maxplugins/qmmaterial/Texture.h"
#include "maxplugins/qmmaterial/TextureDlg.h"
#include "platform/services/MessageBox.h"
#include "platform/windows/Cursor.h"

#include <algorithm>
#include <cmath>

using namespace max;

// ----------------------------------------------------------------------------------------------- the picture

int QMTexture::Notify::Changed(unsigned) {
    // The bitmap itself stays; only the handle made from its earlier content has to go.
    m_texture.changed();
    m_texture.dropDisplay();
    return 1;
}

void QMTexture::dropDisplay() {
    if (m_displayTex) m_displayTex->DeleteThis();
    m_displayTex = nullptr;
    m_texValid.SetEmpty();
}

void QMTexture::dropBitmap() {
    if (m_bitmap) m_bitmap->DeleteThis();
    m_bitmap = nullptr;
    dropDisplay();
}

void QMTexture::FreeCaches() { dropBitmap(); }

void QMTexture::SetMapName(const char* name) {
    m_bitmapInfo.SetName(name);
    TheManager->GetImageInfo(&m_bitmapInfo);
    // A new name earns a new warning if its file cannot be read.
    m_warnedMissing = false;
    dropBitmap();
    // With an open dialog the picture is loaded at once, at the dialog's time. Otherwise loading
    // waits until the picture is needed.
    if (m_paramDlg) m_paramDlg->loadBitmap();
}

void QMTexture::SetFilterType(int type) {
    static constexpr int filters[] = {BMM_FILTER_PYRAMID, BMM_FILTER_SUM};
    m_filterType = type;
    // The range test comes before the table is read; other types mean no filter. Without a bitmap
    // the type is just remembered, and loadBitmap applies it.
    if (m_bitmap) m_bitmap->SetFilter(type == 0 || type == 1 ? filters[type] : BMM_FILTER_NONE);
}

std::string QMTexture::shownFileName() const {
    // A picture without a file name is shown by its device.
    return SplitPathFile(*m_bitmapInfo.Name() ? m_bitmapInfo.Name() : m_bitmapInfo.Device());
}

std::string QMTexture::GetFullName() {
    std::string file = shownFileName();
    if (file.empty()) GetClassName(file);
    return GetName() + " (" + file + ")";
}

BMMRES QMTexture::loadBitmap(TimeValue t) {
    if (!*m_bitmapInfo.Name() && !*m_bitmapInfo.Device()) return BMMRES_FILENOTFOUND;
    BMMRES status = BMMRES_SUCCESS;
    // The frame has to be set before Load or GoTo, as both take it from m_bitmapInfo.
    m_bitmapInfo.SetCurrentFrame(CalcFrame(t));
    // The manager's own messages are held back; callers report a failure by the returned status.
    // The earlier mode is restored below, whether loading worked or not.
    const bool wasSilent = TheManager->SetSilentMode(true);
    if (!m_bitmap) {
        const CWaitCursor wait;
        m_bitmap = TheManager->Load(&m_bitmapInfo, &status);
        if (m_bitmap) {
            m_bitmap->SetNotify(&m_bitmapNotify);
            // A bitmap just loaded does not know the chosen filter yet.
            SetFilterType(m_filterType);
        }
    } else {
        status = m_bitmap->GoTo(&m_bitmapInfo);
    }
    TheManager->SetSilentMode(wasSilent);
    return status;
}

BMMRES QMTexture::reloadBitmap(TimeValue t) {
    m_warnedMissing = false;
    TheManager->GetImageInfo(&m_bitmapInfo); // a sequence may have other frames now
    if (!m_bitmap) return loadBitmap(t);
    m_bitmapInfo.SetCurrentFrame(CalcFrame(t));
    return TheManager->LoadInto(&m_bitmapInfo, &m_bitmap, true);
}

BMMRES QMTexture::replaceBitmap(const BitmapInfo& info, TimeValue t) {
    dropBitmap();
    m_bitmapInfo = info;
    m_warnedMissing = false;
    changed();
    return loadBitmap(t);
}

Bitmap* QMTexture::GetBitmap(TimeValue t) {
    // The status is not looked at: when the first load fails, m_bitmap is null and the caller gets
    // that.
    loadBitmap(t);
    return m_bitmap;
}

float QMTexture::GetPlaybackRate() { return float(m_playbackFPS) / float(GetFrameRate()); }

// Example with frames 0 to 9, 160 ticks per frame, rate 0.8 and start 0: time 3200 gives 2560
// ticks and a span of 1600, so run is 1 and frame is 6. Looping shows 6, ping-pong 9 + 0 - 6 = 3,
// and holding shows 9.
int QMTexture::CalcFrame(TimeValue t) {
    // A last frame below the first counts as one frame, which keeps span above zero for the
    // divisions.
    const int first = m_bitmapInfo.FirstFrame(), last = std::max(first, m_bitmapInfo.LastFrame());
    // Division cuts towards zero, so run is lowered by one when there is a negative remainder.
    // With a span of 1600, -128 ticks give run -1 and frame 1472 / 160 = 9, the end of the run
    // before. The subtraction is done in 64 bits so that distant times do not overflow.
    const std::int64_t ticks =
                           std::int64_t(double(std::int64_t(t) - m_startTime) * double(GetPlaybackRate())),
                       perFrame = GetTicksPerFrame(), span = perFrame * (std::int64_t(last) - first + 1);
    // The run that the time falls into, also before the start.
    const std::int64_t run = ticks / span - (ticks % span < 0), frame = (ticks - run * span) / perFrame;
    switch (m_animEndCondition) {
    case 0:
        return int(frame);
    case 1:
        return int(run % 2 ? last + first - frame : frame);
    case 2:
        return ticks <= 0 ? first : ticks >= span ? last : int(ticks / perFrame);
    }
    return 0;
}

void QMTexture::Update(TimeValue t, Interval& valid) {
    if (!m_ivalid.InInterval(t)) {
        // Starts with all time, and coordinates and output each narrow it to the span in which
        // they stay the same.
        m_ivalid = FOREVER;
        m_uvGen->Update(t, m_ivalid);
        m_texout->Update(t, m_ivalid);
        // A sequence may show another frame at any other time, and a picture not loaded yet may
        // still turn up, so the result then holds for this time only.
        if (m_bitmapInfo.FirstFrame() != m_bitmapInfo.LastFrame() || !m_bitmap) m_ivalid.SetInstant(t);
    }
    valid &= m_ivalid;
}

Interval QMTexture::Validity(TimeValue t) {
    Interval valid = FOREVER;
    Update(t, valid);
    return valid;
}

// -------------------------------------------------------------------------------------------------- sampling

AColor QMTexture::colorOf(const BMM_Color_64& pixel) const {
    // Channels have 16 bits: 65535 becomes 1 and 0 stays 0.
    constexpr float scale = 1 / 65535.0f;
    AColor color(float(pixel.r) * scale, float(pixel.g) * scale, float(pixel.b) * scale,
                 float(pixel.a) * scale);
    if (m_alphaSource == 1) color.a = (color.r + color.g + color.b) / 3;
    if (m_alphaSource == 2) color.a = 1;
    return color;
}

// Coordinates go on forever, v upwards.
static float wrapped(float coordinate) { return coordinate - std::floor(coordinate); }

AColor QMTexture::ColorSampler::Sample(ShadeContext&, float u, float v) {
    const Bitmap& bitmap = *m_texture.m_bitmap;
    // Takes the nearest pixel. With a width of 256, u = 0.5 gives int(127.5 + 0.5) = 128. Rows
    // count from the top, so v = 0 lands in the last one.
    const int x = int(wrapped(u) * float(bitmap.Width() - 1) + 0.5f),
              y = int((1 - wrapped(v)) * float(bitmap.Height() - 1) + 0.5f);
    BMM_Color_64 pixel;
    bitmap.GetPixels(x, y, 1, &pixel);
    return m_texture.colorOf(pixel);
}

AColor QMTexture::ColorSampler::SampleFilter(ShadeContext&, float u, float v, float du, float dv) {
    BMM_Color_64 pixel;
    m_texture.m_bitmap->GetFiltered(wrapped(u), 1 - wrapped(v), du, dv, &pixel);
    return m_texture.colorOf(pixel);
}

float QMTexture::MonoSampler::valueOf(const AColor& color) const {
    return m_takesAlpha ? color.a : (color.r + color.g + color.b) / 3;
}
float QMTexture::MonoSampler::Sample(ShadeContext& context, float u, float v) {
    return valueOf(m_colors.Sample(context, u, v));
}
float QMTexture::MonoSampler::SampleFilter(ShadeContext& context, float u, float v, float du, float dv) {
    return valueOf(m_colors.SampleFilter(context, u, v, du, dv));
}

AColor QMTexture::EvalColor(ShadeContext& context) {
    if (!canSample(context)) return {0, 0, 0, 0};
    // The same point may be asked for this map several times; the context keeps the first answer.
    if (const std::optional<AColor> known = context.GetCache(this)) return *known;
    const bool filter = m_filterType != 2;
    AColor color;
    if (m_alphaAsRGB) {
        const float alpha = m_texout->Filter(m_uvGen->EvalUVMapMono(context, &m_alphaSampler, filter));
        color = {alpha, alpha, alpha, alpha};
    } else {
        color = m_texout->Filter(m_uvGen->EvalUVMap(context, &m_colorSampler, filter));
        // The picture's colour is not yet multiplied by its alpha here: (0.8, 0.4, 0) with alpha
        // 0.5 becomes (0.4, 0.2, 0).
        if (!m_premultAlpha) color = AColor(Color(color) * color.a, color.a);
    }
    context.PutCache(this, color);
    return color;
}

float QMTexture::EvalMono(ShadeContext& context) {
    if (!canSample(context)) return 0;
    return m_texout->Filter(m_uvGen->EvalUVMapMono(context, &m_monoSampler, m_filterType != 2));
}

Point3 QMTexture::EvalNormalPerturb(ShadeContext& context) {
    if (!canSample(context)) return {};
    // The slope comes from the same single value that EvalMono uses, so alpha shapes the bumps
    // when m_alphaAsMono is on.
    return m_texout->Filter(m_uvGen->EvalDeriv(context, &m_monoSampler, m_filterType != 2));
}

TexHandle* QMTexture::GetActiveTexHandle(TimeValue t, TexHandleMaker& maker) {
    const int frame = CalcFrame(t);
    // All three must hold: a change empties m_texValid or drops the handle, and a new time may
    // need another frame.
    if (m_displayTex && m_displayFrame == frame && m_texValid.InInterval(t)) return m_displayTex;
    dropDisplay();
    if (loadBitmap(t) == BMMRES_SUCCESS) {
        m_displayFrame = frame;
        m_texValid = Validity(t);
        return m_displayTex = maker.MakeHandle(m_bitmap, (m_premultAlpha ? 0 : 1) | (m_alphaAsRGB ? 2 : 0));
    }
    // Viewports ask again at each redraw, so the message appears once per picture. SetMapName,
    // reloadBitmap and replaceBitmap clear the mark.
    if (!std::exchange(m_warnedMissing, true)) {
        CString text;
        text.Format(GetString(FileNotFoundString), shownFileName().c_str());
        platform::messageBox({std::string(text), GetString(ErrorCaptionString)});
    }
    return nullptr;
}
