#pragma once

#include "kavro/framework/Command.h"

// Shows the statistics of what is selected, or of the level when nothing is. With a stream in the parameters,
// as when the level is saved, those of the level go there.
class KV_DocumentStatisticsCommand : public KV_Command {
public:
    KV_DocumentStatisticsCommand() : KV_Command("Document Statistics") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
