#pragma once

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/Document.h"
#include "zoneforge/export/DataPool.h"
#include "zoneforge/export/ErrorReport.h"
#include "zoneforge/export/ObjectSelection.h"
#include "zoneforge/export/Statistics.h"
#include "zoneforge/gameplay/StateMachines.h"
#include "zoneforge/geometry/CollisionExport.h"
#include "zoneforge/lighting/CombinedLightmaps.h"
#include "zoneforge/lighting/MaterialTable.h"

namespace zoneforge {

// Everything that one export knows; it goes with it. Each section of the file is a function over this, which
// writes to `body` and may rely on what the sections before it have left here.
struct LevelExport {
    LevelExport(const KV_Document& document, const ExportOptions& options, const std::string& errorLogTitle)
        : document(document), options(options), errorLogTitle(errorLogTitle),
          objects(document, this->options) {}
    LevelExport(const LevelExport&) = delete;
    LevelExport& operator=(const LevelExport&) = delete;

    const KV_Document& document;
    const ExportOptions options;
    const std::string errorLogTitle;

    R_MemoryFile body{8192};
    DataPool pool;
    ErrorLists errors;
    ObjectSelection objects;
    GeometryStatistics statistics;
    std::unique_ptr<R_MemoryFile> ascDump; // null without that option

    CombinedLightmaps lightmaps;
    MaterialTable materials;
    CollisionExport collision;
    StateMachineIndices stateMachines;
    std::vector<const KV_LevelEntity*> nodesTooClose; // to another one, in tree order
};

} // namespace zoneforge
