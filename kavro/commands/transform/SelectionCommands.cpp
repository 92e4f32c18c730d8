/*
 * Moves the selection by grid steps, turns it by 90 degrees, or mirrors it at the grid's plane.
 * Moving and turning share one pattern: prepare the transformer with the saved state of an undo
 * operation, push that operation, then apply the change with the children selected for just that
 * time. Mirroring prepares the transformer too but goes through the entities itself, because
 * meshes, prefabs and other entities need different treatment. The axis helpers at the turning
 * commands also serve the rotating mouse mode.
 */
#include "kavro/commands/transform/SelectionCommands.h"

#include "kavro/edits/ChildrenAside.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/ObjectMoveUndo.h"
#include "kavro/edits/SelectionTransformer.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>

// The level itself cannot be moved, so a selection that contains it is refused as a whole.
static bool canMoveSelection() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->accessSelection()->getCount() > 0 &&
           !document->accessSelection()->isInSelection(document->getLevel()) && mayMoveSelectedRooms();
}

const char* KV_RoomMovingCommand::getRefusal() const { return whySelectedRoomsStay(); }

// --- moving

bool KV_MoveSelectionCommand::canExecute() { return canMoveSelection(); }

// Presses in a row reuse the operation on top of the stack. Its saved state is from before the
// first press and its offset is the sum, so three presses at a resolution of 16 move by 48 from
// there, under one undo step.
KV_CommandResult KV_MoveSelectionCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    if (document.accessSelection()->getCount() == 0) return KV_NOT_EXECUTED;
    KV_UndoStack& undoStack = *document.getUndoStack();
    auto* undo =
        undoStack.isChanged() ? dynamic_cast<KV_ObjectMoveUndo*>(undoStack.getLastOperation()) : nullptr;
    KV_SelectionTransformer& transformer = KV_SelectionTransformer::instance();
    if (undo && undo->continues(this)) {
        transformer.prepare(undo->getSaved());
    } else {
        undo = KV_ObjectMoveUndo::create(this);
        transformer.prepare(undo->getSaved());
        KV_ObjectMoveUndo::push(undo);
    }
    const KV_Grid& grid = *document.getGrid();
    // The order is that of m_direction, 0 to 5. Forward is against the grid's second axis, so 2
    // comes with the minus sign and 3 without.
    const M_Vector3d directions[] = {grid.basis[0], -grid.basis[0], -grid.basis[1],
                                     grid.basis[1], grid.basis[2],  -grid.basis[2]};
    undo->offset += directions[m_direction] * grid.getResolution();
    transformer.selectChildren();
    transformer.move(undo->offset);
    transformer.deselectChildren();
    return KV_DOCUMENT_CHANGED;
}

// --- turning

const char* rotationName(int axis) {
    static constexpr const char* names[] = {"Rotate Around X", "Rotate Around Y", "Rotate Around Z"};
    return names[axis];
}

// In grid space axis 1 gives the grid's third axis and axis 2 its second; otherwise 1 gives (0, 1,
// 0). Grid space needs an active document. The axis must be 0 to 2, as it is not checked.
M_Vector3d rotationAxis(int axis) {
    // The grid lies: its third axis points up.
    static constexpr int ofGrid[] = {0, 2, 1};
    return KV_EditSettings::instance().getGridCoordinateSpace()
               ? MFC_KavroDoc::getActive()->getGrid()->basis[ofGrid[axis]]
               : M_Matrix3d()[axis];
}

KV_RotateSelectionCommand::KV_RotateSelectionCommand(int axis)
    : KV_RoomMovingCommand(rotationName(axis), "Turn what is selected by 90 degrees"), m_axis(axis) {}

bool KV_RotateSelectionCommand::canExecute() { return canTransformSelection(); }
const char* KV_RotateSelectionCommand::getRefusal() const { return whySelectionDoesNotTurn(); }

KV_CommandResult KV_RotateSelectionCommand::execute(KV_CommandParams*) {
    KV_SelectionTransformer& transformer = KV_SelectionTransformer::instance();
    KV_ObjectMoveUndo* const undo = KV_ObjectMoveUndo::create(this);
    transformer.prepare(undo->getSaved());
    KV_ObjectMoveUndo::push(undo);
    transformer.setAxis(rotationAxis(m_axis));
    transformer.setPivot();
    transformer.addAngle(std::numbers::pi / 2);
    transformer.selectChildren();
    transformer.rotate();
    transformer.deselectChildren();
    return KV_DOCUMENT_CHANGED;
}

// --- mirroring

static bool isMirrored(const KV_LevelEntity* entity) {
    // Leaves out what has no parent, imported meshes, and what lies inside a prefab, unless it is
    // a prefab itself.
    return entity->getParent() && entity->getEntityId() != KV_TYPE_TRI_MESH &&
           (entity->getEntityId() == KV_TYPE_PREFAB || !KV_HierarchyUtils::getParentPrefab(entity, false));
}

// A rotation along the axes stays exactly so.
static M_Matrix3d cleanRotation(M_Matrix3d rotation) {
    // No row of a rotation has a component above 1, so a sum over 2.9999 means that each row lies
    // along an axis. A turn by 45 degrees about one axis gives about 2.41 and is left alone.
    if (rotation[0].maxNorm() + rotation[1].maxNorm() + rotation[2].maxNorm() > 2.9999)
        for (M_Vector3d& row : rotation.rows) s_snapVector(row, KV_Mesh::SnapStep, 1e-5);
    return rotation;
}

// What has no corners to mirror is turned instead: it stays upright, and looks where its mirror image looks.
// Of a closed prefab nobody can tell where that is.
static bool isTurned(const KV_LevelEntity* entity) {
    const KV_EntityTypeId type = entity->getEntityId();
    return type != KV_TYPE_MESH && type != KV_TYPE_PREFAB && type != KV_TYPE_PREFAB_CONTENT &&
           !KV_isVirtualNode(type);
}

// They go along, but the shelf from the right wall stands as one does at a right wall.
static void warnOfUnmirrored(const KV_Selection& selection) {
    for (const KV_LevelEntity* entity : selection.getEntities()) {
        if (KV_HierarchyUtils::getParentPrefab(entity, false) && entity->getEntityId() != KV_TYPE_PREFAB)
            continue; // which tells of itself
        // This only warns. A closed prefab still goes to its mirrored place, while isMirrored()
        // leaves an imported mesh where it is.
        const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(entity);
        const char* const kind = entity->getEntityId() == KV_TYPE_TRI_MESH ? "an imported mesh"
                                 : prefab && !prefab->isEditable()         ? "a closed prefab"
                                                                           : nullptr;
        if (kind)
            KV_OutputWindowController::instance().warning(CString(entity->getQualifiedName().c_str()) +
                                                          " is " + kind + ", which is not mirrored.");
    }
}

namespace {

// The light that was measured in a room. Its directions are rounded, so mirroring it back would change it.
class MirroredLight : public KV_UndoOperation {
public:
    // The former light is copied in the initializer list, before the body mirrors the room's own
    // in place. The room must have such light.
    MirroredLight(KV_LevelEntityMesh& room, const M_Plane3d& plane)
        : m_room(room), m_former(std::make_unique<KV_VolumeLighting>(*room.getVolumeLighting())) {
        // Ends only for a plane square to an axis, which the caller checks. A normal of (0, 1, 0)
        // gives axis 1 and the plane's y.
        int axis = 0;
        while (std::abs(plane.normal[axis]) < 0.9999) ++axis;
        room.accessVolumeLighting()->mirror(axis, static_cast<float>(plane.origin[axis]));
    }
    // Works once: the former light is handed over to the room and the operation destroys itself.
    void undo() override {
        m_room.replaceVolumeLighting(std::move(m_former));
        destroy();
    }

private:
    // Only a reference, so the room has to outlive this operation.
    KV_LevelEntityMesh& m_room;
    std::unique_ptr<KV_VolumeLighting> m_former;
};

} // namespace

// Also true for an empty selection, so canExecute() refuses one. getRefusal() therefore checks the
// count before it speaks of imported meshes.
static bool areAllImported(const KV_Selection& selection) {
    return std::ranges::all_of(selection.getEntities(),
                               [](const auto* entity) { return entity->getEntityId() == KV_TYPE_TRI_MESH; });
}

bool KV_MirrorSelectionCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && mayMoveSelectedRooms() && !areAllImported(*document->accessSelection());
}

const char* KV_MirrorSelectionCommand::getRefusal() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const bool isImported = document && document->accessSelection()->getCount() > 0 &&
                            areAllImported(*document->accessSelection());
    return isImported ? "An imported mesh is not mirrored." : KV_RoomMovingCommand::getRefusal();
}

KV_CommandResult KV_MirrorSelectionCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const KV_Selection& selection = *document.accessSelection();
    KV_UndoStack& undoStack = *document.getUndoStack();
    const M_Plane3d plane(document.getGrid()->normal, document.getGrid()->origin);
    warnOfUnmirrored(selection);

    const KV_UndoScope step(&undoStack, this);
    // Gets no command of its own, as the scope above already carries this one.
    KV_ObjectMoveUndo* const undo = KV_ObjectMoveUndo::create(nullptr);
    undoStack.push(undo);
    KV_SelectionTransformer::instance().prepare(undo->getSaved());
    const KV_ChildrenAside staying(selection, false);
    for (KV_LevelEntity* entity : selection.getEntities()) {
        if (!isMirrored(entity)) continue;
        const KV_LevelEntity& parent = *entity->getParent();
        // With its parent mirrored as well, an entity needs only the reflected direction of its
        // offset. Take a plane at x = 10, a parent at 30 and a child 5 further: the parent goes to
        // -10 and the offset to -5, so the child lands at -15, the mirror image of 35. Using the
        // plane's place here too would count it twice.
        const bool parentMirrored = selection.isInSelection(&parent);
        // Positions are relative to the parent, so the plane is brought into the parent's space.
        const M_Matrix4x3d reflection = M_Matrix4x3d().makeMirror(
            {parent.vectorWorldToObject(plane.normal), parent.worldToObject(plane.origin)});
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity)) {
            undoStack.push(createMeshChangeUndo(mesh));
            mesh->mirror(plane, parentMirrored);
            // The light is mirrored along a numbered axis, so this is done only where the plane is
            // square to one.
            if (mesh->getVolumeLighting() && plane.normal.maxNorm() > 0.9999)
                undoStack.push(R_new<MirroredLight>(*mesh, plane));
        }
        const M_Vector3d& position = entity->getPosition();
        const M_Vector3d mirrored = parentMirrored ? position * reflection.rotation : position * reflection;
        entity->setPosition(mirrored);
        if (isTurned(entity)) {
            M_Matrix3d turned = entity->getRotation() * reflection.rotation;
            // A reflection turns a rotation inside out; negating one row makes it a proper
            // rotation again. For an unturned entity and a normal along Z this gives a half turn
            // about Y, so it stays upright and faces the other way. With a steep normal the second
            // row is negated instead, which keeps the entity from standing on its head.
            M_Vector3d& side = turned[std::abs(plane.normal.y) > 0.7 ? 1 : 0];
            side = -side;
            entity->changeSpaceExplicit({turned, mirrored}); // what hangs on it is mirrored by itself
            entity->handleOwnHierarchy();
        }
        if (const M_Matrix3d clean = cleanRotation(entity->getRotation()); clean != entity->getRotation())
            entity->setRotation(clean);
        entity->invalidateObject(true);
    }
    return KV_DOCUMENT_CHANGED;
}
