/*
 * Builds a toolbar whose label, combo box and text lie over separator items, and keeps them in
 * step with the editor. The setters and the selection notification each format one piece of text,
 * which updateStateText then joins with the others. The combo box works both ways:
 * onRenderingModeChanged passes the user's choice to the document, and syncRenderingModeCombo,
 * called from the toolbar's regular update, brings back what the document holds.
 */
#include "kavro/framework/StateBar.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/Resources.h"
#include "platform/windows/DC.h"
#include "platform/windows/MessageMap.h"

BEGIN_MESSAGE_MAP(MFC_StateBar, CToolBar)
ON_WM_CREATE()
END_MESSAGE_MAP()

MFC_StateBar::~MFC_StateBar() { KV_ModeMgr::instance().removeObserver(this); }

int MFC_StateBar::OnCreate(CREATESTRUCT* create) {
    if (CToolBar::OnCreate(create) == -1 || !LoadToolBar(KV_ID_TOOLBAR) ||
        !m_font.CreatePointFont(80, "MS Sans Serif"))
        return -1;
    CClientDC dc(this);
    dc.SelectObject(&m_font);
    TEXTMETRIC metrics;
    dc.GetTextMetrics(&metrics);
    const int height = metrics.tmHeight + metrics.tmExternalLeading, width = metrics.tmAveCharWidth;

    // Makes room for a control by turning an item into a separator; for these the last argument is
    // a width in pixels, not an image. With an average character width of 5, 32 characters give
    // 160 pixels.
    const auto room = [&](int item, UINT id, int characters) {
        SetButtonInfo(item, id, TBBS_SEPARATOR, characters * width);
        CRect place;
        GetItemRect(item, &place);
        return place;
    };
    CRect place = room(0, KV_ID_MODE_LABEL, 32);
    place.bottom = place.top + height;
    if (!m_modeLabel.Create("", WS_CHILD | WS_VISIBLE | SS_CENTER, place, this)) return -1;
    place = room(2, KV_ID_RENDERING_MODE, 32);
    // The height of a drop-down combo box includes its opened list, hence sixteen lines instead of
    // one.
    place.bottom = place.top + 16 * height;
    if (!m_renderingModeCombo.Create(WS_CHILD | WS_VISIBLE | WS_VSCROLL | CBS_DROPDOWNLIST, place, this,
                                     KV_ID_RENDERING_MODE))
        return -1;
    for (int item = 4; item <= 6; ++item) SetButtonStyle(item, TBBS_CHECKBOX);
    place = room(7, KV_ID_STATE_TEXT, 64);
    place.bottom = place.top + height;
    if (!m_stateText.Create("", WS_CHILD | WS_VISIBLE, place, this)) return -1;
    for (CWnd* control : std::initializer_list<CWnd*>{&m_modeLabel, &m_renderingModeCombo, &m_stateText})
        control->SetFont(&m_font);
    // Registered only after the label has been created, because modeChanged writes to it.
    KV_ModeMgr::instance().addObserver(this);
    return 0;
}

void MFC_StateBar::modeChanged(int) {
    if (const KV_Mode* const mode = KV_ModeMgr::instance().getCurrentMode())
        m_modeLabel.SetWindowText(mode->getName().c_str());
}

void MFC_StateBar::selectionChangedNotification(KV_SelectionObserver*) {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    m_selectionText.Format("%d", document ? document->accessSelection()->getCount() : 0);
    updateStateText();
}

void MFC_StateBar::setGridStep(double step) {
    m_gridText.Format("%0.3f", step);
    updateStateText();
}

void MFC_StateBar::setCameraSpeed(double speed) {
    m_cameraText.Format("%0.3f", speed);
    updateStateText();
}

void MFC_StateBar::setAngleStep(float degrees) {
    m_angleText.Format("%0.2f", static_cast<double>(degrees));
    updateStateText();
}

void MFC_StateBar::updateStateText() {
    // Values may come before the window exists. They stay in their strings and show with the next
    // update.
    if (m_stateText.GetSafeHwnd())
        m_stateText.SetWindowText("    Sel: " + m_selectionText + "  Grid: " + m_gridText +
                                  "  Cam: " + m_cameraText + "  Angl: " + m_angleText);
}

void MFC_StateBar::clearStateText() {
    if (m_stateText.GetSafeHwnd()) m_stateText.SetWindowText("");
}

void MFC_StateBar::enableRenderingModeCombo(bool enable) { m_renderingModeCombo.EnableWindow(enable); }

void MFC_StateBar::syncRenderingModeCombo() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    // Filled once, when a document is first there. Names are appended in mode order, so an entry's
    // index is the mode's number; the selection code here and in onRenderingModeChanged relies on
    // that.
    if (m_renderingModeCombo.GetCount() == 0) {
        CString name;
        for (int mode = 0; KV_DocumentPreferences::getRenderingModeString(mode, name); ++mode)
            m_renderingModeCombo.InsertString(-1, name);
    }
    const int mode = document->getPreferences()->getRenderingMode();
    if (m_renderingModeCombo.GetCurSel() != mode) m_renderingModeCombo.SetCurSel(mode);
}

void MFC_StateBar::onRenderingModeChanged() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const int mode = m_renderingModeCombo.GetCurSel();
    // Without a selected entry the index is -1, which is no mode.
    if (!document || mode < 0) return;
    if (mode == RM_LIGHT_LAYER_ONLY) {
        // The document has not changed, so this puts the combo box back to the mode still in use.
        syncRenderingModeCombo();
        KV_OutputWindowController::instance().print("LightLayer support has not been implemented yet!");
        return;
    }
    document->setRenderingMode(static_cast<e_RenderingMode>(mode));
    document->UpdateAllViews(nullptr);
}

void MFC_StateBar::OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) {
    CToolBar::OnUpdateCmdUI(target, disableIfNoHandler);
    const CWnd* const focus = GetFocus();
    // While the user is in the combo box, syncing would undo a choice not yet taken over.
    if (focus != &m_renderingModeCombo && focus != &m_modeLabel) syncRenderingModeCombo();
}
