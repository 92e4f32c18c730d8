#pragma once

#include "kavro/framework/Command.h"

class KV_Document;

// Lists the files that the level refers to, and moves the references to where these files lie now. That
// cannot be undone.
class KV_ChangeFileReferencesCommand : public KV_Command {
public:
    KV_ChangeFileReferencesCommand() : KV_Command("Change File References") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};

CString listFileReferences(const KV_Document& document);
