#pragma once

#include "platform/windows/App.h"

// Shows the sample level as the game does: W, A, S, D and the arrow keys fly, a dragged mouse looks around.
class WalkApp : public CWinApp {
public:
    WalkApp() : CWinApp("Walk") {}

    BOOL InitInstance() override;
};
