#pragma once

#include "kavro/framework/Command.h"

// Puts the meshes and materials of an ASCII scene file, which the caller names, into the level.
class KV_ImportTriMeshCommand : public KV_Command {
public:
    KV_ImportTriMeshCommand() : KV_Command("Import Triangle Mesh") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Reads the geometry of the selected triangle meshes again from the files that they came from.
class KV_RefreshTriMeshCommand : public KV_Command {
public:
    KV_RefreshTriMeshCommand()
        : KV_Command("Refresh Triangle Mesh", "Read the selected triangle meshes from their files again") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
