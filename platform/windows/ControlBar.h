#pragma once

#include "platform/windows/CmdUI.h"
#include "platform/windows/FrameWnd.h"

inline constexpr DWORD CBRS_TOP = CBRS_ALIGN_TOP | 0x0200, CBRS_BOTTOM = CBRS_ALIGN_BOTTOM | 0x0800,
                       CBRS_LEFT = CBRS_ALIGN_LEFT | 0x0400, CBRS_RIGHT = CBRS_ALIGN_RIGHT | 0x0100,
                       CBRS_TOOLTIPS = 0x0010, CBRS_FLYBY = 0x0020, CBRS_SIZE_DYNAMIC = 0x0004;

// What stands around a frame's middle: toolbars, the status bar, panes.
class CControlBar : public CWnd {
    DECLARE_DYNAMIC(CControlBar)

public:
    ~CControlBar() override;

    DWORD GetBarStyle() const { return m_barStyle; }
    virtual void EnableDocking(DWORD sides) = 0; // where the user may take it, as far as the frame allows
    BOOL IsVisible() const;
    virtual BOOL IsFloating() const { return FALSE; }
    CFrameWnd* GetDockingFrame() const { return m_frame; }

    // Called while the program is idle: updates what the bar shows of commands.
    virtual void OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) = 0;

    // What the bar does not answer itself goes on to its frame: its controls stand for commands of that.
    BOOL OnCmdMsg(UINT id, int code, void* extra, AFX_CMDHANDLERINFO* info) override;

protected:
    friend class CFrameWnd;

    void joinFrame(CWnd* frame);         // when the bar has its widget
    int allowedSides(DWORD sides) const; // as Qt counts them
    void PostNcDestroy() override;

    DWORD m_barStyle = CBRS_TOP;

private:
    void leaveFrame();

    CFrameWnd* m_frame = nullptr;
};
