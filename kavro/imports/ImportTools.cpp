/*
 * Registers the commands for importing and refreshing meshes and for importing old levels, each by
 * its type.
 */
#include "kavro/imports/ImportTools.h"

#include "kavro/framework/Contributions.h"
#include "kavro/imports/OldLevelImporter.h"
#include "kavro/imports/TriMeshCommands.h"

void KV_addImportTools(KV_Contributions& to) {
    to.addCommand<KV_ImportTriMeshCommand>();
    to.addCommand<KV_RefreshTriMeshCommand>();
    to.addCommand<KV_ImportOldLevelCommand>();
}
