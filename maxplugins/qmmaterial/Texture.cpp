/*
 * Looks after the texture as an object of the modelling program: construction, reset, references,
 * messages, cloning, saving and loading. Reset makes the two sub-objects when they are missing,
 * coordinates in slot 0 and output in slot 2, and the constructor relies on that. Cloning and file
 * access move only settings and m_bitmapInfo, the description of the picture; the pixels are
 * loaded later, when somebody asks for them. Messages from the sub-objects arrive in
 * NotifyRefChanged, which voids what was worked out before.
 */
#include "maxplugins/qmmaterial/Texture.h"

#include "maxplugins/qmmaterial/Resources.h"
#include "maxplugins/qmmaterial/TextureDlg.h"
#include "platform/max/SceneStream.h"

#include <new>

using namespace max;

QMTexture::QMTexture() { Reset(); }

QMTexture::~QMTexture() {
    dropBitmap();
    DeleteAllRefs();
}

void QMTexture::GetClassName(std::string& name) { name = GetString(TextureClassString); }

// ReplaceReference hands its target to SetReference, which is how m_uvGen and m_texout get filled
// on the first call. Later calls keep both objects and reset them in place.
void QMTexture::Reset() {
    if (m_uvGen)
        m_uvGen->Reset();
    else
        ReplaceReference(0, GetNewDefaultUVGen());
    if (m_texout)
        m_texout->Reset();
    else
        ReplaceReference(2, GetNewDefaultTextureOutput());
    m_filterType = m_alphaSource = 0;
    m_alphaAsMono = m_alphaAsRGB = false;
    m_premultAlpha = true;
    m_ivalid.SetEmpty();
    m_texValid.SetEmpty();
    // During construction there is no picture, dependent or dialog yet, so there is nothing to
    // drop or tell.
    if (!m_firstReset) {
        dropBitmap();
        changed();
        if (m_paramDlg) m_paramDlg->ReloadDialog();
    }
    m_firstReset = false;
}

// ------------------------------------------------------------------------------------------------ references

RefTargetHandle QMTexture::GetReference(int i) {
    if (i == 0) return m_uvGen;
    return i == 2 ? m_texout : nullptr; // there are no parameters to animate
}

void QMTexture::SetReference(int i, RefTargetHandle target) {
    if (i == 0) m_uvGen = static_cast<UVGen*>(target);
    if (i == 2) m_texout = static_cast<TextureOutput*>(target);
}

std::string QMTexture::SubAnimName(int i) {
    static constexpr const char* names[] = {"Coordinates", "Parameters", "Output"};
    // An index outside 0 to 2 gives an empty name instead of reading past the table.
    return i >= 0 && i < NumSubs() ? names[i] : "";
}

RefResult QMTexture::NotifyRefChanged(const Interval&, RefTargetHandle target, PartID&, RefMessage message) {
    constexpr RefMessage displayChanged = 0x10B;
    switch (message) {
    case REFMSG_CHANGE:
        // An empty interval makes the next Update ask the coordinates and the output again.
        m_ivalid.SetEmpty();
        if (target != m_uvGen && target != m_texout && m_paramDlg) m_paramDlg->ReloadDialog();
        return REF_SUCCEED;
    case REFMSG_GET_PARAM_NAME:
    case REFMSG_GET_PARAM_DIM:
        return REF_STOP;
    case displayChanged:
        // Only the display handle goes; the loaded picture stays and can serve for the next
        // handle.
        dropDisplay();
        return REF_SUCCEED;
    }
    return REF_SUCCEED;
}

RefTargetHandle QMTexture::Clone(RemapDir& remap) {
    auto* const copy = new QMTexture;
    copy->copyBase(*this);
    for (int i = 0; i < NumRefs(); ++i) copy->ReplaceReference(i, remap.CloneRef(GetReference(i)));
    copy->m_bitmapInfo = m_bitmapInfo;
    // The casts copy just the two structs of settings. The notifier and the samplers hold
    // references to their own texture, so they must stay as the constructor made them.
    static_cast<QMTextureValues&>(*copy) = *this;
    static_cast<QMTextureSwitches&>(*copy) = *this;
    BaseClone(this, copy, remap);
    return copy;
}

ParamDlg* QMTexture::CreateParamDlg(HWND, IMtlParams* params) {
    return m_paramDlg = new (std::nothrow) QMTextureDlg(params, this);
}

// ----------------------------------------------------------------------------------------------------- files

enum : WORD {
    BaseChunk = 0x4000,
    VersionChunk = 0x5000,
    SamplingChunk = 0x5010,
    AnimationChunk = 0x5020,
    BitmapChunk = 0x5030,
};

IOResult QMTexture::Save(ISave* file) {
    file->BeginChunk(BaseChunk);
    const IOResult result = MtlBase::Save(file);
    file->EndChunk();
    if (result != IO_OK) return result;
    writeChunk(*file, SamplingChunk, m_filtering, m_mipmapMode, m_mipmapCount);
    writeChunk(*file, AnimationChunk, m_autoStart, m_randomStartFrame, m_startFrame, m_playbackFPS,
               m_endCondition);
    file->BeginChunk(BitmapChunk);
    m_bitmapInfo.Save(file);
    file->EndChunk();
    writeChunk(*file, VersionChunk, 0x100);
    return IO_OK;
}

IOResult QMTexture::Load(ILoad* file) {
    // CloseChunk runs as the loop's step, after each chunk that was handled or passed over. A
    // chunk without a case, such as VersionChunk, leaves result at IO_OK and is skipped.
    for (IOResult result; (result = file->OpenChunk()) != IO_END; file->CloseChunk()) {
        if (result != IO_OK) return result;
        switch (file->CurChunkID()) {
        case BaseChunk:
            result = MtlBase::Load(file);
            break;
        case SamplingChunk:
            result = readAll(*file, m_filtering, m_mipmapMode, m_mipmapCount);
            break;
        case AnimationChunk:
            result =
                readAll(*file, m_autoStart, m_randomStartFrame, m_startFrame, m_playbackFPS, m_endCondition);
            // The display has its own copy of the end condition, which is not in the file, so it
            // is taken from the engine's value.
            SetEndCondition(m_endCondition);
            break;
        case BitmapChunk:
            result = m_bitmapInfo.Load(file);
            break;
        }
        if (result != IO_OK) return result;
    }
    return IO_OK;
}
