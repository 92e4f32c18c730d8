#pragma once

#include "platform/windows/Wnd.h"

// A control that is made without a text.
class CControl : public CWnd {
public:
    BOOL Create(DWORD style, const RECT& rect, CWnd* parent, UINT id) {
        return CWnd::Create(nullptr, nullptr, style, rect, parent, id);
    }
};
