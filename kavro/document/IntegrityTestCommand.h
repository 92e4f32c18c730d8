#pragma once

#include "kavro/framework/Command.h"

// Reports what is wrong with the level. While a level is opened it leaves out what takes long, and offers new
// names for what messages ask of the game database in vain.
class KV_LevelIntegrityTestCommand : public KV_Command {
public:
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
