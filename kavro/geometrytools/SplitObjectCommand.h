#pragma once

#include "kavro/framework/Command.h"

class KV_LevelEntityMesh;

// Cuts a mesh in two along the document's grid, as one undo step. The half behind the grid goes on as the old
// mesh. False, and nothing has changed, when that cannot be done.
bool splitMesh(KV_LevelEntityMesh* mesh, KV_Command* command);

// Does so with the mesh under the mouse.
class KV_SplitObjectCommand : public KV_Command {
public:
    KV_SplitObjectCommand() : KV_Command("Split Mesh") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
