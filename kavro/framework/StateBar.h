#pragma once

#include "kavro/framework/ModeMgr.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/Font.h"
#include "platform/windows/Static.h"
#include "platform/windows/ToolBar.h"
#include "scenedoc/document/HostInterfaces.h"

// The toolbar that tells the state of the editor: the mode, how the view is drawn, the switches, and what is
// selected.
class MFC_StateBar : public CToolBar, public KV_ModeObserver, public KV_SelectionObserver {
    DECLARE_MESSAGE_MAP()

public:
    ~MFC_StateBar() override;

    void modeChanged(int reason) override;
    void selectionChangedNotification(KV_SelectionObserver* sender) override;

    void setGridStep(double step);
    void setCameraSpeed(double speed);
    void setAngleStep(float degrees);
    void updateStateText();
    void clearStateText();
    void enableRenderingModeCombo(bool enable);
    void syncRenderingModeCombo();
    void onRenderingModeChanged();

    void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) override;

protected:
    int OnCreate(CREATESTRUCT* create);

private:
    CComboBox m_renderingModeCombo;
    CStatic m_modeLabel, m_stateText;
    CFont m_font;
    CString m_selectionText, m_gridText, m_cameraText, m_angleText;
};
