#pragma once

#include "kavro/framework/Command.h"

// A click in the scene view. Alone it selects what lies under the mouse, with Ctrl it adds or takes that
// away. An entity that is selected already stays so, with the others, until the button is released: the mouse
// may be about to drag them all.
class KV_SceneViewSelectEntityCommand : public KV_Command {
public:
    KV_SceneViewSelectEntityCommand() : KV_Command("Select Entity", "Select what lies under the mouse") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_selectedOnPress = false, m_pressedWithControl = false;
};
