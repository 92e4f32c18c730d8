/*
 * Draws the marks that lie over the entities, such as boxes, outlines, edges and vertex handles,
 * and puts together the text of their labels. The drawing methods first ask the mode manager, the
 * display filter or the document's active picks whether there is anything to show. Lines then go
 * to the drawing helpers in world coordinates, fills go to m_markers as triangles, and point marks
 * are placed by projecting through m_camera, which must be set up for the frame by then.
 * drawBoundingBox also leaves the shortest side of its box in m_smallestBoxExtent, from which the
 * move handles take their size later in the frame.
 */
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/SceneView.h"
#include "kavro/rendering/Overlays.h"
#include "kavro/rendering/Primitives.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/UISphereEntity.h"
#include "scenedoc/geometry/Edge.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/Triangle.h"

#include <algorithm>

static constexpr float thin = 0.1f, thick = 0.2f; // how far lines are pulled out of the surfaces

// Entities without a renderer are passed over. KV_EntityRenderer::isVisible sets the mark back to
// true, so whoever wants to keep a subtree hidden must call this again for each frame.
void KV_RenderingContext::markSubtree(KV_LevelEntity* entity, bool marked) {
    entity->visitTree([&](KV_LevelEntity* below) {
        if (KV_EntityRendererInterface* const renderer = below->getRenderer()) renderer->setMarked(marked);
    });
}

static void boxCorners(M_Vector3d (&corners)[8], const M_Vector3d& min, const M_Vector3d& max) {
    // The three low bits of the number choose between min and max for x, y and z. Corner 5 is
    // binary 101 and so becomes (max.x, min.y, max.z). drawBoxEdges receives the corners in this
    // order.
    for (int corner = 0; corner < 8; ++corner)
        corners[corner] = {corner & 1 ? max.x : min.x, corner & 2 ? max.y : min.y,
                           corner & 4 ? max.z : min.z};
}

// Markers keep the box of their sphere, those with a body their own.
void KV_RenderingContext::getBounds(const KV_LevelEntity* entity, M_Vector3d& min, M_Vector3d& max) {
    const bool isMarker = dynamic_cast<const KV_UISphereEntity*>(entity);
    // A marker's box is relative to its position, which is therefore added; for the rest the
    // offset is zero. A marker at x = 10 with a box from -1 to 1 gets 9 to 11.
    const M_Vector3d place = isMarker ? entity->getWorldPosition() : M_Vector3d();
    min = entity->getBBoxMin() + place;
    max = entity->getBBoxMax() + place;
}

void KV_RenderingContext::drawBoundingBox(const KV_LevelEntity* entity, const G_Color& colour) {
    // Null is allowed, so callers can pass an optional entity directly. Leaving here does not
    // touch m_smallestBoxExtent, which then keeps the value of the box drawn before.
    if (!entity || !KV_ModeMgr::instance().isMainObjectMode() || KV_ModeMgr::instance().isFlying()) return;
    // A prefab that is not editable shows the box of its content, if it has one, in place of its
    // own.
    if (const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(entity);
        prefab && !prefab->isEditable())
        if (prefab->getPrefabContent()) entity = prefab->getPrefabContent();
    M_Vector3d min, max;
    getBounds(entity, min, max);
    const M_Vector3d size = max - min;
    // Stays 0 when the box turns out to be empty, and drawHandles then falls back to its least
    // size.
    m_smallestBoxExtent = 0;
    // Written as a negated comparison so that a length that is not a number is turned away as
    // well.
    if (!(size.length() > 0)) return;
    M_Vector3d corners[8];
    boxCorners(corners, min, max);
    drawBoxEdges(corners, colour, thin);
    // A box of 4 by 2 by 6 leaves 2 here.
    m_smallestBoxExtent = std::min({size.x, size.y, size.z});
}

void KV_RenderingContext::drawBoundingBoxHull(const KV_LevelEntity* entity, const M_Vector3d& min,
                                              const M_Vector3d& max, const G_Color& colour) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    if (!mesh || m_plainRender || !KV_ModeMgr::instance().isMainObjectMode() ||
        !MFC_DisplayFilterDlg::instance().getFilter().BBHulls ||
        !mesh->getMeshProperties().getBoundingBoxHull(entity) || !((max - min).length() > 0))
        return;
    M_Vector3d corners[8];
    boxCorners(corners, min, max);
    // min and max are in the entity's own space. Moving each corner by itself lets the box turn
    // with the entity, where transforming just the two extremes would lose the rotation.
    for (M_Vector3d& corner : corners) corner = entity->worldTransform(corner);
    drawBoxEdges(corners, colour, thin);
}

void KV_RenderingContext::drawPolygonOutline(const KV_Polygon* polygon) {
    const KV_Mesh& mesh = *polygon->getParent();
    const MFC_KavroDoc* const document = m_view->getKavroDoc();
    // A selected polygon is white when it is the active one or in object mode, else yellow; one
    // that is not selected is red in either case.
    const bool white = document->getActivePolygon() == polygon || KV_ModeMgr::instance().isMainObjectMode();
    const G_Color colour = !polygon->selected() ? G_Color(255, 0, 0)
                           : white              ? G_Color(255, 255, 255)
                                                : G_Color(255, 255, 0);

    // While the vertex list is filled, the outline comes from it and the edges and triangles below
    // are not used. The points are local to the mesh and need its world transform.
    if (!polygon->m_vertices.empty()) { // it is being drawn
        std::vector<M_Vector3d> points;
        for (const KV_Vertex* vertex : polygon->m_vertices)
            points.push_back(mesh.worldTransform(vertex->m_local));
        if (polygon->m_pAdditionalPoint) points.push_back(mesh.worldTransform(*polygon->m_pAdditionalPoint));
        for (std::size_t i = 0; points.size() > 1 && i < points.size(); ++i)
            drawPulledLine(points[i], points[(i + 1) % points.size()], colour, thick);
        return;
    }
    for (const KV_Edge& edge : polygon->m_edges)
        drawPulledLine(edge.getWorld(0), edge.getWorld(1), colour, thin);
    // The switch is static and so holds for all meshes at once.
    if (!KV_Mesh::m_bRenderTriangles) return;
    for (const KV_Triangle& triangle : polygon->m_triangles)
        for (int i = 0; i < triangle.size(); ++i)
            drawPulledLine(triangle.getVertex(i), triangle.getVertex((i + 1) % triangle.size()),
                           {0, 192, 128}, thin);
}

void KV_RenderingContext::drawHighlightedEdges(bool first) {
    const MFC_KavroDoc* const document = m_view->getKavroDoc();
    const KV_ModeMgr& modes = KV_ModeMgr::instance();
    const KV_Polygon* const polygon =
        first ? document->getActivePolygon() : document->getActiveSecondaryPolygon();
    const KV_Edge* const current = first ? document->getActiveEdge() : document->getActiveField6();
    if (!polygon || modes.isFlying() || modes.isMainObjectMode()) return;
    for (const KV_Edge& edge : polygon->m_edges) {
        // Edges are told apart by address, so the active edge is recognised only if it is an
        // element of this polygon's own list.
        const bool isCurrent = &edge == current;
        // In build mode just the current edge is shown, in the other modes that get here the whole
        // polygon.
        if (!isCurrent && modes.isMainBuildMode()) continue;
        // The first polygon has yellow edges with the current one red, the second has blue edges
        // with the current one white.
        const G_Color colour = first       ? isCurrent ? G_Color(255, 0, 0) : G_Color(255, 255, 0)
                                     : isCurrent ? G_Color(255, 255, 255)
                                           : G_Color(0, 0, 255);
        drawPulledLine(edge.getWorld(0), edge.getWorld(1), colour, thick);
    }
}

void KV_RenderingContext::drawPendingPoint() {
    const KV_ModeMgr& modes = KV_ModeMgr::instance();
    // In build mode the current mode itself decides through marksPickedPoint whether the point is
    // shown.
    if (modes.isFlying() || modes.isCurrentPortalMode() ||
        (modes.isMainBuildMode() && !modes.getCurrentMode()->marksPickedPoint()))
        return;
    const M_Vector3d* const point = m_view->getKavroDoc()->getActiveVertex();
    M_Vector2 at;
    if (point && findOnScreen(m_camera, *point, at)) drawCrossMark(at, {255, 255, 255});
}

void KV_RenderingContext::drawVertexHandles(KV_LevelEntityTriMesh* mesh) {
    // The triangle must belong to `mesh`, because its vertex numbers are used as indices into that
    // mesh's vertices.
    const KV_TMTriangle* const triangle = m_view->getKavroDoc()->getActiveTriMeshTriangle();
    if (!triangle) return;
    M_Vector3d corners[3];
    for (int i = 0; i < 3; ++i)
        corners[i] =
            mesh->worldTransform(mesh->getVertices()[std::size_t(triangle->m_vertices[i])].m_position);
    for (int i = 0; i < 3; ++i) {
        M_Vector2 at;
        // A corner that cannot be placed on the screen loses just its square; the lines of the
        // triangle are still drawn.
        if (findOnScreen(m_camera, corners[i], at)) drawSquareMark(at, {255, 255, 255});
        drawPulledLine(corners[i], corners[(i + 1) % 3], {255, 255, 0}, thick);
    }
}

void KV_RenderingContext::drawFilledPolygon(const KV_Polygon* polygon, const G_Color& colour) {
    // Null is accepted, so drawRadiosityLight can hand over a light's polygon without asking
    // whether there is one.
    if (!polygon || !m_markers) return;
    for (const KV_Triangle& piece : polygon->m_triangles)
        for (int i = 2; i < piece.size(); ++i)
            m_markers->addTriangle(M_Vector3(piece.getVertex(0)), M_Vector3(piece.getVertex(i - 1)),
                                   M_Vector3(piece.getVertex(i)), colour);
}

void KV_RenderingContext::drawRadiosityLight(const KV_LevelEntityRadiosityLight* light,
                                             const G_Color& colour) {
    drawFilledPolygon(light->getRadiosityPolygon(), colour);
}

// --- labels

static std::string triggerLetters(const KV_TriggerProperties& trigger) {
    std::string letters;
    // The table fixes the order of the letters. Player and bullet together give "(PB) Trigger", no
    // flag at all gives "(-) Trigger".
    const std::pair<bool, char> flags[] = {{trigger.playerTrigger, 'P'}, {trigger.useTrigger, 'U'},
                                           {trigger.enemyTrigger, 'E'},  {trigger.bulletTrigger, 'B'},
                                           {trigger.lookAtTrigger, 'L'}, {trigger.visibilityTrigger, 'V'}};
    for (const auto& [set, letter] : flags)
        if (set) letters += letter;
    return "(" + (letters.empty() ? "-" : letters) + ") Trigger";
}

// Each kind of entity picks its switches in the display filter, where the switch of the group and
// that of the name or type must both be on. An empty result means that no label is drawn.
std::string KV_RenderingContext::getLabel(const KV_LevelEntity* entity) {
    const KV_DisplayFilter& filter = MFC_DisplayFilterDlg::instance().getFilter();
    bool withName = false, withType = false;
    std::string type;
    switch (entity->getEntityId()) {
    case KV_TYPE_MESH:
    case KV_TYPE_TRI_MESH: {
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        // The trigger is asked for first, so a mesh that is both trigger and dynamic is labelled
        // as a trigger. The cast gives null for an entity that is not a KV_LevelEntityMesh, which
        // then goes on to the question whether it is dynamic.
        if (mesh && mesh->isTrigger()) {
            withName = filter.Triggers && filter.TriggersName;
            withType = filter.Triggers && filter.TriggersType;
            type = triggerLetters(*mesh->m_pTriggerProperties);
        } else if (dynamic_cast<const KV_MeshInterface*>(entity)->isDynamic()) {
            withName = filter.DynamicObjects && filter.DynamicObjectsName;
            withType = filter.DynamicObjects && filter.DynamicObjectsType;
            type = "Dynamic";
        }
        break;
    }
    case KV_TYPE_TRIGGER:
        withName = filter.Triggers && filter.TriggersName;
        withType = filter.Triggers && filter.TriggersType;
        type = triggerLetters(static_cast<const KV_LevelEntityTrigger*>(entity)->getTriggerProperties());
        break;
    case KV_TYPE_PORTAL:
        withName = filter.Exits && filter.ExitsName;
        break;
    case KV_TYPE_PREFAB:
        withName = filter.PPNs && filter.PPNNames;
        break;
    case KV_TYPE_FSM:
    case KV_TYPE_WAYPOINT:
    case KV_TYPE_JUMPPOINT:
    case KV_TYPE_ITEM:
    case KV_TYPE_ENEMY:
    case KV_TYPE_FLARE:
        withName = filter.KeyPoints && filter.KeyPointsName;
        withType = filter.KeyPoints && filter.KeyPointsType;
        // Jump points and waypoints have fixed words. The other kinds of this group are cast
        // without a check, so a kind added to these cases must derive from KV_UISphereEntity.
        type = entity->getEntityId() == KV_TYPE_JUMPPOINT ? "Jumppoint"
               : entity->getEntityId() == KV_TYPE_WAYPOINT
                   ? "Waypoint"
                   : static_cast<const KV_UISphereEntity*>(entity)->getSharedDBName();
        break;
    case KV_TYPE_LEVEL:
    case KV_TYPE_DYN_POINTLIGHT:
    case KV_TYPE_POLYGON_GROUP:
    case KV_TYPE_RADIOSITY_LIGHT:
    case KV_TYPE_PREFAB_CONTENT:
    case KV_TYPE_PLAYER:
    case KV_TYPE_AI_NODE:
    case KV_TYPE_VOL_LIGHTING_BOX:
        break;
    }
    std::string label = withName ? std::string(entity->getName()) : "";
    // The space is put in only between two parts: "Door" and "Dynamic" give "Door Dynamic", while
    // a type alone has no space before it.
    if (withType && !type.empty()) label += (label.empty() ? "" : " ") + type;
    return label;
}
