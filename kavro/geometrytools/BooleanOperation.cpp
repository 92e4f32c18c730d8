/*
 * Combines two meshes into a new one and puts it in the place of both. performBoolean first looks
 * for reasons to refuse and for a parent under which the two can meet; combine then builds the
 * result outside the level, and only when that has succeeded does replaceOperands exchange the
 * meshes as one undo step. What hangs on the old polygons, such as exits, portals, lights and
 * polygon groups, finds its way to the new ones through the pairs of source and part in
 * KV_BooleanResult, which Replacement looks up.
 */
#include "kavro/geometrytools/BooleanOperation.h"

#include "bedrock/System.h"
#include "kavro/edits/EntityProperties.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/MeshRepair.h"
#include "kavro/edits/SavedTransform.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/geometrytools/FSMEntityPointerChangeUndo.h"
#include "kavro/geometrytools/MeshRim.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"

#include <algorithm>
#include <array>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace {

// A room is one only at the top of the tree.
bool mayMove(const KV_LevelEntityMesh& mesh) {
    return !mesh.isDynamic() && !mesh.isTrigger() && !mesh.isRoom();
}

// Where a mesh stands in the parent's space.
M_Matrix4x3d placeIn(const KV_LevelEntity& parent, const KV_LevelEntityMesh& mesh) {
    // A direct child already has its place in this space; the way through the world would only add
    // rounding.
    if (mesh.getParent() == &parent) return {mesh.getRotation(), mesh.getPosition()};
    return {mesh.getWorldRotation() * parent.getInverseWorldRotation(),
            parent.worldToObject(mesh.getWorldPosition())};
}

// Adds up the largest component of each row of the rotation: 1 + 1 + 1 = 3 for the unit matrix, 6
// when its rows are twice as long. It decides only when the vertex counts are too close together.
double sizeOf(const KV_LevelEntityMesh& mesh) {
    double size = 0;
    for (const M_Vector3d& row : mesh.getRotation().rows) size += row.maxNorm();
    return size;
}

using AreRooms = std::array<bool, 2>; // which takes a look at all of their polygons

// Whether the result takes its space and its properties from the first of the two.
bool isFirstPrimary(const KV_LevelEntityMesh& first, const KV_LevelEntityMesh& second,
                    const AreRooms& areRooms, KV_BooleanKind kind) {
    // The tests go from the strongest reason to the weakest: a room wins over anything else, then
    // what is dynamic, then a trigger. For a difference or a cut the second operand is primary
    // after that, since the first is the one that cuts.
    if (areRooms[0] != areRooms[1]) return areRooms[0];
    if (first.isDynamic() != second.isDynamic()) return first.isDynamic();
    if (first.isTrigger() != second.isTrigger()) return first.isTrigger();
    // What only cuts is gone afterwards, however large it is.
    if (kind == KV_BooleanKind::Difference || kind == KV_BooleanKind::Cut) return false;
    // With 30 vertices against 10 the first is primary, with 10 against 30 the second. With 20
    // against 10 neither has three times as many, and sizeOf decides; equal sizes leave it to the
    // second.
    constexpr std::size_t Larger = 3;
    const std::size_t a = first.m_vertices.size(), b = second.m_vertices.size();
    if (a >= Larger * b) return true;
    if (b >= Larger * a) return false;
    return sizeOf(first) > sizeOf(second);
}

// After which operand the result is named.
const KV_LevelEntityMesh& findNamesake(const KV_LevelEntityMesh& first, const KV_LevelEntityMesh& second) {
    if (first.isDynamic()) return first;
    if (second.isDynamic()) return second;
    // When both have exits or neither has, the second gives the name.
    return first.hasExits() != second.hasExits() && first.isRoom() ? first : second;
}

// What the operation leaves may fall apart where faces of the operands met nothing. A mesh of nothing but
// such faces is one that the user has made of them. True when some went.
bool offerToDeleteFloatingFaces(KV_LevelEntityMesh& result, KV_BooleanResult& outcome) {
    std::set<KV_Polygon*> loose;
    // A result without gaps, or one that hangs together, is left alone without a question;
    // connected fills loose on the way, which the search below starts from.
    if (!outcome.gapes || result.connected(&loose)) return false;
    const std::set<KV_Polygon*> floating = result.findFloatingFaces(loose);
    if (floating.empty() || static_cast<int>(floating.size()) == result.m_polygons.size() ||
        AfxMessageBox("Result is not fully connected. Kill floating faces?", MB_YESNO) != IDYES)
        return false;
    const int killed = result.deleteFloatingFaces(floating);
    // The parts still name the deleted polygons, and linkExits and moveVirtualNodes would write to
    // them. The pointers are only compared here, never followed, so entries of deleted polygons
    // can be sorted out afterwards.
    std::unordered_set<const KV_Polygon*> left;
    for (const KV_Polygon& polygon : result.m_polygons) left.insert(&polygon);
    std::erase_if(outcome.parts, [&](const auto& part) { return left.count(part.polygon) == 0; });
    // The deletion may have removed the very edges that were open, so the old answer no longer
    // holds.
    outcome.gapes = KV_gapes(result);
    AfxMessageBox(R_STR("Killed %d floating faces.", killed));
    return true;
}

// The operands with what became of their polygons.
class Replacement {
public:
    // Keeps a reference to the outcome, which therefore has to outlive this object and must not
    // get new parts after the first call of of().
    Replacement(KV_LevelEntityMesh* const (&operands)[2], const KV_BooleanResult& outcome)
        : m_operands{operands[0], operands[1]}, m_outcome(outcome) {}

    bool knows(const KV_Polygon* polygon) const {
        return polygon->getParent() == m_operands[0] || polygon->getParent() == m_operands[1];
    }
    // The new polygons that came from an old one: several when it was split, an empty list when
    // nothing of it is left. The table is built at the first question and kept.
    const std::vector<KV_Polygon*>& of(const KV_Polygon* polygon) const {
        static const std::vector<KV_Polygon*> none;
        if (m_parts.empty()) // most meshes have neither exits nor lights, and nobody asks
            for (const auto& [source, part] : m_outcome.parts) m_parts[source].push_back(part);
        const auto found = m_parts.find(polygon);
        return found == m_parts.end() ? none : found->second;
    }

private:
    const KV_Mesh* m_operands[2];
    const KV_BooleanResult& m_outcome;
    mutable std::unordered_map<const KV_Polygon*, std::vector<KV_Polygon*>> m_parts;
};

// What else has to come back around the operands, which do not change themselves: the exits of other meshes
// that led to them, and the exact places of what moves to the result and back.
class SurroundingsUndo : public KV_UndoOperation {
public:
    // Has to be created while the operands and their children still stand in their old places,
    // since these are read here and not in undo.
    explicit SurroundingsUndo(KV_LevelEntityMesh* const (&operands)[2]) {
        for (KV_LevelEntityMesh* operand : operands) {
            m_places.emplace_back(operand);
            for (KV_LevelEntity* child : operand->getChildren()) m_places.emplace_back(child);
        }
    }
    // Reads the present destination, so it has to be called before the exit is given a new one.
    void addExit(KV_Polygon* exit) { m_exits.emplace_back(exit, exit->m_pExitDestination); }
    void undo() override {
        // An exit whose polygon no longer exists gives a null reference and is passed over.
        for (const auto& [exit, destination] : m_exits)
            if (exit) exit->m_pExitDestination = destination;
        for (const KV_SavedTransform& place : m_places) place.restore();
        destroy();
    }

private:
    std::vector<std::pair<KV_Reference<KV_Polygon>, KV_Reference<KV_Polygon>>> m_exits;
    KV_SavedTransforms m_places;
};

// Gives the new polygons the exits of the old ones. The operands keep their own destinations, so
// only exits of other meshes have to be noted for the undo.
void linkExits(const KV_LevelEntityMesh& operand, const Replacement& replacement, SurroundingsUndo& undo) {
    for (const KV_Polygon& polygon : operand.m_polygons) {
        KV_Polygon* const far = polygon.m_pExitDestination;
        if (!far) continue;
        for (KV_Polygon* exit : replacement.of(&polygon)) {
            if (!replacement.knows(far)) {
                exit->m_pExitDestination = far;
                // Noted first, since the next line overwrites what has to come back.
                undo.addExit(far);
                far->m_pExitDestination = exit;
            } else if (!replacement.of(far).empty()) {
                // Here both ends lie in the operands. Only this end is set; the other gets its
                // turn when linkExits comes to the polygon there. If nothing is left of the far
                // polygon, the new exit leads nowhere.
                exit->m_pExitDestination = replacement.of(far).front();
            }
        }
    }
}

// Portals move to their polygons; a light shines from all parts of its polygon, each with a light of its own.
void moveVirtualNodes(KV_LevelEntityMesh& operand, const Replacement& replacement, KV_LevelEntityMesh& result,
                      KV_VirtualNodeParentChildRelationUndo& portals, KV_DeleteEntitySelectionUndo& lights) {
    // Goes through a copy of the list, because portals and lights leave the operand during the
    // loop.
    for (KV_LevelEntity* child : std::vector(operand.getChildren().begin(), operand.getChildren().end())) {
        if (auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(child)) {
            KV_Polygon* const polygon = portal->getPortalPolygon();
            // When nothing is left of its polygon, the portal stays with the operand and leaves
            // the level together with it.
            if (replacement.of(polygon).empty()) continue;
            // Parent, polygon and name are noted while the portal still has them.
            portals.addRelation(portal, &operand, polygon, std::make_unique<CString>(portal->getName()));
            result.add(portal, true);
            portals.addPolygon(portal, polygon);
            // The last part is also the one to which linkExits leaves an exit outside the operands
            // pointing, so portal and exit agree.
            portal->setPortalPolygon(replacement.of(polygon).back());
        }
        if (auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(child)) {
            // A polygon cut into three gives three lights; one that is gone gives none. The
            // original goes into the undo record in either case.
            for (KV_Polygon* part : replacement.of(light->getRadiosityPolygon())) {
                auto* const copy = static_cast<KV_LevelEntityRadiosityLight*>(light->clone());
                result.add(copy, true);
                copy->setRadiosityPolygon(part);
            }
            operand.remove(light);
            lights.addRelation(light, &operand);
        }
        if (const auto* const group = dynamic_cast<const KV_LevelEntityPolygonGroup*>(child)) {
            // The group itself stays with the operand, and a copy collects the parts. A member
            // that was split brings all its parts along, one that is gone drops out.
            KV_LevelEntityPolygonGroup* const copy = result.addNewPolygroup(group, false);
            for (const KV_Polygon* member : group->getSorted())
                for (KV_Polygon* part : replacement.of(member)) copy->addPolygon(part);
        }
    }
}

// Virtual nodes are left to moveVirtualNodes, because they depend on polygons. An operand can
// itself be a child of the other one; it must not move into the result, since it is about to be
// replaced. The caller has to push the record that is returned.
KV_ParentChildRelationUndo* moveChildren(KV_LevelEntityMesh* const (&operands)[2], KV_LevelEntityMesh& result,
                                         KV_Command* command) {
    KV_LevelEntityAddWithUndoFunctor moves(command, &result);
    for (KV_LevelEntityMesh* operand : operands)
        for (KV_LevelEntity* child : operand->getChildren())
            if (!KV_isVirtualNode(child->getEntityId()) && child != operands[0] && child != operands[1])
                moves(child);
    moves.flush();
    return moves.detachUndo();
}

// Fills in the name alone, as it is at the time of the call.
KV_ChangeEntityNameUndo* rememberName(KV_LevelEntity* entity) {
    auto* const undo = R_new<KV_ChangeEntityNameUndo>();
    undo->entity = entity;
    undo->properties.name = entity->getName();
    return undo;
}

// Why two meshes of the level cannot be combined; empty when they can.
CString findObstacle(const KV_LevelEntityMesh& first, const KV_LevelEntityMesh& second,
                     const AreRooms& areRooms) {
    // combine takes the animation of one operand only. If two dynamic meshes got through, the
    // first would win and the movement of the second would be lost.
    if (first.isDynamic() && second.isDynamic()) return "Boolean: Both operands cannot be dynamic!";
    if (first.isTrigger() && second.isTrigger()) return "Boolean: Both operands cannot be triggers!";
    if ((first.isDynamic() && second.isTrigger()) || (first.isTrigger() && second.isDynamic()))
        return "Boolean: Cannot boolean a trigger with a DO!";
    if (KV_looksOutwards(first) != KV_looksOutwards(second))
        return "Boolean: Cannot operate on differently flipped objects!";
    // Exits matter only between two rooms; for other pairs the list is not even asked for.
    if (areRooms[0] && areRooms[1])
        for (const KV_Polygon* exit : first.getExitList())
            if (exit->getExitDestinationMesh() == &second)
                return R_STR(
                    "Boolean: Cannot boolean two rooms that are connected via an exit! Delete the portal "
                    "between \"%s\" and \"%s\" first.",
                    first.getName().GetString(), second.getName().GetString());
    return "";
}

// Under which parent the two can meet: that of the one that must not move. Null when there is none.
KV_LevelEntity* findCommonParent(KV_LevelEntityMesh& first, KV_LevelEntityMesh& second) {
    // With the same parent nothing has to move, so dynamic meshes, triggers and rooms pass here
    // too.
    if (first.getParent() == second.getParent()) return first.getParent();
    const auto canMove = [](KV_LevelEntityMesh& mesh, const KV_LevelEntityMesh& to) {
        const KV_LevelEntity* const parent = to.getParent();
        // A mesh cannot go below itself. If the second is a child of the first, the first cannot
        // move to the second's parent, which is the first itself; so the second has to move, and
        // the parent of the first is the answer.
        return mayMove(mesh) && parent != &mesh && !parent->isParent(&mesh) && parent->canAdd(&mesh);
    };
    // When both could move, the parent of the second is taken.
    return canMove(first, second) ? second.getParent() : canMove(second, first) ? first.getParent() : nullptr;
}

// The new mesh, which stands in no level yet, where it will stand below the parent.
std::unique_ptr<KV_LevelEntityMesh> combine(const KV_LevelEntity& parent, KV_LevelEntityMesh& first,
                                            KV_LevelEntityMesh& second, const AreRooms& areRooms,
                                            KV_BooleanKind kind, KV_BooleanResult& outcome) {
    const KV_LevelEntityMesh* const operands[2] = {&first, &second};
    const M_Matrix4x3d places[2] = {placeIn(parent, first), placeIn(parent, second)};
    const int primary = isFirstPrimary(first, second, areRooms, kind) ? 0 : 1;
    // Owned here until the end, so the early return below also deletes the unfinished mesh.
    std::unique_ptr<KV_LevelEntityMesh> made(static_cast<KV_LevelEntityMesh*>(
        KV_EntityFactory::instance()->createEntity(KV_TYPE_MESH, first.getDocument())));
    made->m_bFlipped = KV_looksOutwards(first);
    // The index of the dynamic operand, or -1. There is one at most, since findObstacle has turned
    // down two.
    const int moving = first.isDynamic() ? 0 : second.isDynamic() ? 1 : -1;
    // A dynamic operand sets the starting place even when it is not primary, because the animation
    // copied below belongs to that place.
    const M_Matrix4x3d& place = places[moving < 0 ? primary : moving];
    made->setRotation(place.rotation);
    made->setPosition(place.translation);
    if (moving >= 0) {
        made->setDynamic(true);
        made->animation() = operands[moving]->animation();
        // Happens when a dynamic mesh meets a room, which is primary. With the room first and a
        // door second, moving is 1 and primary 0: the mesh starts at the place of the door, takes
        // its keyframes, and then changes to the space of the room, in which the polygons are
        // worked out.
        if (moving != primary) made->changeSpaceExplicit(places[primary]); // with its keyframes
    }
    made->handleOwnHierarchy();
    // Leads from the space of the other operand through the parent's into that of the primary.
    // Without rotation, a primary at x = 10 and the other at x = 14 give a shift by 4. The copy is
    // there because invert changes the matrix on which it is called.
    M_Matrix4x3d toPrimary = places[1 - primary] * M_Matrix4x3d(places[primary]).invert();
    // What moves in the game keeps its pivot.
    const auto movePivot = [&](const M_Vector3d& middle) {
        // Kept before the space changes, because the way from the old space to the new one, which
        // is returned, needs both.
        const M_Matrix4x3d before(made->getRotation(), made->getPosition());
        // The new space has no rotation against the parent, and its origin is the middle, rounded
        // on each axis to steps of 0.5: 3.3 becomes 3.5.
        M_Matrix4x3d after({}, made->inParentSpace(middle));
        for (int axis = 0; axis < 3; ++axis)
            after.translation[axis] = M_roundToStep(after.translation[axis], 0.5);
        made->changeSpaceExplicit(after);
        return before * M_Matrix4x3d(after).invert();
    };
    // The result shares the space of the primary operand, whose matrix is therefore the identity;
    // only the other one is converted.
    outcome = KV_combineMeshes({first, primary == 0 ? M_Matrix4x3d() : toPrimary},
                               {second, primary == 1 ? M_Matrix4x3d() : toPrimary}, kind, *made,
                               moving < 0 ? KV_MovePivot(movePivot) : nullptr);
    // The reason goes back in the outcome. A lost exit has no text yet; performBoolean writes it.
    if (outcome.lostExit || !outcome.error.IsEmpty()) return nullptr;
    // The question is put for dynamic results too, but only the others get a new pivot. Without
    // the deleted faces the centre lies elsewhere, so the pivot set during the operation no longer
    // fits.
    if (offerToDeleteFloatingFaces(*made, outcome) && moving < 0) movePivot(made->getCenter());

    made->setGeneralProperties(operands[primary]->getGeneralProperties());
    // Unlike the general properties, these follow the dynamic operand even when a room is primary.
    made->setMeshProperties(operands[moving < 0 ? primary : moving]->getMeshProperties());
    // A copy of its own, because the operand keeps its properties for the undo.
    if (operands[primary]->isTrigger())
        made->m_pTriggerProperties =
            std::make_unique<KV_TriggerProperties>(*operands[primary]->m_pTriggerProperties);
    return made;
}

// Where walls stand at a fraction of a degree to each other, now and then one does not fit. The plane of a
// cut has no need to be closed.
bool hasNewGap(const KV_BooleanResult& outcome, const KV_LevelEntityMesh& first,
               const KV_LevelEntityMesh& second, KV_BooleanKind kind) {
    // Warns only of gaps that were not there before: if an operand was open already, an open
    // result is no news. For a cut the state of the first operand does not count.
    return outcome.gapes && !KV_gapes(second) && (kind == KV_BooleanKind::Cut || !KV_gapes(first));
}

// Undone from the last record on: the operands come back first.
void replaceOperands(KV_LevelEntity& parent, KV_LevelEntityMesh& first, KV_LevelEntityMesh& second,
                     KV_LevelEntityMesh* result, const KV_BooleanResult& outcome, KV_Command* command) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_LevelEntityMesh* const operands[2] = {&first, &second};
    const CString name = findNamesake(first, second).getName();
    KV_UndoStack& undo = *document.getUndoStack();
    // Joins all records pushed below into one step.
    const KV_UndoScope step(&undo, command);
    // Has to come before the selection is cleared, or there would be nothing left to remember.
    undo.pushSelectionUndo();
    document.accessSelection()->clear();
    for (KV_LevelEntityMesh* operand : operands) undo.push(rememberName(operand));
    // Taken before anything moves. As it lies below the records of moved children and portals, it
    // is undone after them, when these are back under their operands, and can then set their exact
    // places.
    auto* const surroundings = R_new<SurroundingsUndo>(operands);
    undo.push(surroundings);
    for (KV_LevelEntityMesh* operand : operands) undo.push(R_new<KV_MeshChangeUndo>(operand, true));

    parent.add(result, false);
    result->handleOwnHierarchy(); // before anything finds its place below it
    KV_CreateEntityUndo* const creation = createCreateEntityUndo();
    creation->addEntity(result);
    undo.push(creation);

    // From here to the removal the operands must still hold their polygons, since these are the
    // keys of the table and knows asks them for their parent.
    const Replacement replacement(operands, outcome);
    for (const KV_LevelEntityMesh* operand : operands) linkExits(*operand, replacement, *surroundings);
    undo.push(moveChildren(operands, *result, command));
    KV_VirtualNodeParentChildRelationUndo* const portals = createVirtualNodeParentChildRelationUndo();
    KV_DeleteEntitySelectionUndo *const lights = createDeleteEntitySelectionUndo(),
                                        *const removal = createDeleteEntitySelectionUndo();
    for (KV_LevelEntityMesh* operand : operands)
        moveVirtualNodes(*operand, replacement, *result, *portals, *lights);
    undo.push(portals);
    undo.push(lights);

    // The result can take over one FSM; if both operands have one, it is that of the first.
    if (KV_LevelEntityMesh* const owner = first.hasFSM() ? &first : second.hasFSM() ? &second : nullptr) {
        moveFSM(owner, result);
        undo.push(R_new<KV_FSMEntityPointerChangeUndo>(owner, result));
    }
    for (KV_LevelEntityMesh* operand : operands) {
        addMeasuredLight(*result, *operand);
        // Read before the removal, because the record needs the old parent. If one operand is a
        // child of the other, that is the other operand and not the parent of the result.
        KV_LevelEntity* const from = operand->getParent();
        from->remove(operand);
        // Whatever message is asked about, the result is named as the replacement.
        removal->addReplaced(operand, from, [=](const E_FSM::Message&) { return result; });
    }
    undo.push(removal);
    // Only now have both operands, one of which bears this name, left the level.
    result->setName(name, true);
    result->invalidateObject(true);
}

} // namespace

KV_BooleanOutcome performBoolean(KV_LevelEntityMesh& first, KV_LevelEntityMesh& second, KV_BooleanKind kind,
                                 KV_Command* command) {
    // Refused means that nothing was calculated; Failed below means that the calculation gave no
    // mesh. In both cases the operands stay in the level.
    if (&first == &second) return KV_BooleanOutcome::Refused;
    const AreRooms areRooms{first.isRoom(), second.isRoom()};
    if (const CString obstacle = findObstacle(first, second, areRooms); !obstacle.IsEmpty()) {
        KV_OutputWindowController::instance().error(obstacle);
        return KV_BooleanOutcome::Refused;
    }
    KV_LevelEntity* const parent = findCommonParent(first, second);
    if (!parent) return KV_BooleanOutcome::Refused;

    const CWaitCursor wait;
    KV_BooleanResult result;
    std::unique_ptr<KV_LevelEntityMesh> made = combine(*parent, first, second, areRooms, kind, result);
    if (result.lostExit) { // which has its number among all polygons of the level
        KV_PolygonValidator::instance()->enumeratePolygons(first.getDocument(), nullptr);
        result.error = R_STR("Boolean: Exits would be affected (exit poly %d)",
                             static_cast<int>(result.lostExit->m_index));
    }
    if (!made) {
        KV_OutputWindowController::instance().error(result.error);
        return KV_BooleanOutcome::Failed;
    }
    // From here on the mesh belongs to the level, to which replaceOperands adds it; the plain
    // pointer serves for the message below.
    KV_LevelEntityMesh* const mesh = made.release();
    replaceOperands(*parent, first, second, mesh, result, command);
    if (hasNewGap(result, first, second, kind)) // after all else: the row paints the views at once
        KV_OutputWindowController::instance().warning(
            R_STR("Boolean: There is a gap in %s! Undo this and move the object a little.",
                  mesh->getName().GetString()));
    return KV_BooleanOutcome::Done;
}
