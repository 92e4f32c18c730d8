#include "kavro/geometrytools/PortalMode.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/MeshRepair.h"
#include "kavro/edits/PropertyUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SelectionUndo.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/Overlays.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Edge.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>
#include <utility>

KV_PortalMode::KV_PortalMode() : KV_MainMode(Portal, 212, "Portal Mode"), KV_MouseHandler(212) {}
KV_PortalMode::~KV_PortalMode() { KV_EscapeManager::instance().removeObserver(this); }

void KV_PortalMode::enter() {
    KV_MainMode::enter();
    KV_ModeMgr::instance().setMouseHandler(this);
    if (const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
        document && document->getRenderingContext())
        document->getRenderingContext()->setModeRenderHook(this);
    reset();
}

void KV_PortalMode::leave() {
    endDrawing();
    if (const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
        document && document->getRenderingContext())
        document->getRenderingContext()->setModeRenderHook(nullptr);
    KV_ModeMgr::instance().setMouseHandler(nullptr);
    KV_MainMode::leave();
}

void KV_PortalMode::reset() {
    m_candidateValid = m_drawing = false;
    m_mesh = nullptr;
    m_gridPoint = m_candidate = {};
    m_points.clear();
}

// However the outline ended, Escape no longer belongs to it.
void KV_PortalMode::endDrawing() {
    if (KV_SelectionUndo* const undo = std::exchange(m_selectionUndo, nullptr)) undo->destroy();
    KV_EscapeManager::instance().removeObserver(this);
    reset();
}

void KV_PortalMode::onEscape() {
    if (KV_SelectionUndo* const undo = std::exchange(m_selectionUndo, nullptr)) undo->undo();
    MFC_KavroDoc* const document = m_document;
    endDrawing();
    if (document) document->UpdateAllViews(nullptr);
}

void KV_PortalMode::onDelete() {
    if (!m_points.empty()) m_points.pop_back();
}

void KV_PortalMode::onMouseMove(unsigned, int, int) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    document->pickActiveElement(); // the view leaves that to who has the mouse
    m_gridPoint = document->getGrid()->getCursorPoint();
    updateCandidate();
}

// Where the edge under the mouse crosses the grid.
void KV_PortalMode::updateCandidate() {
    m_candidateValid = false;
    m_candidate = m_gridPoint;
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(document.getActiveEntity());
    const KV_Polygon* const polygon = document.getActivePolygon();
    const KV_Edge* const edge = document.getActiveEdge();
    if (!mesh || mesh->isDynamic() || !polygon || !edge || (m_drawing && mesh != m_mesh)) return;
    const KV_Grid& grid = *document.getGrid();
    if (grid.distance(edge->getWorld(0)) < 0.01 && grid.distance(edge->getWorld(1)) < 0.01) return;

    const M_Plane3d plane(mesh->vectorWorldToObject(grid.normal), mesh->worldToObject(grid.origin));
    const M_Vector3d along = edge->getLocal(1) - edge->getLocal(0);
    const double towards = plane.normal.dot(along);
    if (towards == 0) return;
    const M_Vector3d point =
        edge->getLocal(0) +
        along * ((plane.normal.dot(plane.origin) - plane.normal.dot(edge->getLocal(0))) / towards);
    m_candidate = mesh->worldTransform(point);
    const bool within =
        polygon->isExitPolygon() ? polygon->pointSkinsPolygon(point) : polygon->vertexIsInPolygon(point);
    m_candidateValid = within && std::find(m_points.begin(), m_points.end(), point) == m_points.end();
}

bool KV_PortalMode::addPoint() {
    const M_Vector3d point = m_mesh->worldToObject(m_candidate);
    if (!m_candidateValid || (!m_points.empty() && (point - m_points.back()).length() < 0.0001)) {
        playRefuseSound();
        return false;
    }
    m_points.push_back(point);
    return true;
}

void KV_PortalMode::onMouseButton(UINT message, unsigned, int, int) {
    if (m_drawing) {
        if (message == WM_LBUTTONDOWN) addPoint();
        if (message == WM_RBUTTONDOWN) createPortal();
        return;
    }
    if (message != WM_LBUTTONDOWN) return;
    m_document = MFC_KavroDoc::getActive();
    if (!m_document) return;
    m_gridPoint = m_document->getGrid()->getCursorPoint();
    updateCandidate();
    if (!m_candidateValid) return playRefuseSound();
    m_mesh = dynamic_cast<KV_LevelEntityMesh*>(m_document->getActiveEntity());
    const KV_Grid& grid = *m_document->getGrid();
    m_cameraSide = (grid.origin - m_document->getCamera()->readPosition()).dot(grid.normal) > 0;
    if (!addPoint()) return;
    m_selectionUndo = createSelectionUndo();
    m_document->accessSelection()->clear();
    m_drawing = true;
    KV_EscapeManager::instance().addObserver(this);
}

bool KV_PortalMode::createPortal() {
    if (!m_mesh || m_points.size() < 3) {
        playRefuseSound();
        return false;
    }
    const char* refusal = nullptr;
    std::vector<KV_Polygon*> crossed;
    if (m_mesh->exitHangs(m_points, crossed)) refusal = "You have modeled a dangling exit. Aborting...";
    for (std::size_t i = 0; !refusal && i < m_points.size(); ++i) {
        const M_Vector3d &a = m_points[i], &b = m_points[(i + 1) % m_points.size()];
        for (const KV_Polygon* polygon : crossed)
            if (polygon->isExitPolygon() &&
                (polygon->edgeRunsInPolygon(a, b - a) ||
                 (polygon->vertexIsInPolygon(a) && polygon->vertexIsInPolygon(b))))
                refusal = "Cannot create an exit edge within or touching another exit! (2)";
    }
    // Exits that the outline only touches stay as they are.
    std::erase_if(crossed, [](const KV_Polygon* polygon) { return polygon->isExitPolygon(); });

    if (refusal)
        AfxMessageBox(refusal);
    else
        cut(crossed);
    endDrawing();
    m_document->clearActive(true);
    m_document->accessSelection()->clear();
    m_document->notifyDocObservers(nullptr);
    m_document->accessSelection()->notifyObservers(nullptr);
    if (!refusal) {
        m_document->SetModifiedFlag(TRUE);
        m_document->setAutosavePending(true);
    }
    return !refusal;
}

void KV_PortalMode::cut(std::vector<KV_Polygon*>& crossed) {
    KV_LevelEntityMesh* const mesh = m_mesh;
    KV_Grid& grid = *m_document->getGrid();
    M_Vector3d normal = mesh->vectorWorldToObject(grid.normal), origin = mesh->worldToObject(grid.origin);
    if (normal.maxNorm() > 0.9999) s_snapPlane(normal, origin);
    const M_Plane3d plane(normal, origin);
    float tolerance = 0;
    const bool weld = askWeldTolerance(tolerance);

    const KV_UndoScope step(m_document->getUndoStack(), nullptr);
    KV_UndoStack& undo = *m_document->getUndoStack();

    // Properties first: a mesh with an exit counts in the game, and things collide with it.
    if (!mesh->getGeneralProperties().gameplayCritical) {
        KV_GeneralEntityPropertiesUndo* const general = createGeneralEntityPropertiesUndo();
        general->entity = mesh;
        general->properties = mesh->getGeneralProperties();
        mesh->accessGeneralProperties()->gameplayCritical = true;
        undo.push(general);
    }
    KV_MeshProperties properties = mesh->getMeshProperties();
    properties.collisions = properties.bulletCollisions = properties.characterCollisions = true;
    if (!(properties == mesh->getMeshProperties())) {
        KV_MeshPropertiesUndo* const old = createMeshPropertiesUndo();
        old->entity = mesh;
        old->properties = mesh->getMeshProperties();
        mesh->setMeshProperties(properties);
        undo.push(old);
    }

    KV_MeshChangeUndo* const meshUndo = createMeshChangeUndo(mesh);
    KV_DeleteEntitySelectionUndo* const removedLights = createDeleteEntitySelectionUndo();
    KV_CreateEntityUndo *const newLights = createCreateEntityUndo(), *const newPortals =
                                                                         createCreateEntityUndo();

    for (KV_Polygon* polygon : crossed) {
        KV_LevelEntityRadiosityLight* const light = polygon->getRadiosityLight();
        std::vector<KV_Polygon*> front, back;
        polygon->split(plane, mesh, &front, &back, true);
        front.insert(front.end(), back.begin(), back.end());
        if (light) {
            for (KV_Polygon* part : front) {
                auto* const copy = static_cast<KV_LevelEntityRadiosityLight*>(light->clone());
                newLights->addEntity(copy);
                mesh->add(copy, true);
                copy->setRadiosityPolygon(part);
            }
            mesh->remove(light);
            removedLights->addRelation(light, mesh);
        }
        const std::set<KV_LevelEntityPolygonGroup*> groups = polygon->m_groups;
        for (KV_LevelEntityPolygonGroup* group : groups)
            for (KV_Polygon* part : front) group->addPolygon(part);
        mesh->deletePolygon(polygon);
    }

    KV_Polygon *const near = mesh->addPolygon(), *const far = mesh->addPolygon();
    near->createExitPolygon(m_points, true, m_cameraSide, grid);
    far->createExitPolygon(m_points, false, m_cameraSide, grid);
    near->m_pExitDestination = far;
    far->m_pExitDestination = near;
    near->m_type = far->m_type = KV_Polygon::PT_EXIT;
    KV_LevelEntityPortal* portals[2];
    for (KV_LevelEntityPortal*& portal : portals) {
        portal = static_cast<KV_LevelEntityPortal*>(
            KV_EntityFactory::instance()->createEntity(KV_TYPE_PORTAL, m_document->getDocument()));
        newPortals->addEntity(portal);
    }
    portals[0]->setPortalPolygon(near);
    portals[1]->setPortalPolygon(far);
    mesh->invalidateObject(true);
    KV_PolygonValidator::instance()->enumeratePolygons(m_document->getDocument(), nullptr);

    undo.push(meshUndo);
    undo.push(newLights);
    undo.push(removedLights);

    std::vector<KV_Polygon*> first, second;
    std::vector<KV_LevelEntityMesh*> results{mesh};
    if (!mesh->separated(near, first, second)) {
        mesh->add(portals[0], true);
        mesh->add(portals[1], true);
        undo.push(newPortals);
    } else {
        // The portals hang in the old mesh while its children are handed over.
        mesh->add(portals[0], true);
        mesh->add(portals[1], true);
        undo.push(newPortals);
        KV_VirtualNodeParentChildRelationUndo* const nodes = createVirtualNodeParentChildRelationUndo();
        std::vector<KV_LevelEntity*> others;
        for (KV_LevelEntity* child : mesh->getChildren())
            if (!KV_isVirtualNode(child->getEntityId())) others.push_back(child);

        KV_LevelEntity* const parent = mesh->getParent();
        const auto [one, two] = mesh->separate(near, first, second, grid.getResolution());
        results = {static_cast<KV_LevelEntityMesh*>(one), static_cast<KV_LevelEntityMesh*>(two)};
        KV_CreateEntityUndo* const meshes = createCreateEntityUndo();
        for (KV_LevelEntityMesh* part : results) meshes->addEntity(part);
        reattachSeparatedChildren(nodes, {{results[0], first}, {results[1], second}}, mesh);

        KV_ParentChildRelationUndo* const relations = createParentChildRelationUndo();
        for (KV_LevelEntity* child : others) {
            KV_LevelEntity* const to = canParentTo(results[0], child) ? results[0]
                                       : canParentTo(results[1], child)
                                           ? results[1]
                                           : static_cast<KV_LevelEntity*>(m_document->accessLevel());
            relations->addRelation(child, mesh);
            to->add(child, true);
        }
        KV_DeleteEntitySelectionUndo* const old = createDeleteEntitySelectionUndo();
        parent->remove(mesh);
        old->addRelation(mesh, parent);
        // Undone from the last one on: the old mesh comes back first and takes its children again.
        undo.push(meshes);
        undo.push(nodes);
        undo.push(relations);
        undo.push(old);
    }
    if (weld)
        for (KV_LevelEntityMesh* result : results) fixMeshGeometry(result, tolerance);
    if (results.size() > 1)
        KV_OutputWindowController::instance().print("Create Portal : Mesh was separated into two.");
}

void KV_PortalMode::drawOutline(KV_RenderingContext& context) {
    const G_Color colour = m_candidateValid ? G_Color(255, 255, 255) : G_Color(255, 0, 0);
    bool clipped = false;
    const M_Vector2 at = context.getCamera()->getViewportCoordinate(M_Vector3(m_candidate), &clipped);
    if (!clipped) drawCrossMark({at.x * 640, at.y * 480}, {255, 255, 255});
    if (!m_drawing || m_points.empty()) return;
    constexpr float pull = 0.2f;
    std::vector<M_Vector3d> outline;
    for (const M_Vector3d& point : m_points) outline.push_back(m_mesh->worldTransform(point));
    outline.push_back(m_candidate);
    for (std::size_t i = 0; i + 1 < outline.size(); ++i)
        drawPulledLine(outline[i], outline[i + 1], colour, pull);
    if (outline.size() > 2) drawPulledLine(outline.back(), outline.front(), colour, pull);
}
