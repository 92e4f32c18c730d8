#pragma once

#include "kavro/framework/Command.h"

class KV_Polygon;
struct KV_NewLightmap;

// Changes how fine lightmaps are. There is no way back: what is lit now would have to be kept whole.
class KV_SetLightmapResolutionCommand : public KV_Command {
public:
    enum Mode { PolygonUnderMouse, SelectedMeshes, SelectedMeshesByNormal };

    explicit KV_SetLightmapResolutionCommand(Mode mode)
        : KV_Command("Set Lightmap Resolution", "Change how fine lightmaps are"), m_mode(mode) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool keepsUndoHistory() const override { return !m_hasChanged; }

private:
    KV_CommandResult executeOnPolygon(KV_Polygon& polygon);

    Mode m_mode;
    bool m_hasChanged = false; // when it ran last
};
