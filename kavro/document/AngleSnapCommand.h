#pragma once

#include "kavro/framework/Command.h"

// The next larger or smaller of the angles that turning snaps to.
class KV_AlterAngleSnapCommand : public KV_Command {
public:
    explicit KV_AlterAngleSnapCommand(bool increase)
        : KV_Command(increase ? "Increase Angle Snap" : "Decrease Angle Snap"), m_increase(increase) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_increase;
};
