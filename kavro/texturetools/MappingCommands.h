#pragma once

#include "kavro/framework/Command.h"
#include "outside/mathgfx/PlanarSpace3.h"

// These change how the texture of the polygon under the mouse lies. It stays in place at the mouse.
class KV_MappingCommand : public KV_Command {
public:
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsPick() const override { return true; }

protected:
    using KV_Command::KV_Command;
    virtual M_PlanarSpace3d change(const M_PlanarSpace3d& space) const = 0;
};

// The edge tells which way is up: at the lower edge of a wall, letters stand on their head.
class KV_AlignTextureToEdgeCommand : public KV_MappingCommand {
public:
    KV_AlignTextureToEdgeCommand()
        : KV_MappingCommand("Align Texture to Edge",
                            "Lay the top of the texture along the edge under the mouse") {}
    bool canExecute() override;

private:
    M_PlanarSpace3d change(const M_PlanarSpace3d& space) const override;
};

class KV_FlipTextureAlongAxisCommand : public KV_MappingCommand {
public:
    explicit KV_FlipTextureAlongAxisCommand(bool alongU)
        : KV_MappingCommand(alongU ? "Flip Texture Along U" : "Flip Texture Along V", "Mirror the texture"),
          m_alongU(alongU) {}

private:
    M_PlanarSpace3d change(const M_PlanarSpace3d& space) const override;
    bool m_alongU;
};

class KV_RotateTextureCommand : public KV_MappingCommand {
public:
    explicit KV_RotateTextureCommand(bool clockwise)
        : KV_MappingCommand(clockwise ? "Rotate Texture CW" : "Rotate Texture CCW",
                            "Turn the texture by 90 degrees"),
          m_clockwise(clockwise) {}

private:
    M_PlanarSpace3d change(const M_PlanarSpace3d& space) const override;
    bool m_clockwise;
};

// By one unit of the grid. In planar mapping mode the selected groups follow.
class KV_MoveTextureCommand : public KV_Command {
public:
    enum Direction { Left, Right, Up, Down };
    explicit KV_MoveTextureCommand(Direction direction);
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsPick() const override { return true; }

private:
    Direction m_direction;
};
