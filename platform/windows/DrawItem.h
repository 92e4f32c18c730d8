#pragma once

#include "platform/windows/Types.h"

class CDC;

inline constexpr UINT ODS_SELECTED = 0x0001, ODS_DISABLED = 0x0004, ODS_CHECKED = 0x0008, ODS_FOCUS = 0x0010;

// What a control that its program paints asks for.
struct DRAWITEMSTRUCT {
    UINT itemID;    // the row of a list
    UINT itemState; // ODS_; a button that is held down is selected
    CDC* hDC;
    RECT rcItem;
    UINT_PTR itemData;
};

// How high the rows of a list with LVS_OWNERDRAWFIXED are: WM_MEASUREITEM, with this in lParam, goes to the
// list itself.
struct MEASUREITEMSTRUCT {
    UINT itemHeight;
};
