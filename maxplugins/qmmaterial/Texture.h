/*
 * Declares a texture that keeps two sets of settings side by side: public ones for the engine and
 * private ones for the display in the modelling program. A picture is described by m_bitmapInfo,
 * loaded into m_bitmap on demand and turned into m_displayTex for the viewports. Shading goes from
 * an Eval method through the coordinates to a sampler, which reads m_bitmap, and the result passes
 * through the output object. Update and the two intervals decide how long earlier results may be
 * used again.
 */
#pragma once

#include "maxplugins/qmmaterial/ClassIds.h"
#include "platform/max/Material.h"

class QMTextureDlg;

// What an artist sets in the engine's texture. The exporter reads these directly.
struct QMTextureValues {
    int m_filtering = 2;  // 0 none, 1 bilinear, 2 automatic, 3 trilinear, 4 anisotropic
    // In manual mode m_mipmapCount can be edited on the page; in automatic mode its spinner is
    // disabled.
    int m_mipmapMode = 0; // 0 automatic, 1 manual
    int m_mipmapCount = 1;
    bool m_autoStart = false, m_randomStartFrame = false;
    // The playback speed also drives the display: 24 pictures a second in a scene of 30 frames a
    // second give a rate of 0.8.
    int m_startFrame = 0, m_playbackFPS = 24;
    int m_endCondition = 0; // 0 loop, 1 ping-pong, 2 hold
};

// How the modelling program itself shows the picture.
struct QMTextureSwitches {
    float m_playbackRate = 1;
    // CalcFrame subtracts this from the scene's time before it scales by the playback rate.
    max::TimeValue m_startTime = 0;
    int m_filterType = 0;  // 0 pyramidal, 1 summed area, 2 none
    int m_alphaSource = 0; // 0 the picture's, 1 its brightness, 2 opaque
    // Same codes as m_endCondition, but this copy is what CalcFrame reads. Whoever changes the
    // engine's value calls SetEndCondition as well.
    int m_animEndCondition = 0;
    bool m_alphaAsMono = false, m_alphaAsRGB = false, m_premultAlpha = true;
};

// The engine's texture in the modelling program: a picture or a sequence of them.
class QMTexture : public max::BitmapTex, public QMTextureValues, private QMTextureSwitches {
public:
    QMTexture();
    ~QMTexture() override;

    void GetClassName(std::string& name) override;
    max::Class_ID ClassID() override { return QMTEXTURE_CLASS_ID; }
    std::string GetFullName() override;

    int NumSubs() override { return 3; }
    // Sub-animations and references share their numbering, so slot 1 is null here too.
    max::Animatable* SubAnim(int i) override { return GetReference(i); }
    std::string SubAnimName(int i) override;
    void FreeCaches() override;
    int NumRefs() override { return 3; }
    max::RefTargetHandle GetReference(int i) override;
    void SetReference(int i, max::RefTargetHandle target) override;
    max::RefResult NotifyRefChanged(const max::Interval& changed, max::RefTargetHandle target,
                                    max::PartID& part, max::RefMessage message) override;
    max::RefTargetHandle Clone(max::RemapDir& remap) override;
    max::IOResult Save(max::ISave* file) override;
    max::IOResult Load(max::ILoad* file) override;

    void Update(max::TimeValue t, max::Interval& valid) override;
    void Reset() override;
    max::Interval Validity(max::TimeValue t) override;
    max::ParamDlg* CreateParamDlg(HWND editor, max::IMtlParams* params) override;

    // The Eval methods do not load the picture. Until loadBitmap has succeeded they give zero
    // values.
    max::AColor EvalColor(max::ShadeContext& context) override;
    float EvalMono(max::ShadeContext& context) override;
    max::Point3 EvalNormalPerturb(max::ShadeContext& context) override;
    max::UVGen* GetTheUVGen() override { return m_uvGen; }
    max::TexHandle* GetActiveTexHandle(max::TimeValue t, max::TexHandleMaker& maker) override;

    void SetFilterType(int type) override;
    void SetAlphaSource(int source) override { m_alphaSource = source; }
    void SetEndCondition(int condition) override { m_animEndCondition = condition; }
    void SetAlphaAsMono(bool on) override { m_alphaAsMono = on; }
    void SetAlphaAsRGB(bool on) override { m_alphaAsRGB = on; }
    void SetPremultAlpha(bool on) override { m_premultAlpha = on; }
    void SetMapName(const char* name) override;
    void SetStartTime(max::TimeValue t) override { m_startTime = t; }
    void SetPlaybackRate(float rate) override { m_playbackRate = rate; }
    int GetFilterType() override { return m_filterType; }
    int GetAlphaSource() override { return m_alphaSource; }
    int GetEndCondition() override { return m_animEndCondition; }
    bool GetAlphaAsMono() override { return m_alphaAsMono; }
    bool GetAlphaAsRGB() override { return m_alphaAsRGB; }
    bool GetPremultAlpha() override { return m_premultAlpha; }
    const char* GetMapName() override { return m_bitmapInfo.Name(); }
    max::TimeValue GetStartTime() override { return m_startTime; }
    float GetPlaybackRate() override; // frames of the picture for one of the scene
    max::UVGen* GetUVGen() override { return m_uvGen; }
    max::TextureOutput* GetTexout() override { return m_texout; }
    // Does nothing: the picture comes from the file that m_bitmapInfo describes.
    void SetBitmap(max::Bitmap*) override {}
    max::Bitmap* GetBitmap(max::TimeValue t) override;

    // Gives the picture's frame for a scene time, according to playback rate, start time and end
    // condition.
    int CalcFrame(max::TimeValue t);
    // The picture's frame at that time is there afterwards, if it can be read.
    max::BMMRES loadBitmap(max::TimeValue t);
    max::BMMRES reloadBitmap(max::TimeValue t); // from the disk
    // Another picture, as the user chose it.
    max::BMMRES replaceBitmap(const max::BitmapInfo& info, max::TimeValue t);
    const max::BitmapInfo& bitmapInfo() const { return m_bitmapInfo; }
    std::string shownFileName() const; // without the folder
    void changed() { NotifyDependents(max::FOREVER, 0, max::REFMSG_CHANGE); }

    // Null while no dialog shows this texture. CreateParamDlg and QMTextureDlg::SetThing set it,
    // and the dialog's destructor clears it, so it must be tested before use.
    QMTextureDlg* m_paramDlg = nullptr;

private:
    // Passed to the loaded bitmap, which reports changes through it. It lives inside the texture,
    // so the bitmap has to be dropped before the texture is gone.
    class Notify : public max::BitmapNotify {
    public:
        explicit Notify(QMTexture& texture) : m_texture(texture) {}
        int Changed(unsigned flags) override;

    private:
        QMTexture& m_texture;
    };
    // Reads m_bitmap without a test; callers check canSample first.
    class ColorSampler : public max::MapSampler {
    public:
        explicit ColorSampler(const QMTexture& texture) : m_texture(texture) {}
        max::AColor Sample(max::ShadeContext& context, float u, float v) override;
        max::AColor SampleFilter(max::ShadeContext& context, float u, float v, float du, float dv) override;

    private:
        const QMTexture& m_texture;
    };
    // Brightness, or alpha where that is what the map gives.
    class MonoSampler : public max::MapSamplerMono {
    public:
        MonoSampler(ColorSampler& colors, const bool& takesAlpha)
            : m_colors(colors), m_takesAlpha(takesAlpha) {}
        float Sample(max::ShadeContext& context, float u, float v) override;
        float SampleFilter(max::ShadeContext& context, float u, float v, float du, float dv) override;

    private:
        float valueOf(const max::AColor& color) const;

        ColorSampler& m_colors;
        // A reference, not a copy, so that switching the setting takes effect in the next sample
        // without building the sampler again.
        const bool& m_takesAlpha;
    };

    max::AColor colorOf(const max::BMM_Color_64& pixel) const;
    bool canSample(const max::ShadeContext& context) const { return context.doMaps && m_bitmap; }
    void dropBitmap();
    void dropDisplay();

    // Owned, and given back with DeleteThis in dropBitmap. Null until the first successful load
    // and after each drop.
    max::Bitmap* m_bitmap = nullptr;
    Notify m_bitmapNotify{*this};
    max::UVGen* m_uvGen = nullptr;
    max::TextureOutput* m_texout = nullptr;
    max::BitmapInfo m_bitmapInfo;
    // Owned as well. It is good only for m_displayFrame and for times within m_texValid.
    max::TexHandle* m_displayTex = nullptr;
    int m_displayFrame = 0;
    // m_ivalid is the span for which coordinates and output are up to date; m_texValid is the one
    // for the display handle. Empty means that the work has to be done again.
    max::Interval m_texValid, m_ivalid;
    ColorSampler m_colorSampler{*this};
    // Both share one colour sampler and differ in the switch they watch. EvalColor uses
    // m_alphaSampler only while m_alphaAsRGB is on, so there it yields alpha.
    MonoSampler m_monoSampler{m_colorSampler, m_alphaAsMono}, m_alphaSampler{m_colorSampler, m_alphaAsRGB};
    // Tells the constructor's Reset from later ones.
    bool m_firstReset = true;
    bool m_warnedMissing = false; // of the picture that is named now
};
