#pragma once

#include "platform/windows/Types.h"

class CWnd;

// Asks for a colour.
class CColorDialog {
public:
    explicit CColorDialog(COLORREF color = 0, CWnd* parent = nullptr) : m_color(color), m_parent(parent) {}

    int DoModal(); // IDOK or IDCANCEL
    COLORREF GetColor() const { return m_color; }

private:
    COLORREF m_color;
    CWnd* m_parent;
};
