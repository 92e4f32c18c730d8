/*
 * Declares a window whose text lives in its label, through the two overrides for reading and
 * writing it.
 */
#pragma once

#include "platform/windows/Wnd.h"

inline constexpr DWORD SS_LEFT = 0, SS_CENTER = 1, SS_RIGHT = 2, SS_ETCHEDHORZ = 0x10;

// A text that the user only reads, or a dividing line.
class CStatic : public CWnd {
    DECLARE_DYNAMIC(CStatic)

public:
    // No class name is passed on; createWidget decides which widget is made.
    BOOL Create(const char* text, DWORD style, const RECT& rect, CWnd* parent, UINT id = IDC_STATIC) {
        return CWnd::Create(nullptr, text, style, rect, parent, id);
    }

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    QString widgetText() const override;
    void setWidgetText(const QString& text) override;
};
