/*
 * Registers the modes and commands of the geometry tools with the editor's contributions, one call
 * for each class.
 */
#include "kavro/geometrytools/GeometryTools.h"

#include "kavro/framework/Contributions.h"
#include "kavro/geometrytools/AlignObjectsMode.h"
#include "kavro/geometrytools/BooleanOperationMode.h"
#include "kavro/geometrytools/CreatePolygonMode.h"
#include "kavro/geometrytools/DeleteCommands.h"
#include "kavro/geometrytools/JoinModes.h"
#include "kavro/geometrytools/MeshCommands.h"
#include "kavro/geometrytools/PolygonCommands.h"
#include "kavro/geometrytools/PolygonCut.h"
#include "kavro/geometrytools/PolygonDragModes.h"
#include "kavro/geometrytools/PortalMode.h"
#include "kavro/geometrytools/SplitObjectCommand.h"

void KV_addGeometryTools(KV_Contributions& to) {
    // The only mode here that goes in through addMode. The others are added as commands, like the
    // join modes, whose execute makes them the current sub-mode.
    to.addMode<KV_PortalMode>();
    to.addCommand<KV_AlignObjectsMode>();
    // The second type is that of a constructor argument, as with KV_DeletePolygonCommand, whose
    // bool chooses between the active polygon and all others of its mesh.
    to.addCommand<KV_BooleanOperationMode, int>();
    to.addCommand<KV_CreatePolygonMode>();
    to.addCommand<KV_DeleteLastVertexCommand>();
    to.addCommand<KV_DeletePolygonCommand, bool>();
    to.addCommand<KV_FixCommand>();
    to.addCommand<KV_FlipNormalsCommand>();
    to.addCommand<KV_JoinObjectsMode>();
    to.addCommand<KV_JoinPolygonsMode>();
    to.addCommand<KV_LocatePolygonCommand>();
    to.addCommand<KV_MovePolygonCommand, bool>();
    to.addCommand<KV_PolygonMoveMode>();
    to.addCommand<KV_PolygonRotateMode>();
    to.addCommand<KV_RotatePolygonCommand, bool>();
    to.addCommand<KV_SeparateMeshCommand>();
    to.addCommand<KV_SplitObjectCommand>();
    to.addCommand<KV_SplitPolygonCommand>();
}
