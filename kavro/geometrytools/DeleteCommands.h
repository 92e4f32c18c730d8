#pragma once

#include "kavro/framework/Command.h"

// Takes back a step of a mode that draws.
class KV_DeleteLastVertexCommand : public KV_Command {
public:
    KV_DeleteLastVertexCommand() : KV_Command("Delete Last Vertex") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Deletes the polygon under the mouse, or all others of its mesh.
class KV_DeletePolygonCommand : public KV_Command {
public:
    explicit KV_DeletePolygonCommand(bool others)
        : KV_Command(others ? "Delete Polygons" : "Delete Polygon"), m_others(others) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_others;
};
