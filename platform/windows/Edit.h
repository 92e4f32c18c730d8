#pragma once

#include "platform/windows/Control.h"

inline constexpr DWORD ES_MULTILINE = 0x0004, ES_AUTOHSCROLL = 0x0080, ES_READONLY = 0x0800,
                       ES_WANTRETURN = 0x1000;

// A field for text: one line, or several with ES_MULTILINE, whose texts have "\r\n" between their lines.
// Without ES_WANTRETURN the Enter key belongs to the dialog all the same.
class CEdit : public CControl {
    DECLARE_DYNAMIC(CEdit)

public:
    // Positions count characters; 0 and -1 select all.
    void GetSel(int& start, int& end) const;
    void SetSel(int start, int end);
    // Whether the user has changed the text since it was set.
    BOOL GetModify() const;
    void SetModify(BOOL modified = TRUE);
    // Of one line: what was typed since its text was set. FALSE when there is nothing to take back, or to
    // type again.
    BOOL Undo();
    BOOL Redo();
    void SetMargins(UINT left, UINT right);

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    void attached() override;
    QString widgetText() const override;
    void setWidgetText(const QString& text) override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
};
