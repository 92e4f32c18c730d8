/*
 * Runs the two editor pages of a texture and the dragging of picture names. The panels tie
 * controls to the texture's public fields, while the picture buttons call back into the dialog.
 * Choosing and dropping a picture both end in take, which replaces the picture, refreshes the
 * pages and tells the editor. The dialog and its texture point at each other, and SetThing and the
 * destructor keep that link right.
 */
#include "maxplugins/qmmaterial/TextureDlg.h"

#include "platform/services/DiskPath.h"
#include "platform/services/MessageBox.h"

using namespace max;

QMTextureBasicPanel::QMTextureBasicPanel(QMTexture* texture, QMTextureDlg& dialog, IMtlParams* params,
                                         DADMgr* names)
    : ParamPage(texture, params) {
    // The button exists only once the page has its window, so it is fetched here and not in the
    // constructor.
    onOpen([this, names] {
        m_bitmap = GetICustButton(this, 1031);
        m_bitmap->SetDADMgr(names);
    });
    onLoad([this] {
        const std::string file = m_thing->shownFileName();
        m_bitmap->SetText(file.empty() ? GetString(NoMapString) : file.c_str());
        m_bitmap->SetTooltip(platform::shownName(m_thing->GetMapName()).c_str());
    });
    // The dialog's methods tell dependents and editor themselves.
    onChange(1031, Nobody, [&dialog] { dialog.chooseBitmap(); });
    onChange(1033, Nobody, [&dialog] { dialog.reloadBitmap(); });
    // The buttons do not follow the order of the values: 1102 stands for 3, 1103 for 4 and 1104
    // for 2.
    radio(&QMTexture::m_filtering, UsersAndEditor, {{1100, 0}, {1101, 1}, {1102, 3}, {1103, 4}, {1104, 2}});
    radio(&QMTexture::m_mipmapMode, Nobody, {{1037, 0}, {1038, 1}});
    spinner(1040, 1039, &QMTexture::m_mipmapCount, Nobody, 100, 1, 1);
}

QMTextureBasicPanel::~QMTextureBasicPanel() { ReleaseICustButton(m_bitmap); }

QMTextureAnimationPanel::QMTextureAnimationPanel(QMTexture* texture, IMtlParams* params)
    : ParamPage(texture, params) {
    check(1041, &QMTexture::m_autoStart, Users);
    check(1046, &QMTexture::m_randomStartFrame, Users);
    spinner(1042, 1043, &QMTexture::m_startFrame, Users, 100, 1, 1);
    spinner(1045, 1044, &QMTexture::m_playbackFPS, Users, 100, 1, 1);
    radio(&QMTexture::m_endCondition, Users, {{1048, 0}, {1049, 1}, {1050, 2}});
    for (const int condition : {0, 1, 2})
        onChange(1048 + condition, Users, [this, condition] {
            // Stored here too, so that the handler does not depend on the radio group having run
            // before it.
            m_thing->m_endCondition = condition;
            m_thing->SetEndCondition(condition); // what the modelling program shows
        });
}

// ------------------------------------------------------------------------------------------------------ both

QMTextureDlg::QMTextureDlg(IMtlParams* params, QMTexture* texture)
    : m_params(params), m_texture(texture), m_time(params->GetTime()), m_basic(texture, *this, params, this),
      m_animation(texture, params) {
    // Texts and page templates come from the plug-in's own module, so its state must be set before
    // the first of them is fetched.
    AFX_MANAGE_STATE(&qmMaterialModule);
    m_basic.add(TextureBasicPage, GetString(TextureBasicString));
    m_animation.add(TextureAnimationPage, GetString(AnimationString));
}

QMTextureDlg::~QMTextureDlg() {
    // Cut first, so that a message arriving while the pages are taken down finds no dialog to
    // reload.
    m_texture->m_paramDlg = nullptr;
    m_params->DeleteRollupPage(m_basic.GetSafeHwnd());
    m_params->DeleteRollupPage(m_animation.GetSafeHwnd());
}

void QMTextureDlg::SetThing(ReferenceTarget* thing) {
    // The old texture must forget this dialog before the new one takes it; otherwise changes to
    // the old one would still reload these pages. The thing has to be a QMTexture, as the cast
    // does not check.
    m_texture->m_paramDlg = nullptr;
    m_texture = static_cast<QMTexture*>(thing);
    m_texture->m_paramDlg = this;
    m_basic.setThing(m_texture);
    m_animation.setThing(m_texture);
    ReloadDialog();
}

void QMTextureDlg::SetTime(TimeValue t) {
    if (t == m_time) return;
    m_time = t;
    Interval valid;
    // Only the updating matters here; the interval is not used.
    m_texture->Update(t, valid);
    ReloadDialog();
}

void QMTextureDlg::ReloadDialog() {
    // Needed on this path too, since the texture calls it from messages of the modelling program
    // and the pages fetch texts while loading.
    AFX_MANAGE_STATE(&qmMaterialModule);
    m_basic.reload();
    m_animation.reload();
}

// ----------------------------------------------------------------------------------------------- the picture

void QMTextureDlg::loadBitmap() {
    m_texture->loadBitmap(m_time);
    ReloadDialog();
}

void QMTextureDlg::reloadBitmap() {
    m_texture->reloadBitmap(m_time);
    // First the dependents hear of the new content, then the editor.
    m_texture->changed();
    m_params->MtlChanged();
}

void QMTextureDlg::chooseBitmap() {
    // The file dialog works on a copy, so cancelling leaves the texture as it was.
    BitmapInfo info = m_texture->bitmapInfo();
    if (TheManager->SelectFileInput(&info, m_basic.GetSafeHwnd(), GetString(SelectBitmapString))) take(info);
}

void QMTextureDlg::take(const BitmapInfo& info) {
    const BMMRES status = m_texture->replaceBitmap(info, m_time);
    // Comes before the message, so that the page already shows the new name behind it. The new
    // name stays even if its file was not found.
    ReloadDialog();
    if (status == BMMRES_FILENOTFOUND) {
        CString text;
        text.Format(GetString(InvalidFileString), platform::shownName(info.Name()).c_str());
        platform::messageBox({std::string(text), GetString(ErrorCaptionString)});
    }
    m_params->MtlChanged();
}

ReferenceTarget* QMTextureDlg::GetInstance(HWND) {
    // What is dragged is the shared carrier with the picture's name in it, not the texture.
    GetDADBitmapCarrier()->SetName(m_texture->GetMapName());
    return GetDADBitmapCarrier();
}

bool QMTextureDlg::OkToDrop(ReferenceTarget* thing, HWND to) {
    // There is one carrier, so comparing pointers is enough to know that a picture's name is being
    // dragged.
    return thing == GetDADBitmapCarrier() && to == m_basic.bitmapButton();
}

void QMTextureDlg::Drop(ReferenceTarget* thing, HWND to) {
    if (!OkToDrop(thing, to)) return;
    BitmapInfo info;
    info.SetName(GetDADBitmapCarrier()->GetName());
    // The carrier brings just a name; the manager fills in the rest before the picture is
    // replaced.
    TheManager->GetImageInfo(&info);
    take(info);
}
