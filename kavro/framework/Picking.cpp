#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/entities/VirtualNode.h"
#include "scenedoc/geometry/Edge.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <utility>

// What lies under the mouse: the nearest thing that the ray from the eye hits among what is drawn.
namespace {

class Pick {
public:
    Pick(const M_Vector3d& origin, const M_Vector3d& direction) : m_origin(origin), m_direction(direction) {}

    void visit(const std::vector<KV_RenderingContext::Drawn>& drawn) {
        for (const bool air : {false, true}) // what is seen through boxes of light comes before them
            for (const KV_RenderingContext::Drawn& candidate : drawn) {
                // Most are left out by the sphere around them.
                const M_Vector3d way = candidate.centre - m_origin;
                const double along = way.dot(m_direction);
                if (along - candidate.radius > m_nearest || along + candidate.radius < 0 ||
                    way.dot(way) - along * along > candidate.radius * candidate.radius)
                    continue;
                KV_LevelEntity* const living = candidate.entity;
                if (living && (living->getEntityId() == KV_TYPE_VOL_LIGHTING_BOX) == air) test(living);
            }
    }

    KV_LevelEntity* entity = nullptr;
    KV_Polygon* polygon = nullptr;
    const KV_TMTriangle* triangle = nullptr;
    M_Vector3d point;

private:
    // Who works on objects means what stands behind an exit, when that is to be seen there.
    static bool isSeenThrough(const KV_Polygon& polygon) {
        if (!polygon.isExitPolygon() || !KV_ModeMgr::instance().isMainObjectMode()) return false;
        const KV_LevelEntity* const next = polygon.getExitDestinationMesh();
        return std::ranges::any_of(
            MFC_KavroDoc::getActive()->getRenderingContext()->getDrawn(),
            [=](const KV_RenderingContext::Drawn& drawn) { return drawn.entity == next; });
    }

    static bool isHidden(const KV_Polygon* polygon, const KV_Material* material, bool dynamic) {
        if (polygon && isSeenThrough(*polygon)) return true;
        return MFC_DisplayFilterDlg::instance().isPolygonFilteredOut(polygon, material, dynamic);
    }

    static double sizeOf(const KV_LevelEntity* entity) { // the same for equal things in other places
        M_Vector3d min, max;
        KV_RenderingContext::getBounds(entity, min, max);
        return M_roundToStep((max - min).length(), 0.001);
    }

    void test(KV_LevelEntity* candidate) {
        if (KV_isVirtualNode(candidate->getEntityId()) || !candidate->isVisible() ||
            MFC_DisplayFilterDlg::instance().isFilteredOut(candidate))
            return;
        // Triggers stand around doorways. Whoever works on faces means those that are seen through them.
        const KV_ModeMgr& modes = KV_ModeMgr::instance();
        if (candidate->getEntityId() == KV_TYPE_TRIGGER && !modes.isMainObjectMode() &&
            !modes.isMainBuildMode())
            return;
        M_Vector3d hit;
        double distance = m_nearest;
        const bool cull = !KV_EditSettings::instance().getSelectCulledPolygons();
        // Boxes of light fill rooms. Whoever works on walls means what lies behind them, and from inside they
        // are not seen.
        const auto* const air = dynamic_cast<const KV_LevelEntityVolLightingBox*>(candidate);
        if (air && (!KV_ModeMgr::instance().isMainObjectMode() || (cull && air->inside(m_origin)))) return;
        if (!candidate->intersectRay(hit, distance, m_origin, m_direction, cull, false, isHidden) ||
            distance >= m_nearest)
            return;
        // From outside only what is larger counts as behind them, such as their room. Of equal ones the
        // nearest is meant.
        const std::pair order(sizeOf(candidate), air ? distance : 0);
        if (air && entity && order >= m_order) return;
        m_order = order;
        if (!air) m_nearest = distance;
        entity = candidate;
        point = hit;
        const auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(candidate);
        polygon = mesh ? mesh->m_pLastHitPolygon : nullptr;
        const auto* const triangles = dynamic_cast<KV_LevelEntityTriMesh*>(candidate);
        triangle = triangles ? triangles->getLastHitTriangle() : nullptr;
    }

    M_Vector3d m_origin, m_direction;
    double m_nearest = std::numeric_limits<double>::max(); // of what is no box of light
    std::pair<double, double> m_order; // of what is picked: its size, then how far a box is
};

} // namespace

// A polygon that was flipped or mirrored has other edges.
static bool hasEdge(const KV_Polygon* polygon, const KV_Edge* edge) {
    if (!edge) return true;
    const std::less<const KV_Edge*> before;
    const std::vector<KV_Edge>& edges = polygon->m_edges;
    return !before(edge, edges.data()) && before(edge, edges.data() + edges.size());
}

bool KV_ActivePick::isAlive() const {
    if (livingEntity != entity || livingPortal != portalEntity || (polygon && livingPolygon != polygon) ||
        (secondPolygon && livingPolygon != secondPolygon))
        return false;
    if ((polygon && !hasEdge(polygon, edge)) || (secondPolygon && !hasEdge(secondPolygon, secondEdge)))
        return false;
    const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity);
    if (!mesh || !triangle) return true;
    const std::vector<KV_TMTriangle>& triangles = mesh->getTriangles();
    const std::less<const KV_TMTriangle*> before;
    return !before(triangle, triangles.data()) && before(triangle, triangles.data() + triangles.size());
}

void MFC_KavroDoc::pickActiveElement() {
    m_pick = {};
    if (!m_renderingContext || !accessLevel()) return;
    const M_Vector3d direction = m_grid->getMouseRay();
    if (direction == M_Vector3d()) return;
    // After a change the next key or click may come before the next frame.
    if (m_renderingContext->getDrawn().empty()) m_renderingContext->render();
    Pick pick(getCamera()->readPosition(), direction);
    pick.visit(m_renderingContext->getDrawn());
    if (!pick.entity) return;

    m_pick.entity = pick.entity;
    m_pick.hit = true;
    m_pick.point = pick.point;
    m_pick.triangle = const_cast<KV_TMTriangle*>(pick.triangle);
    KV_Edge* const edge = pick.polygon ? pick.polygon->findSelectedEdge(pick.point) : nullptr;
    if (pick.polygon) m_pick.portalEntity = pick.polygon->m_pVirtualNode;
    if (edge) {
        KV_Mesh& mesh = *pick.polygon->getParent();
        for (int end = 0; end < 2; ++end)
            m_pick.vertices[end] = &mesh.m_vertices[std::size_t(edge->index(end))];
        m_pick.pickElement =
            (edge->getWorld(1) - pick.point).length() < (edge->getWorld(0) - pick.point).length();
    }
    // A closed prefab is one thing.
    KV_LevelEntityPrefab* const prefab = KV_HierarchyUtils::findParentPrefab(pick.entity);
    if (prefab && !prefab->isEditable()) {
        m_pick.entity = prefab;
        m_pick.portalEntity = pick.entity;
        m_pick.secondPolygon = pick.polygon;
        m_pick.secondEdge = edge;
    } else {
        m_pick.polygon = pick.polygon;
        m_pick.edge = edge;
    }
    m_pick.livingEntity = m_pick.entity;
    m_pick.livingPortal = m_pick.portalEntity;
    m_pick.livingPolygon = pick.polygon;
}
