/*
 * Ties the controls of three rollup pages to the members of one material and keeps the pages in
 * step with it. The panels' constructors only record bindings; the windows come into being when
 * QMMaterialDlg adds the pages, which also fills them in. From then on a user's change goes from
 * control to member to the material's users, and a change from elsewhere comes back through
 * ReloadDialog, reloadLayers or invalidate. The material points back to its dialog through
 * m_paramDlg, so SetThing and the destructor must keep that pointer right.
 */
#include "maxplugins/qmmaterial/MaterialDlg.h"

using namespace max;

// ------------------------------------------------------------------------------------------ basic parameters

QMMaterialBasicPanel::QMMaterialBasicPanel(QMMaterial* material, IMtlParams* params)
    : ParamPage(material, params) {
    // UsersAndEditor throughout this page: each change notifies the dependents and also calls the
    // editor's MtlChanged.
    check(1000, &QMMaterial::m_twoSided, UsersAndEditor);
    check(1002, &QMMaterial::m_fogging, UsersAndEditor);
    check(1003, &QMMaterial::m_invisibleGeometry, UsersAndEditor);
    check(1016, &QMMaterial::m_vertexAlpha, UsersAndEditor);
    // The member runs from 0 to 1 and the control from 0 to 100 in whole steps, so 0.35 is shown
    // as 35.
    spinner(1019, 1018, &QMMaterial::m_vertexAlphaValue, UsersAndEditor, 100, 1, 100);
    // A step other than 1 makes this a spinner for fractions, shown unscaled.
    spinner(1017, 1015, &QMMaterial::m_specularExponent, UsersAndEditor, 100, 0.1f, 1);
    // The position of a string in the list is the number stored, so the order must follow the
    // values of the member.
    combo(1007, &QMMaterial::m_diffuseLighting, UsersAndEditor,
          {NoLightingString, ColorString, GouraudString});
    combo(1008, &QMMaterial::m_specularLighting, UsersAndEditor, {NoLightingString, GouraudString});
    swatch(0, 1004, &QMMaterial::m_ambient);
    swatch(1, 1005, &QMMaterial::m_diffuse);
    swatch(2, 1006, &QMMaterial::m_specular);
}

QMMaterialBasicPanel::~QMMaterialBasicPanel() {
    for (IColorSwatch* const swatch : m_swatches) ReleaseIColorSwatch(swatch);
}

// Colour swatches have no ready-made binding in ParamPage, so this builds one from its three
// hooks. The control is fetched on opening, before the first load uses it. The lambdas read
// m_thing when they run, so they follow the page to another material.
void QMMaterialBasicPanel::swatch(std::size_t place, int id, Color QMMaterialValues::*color) {
    onOpen([=, this] { m_swatches[place] = GetIColorSwatch(this, id); });
    onLoad([=, this] { m_swatches[place]->SetColor(m_thing->*color); });
    onChange(id, UsersAndEditor, [=, this] { m_thing->*color = Color(m_swatches[place]->GetColor()); });
}

void QMMaterialBasicPanel::enable() { enableSpinner(1019, m_thing->m_vertexAlpha); }

// -------------------------------------------------------------------------------------------------- textures

QMMaterialTexturesPanel::QMMaterialTexturesPanel(QMMaterial* material, IMtlParams* params, HWND editor,
                                                 DADMgr* maps)
    : ParamPage(material, params) {
    // This page tells only the material's users of most changes; the reference value below also
    // calls MtlChanged.
    check(1020, &QMMaterial::m_diffuseOn, Users);
    check(1021, &QMMaterial::m_opacityOn, Users);
    check(1024, &QMMaterial::m_reflectionOn, Users);
    check(1025, &QMMaterial::m_specularOn, Users);
    check(1028, &QMMaterial::m_maskOn, Users);
    check(1059, &QMMaterial::m_reflectionLit, Users);
    check(1030, &QMMaterial::m_alphaCompare, Users);
    check(1035, &QMMaterial::m_edgeBlend, Users);
    combo(1032, &QMMaterial::m_diffuseBlend, Users, {CopyString, AdditiveString, MultiplicativeString});
    combo(1033, &QMMaterial::m_reflectionBlend, Users, {CopyString, AdditiveString, MultiplicativeString});
    combo(1031, &QMMaterial::m_reflectionMode, Users, {PhongString, EnvironmentString, Uvw2String});
    combo(1034, &QMMaterial::m_maskChannel, Users, {Uvw1String, Uvw2String});
    spinner(1061, 1060, &QMMaterial::m_alphaReference, UsersAndEditor, 255, 1, 1);

    // In the order of Layer. The numbers are not consecutive because 1024 and 1025 belong to check
    // boxes.
    static constexpr int buttons[] = {1022, 1023, 1026, 1027, 1029};
    for (int layer = 0; layer < QMMaterial::LayerCount; ++layer) {
        // Refers to an element of the page's own array, so the lambdas may keep it after this pass
        // of the loop has ended.
        ICustButton*& button = m_buttons[std::size_t(layer)];
        onOpen([=, this, &button] {
            button = GetICustButton(this, buttons[layer]);
            // Lets maps be dragged to and from the button. The manager belongs to the dialog and
            // finds the layer again through findLayer.
            button->SetDADMgr(maps);
        });
        onLoad([=, this, &button] {
            Texmap* const map = m_thing->GetSubTexmap(layer);
            button->SetText(map ? map->GetFullName().c_str() : GetString(NoMapString));
        });
        // Nobody is told, since a click changes nothing yet. The message is posted, not sent, so
        // this handler has returned before the editor acts on it.
        onChange(buttons[layer], Nobody, [=, this] {
            if (CWnd* const window = CWnd::FromHandle(editor))
                window->PostMessage(WM_TEXMAP_BUTTON, WPARAM(layer), reinterpret_cast<LPARAM>(m_thing));
        });
    }
}

QMMaterialTexturesPanel::~QMMaterialTexturesPanel() {
    for (ICustButton* const button : m_buttons) ReleaseICustButton(button);
}

// Buttons are null until the page has been opened. The test of window keeps a null handle from
// matching a button that has no window.
int QMMaterialTexturesPanel::findLayer(HWND window) const {
    for (std::size_t layer = 0; layer < m_buttons.size(); ++layer)
        if (m_buttons[layer] && m_buttons[layer]->GetSafeHwnd() == window && window) return int(layer);
    return -1;
}

void QMMaterialTexturesPanel::enable() {
    // Named in full because this class's own enable hides the overload that takes an id.
    ParamPage::enable(1030, m_thing->m_diffuseOn);
    ParamPage::enable(1035, m_thing->m_alphaCompare);
    // The label of the reference value, greyed together with its spinner.
    ParamPage::enable(1062, m_thing->m_alphaCompare);
    enableSpinner(1061, m_thing->m_alphaCompare);
    for (const int id : {1031, 1033, 1059}) ParamPage::enable(id, m_thing->m_reflectionOn);
    ParamPage::enable(1034, m_thing->m_maskOn);
}

// --------------------------------------------------------------------------------------- modeling parameters

QMMaterialModelingPanel::QMMaterialModelingPanel(QMMaterial* material, IMtlParams* params)
    : ParamPage(material, params) {
    check(1054, &QMMaterial::m_unshaded, UsersAndEditor);
    check(1055, &QMMaterial::m_wireFrame, UsersAndEditor);
    check(1058, &QMMaterial::m_viewTransparency, UsersAndEditor);
    spinner(1057, 1056, &QMMaterial::m_viewTransparencyValue, UsersAndEditor, 100, 1, 100);
}

void QMMaterialModelingPanel::enable() { enableSpinner(1057, m_thing->m_viewTransparency); }

// ------------------------------------------------------------------------------------------------- all three

QMMaterialDlg::QMMaterialDlg(HWND editor, IMtlParams* params, QMMaterial* material)
    : m_params(params), m_material(material), m_time(params->GetTime()), m_basic(material, params),
      m_textures(material, params, editor, &m_maps), m_modeling(material, params) {
    // Page templates and strings are registered under this module, so it has to be current while
    // the pages are created.
    AFX_MANAGE_STATE(&qmMaterialModule);
    m_maps.Init(this);
    Interval valid;
    // Brings the maps to the current time before the pages read from them.
    m_material->Update(m_time, valid);
    m_basic.add(MaterialBasicPage, GetString(BasicParametersString));
    m_textures.add(MaterialTexturesPage, GetString(TexturesString));
    m_modeling.add(MaterialModelingPage, GetString(ModelingString));
    // Only now do the pages exist that the stored position refers to.
    m_params->SetRollupScrollPos(m_material->m_rollupScrollPos);
}

QMMaterialDlg::~QMMaterialDlg() {
    // The page states have to be read before the pages are deleted below, since the window handles
    // are needed for it.
    m_material->m_basicRollupOpen = m_params->IsRollupPanelOpen(m_basic.GetSafeHwnd());
    m_material->m_texturesRollupOpen = m_params->IsRollupPanelOpen(m_textures.GetSafeHwnd());
    m_material->m_modelingRollupOpen = m_params->IsRollupPanelOpen(m_modeling.GetSafeHwnd());
    m_material->m_rollupScrollPos = m_params->GetRollupScrollPos();
    // The material can outlive its dialog, and its next change would otherwise call a destroyed
    // object.
    m_material->m_paramDlg = nullptr;
    for (CDialog* const page : {(CDialog*)&m_basic, (CDialog*)&m_textures, (CDialog*)&m_modeling})
        m_params->DeleteRollupPage(page->GetSafeHwnd());
}

void QMMaterialDlg::SetThing(ReferenceTarget* thing) {
    // The old material lets go first, so that its later changes no longer reach this dialog. The
    // new one must be a QMMaterial, as the cast is unchecked. All pages get it before anything is
    // reloaded.
    m_material->m_paramDlg = nullptr;
    m_material = static_cast<QMMaterial*>(thing);
    m_material->m_paramDlg = this;
    m_basic.setThing(m_material);
    m_textures.setThing(m_material);
    m_modeling.setThing(m_material);
    ReloadDialog();
    invalidate();
}

void QMMaterialDlg::SetTime(TimeValue t) {
    // Reloading touches every control, so a repeated time is ignored.
    if (t == m_time) return;
    m_time = t;
    ReloadDialog();
}

void QMMaterialDlg::ReloadDialog() {
    AFX_MANAGE_STATE(&qmMaterialModule);
    Interval valid;
    m_material->Update(m_time, valid);
    m_basic.reload();
    m_textures.reload();
    m_modeling.reload();
}

// Asks for a repaint only; the controls keep their values, unlike in ReloadDialog.
void QMMaterialDlg::invalidate() {
    m_basic.Invalidate();
    m_textures.Invalidate();
    m_modeling.Invalidate();
}
