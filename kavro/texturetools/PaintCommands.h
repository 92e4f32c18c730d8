#pragma once

#include "kavro/framework/Command.h"

#include <vector>

class KV_Mesh;
class KV_Polygon;

// Puts the chosen material on the polygon under the mouse, and in planar mapping mode on the selected groups.
// With `fitToTiling` one repeat becomes as large as the material says; the texture stays in place at the
// mouse.
class KV_ApplyTextureCommand : public KV_Command {
public:
    explicit KV_ApplyTextureCommand(bool fitToTiling)
        : KV_Command("Apply Texture", "Put the chosen material on the polygon"), m_fitToTiling(fitToTiling) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsPick() const override { return true; }

private:
    bool m_fitToTiling;
};

// Puts the chosen material on whole meshes: the selected ones in object mode, else the one under the mouse.
class KV_TexturizeMeshCommand : public KV_Command {
public:
    explicit KV_TexturizeMeshCommand(bool defaultScale)
        : KV_Command(defaultScale ? "Texturize Mesh in Default Scale" : "Texturize Mesh",
                     "Put the chosen material on the whole mesh"),
          m_defaultScale(defaultScale) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_defaultScale;
};

// Chooses the material of the surface under the mouse.
class KV_GetMaterialFromPolygonCommand : public KV_Command {
public:
    KV_GetMaterialFromPolygonCommand()
        : KV_Command("Get Material", "Choose the material of the surface under the mouse") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
