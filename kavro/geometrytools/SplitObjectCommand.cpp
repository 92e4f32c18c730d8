/*
 * Doubles a mesh, then takes the front half from the original and the back half from the copy,
 * using a huge square laid into the grid as the tool for each cut. The copy is made by writing the
 * mesh to a memory file and loading it back. All of this runs inside one undo scope that splitMesh
 * opens and cancels when a step fails. The command asks the user first.
 */
#include "kavro/geometrytools/SplitObjectCommand.h"

#include "bedrock/MemoryFile.h"
#include "kavro/edits/EntityCopy.h"
#include "kavro/edits/EntityTransfer.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/geometrytools/BooleanOperation.h"
#include "kavro/geometrytools/MeshRim.h"
#include "kavro/geometrytools/MeshSeparation.h"
#include "kavro/geometrytools/PolygonDrawing.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "kavro/rendering/Grid.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/document/DocumentPreferences.h"
#include "scenedoc/document/LoadScope.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Measures.h"

#include <algorithm>

namespace {

// A second mesh in the same place, with its own portals, lights and groups. Null when it cannot be made.
KV_LevelEntityMesh* copyMesh(MFC_KavroDoc& document, KV_LevelEntityMesh* mesh, KV_Command* command) {
    KV_Selection original;
    original.add(mesh);
    R_MemoryFile written(8192u);
    if (!copyEntitiesToMemoryFile(written, *document.getDocument(), original)) return nullptr;
    R_MemoryFile file(written.getAddress(), written.getSize(), false);
    std::optional<KV_Selection> copied;
    {
        const KV_LoadScope scope(KV_LoadScope::PartOfLevel);
        KV_EntityTransfer transfer;
        // When materials or entities fail to load, the function leaves before the commit, and its
        // null makes splitMesh cancel the whole step.
        if (!loadMaterialsFromMemoryFile(file, transfer, false)) return nullptr;
        loadLightmapsFromMemoryFile(file, transfer);
        copied = loadEntitiesFromMemoryFile(file, transfer, {.readCentre = true});
        if (!copied) return nullptr;
        selectOnly(*copied);
        transfer.commit(command);
    }
    if (copied->getCount() == 0) return nullptr;
    auto* const copy = dynamic_cast<KV_LevelEntityMesh*>(copied->getEntities().front());
    if (!copy) return nullptr;
    // It is new scenery, whatever it was cut from.
    if (copy->isDynamic()) copy->makeStatic();
    copy->m_pTriggerProperties.reset();
    copy->deleteFSM();
    // splitMesh later looks for both halves by name under this parent.
    if (mesh->getParent()->canAdd(copy)) mesh->getParent()->add(copy, true);
    return copy;
}

// The picture runs along the lines of the grid, as on polygons that are drawn there.
void layTextureIntoGrid(KV_Polygon& polygon, const MFC_KavroDoc& document, const KV_Material* material) {
    const KV_Grid& grid = *document.getGrid();
    const double side = grid.normal.dot(polygon.m_normal) < 0 ? -1 : 1; // behind, the grid turns about its x
    for (auto& [id, space] : polygon.m_uvSpaces) {
        // Behind the grid (x, y, z) becomes (x, -y, -z), a half turn that keeps the handedness of
        // the basis; one changed sign alone would mirror it.
        space = {turnUpright({grid.basis[0], grid.basis[1] * side, grid.basis[2] * side}), grid.origin};
        fitNewTexture(space, document, material);
    }
}

// A square in the grid that reaches far beyond the mesh. It bounds all that lies in front of the grid, or
// behind it.
KV_LevelEntityMesh* addCuttingMesh(MFC_KavroDoc& document, const KV_LevelEntityMesh& target, double size,
                                   bool behind, KV_Command* command) {
    auto* const mesh = static_cast<KV_LevelEntityMesh*>(document.accessLevel()->getNewMesh());
    KV_CreateEntityUndo* const creation = createCreateEntityUndo();
    creation->addEntity(mesh);
    creation->command = command;
    document.getUndoStack()->push(creation);

    const KV_Grid& grid = *document.getGrid();
    const M_Vector3d x = M_Vector3d(grid.basis[0]).normalize() * size,
                     y = M_Vector3d(grid.basis[1]).normalize() * size;
    std::vector<M_Vector3d> corners{grid.origin - x + y, grid.origin + x + y, grid.origin + x - y,
                                    grid.origin - x - y};
    // The corners run along +x and then -y, so their normal points against x ^ y. If the grid's
    // normal is x ^ y, looksBack is true: the order is reversed for the front, so that the square
    // looks along the normal, and stays as it is for behind.
    const bool looksBack = ((corners[1] - corners[0]) ^ (corners[2] - corners[1])).dot(grid.normal) < 0;
    if (looksBack != behind) std::reverse(corners.begin(), corners.end());
    KV_Material* const material = document.getMaterialController()->getMaterialForNewFaces();
    KV_Polygon* const square = mesh->addFace(corners, material);
    layTextureIntoGrid(*square, document, material);
    if (KV_looksOutwards(target) != mesh->m_bFlipped) mesh->flipFaces();
    mesh->handleOwnHierarchy();
    return mesh;
}

} // namespace

bool splitMesh(KV_LevelEntityMesh* mesh, KV_Command* command) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_UndoScope step(document.getUndoStack(), command);
    // copyMesh selects the copy, so the old selection has to be recorded before it.
    document.getUndoStack()->pushSelectionUndo();
    if (KV_LevelEntityMesh* const copy = copyMesh(document, mesh, command)) {
        // Half the side of the square. With the grid's origin 3 away from the mesh and a radius of
        // 5 it is 4 * 8 = 32, while the mesh reaches no further than 8 from that origin.
        const double size = 4 * ((document.getGrid()->origin - copy->getWorldPosition()).length() +
                                 copy->getBoundingRadius());
        const auto cut = [&](KV_LevelEntityMesh& half, bool behind) {
            KV_LevelEntityMesh* const tool = addCuttingMesh(document, half, size, behind, command);
            return performBoolean(*tool, half, KV_BooleanKind::Cut, command) == KV_BooleanOutcome::Done;
        };
        // The cuts make both anew, under their names.
        const KV_LevelEntity& parent = *mesh->getParent();
        // Kept by value, because the pointers do not lead to the halves once the cuts have
        // replaced the meshes.
        const CString names[] = {mesh->getName(), copy->getName()};
        // The original loses what lies in front, the copy what lies behind. If the first cut fails
        // the second is not tried, and control falls through to the cancel.
        if (cut(*mesh, false) && cut(*copy, true)) {
            auto* const half = dynamic_cast<KV_LevelEntityMesh*>(parent.hasChildNamed(names[0]));
            auto* const other = dynamic_cast<KV_LevelEntityMesh*>(parent.hasChildNamed(names[1]));
            if (half && other) sortContents(*half, {half, other});
            return true;
        }
    }
    step.cancel();
    return false;
}

bool KV_SplitObjectCommand::canExecute() { return getActiveMesh() != nullptr; }

KV_CommandResult KV_SplitObjectCommand::execute(KV_CommandParams*) {
    // Taken before the question appears, so that the answer concerns the mesh that was active when
    // the command began.
    KV_LevelEntityMesh* const mesh = getActiveMesh();
    const bool wanted = AfxMessageBox(" Do you really want to split?", MB_YESNO) == IDYES;
    return wanted && splitMesh(mesh, this) ? KV_DOCUMENT_CHANGED : KV_NOT_EXECUTED;
}
