#include "kavro/geometrytools/MeshCommands.h"

#include "kavro/edits/MeshRepair.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/geometrytools/MeshSeparation.h"
#include "kavro/geometrytools/PolygonDeletion.h"
#include "kavro/geometrytools/PolygonPlane.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityMesh.h"

// --- flipping

namespace {

// Polygons that turn over get new edges: the one under the mouse has to be found again.
void flip(KV_Mesh& mesh) {
    mesh.flipFaces();
    MFC_KavroDoc::getActive()->clearActive(false);
}

class KV_FlipNormalsUndo : public KV_UndoOperation {
public:
    KV_FlipNormalsUndo(KV_Command* command, KV_Mesh* mesh) : KV_UndoOperation(command), m_mesh(mesh) {}
    void undo() override {
        flip(*m_mesh);
        destroy();
    }

private:
    KV_Mesh* m_mesh;
};

} // namespace

bool KV_FlipNormalsCommand::canExecute() {
    const KV_LevelEntityMesh* const mesh = getActiveMesh();
    return mesh && !mesh->hasExits();
}

// What stands on a floor and is still seen from inside shares it with the room, which is picked there.
const char* KV_FlipNormalsCommand::getRefusal() const {
    return getActiveMesh()
               ? "A room with a portal stays as it is. To turn what stands on its floor, raise it first (F5)."
               : "";
}

KV_CommandResult KV_FlipNormalsCommand::execute(KV_CommandParams*) {
    KV_LevelEntityMesh* const mesh = getActiveMesh();
    auto* const undo = R_new<KV_FlipNormalsUndo>(this, mesh);
    flip(*mesh);
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    return KV_DOCUMENT_CHANGED;
}

// --- repairing

// Those in a closed prefab are selected with it, but stay as they are.
static std::vector<KV_LevelEntityMesh*> selectedMeshes() {
    std::vector<KV_LevelEntityMesh*> meshes;
    if (const MFC_KavroDoc* const document = MFC_KavroDoc::getActive())
        for (KV_LevelEntity* entity : document->accessSelection()->getEntities())
            if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
                mesh && !KV_HierarchyUtils::getParentPrefab(mesh, false))
                meshes.push_back(mesh);
    return meshes;
}

bool KV_FixCommand::canExecute() { return getActiveMesh() || !selectedMeshes().empty(); }

KV_CommandResult KV_FixCommand::execute(KV_CommandParams*) {
    std::vector<KV_LevelEntityMesh*> meshes = selectedMeshes();
    if (meshes.empty()) meshes.push_back(getActiveMesh());
    float tolerance = 0;
    if (!askWeldTolerance(tolerance)) return KV_NOT_EXECUTED;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    document.accessSelection()->clear();
    {
        const KV_UndoScope step(document.getUndoStack(), this);
        for (KV_LevelEntityMesh* mesh : meshes) {
            fixMeshGeometry(mesh, tolerance);
            deleteRemains(*mesh, *document.getUndoStack()); // polygons thinner than the tolerance have gone
        }
    }
    return KV_DOCUMENT_CHANGED;
}

// --- separating

bool KV_SeparateMeshCommand::canExecute() { return getActiveWall() != nullptr; }

KV_CommandResult KV_SeparateMeshCommand::execute(KV_CommandParams*) {
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    if (!separateMesh(getActiveWall(), this)) {
        output.error(getName() + " : Couldn't separate.");
        return KV_NOT_EXECUTED;
    }
    output.print(getName() + " : Mesh is separated into two.");
    return KV_DOCUMENT_CHANGED;
}
