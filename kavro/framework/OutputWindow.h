#pragma once

#include "kavro/framework/Command.h"
#include "kavro/framework/KavroView.h"
#include "platform/windows/Font.h"
#include "platform/windows/ListCtrl.h"
#include "platform/windows/SizingControlBar.h"

#include <chrono>

class MFC_OutputWindow;

// Where everything that the editor has to say appears, a row for each message.
class KV_OutputWindowController {
public:
    enum RowKind { Message = 0, Warning = 1, Error = 2 };

    static KV_OutputWindowController& instance();
    virtual ~KV_OutputWindowController() = default;

    virtual void onKey(unsigned eventId, int virtualKey, int repeatCount, unsigned keyFlags);
    virtual void onMouse(unsigned eventId, unsigned mouseFlags, const POINT& screenPoint);
    virtual void onCommand(unsigned id);

    void setWindow(MFC_OutputWindow* window) { m_window = window; } // rows without a window are lost

    void print(const CString& text) { addRow(text, Message); }
    void warning(const CString& text) { addRow("WARNING: " + text, Warning); }
    void error(const CString& text); // with the system's sound, for which it does not wait
    // Of many rows at once the last ones are seen later, but not while a command runs: for long ones.
    void showLastRows();
    void clear();
    bool hasRows() const;
    bool hasSelectedRow() const;
    void copyToClipboard(bool all);

private:
    static constexpr int RowLimit = 1000;

    KV_OutputWindowController() = default;
    void addRow(const CString& text, RowKind kind);

    MFC_OutputWindow* m_window = nullptr;
};

class MFC_StatusMessagesCtrl : public CListCtrl {
    DECLARE_MESSAGE_MAP()

protected:
    void OnContextMenu(CWnd* window, CPoint point);
};

class MFC_OutputWindow : public CSizingControlBarCF, public KV_KavroView {
    DECLARE_MESSAGE_MAP()

public:
    int getViewKind() const override { return KV_OUTPUT_VIEW; }
    void executeViewCommand(unsigned) override {}
    MFC_StatusMessagesCtrl& accessList() { return m_list; }
    void rowAdded(); // behind the others
    void showLastRows();

protected:
    int OnCreate(CREATESTRUCT* create);
    void OnSize(UINT type, int width, int height);
    void OnTimer(UINT_PTR id);
    void OnCustomDraw(NMHDR* header, LRESULT* result);

private:
    void scrollToEnd();

    MFC_StatusMessagesCtrl m_list;
    CFont m_font;
    bool m_hasNewRows = false; // that nobody has seen
    std::chrono::steady_clock::time_point m_lastShown;
};

class KV_ClearOutputWindowCommand : public KV_Command {
public:
    KV_ClearOutputWindowCommand() : KV_Command("Clear Output Window") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
class KV_CopyOutputRowCommand : public KV_Command {
public:
    KV_CopyOutputRowCommand() : KV_Command("Copy Output Row") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
class KV_CopyOutputWindowCommand : public KV_Command {
public:
    KV_CopyOutputWindowCommand() : KV_Command("Copy Output Window") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
