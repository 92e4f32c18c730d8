#pragma once

#include "kavro/framework/Command.h"

// These fit the construction grid to the face, edge or corner under the mouse, and show it when it was
// hidden.

// To the whole face with `full`; else only the grid's first axis to the edge with `axisOnly`, or its origin
// to where the edge meets the grid.
class KV_AlignGridToEdgeCommand : public KV_Command {
public:
    KV_AlignGridToEdgeCommand(bool full, bool axisOnly)
        : KV_Command("Align Grid to Edge", "Fit the grid to what lies under the mouse"), m_full(full),
          m_axisOnly(axisOnly) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_full, m_axisOnly;
};

// To the plane of the world's axes that the face is nearest to.
class KV_AlignGridToSelectedFaceCommand : public KV_Command {
public:
    KV_AlignGridToSelectedFaceCommand()
        : KV_Command("Align Grid to Selected Face", "Lay the grid on the face, along the axes of the world") {
    }
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_AlignGridToTextureCommand : public KV_Command {
public:
    KV_AlignGridToTextureCommand()
        : KV_Command("Align Grid to Texture", "Lay the grid on the face, along its texture") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
