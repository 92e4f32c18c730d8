/*
 * Calls the add function of each folder in turn, so that a caller needs one include and one call.
 * All of them add to the same KV_Contributions object, which is passed on from one to the next.
 */
#pragma once

#include "kavro/commands/entities/EntityTools.h"
#include "kavro/commands/fsm/FSMTools.h"
#include "kavro/commands/lighting/LightingTools.h"
#include "kavro/commands/materials/MaterialTools.h"
#include "kavro/commands/prefabs/PrefabTools.h"
#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/commands/view/ViewTools.h"
#include "kavro/document/DocumentTools.h"
#include "kavro/edits/Edits.h"
#include "kavro/framework/Contributions.h"
#include "kavro/geometrytools/GeometryTools.h"
#include "kavro/imports/ImportTools.h"
#include "kavro/panes/Panes.h"
#include "kavro/properties/PropertySheets.h"
#include "kavro/texturetools/TextureTools.h"

// Hands the framework what all folders of the editor bring: for the program, and for tests of the whole of
// it.
inline void KV_addAllFolders() {
    // instance() gives the one shared object, so what is added stays after this function returns.
    // A new folder needs its include above and its call below; without the call its contributions
    // are missing, and nothing here reports that.
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addEdits(contributions);
    KV_addPropertySheets(contributions);
    KV_addPanes(contributions);
    KV_addDocumentTools(contributions);
    KV_addViewTools(contributions);
    KV_addSelectionTools(contributions);
    KV_addTransformTools(contributions);
    KV_addFSMTools(contributions);
    KV_addPrefabTools(contributions);
    KV_addEntityTools(contributions);
    KV_addMaterialTools(contributions);
    KV_addLightingTools(contributions);
    KV_addTextureTools(contributions);
    KV_addGeometryTools(contributions);
    KV_addImportTools(contributions);
}
