#pragma once

#include "kavro/framework/Command.h"

// Asks for a level of the editor before this one and for a new name, converts it and opens the result.
class KV_OldLevelImporter {
public:
    bool run();
    // False, and the user has been told, when the old file is damaged or the new one cannot be written. What
    // was there under the new name is then still there.
    bool convert(const CString& from, const CString& to);
};

class KV_ImportOldLevelCommand : public KV_Command {
public:
    KV_ImportOldLevelCommand() : KV_Command("Import Old Level") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};
