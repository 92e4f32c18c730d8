#pragma once

#include "platform/windows/Button.h"

// A button with a picture in place of its text.
class CBitmapButton : public CButton {
    DECLARE_DYNAMIC(CBitmapButton)

public:
    BOOL LoadBitmaps(UINT id); // without such a picture the text stays
};
