#pragma once

#include "kavro/framework/Command.h"

// What drawing the last frame took, in the output window.
class KV_RenderingStatisticsCommand : public KV_Command {
public:
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};
