#pragma once

#include "kavro/framework/Command.h"

// Turns the faces of the mesh under the mouse inside out.
class KV_FlipNormalsCommand : public KV_Command {
public:
    KV_FlipNormalsCommand() : KV_Command("Flip Normals") {}
    bool canExecute() override;
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Welds vertices that lie close to each other and closes the gaps between edges, in all selected meshes or in
// the one under the mouse.
class KV_FixCommand : public KV_Command {
public:
    KV_FixCommand() : KV_Command("Fix") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Makes two meshes of one that does not hang together: what hangs together with the polygon under the mouse,
// and the rest.
class KV_SeparateMeshCommand : public KV_Command {
public:
    KV_SeparateMeshCommand() : KV_Command("Separate Mesh") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
