/*
 * Runs the preview of the open effect: starting, stepping, pausing and closing it, with the colour
 * and camera commands that go with it. Starting opens the window, builds one PSE_Preview from the
 * document's effect and plays it; steps, draws and pauses then go to that object, and a null
 * m_preview means that none is running. Commands that change the effect finish pending typing
 * first, then edit, then checkpoint, so that each is an undo step of its own. The ambient override
 * and the pause reasons belong to the document and are recorded even while no preview runs.
 */
#include "particles/sparkedit/EditorApp.h"
#include "particles/sparkedit/EditorDoc.h"
#include "particles/sparkedit/PreviewView.h"
#include "particles/sparkedit/pages/ConfigurationFormView.h"
#include "particles/sparkedit/preview/Preview.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/CmdUI.h"
#include "platform/windows/ColorDialog.h"
#include "platform/windows/WindowEvents.h"

void CEditorDoc::startPreview() {
    // playPreview uses the main page without asking whether there is one, so that is settled
    // before anything starts.
    if (!getMainPage() || !finishTyping()) return;
    if (!m_effect.countEnabledEmissions()) {
        CEditorApp::getInstance().tell("There is nothing to show yet: the effect has no enabled emission.");
        return;
    }
    m_pauseReasons = 0; // who asks for it is there to see it
    if (m_preview) {
        m_preview->setClockPause(false);
        playPreview(&PSE_Preview::start); // models may have been exported anew
        if (auto* frame = dynamic_cast<CFrameWnd*>(CWnd::FromHandle(m_previewFrame))) frame->ActivateFrame();
        return;
    }

    try {
        CEditorApp::getInstance().openWindow(CEditorApp::PREVIEW, *this, [this](CView& view) {
            auto& frame = dynamic_cast<CRenderFrame&>(*view.GetParentFrame());
            // Kept before the preview is built: if building it throws, closePreview finds the
            // window by this handle and removes it.
            m_previewFrame = &frame;
            frame.usePlace();
        });
        m_preview = std::make_unique<PSE_Preview>(m_effect);
        // The override is no part of the effect, so a new preview has to be told of it.
        m_preview->setAmbientOverride(m_overridesAmbient);
        playPreview(&PSE_Preview::start);
    } catch (R_Exception*) {
        closePreview();
        throw;
    }
}

// The preview takes out what is not there any more, such as a script.
void CEditorDoc::playPreview(bool (PSE_Preview::*play)()) {
    const bool changed = (m_preview.get()->*play)();
    m_isPreviewOld = false; // what could not be built is tried again
    if (!changed) return;
    SetModifiedFlag();
    // The preview has changed the effect by itself, so the result becomes an undo step like any
    // edit.
    m_history.checkpoint(m_effect);
    getMainPage()->showModelFiles();
}

// An effect that cannot be built, such as one without pictures, is an edit all the same.
void CEditorDoc::updatePreview() {
    try {
        playPreview(&PSE_Preview::update);
        m_preview->draw();
    } catch (R_Exception* error) {
        error->ReportError();
    }
}

void CEditorDoc::endPreview() {
    m_preview.reset();
    m_previewFrame = nullptr;
}

void CEditorDoc::closePreview() {
    auto* const frame = dynamic_cast<CRenderFrame*>(CWnd::FromHandle(m_previewFrame));
    // The frame is looked up first because this clears the handle. The preview goes before its
    // window, and the place is stored while the window still exists.
    endPreview();
    if (!frame) return;
    frame->storePlace();
    frame->DestroyWindow();
}

bool CEditorDoc::isPreviewMoving() const { return m_preview && !m_pauseReasons && !m_preview->isPaused(); }

bool CEditorDoc::stepPreview() {
    try {
        return m_preview->step();
    } catch (R_Exception*) { // and would fail again a moment later
        closePreview();
        throw;
    }
}

void CEditorDoc::drawPreview() {
    if (m_preview) m_preview->draw();
}

void CEditorDoc::togglePreviewPause() {
    if (!m_preview) return;
    m_preview->setPause(!m_preview->isPaused());
    // Steps are taken in idle time, so a preview that goes on again needs idle processing to be
    // asked for.
    requestIdle();
}

void CEditorDoc::toggleCameraFollows() {
    if (!finishTyping()) return;
    edit([this] { m_effect.preview.cameraFollows = !m_effect.preview.cameraFollows; });
    checkpoint();
    getMainPage()->showCameraFollows();
}

void CEditorDoc::pausePreviewClock(PauseReason reason, bool pause) {
    // Each reason is one bit. With NO_FOCUS and MOVING set the value is 3; clearing MOVING leaves
    // 1, so the clock still stands, and it runs again only at 0.
    m_pauseReasons = pause ? m_pauseReasons | reason : m_pauseReasons & ~reason;
    if (!m_preview) return;
    m_preview->setClockPause(m_pauseReasons != 0);
    requestIdle();
}

// --------------------------------------------------------------------------------------------------- colours

void CEditorDoc::chooseColor(G_Color& color) {
    if (!finishTyping()) return;
    CColorDialog dialog(RGB(color.r, color.g, color.b), AfxGetApp()->m_pMainWnd);
    if (dialog.DoModal() != IDOK) return;
    const COLORREF chosen = dialog.GetColor();
    // The dialog knows no alpha, so the colour keeps its own.
    edit([&] { color = {GetRValue(chosen), GetGValue(chosen), GetBValue(chosen), color.a}; });
    // Choosing the same colour again adds no undo step, and then nothing is redrawn.
    if (checkpoint()) drawPreview();
}

void CEditorDoc::OnOverrideAmbient() {
    // This is a setting of the view and not of the effect: no edit, no undo step.
    m_overridesAmbient = !m_overridesAmbient;
    if (!m_preview) return;
    m_preview->setAmbientOverride(m_overridesAmbient);
    m_preview->draw();
}

void CEditorDoc::OnUpdateAmbientColor(CCmdUI* ui) { ui->Enable(m_overridesAmbient); }

void CEditorDoc::OnUpdateOverrideAmbient(CCmdUI* ui) { ui->SetCheck(m_overridesAmbient); }

void CEditorDoc::OnUpdatePreviewPause(CCmdUI* ui) {
    ui->Enable(isPreviewRunning());
    ui->SetCheck(m_preview && m_preview->isPaused());
}

void CEditorDoc::OnUpdatePreviewStop(CCmdUI* ui) { ui->Enable(isPreviewRunning()); }
