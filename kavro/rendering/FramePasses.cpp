/*
 * Gathers all that a frame shows before it is rendered. collect() empties the queues, sets up
 * rooms and camera, lets the level's renderer walk the tree, and then adds the editor's marks
 * unless the render is plain. The order matters: the walk asks the rooms and the view volume, the
 * marks are projected with the camera, and the handles take their size from the box of the active
 * entity. Commands do not draw by themselves; they store a marked material, prefab type, outline,
 * measured point or handle, which later frames show until it is changed or dropped.
 */
#include "bedrock/Profile.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/SceneView.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/Overlays.h"
#include "kavro/rendering/Primitives.h"
#include "kavro/rendering/RenderingContext.h"
#include "render/drawkit/TextRenderer.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/UISphereEntity.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/Edge.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <set>
#include <utility>
#include <vector>

// The first half of a frame: everybody says what is to be drawn.
void KV_RenderingContext::collect() {
    MFC_KavroDoc& document = *m_view->getKavroDoc();
    KV_Document* const level = document.getDocument();
    const KV_DisplayFilter& filter = MFC_DisplayFilterDlg::instance().getFilter();
    // The queues hold plain pointers to entities and renderers, so nothing from an earlier frame
    // may remain in them.
    m_rendererQueue.clear();
    m_drawn.clear();
    m_boundsQueue.clear();
    m_spriteQueue.clear();
    m_markers->clear();
    for (std::vector<Batch>& left : m_waiting) left.clear(); // by a frame that failed
    m_waitingMaterials.clear();

    // This is worked out from left to right in float, so a font scale of 1 gives 1.6. With 1024 /
    // 640 in brackets it would be an integer division that gives 1.
    m_text->setScale(static_cast<float>(MFC_KavroApp::accessPreferences().getFontScale()) * 1024 / 640);
    m_text->setColor({255, 255, 255});

    // Must precede the walk below, which asks the rooms which children are hidden.
    m_rooms.update(level);
    const KV_Camera& camera = *level->getKVCamera();
    const KV_DocumentPreferences& preferences = *document.getPreferences();
    m_camera.setMatrix({M_Matrix3(camera.getMatrix()), M_Vector3(camera.readPosition())});
    // The field of view is that of a picture of four to three, which the view shows whole: where it is wider
    // it keeps the height, else the width.
    const double aspect = static_cast<double>(m_areaHeight) / m_areaWidth;
    // The preferences take more than can be drawn: with a front plane of 0 nothing hides what is behind it.
    const double fov = std::clamp(preferences.getFOV(), 1.0, 170.0);
    const double front = std::max(preferences.getFrontplane(), 0.01);
    // Dividing by 360 and not 180 gives half the angle in radians: a field of view of 90 degrees
    // has a half width of 1.
    const double halfWidth = std::tan(fov * std::numbers::pi / 360);
    // The aspect is height over width. At four to three it is 0.75 and the angle stays as it was.
    // At sixteen to nine it is 0.5625, so a half width of 1 grows to 1.333 and 90 degrees become
    // about 106. In a narrower view the factor stops at 1.
    m_camera.setFov(static_cast<float>(2 * std::atan(halfWidth * std::max(0.75 / aspect, 1.0))));
    m_camera.setAspectRatio(static_cast<float>(aspect));
    m_camera.setNear(static_cast<float>(front));
    // The back plane stays at least 1 behind the front plane, whatever the preferences say, so the
    // volume has some depth.
    m_camera.setFar(static_cast<float>(std::max(preferences.getBackplane(), front + 1)));
    // Taken once the camera is complete, since isInView tests boxes against it during the walk.
    m_viewVolume = m_camera.getViewVolume();

    if (!m_plainRender) {
        if (filter.Grid) document.getGrid()->draw();
        // Rows and columns are exchanged. For a rotation this is the inverse, so the little axes
        // show how the world lies as seen from the camera.
        M_Matrix3d axes;
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j) axes[i][j] = camera.getMatrix()[j][i];
        drawAxes2D(axes, {40, m_camera.getScreenSize().y - 40}, 32);
    }
    {
        const R_Profile profile("Prerender");
        if (KV_EntityRendererInterface* const renderer = document.accessLevel()->getRenderer())
            renderer->isVisible();
    }
    // The marks below are for the editor alone.
    if (m_plainRender) return;
    highlightActiveEntity(); // or forget what the mouse was over, when that is gone
    if (m_modeHook) m_modeHook->drawOutline(*this);
    drawHiddenRoomBoxes();
    drawSelectionBoxes();
    drawRadiosityMarks();
    drawUngroupedBoxes();
    drawLocators();
    drawMeasuredPoint();
    // Comes after highlightActiveEntity, whose boxes set m_smallestBoxExtent.
    drawHandles();
    // Moves go into keyframes.
    if (KV_EditSettings::instance().getAnimate()) drawFrame2D(4, {255, 0, 0});
}

void KV_RenderingContext::queueRenderer(KV_EntityRendererInterface* renderer, float distance) {
    m_rendererQueue.push_back({renderer, distance});
}
// Position and radius are stored as they are now. For a light box the radius is the way from its
// position to its far corner: an offset of (3, 4, 0) gives 5.
void KV_RenderingContext::addDrawn(KV_LevelEntity* entity) {
    double radius = entity->getBoundingRadius();
    // Boxes of light keep none.
    if (entity->getEntityId() == KV_TYPE_VOL_LIGHTING_BOX)
        radius = (entity->getBBoxMax() - entity->getWorldPosition()).length();
    m_drawn.push_back({entity, entity->getWorldPosition(), radius});
}
void KV_RenderingContext::queueBounds(const KV_LevelEntity* entity, const G_Color& colour) {
    m_boundsQueue.push_back({entity, colour});
}
void KV_RenderingContext::queueSprite(const M_Vector3& position, float size, const G_Color& colour,
                                      KV_RenderTexture* texture) {
    m_spriteQueue.push_back({position, size, colour, texture});
}

void KV_RenderingContext::highlightActiveEntity() {
    MFC_KavroDoc& document = *m_view->getKavroDoc();
    // Has to happen before the active entity is read, or the pointer could lead to something
    // already deleted.
    if (!document.getActivePick().isAlive()) document.clearActive(false);
    const KV_LevelEntity* const entity = document.getActiveEntity();
    if (!entity) return drawPendingPoint();
    drawBoundingBox(entity, {0, 255, 0});
    // Lines run to the entities that the messages address. Messages without a target, or to the
    // entity itself, have no line to show.
    if (entity->hasFSM() && KV_ModeMgr::instance().isMainObjectMode())
        entity->getFSM()->forEachMessage([&](const E_FSM::Message& message) {
            if (const KV_LevelEntity* const target = message.m_pTarget; target && target != entity)
                drawPulledLine(entity->getWorldPosition(), target->getWorldPosition(), {255, 255, 0}, 0.1f);
        });
    const KV_LevelEntity* parent = entity->getParent();
    // Where the parent is the content of a prefab, the box belongs to the node above it. The level
    // itself gets none.
    if (parent && parent->getEntityId() == KV_TYPE_PREFAB_CONTENT) parent = parent->getParent();
    if (parent && parent->getEntityId() != KV_TYPE_LEVEL) drawBoundingBox(parent, {255, 128, 128});
    // May be null, which drawBoundingBox ignores. When there is one, it is the last box drawn here
    // and so decides the size of the handles.
    drawBoundingBox(document.getActivePortalEntity(), {255, 255, 255});
    if (document.getActivePolygon() && entity->getEntityId() == KV_TYPE_MESH) drawHighlightedEdges(true);
    if (document.getActiveSecondaryPolygon() && entity->getEntityId() == KV_TYPE_PREFAB)
        drawHighlightedEdges(false);
    // The document is asked again because `entity` is const, while drawVertexHandles takes a mesh
    // that is not.
    if (auto* const mesh = dynamic_cast<KV_LevelEntityTriMesh*>(document.getActiveEntity()))
        drawVertexHandles(mesh);
    drawPendingPoint();
    // Those of a marker reach out of its ball.
    const auto* const marker = dynamic_cast<const KV_UISphereEntity*>(entity);
    // The rotation is scaled by this length: a marker with radius 0.5 gets axes of length 2,
    // anything without a ball gets 1.
    const double length = marker ? 1 + 2 * marker->getRadius() : 1;
    drawAxes3D(entity->getWorldPosition(), entity->getWorldRotation() * length);
}

void KV_RenderingContext::drawHiddenRoomBoxes() {
    if (!MFC_DisplayFilterDlg::instance().getFilter().ShowBB || m_rooms.isInsideCurrentRoom()) return;
    // Hidden by the room logic but not switched off by the user: only such rooms get a box.
    for (const KV_LevelEntity* room : m_view->getKavroDoc()->getLevel()->getTopLevelChildren())
        if (m_rooms.isHidden(room) && room->isVisible()) queueBounds(room, {32, 32, 32});
}

void KV_RenderingContext::drawSelectionBoxes() {
    const KV_ModeMgr& modes = KV_ModeMgr::instance();
    if (!modes.isMainObjectMode()) return;
    const G_Color colour = modes.isFlying() ? G_Color(0, 36, 0) : G_Color(0, 48, 0);
    const KV_Document& level = *m_view->getKavroDoc()->getDocument();
    const double reach = MFC_KavroApp::accessPreferences().getDistanceHidingOffset();
    const M_Vector3d eye = level.getKVCamera()->readPosition();
    // With up to 50 selected entities each gets its box, apart from the kinds skipped below. From
    // 51 on, only those directly below the level or nearer than the hiding distance do, which
    // limits the number of boxes.
    const bool many = level.getSelection()->getCount() > 50;
    for (const KV_LevelEntity* entity : level.getSelection()->getEntities()) {
        const int kind = entity->getEntityId();
        // These kinds may well be selected, but get no box in this pass.
        if (kind == KV_TYPE_LEVEL || KV_isVirtualNode(kind) || kind == KV_TYPE_PREFAB_CONTENT ||
            kind == KV_TYPE_PREFAB)
            continue;
        M_Vector3d min, max;
        getBounds(entity, min, max);
        const M_Vector3d centre = (min + max) / 2;
        if (!many || entity->getParent() == level.getLevel() || (eye - centre).length() < reach)
            queueBounds(entity, colour);
    }
}

void KV_RenderingContext::drawRadiosityMarks() {
    const KV_Selection& selection = *m_view->getKavroDoc()->getDocument()->getSelection();
    // Texture mode shows the marks for any selection. Elsewhere the filter must ask for radiosity
    // lights and exactly one entity must be selected.
    if (!KV_ModeMgr::instance().isMainTextureMode() &&
        !(MFC_DisplayFilterDlg::instance().showRadiosityLights() && selection.getCount() == 1))
        return;
    for (const KV_LevelEntity* entity : selection.getEntities()) {
        if (!entity->isVisible()) continue;
        if (const auto* const group = dynamic_cast<const KV_LevelEntityPolygonGroup*>(entity))
            for (const KV_Polygon* polygon : group->getSorted()) drawFilledPolygon(polygon, {0, 0, 32});
        if (const auto* const light = dynamic_cast<const KV_LevelEntityRadiosityLight*>(entity))
            drawRadiosityLight(light, {32, 32, 0});
    }
}

void KV_RenderingContext::drawUngroupedBoxes() {
    if (!MFC_DisplayFilterDlg::instance().getFilter().Ungrouped) return;
    for (const KV_LevelEntity* child : m_view->getKavroDoc()->getLevel()->getTopLevelChildren()) {
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(child);
        // A room is left out together with everything below it, as its tree is not visited.
        if (mesh && mesh->isRoom()) continue;
        child->visitTree([&](const KV_LevelEntity* entity) {
            if (entity->getEntityId() != KV_TYPE_PREFAB_CONTENT) queueBounds(entity, {32, 0, 0});
        });
    }
}

// The middle of each polygon and triangle that has the material now: surfaces are painted, moved and deleted.
static std::vector<M_Vector3d> findSurfaces(const KV_KavroLevel& level, const KV_Material* material) {
    std::vector<M_Vector3d> places;
    level.visitTree([&](const KV_LevelEntity* entity) {
        if (const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity))
            for (const KV_Polygon& polygon : mesh->m_polygons)
                if (polygon.getMaterial() == material) polygon.getCenter(places.emplace_back());
        if (const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity))
            for (const KV_TMTriangle& triangle : mesh->getTriangles()) {
                if (triangle.getMaterial() != material) continue;
                M_Vector3d sum;
                for (const int vertex : triangle.m_vertices)
                    sum += mesh->getVertices()[std::size_t(vertex)].m_position;
                // The mean is taken in the mesh's own space and transformed once: corners (0, 0,
                // 0), (3, 0, 0) and (0, 3, 0) give (1, 1, 0) before the transform.
                places.push_back(mesh->worldTransform(sum / 3));
            }
    });
    return places;
}

static std::vector<M_Vector3d> findPrefabs(const KV_KavroLevel& level, const R_StringI& type) {
    std::vector<M_Vector3d> places;
    // The whole tree is searched, so prefabs that lie below other entities are found as well.
    level.visitTree([&](const KV_LevelEntity* entity) {
        const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(entity);
        if (prefab && prefab->getPrefabType() == type) places.push_back(prefab->getWorldPosition());
    });
    return places;
}

void KV_RenderingContext::drawLocators() {
    std::vector<M_Vector3d> places;
    const KV_KavroLevel& level = *m_view->getKavroDoc()->getLevel();
    if (MFC_DisplayFilterDlg::instance().getFilter().LocatorIcons) {
        // At most one of the two is set, because markMaterialUsers and markPrefabs each clear the
        // other's mark.
        if (m_markedMaterial) places = findSurfaces(level, m_markedMaterial);
        if (!m_markedPrefabs.empty()) places = findPrefabs(level, m_markedPrefabs);
    }
    // Of those that cover each other one is enough: common materials are in thousands of places.
    std::set<std::pair<int, int>> taken;
    for (const M_Vector3d& place : places) {
        constexpr float spot = 8;
        M_Vector2 at;
        // The screen is divided into cells of 8 by 8 pixels and the first place in a cell keeps
        // it: x = 17 and x = 23 share cell 2, while 24 falls into cell 3. A place that is not on
        // the screen is sorted out first and takes no cell.
        if (findOnScreen(m_camera, place, at) &&
            taken.emplace(static_cast<int>(at.x / spot), static_cast<int>(at.y / spot)).second)
            queueSprite(M_Vector3(place), 24, {255, 255, 255}, m_crossHair.get());
    }
    // The remainder joins the last corner to the first. An empty outline never enters the loop, so
    // there is no division by zero.
    for (std::size_t i = 0; i < m_highlightedOutline.size(); ++i)
        drawPulledLine(m_highlightedOutline[i], m_highlightedOutline[(i + 1) % m_highlightedOutline.size()],
                       {255, 0, 255}, 0.2f);
}

// --- marks of commands

void KV_RenderingContext::renderSelection(bool show, int axis, const M_Vector3d& position,
                                          const M_Matrix3d& frame) {
    // Only stored here; drawHandles shows it in each frame that is not plain until a call with
    // `show` false.
    m_handles = {show, axis, position, frame};
}

// Three axes, and a square in each plane between two of them.
void KV_RenderingContext::drawHandles() {
    if (!m_handles.shown) return;
    static constexpr G_Color colours[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
    const M_Matrix3d& frame = m_handles.frame;
    // The least size of 2 keeps the handles visible on flat or empty boxes, whose shortest side
    // may be 0.
    const double size = std::max(m_smallestBoxExtent, 2.0);
    for (int i = 0; i < 3; ++i) {
        const bool chosen = i == m_handles.axis;
        // The chosen axis has the full length and a wider tip. With a size of 6 it is 6 long and
        // the other two are 3.
        const double length = chosen ? size : size / 2, width = chosen ? 0.15 : 0.05;
        // Both directions are normalised, so a scaled frame does not change the lengths. The side
        // is the next axis in turn: y for x, z for y and x for z.
        const M_Vector3d axis = M_Vector3d(frame[i]).normalizeSafe(),
                         side = M_Vector3d(frame[(i + 1) % 3]).normalizeSafe();
        const M_Vector3d end = m_handles.position + axis * length;
        drawPulledLine(m_handles.position, end, colours[i], 0.1f);
        // Two short strokes lead back from the end, one to each side, and form the tip of an
        // arrow.
        for (const double sign : {1.0, -1.0})
            drawPulledLine(end, end - axis * 0.3 + side * (sign * width * 2), colours[i], 0.1f);
    }
}

// A null entity turns the mark off.
void KV_RenderingContext::setMeasuredPoint(const KV_LevelEntity* entity, const M_Vector3d& position) {
    m_measuredEntity = const_cast<KV_LevelEntity*>(entity);
    m_measuredPoint = position;
}

void KV_RenderingContext::drawMeasuredPoint() {
    if (!m_measuredEntity) return;
    const double distance = (m_view->getKavroDoc()->getCamera()->readPosition() - m_measuredPoint).length();
    // When the camera comes this close, the point is forgotten for good and does not return on
    // moving away.
    if (distance < 0.2) {
        m_measuredEntity = nullptr;
        return;
    }
    queueSprite(M_Vector3(m_measuredPoint), 36, {255, 255, 255}, m_crossHair.get());
    M_Vector2 at;
    if (!findOnScreen(m_camera, m_measuredPoint, at)) return;
    char text[64];
    // The number in brackets is the id of the entity's kind. A distance of 12.3456 and an id of 7
    // read "12.346 (7)".
    std::snprintf(text, sizeof text, "%.3lf (%d)", distance, m_measuredEntity->getEntityId());
    const M_Vector2 screen = m_camera.getScreenSize();
    // The text position is a fraction of the screen, shifted by 30 pixels from the mark. On a
    // screen of 800 by 600 a mark at (400, 330) has its text at (0.5, 0.5).
    m_text->drawText(M_Vector2(at.x / screen.x, (at.y - 30) / screen.y), text, R::TextRenderer::Center);
}

// The corners are copied, so the outline does not depend on the polygon afterwards, and does not
// follow it when it moves. Null removes the outline.
void KV_RenderingContext::setHighlightedPolygon(const KV_Polygon* polygon) {
    m_highlightedOutline.clear();
    if (polygon)
        for (const KV_Edge& edge : polygon->m_edges) m_highlightedOutline.push_back(edge.getWorld(0));
}

// Null ends the marking. drawLocators searches the level again in each frame, so the marks follow
// later changes of the surfaces.
void KV_RenderingContext::markMaterialUsers(KV_Material* material) {
    m_markedMaterial = material;
    m_markedPrefabs.clear();
}

// An empty type ends the marking.
void KV_RenderingContext::markPrefabs(const R_StringI& type) {
    m_markedMaterial = nullptr;
    m_markedPrefabs = type;
}
