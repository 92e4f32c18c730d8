#pragma once

#include "kavro/framework/Command.h"

class MFC_KavroDoc;

// Moves the texture references of all prefab files in the library to where the textures lie now. It works in
// the open document, whose undo history and unused materials are gone afterwards.
class KV_ReparePrefabsCommand : public KV_Command {
public:
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// The files lie in the folders of the library. Returns how many were written.
int repairPrefabFiles(MFC_KavroDoc& document, const CString& library);
