#pragma once

#include "platform/windows/App.h"

// Shows a level as the game does: the one that the command line names, or the sample with a fire in it. W, A,
// S, D and the arrow keys fly, a dragged mouse looks around.
class WalkApp : public CWinApp {
public:
    WalkApp() : CWinApp("Walk") {}

    BOOL InitInstance() override;
};
