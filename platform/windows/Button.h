#pragma once

#include "platform/windows/DrawItem.h"
#include "platform/windows/Wnd.h"

class QAbstractButton;

inline constexpr DWORD BS_PUSHBUTTON = 0, BS_DEFPUSHBUTTON = 1, BS_AUTOCHECKBOX = 3, BS_AUTO3STATE = 6,
                       BS_AUTORADIOBUTTON = 9, BS_OWNERDRAW = 11, BS_PUSHLIKE = 0x1000, BS_NAME = 0x4000;
inline constexpr int BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2;

// Push buttons, check boxes and radio buttons. BS_PUSHLIKE makes a check box look like a button that stays
// down. The radio buttons of one parent exclude each other. With BS_NAME the text is a name of any length:
// what has no room is left out of its middle, where other buttons would widen the dialog.
class CButton : public CWnd {
    DECLARE_DYNAMIC(CButton)

public:
    BOOL Create(const char* text, DWORD style, const RECT& rect, CWnd* parent, UINT id) {
        return CWnd::Create(nullptr, text, style, rect, parent, id);
    }

    int GetCheck() const; // BST_
    void SetCheck(int check);

    // Paints a button with BS_OWNERDRAW.
    virtual void DrawItem(DRAWITEMSTRUCT*) {}

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    void attached() override;
    QString widgetText() const override;
    void setWidgetText(const QString& text) override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

    QAbstractButton* button() const;
};
