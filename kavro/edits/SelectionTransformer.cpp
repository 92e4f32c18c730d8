/*
 * Moves, turns or places the selected entities by working out each result afresh from saved
 * transforms, so that repeated calls during a drag do not add up. prepare() has to come first: it
 * takes over the record and the selection on which the others work. move() and rotate() hand
 * transform() a function that gives the change in the parent's space, and apply() writes that to
 * the entity or, when only the pivot is edited, to the mesh's own space. The free functions at the
 * end tell whether rooms may move, and why not.
 */
#include "kavro/edits/SelectionTransformer.h"

#include "kavro/edits/SelectionUtils.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>

KV_SelectionTransformer& KV_SelectionTransformer::instance() {
    static KV_SelectionTransformer transformer;
    return transformer;
}

void KV_SelectionTransformer::prepare(const std::shared_ptr<KV_SavedTransforms>& saved) {
    m_saved = saved;
    m_angle = 0;
    m_selection = KV_SelectionUtils::withPrefabContents(*MFC_KavroDoc::getActive()->accessSelection());
    // A record that has entries keeps them as the base of the operation, while the angle and the
    // selection start anew even then.
    if (!saved->empty()) return;
    std::vector<KV_LevelEntity*> entities;
    // Children that are not selected are recorded, too, but transform() passes over them because
    // m_selection does not hold them.
    m_selection.getListOfNonSelectedChildren(entities);
    entities.insert(entities.end(), m_selection.getEntities().begin(), m_selection.getEntities().end());
    for (KV_LevelEntity* entity : entities) saved->emplace_back(entity);
}

// The corner that the mouse is nearest to, of the face under it. Markers have none.
static std::optional<M_Vector3d> findPickedCorner(const MFC_KavroDoc& document) {
    const KV_Edge* const edge =
        document.getActiveEdge() ? document.getActiveEdge() : document.getActiveField6();
    if (edge) return edge->getWorld(document.getActivePickElement());
    std::optional<M_Vector3d> nearest;
    for (const KV_LevelEntity* entity : {document.getActiveEntity(), document.getActivePortalEntity()}) {
        const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity);
        // The cast gives null for a null pointer, so a missing entity is passed over like one that
        // is no triangle mesh.
        if (!mesh || !document.getActiveTriMeshTriangle()) continue;
        const M_Vector3d& point = *document.getActiveVertex();
        for (const int corner : document.getActiveTriMeshTriangle()->m_vertices) {
            const M_Vector3d at =
                mesh->worldTransform(mesh->getVertices()[static_cast<std::size_t>(corner)].m_position);
            if (!nearest || (at - point).lengthSquared() < (*nearest - point).lengthSquared()) nearest = at;
        }
    }
    return nearest;
}

// The mouse may lie beside what is selected, as when that has turned away from under it. Then the corners of
// that count, too: those of a floor may be far away.
static M_Vector3d findNearestCorner(const MFC_KavroDoc& document, const M_Vector3d& picked) {
    const M_Vector3d eye = document.getCamera()->readPosition();
    const M_Vector3d ray = (*document.getActiveVertex() - eye).normalizeSafe();
    M_Vector3d nearest = picked;
    const auto offer = [&](const M_Vector3d& corner) {
        // Near means a small angle to the mouse ray as seen from the eye, whatever the distance. A
        // corner 2 degrees off (cosine 0.9994) beats one 5 degrees off (0.9962), even if it is
        // much farther away.
        if ((corner - eye).normalizeSafe().dot(ray) > (nearest - eye).normalizeSafe().dot(ray))
            nearest = corner;
    };
    for (const KV_LevelEntity* entity : document.accessSelection()->getEntities()) {
        if (const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity))
            for (const KV_Vertex& corner : mesh->m_vertices) offer(corner.m_world);
        else
            offer(entity->getWorldPosition());
    }
    return nearest;
}

M_Vector3d KV_SelectionTransformer::choosePivot() {
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    if (KV_EditSettings::instance().getRotateAroundVertex())
        if (const std::optional<M_Vector3d> corner = findPickedCorner(document))
            return document.getActiveEntity()->selected() ? *corner : findNearestCorner(document, *corner);
    // Also reached when the setting asks for a corner but there is none. With nothing under the
    // mouse the pivot is a default vector.
    return document.getActiveEntity() ? document.getActiveEntity()->getWorldPosition() : M_Vector3d();
}

static void apply(const KV_SavedTransform& saved, const M_Matrix4x3d& change) {
    const KV_EditSettings& settings = KV_EditSettings::instance();
    // When only the pivot is edited, entities that are no KV_Mesh stay as they are.
    if (!settings.getEditPivotOnly())
        saved.place(change, settings.getAnimate());
    else if (auto* const mesh = dynamic_cast<KV_Mesh*>(saved.entity))
        mesh->changeSpaceExplicit(saved.placement * change);
}

template <class Function> void KV_SelectionTransformer::transform(Function&& changeFor) const {
    for (const KV_SavedTransform& saved : *m_saved) {
        // Only the topmost selected entities get a change. With a room and a lamp directly in it
        // selected, the lamp is skipped, as its parent carries it along; otherwise it would go
        // twice as far.
        const KV_LevelEntity* const parent = saved.entity->getParent();
        if (!parent || !m_selection.isInSelection(saved.entity) || m_selection.isInSelection(parent))
            continue;
        apply(saved, changeFor(saved, *parent));
    }
}

void KV_SelectionTransformer::move(const M_Vector3d& worldOffset) const {
    transform([&](const KV_SavedTransform&, const KV_LevelEntity& parent) {
        return M_Matrix4x3d({}, parent.vectorWorldToObject(worldOffset));
    });
}

void KV_SelectionTransformer::rotate() const {
    const bool inGridSpace = KV_EditSettings::instance().getGridCoordinateSpace();
    transform([&](const KV_SavedTransform& saved, const KV_LevelEntity& parent) {
        // In grid space m_axis is a world direction and is brought into the parent's space.
        // Otherwise it is an axis of the entity itself, and the saved rotation takes it there.
        const M_Vector3d axis =
            inGridSpace ? parent.vectorWorldToObject(m_axis) : m_axis * saved.placement.rotation;
        const M_Vector3d pivot = parent.worldToObject(m_pivot);
        // Animations turn the shorter way round, and half a turn has none. A keyframe stays a hair below it,
        // and is reached the way it was turned.
        const bool isAnimated = KV_EditSettings::instance().getAnimate() && saved.keyframes.size() > 1;
        M_Matrix3d turn;
        // Half a turn comes out about 3e-6 radians short. A float near pi has steps of about
        // 2.4e-7, so the difference survives the cast.
        turn.makeRotation(axis, static_cast<float>(isAnimated ? m_angle * (1 - 1e-6) : m_angle));
        // The translation keeps the pivot where it is. With the pivot at (2, 0, 0), half a turn
        // about y takes it to (-2, 0, 0), and the translation of (4, 0, 0) brings it back.
        return M_Matrix4x3d(turn, pivot - pivot * turn);
    });
}

void KV_SelectionTransformer::place(const KV_LevelEntity* entity, const M_Matrix4x3d& placement) const {
    // The entity must be in the record that prepare() took over.
    const KV_SavedTransform& saved = *std::ranges::find(*m_saved, entity, &KV_SavedTransform::entity);
    M_Matrix3d turn; // none at all where only the position changes
    if (placement.rotation != saved.placement.rotation)
        turn = M_Matrix3d(saved.placement.rotation).invert() * placement.rotation;
    // This is the change that leads from the saved place to the wanted one: the saved translation,
    // turned and then shifted by it, gives the new translation. From (1, 0, 0) to (3, 0, 0)
    // without a turn it is (2, 0, 0).
    apply(saved, {turn, placement.translation - saved.placement.translation * turn});
}

bool mayMoveRooms(const KV_Selection& moved) {
    if (MFC_KavroApp::accessPreferences().mayBreakPortals()) return true;
    // One exit that leads to a mesh outside of the moved ones is enough to refuse. An empty
    // selection may move.
    return std::ranges::none_of(moved.getEntities(), [&](const KV_LevelEntity* entity) {
        const auto* const mesh = dynamic_cast<const KV_Mesh*>(entity);
        return mesh &&
               std::any_of(mesh->m_polygons.begin(), mesh->m_polygons.end(), [&](const auto& polygon) {
                   return polygon.isExitPolygon() && !moved.isInSelection(polygon.getExitDestinationMesh());
               });
    });
}

bool mayMoveSelectedRooms() { return mayMoveRooms(*MFC_KavroDoc::getActive()->accessSelection()); }

bool mayMoveWithAllBelow(KV_LevelEntity* entity) {
    // A selection of its own lets rooms below the entity count as moving together, so exits
    // between them do not matter.
    KV_Selection moved;
    moved.addSubTrees(true, entity);
    return mayMoveRooms(moved);
}

const char* whySelectedRoomsStay() {
    return MFC_KavroDoc::getActive() && !mayMoveSelectedRooms() ? whyRoomsStay : "";
}

const char* whySelectionDoesNotTurn() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const bool lacksCentre =
        document && document->accessSelection()->getCount() > 0 && !document->getActiveEntity();
    // The missing centre is reported before any joined rooms.
    return lacksCentre ? "Point at the object about which the selection is to turn or grow."
                       : whySelectedRoomsStay();
}

bool canTransformSelection() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->accessSelection()->getCount() > 0 && document->getActiveEntity() &&
           !document->accessSelection()->isInSelection(document->getLevel()) && mayMoveSelectedRooms();
}
