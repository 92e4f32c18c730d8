/*
 * Declares the main mode for painting and mapping textures, and two commands: one flips planar
 * mapping in the current main mode, the other gives the document the rendering mode it was built
 * with.
 */
#pragma once

#include "kavro/framework/MainModes.h"
#include "kavro/texturetools/PlanarMapping.h"
#include "scenedoc/document/DocumentPreferences.h"

/* The second base is what KV_PlanarMappingMode::getCurrent finds by its cast. */
class KV_TextureMode : public KV_MainMode, public KV_PlanarMappingMode {
public:
    KV_TextureMode()
        : KV_MainMode(Texture, 211, "Texture Mode", "Click a face to paint it with the selected material.") {}
    void enter() override;
    void leave() override;
    CString getNextStep() const override;

private:
    /* Set on entry and read on leaving, to start the animation again. */
    bool m_wasAnimated = false;
};

class KV_SetPlanarMappingModeCommand : public KV_Command {
public:
    KV_SetPlanarMappingModeCommand() : KV_Command("Set Planar Mapping Mode") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_SetTextureModeCommand : public KV_Command {
public:
    explicit KV_SetTextureModeCommand(e_RenderingMode mode) : KV_Command("Set Texture Mode"), m_mode(mode) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    e_RenderingMode m_mode;
};
