#pragma once

#include "kavro/framework/Command.h"
#include "platform/mfc/String.h"

class KV_Document;
class KV_LevelEntity;

// Tells in the output window which polygon the selected portal stands for. Nothing binds it: it is run by
// name.
class KV_PortalDebugCommand : public KV_Command {
public:
    KV_PortalDebugCommand() : KV_Command("Debug Portal/Radiosity Light") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Polygons are told by their numbers in the level, from 1; 0 is none. Empty for an entity without a polygon
// of its own.
CString describePolygonOf(const KV_LevelEntity* entity, const KV_Document& document);
