#pragma once

#include "platform/windows/Types.h"

#include <QIcon>
#include <vector>

// The buttons of a toolbar, one of resources<ToolBarTemplate>(): 0 is a separator. A button without a picture
// shows its short text.
struct ToolBarTemplate {
    struct Button {
        UINT id = 0;
        QIcon icon = {};
    };
    std::vector<Button> buttons;
};
