/*
 * Links polygons that serve as openings to their far sides, builds their shape and turns them back
 * into wall. A place is a shared holder of a polygon pointer, which lets a replacement step in
 * where the original stood. createExitPolygon sets the plane first, since the corners, texture
 * spaces and triangles that follow depend on it. sealExit undoes the link and gives an unpainted
 * wall upright texture axes.
 */
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/geometry/ExitPlane.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/materials/Material.h"

#include <algorithm>
#include <cfloat>

const std::shared_ptr<KV_Polygon*>& KV_Polygon::getPlace() {
    // A holder that is empty or names another polygon is not ours, so a new one is made and the
    // old one stays as it is for those who share it.
    if (!m_place || *m_place != this) m_place = std::make_shared<KV_Polygon*>(this);
    return m_place;
}

void KV_Polygon::takePlaceOf(const KV_Polygon& original, bool inLevel) {
    if (original.m_place) {
        KV_Polygon*& holder = *original.m_place;
        // Only the first replacement in the level claims an empty holder. A second one finds the
        // first in it and fails the test below, so it keeps its own place.
        if (inLevel && !holder) holder = this;
        if (holder == this || holder == &original) m_place = original.m_place;
    }
    // What the exit on the far side led to in the meantime, such as a part of a separated room, is gone too.
    KV_Polygon* far = m_pExitDestination;
    if (inLevel && far && far->m_type == PT_EXIT && !far->m_pExitDestination) far->m_pExitDestination = this;
}

KV_Mesh* KV_Polygon::getExitDestinationMesh() const {
    return m_pExitDestination ? m_pExitDestination->m_pParent : nullptr;
}

KV_LevelEntityPortal* KV_Polygon::getLevelEntityPortal() const {
    return isExitPolygon() ? dynamic_cast<KV_LevelEntityPortal*>(m_pVirtualNode) : nullptr;
}

R_StringI KV_Polygon::getExitName() const {
    const KV_LevelEntityPortal* portal = getLevelEntityPortal();
    return portal ? R_StringI(portal->getName().GetString()) : R_StringI();
}

void KV_Polygon::createExitPolygon(const std::vector<M_Vector3d>& outline, bool reverse, bool flip,
                                   const M_PlanarSpace3d& worldSpace) {
    m_worldNormal = M_Vector3d(worldSpace.basis[2]).normalizeSafe();
    const M_Plane3d plane = KV_findExitPlane(*m_pParent, outline, worldSpace);
    m_normal = plane.normal;
    m_pointOnPlane = plane.origin;
    // Reversing and flipping cancel out for the normals: with both set they stay as found,
    // although the ring is still turned round.
    const bool away = reverse != flip;
    if (away) {
        m_normal = -m_normal;
        m_worldNormal = -m_worldNormal;
    }
    m_referenceNormal = m_normal;

    m_vertices.clear();
    m_edges.clear();
    std::vector<M_Vector3d> ring = outline;
    if (reverse) std::reverse(ring.begin(), ring.end());
    // distLocal and project measure against the normal and point set above, so the plane must be
    // complete by now.
    for (auto& corner : ring)
        if (distLocal(corner) > s_dSplitTolerance) project(corner); // openings are flat
    for (std::size_t i = 0; i < ring.size(); ++i) addEdge(ring[i], ring[(i + 1) % ring.size()]);

    M_PlanarSpace3d space = worldSpace;
    space.basis *= m_pParent->getInverseWorldRotation();
    if (away)
        for (auto& axis : space.basis.rows) axis = -axis;
    // The inverse is derived from the basis, so it is renewed after the rotation and the change of
    // sign.
    space.updateInverse();
    space.origin = m_pParent->worldToObject(worldSpace.origin);
    for (auto& [id, own] : m_uvSpaces) {
        own = space;
        // An inverted range, so that the first coordinate to widen it sets both ends.
        m_uvMin[id] = {FLT_MAX, FLT_MAX};
        m_uvMax[id] = {-FLT_MAX, -FLT_MAX};
    }

    m_bSelected = m_bToolFlagA = m_bToolFlagB = m_bUVRangesValid = false;
    m_pAdditionalPoint = nullptr;
    m_iUserValue = 0;
    m_material.set(nullptr); // an opening is not painted
    setUVDirty();
    triangulize(true);
}

// An opening has the texture spaces of the grid on which it was drawn. On a wall, pictures hang upright.
static void hangPictures(KV_Polygon& wall) {
    if (wall.m_normal == M_Vector3d()) return; // a sliver keeps what it has
    const M_Vector3d up = wall.getParent()->vectorWorldToObject(M_Vector3d::unitY());
    for (auto& [id, space] : wall.m_uvSpaces) {
        space = {uprightAxes(wall.m_normal, up), wall.m_pointOnPlane};
        if (wall.getMaterial()) wall.getMaterial()->fit(space, id);
    }
    wall.setUVDirty();
}

void KV_Polygon::sealExit(KV_Material* material) {
    m_type = PT_SOLID;
    // Asked before setMaterial, which would make the answer true and keep the pictures from being
    // hung below.
    const bool isPainted = getMaterial();
    if (material) {
        if (!isPainted) setMaterial(material);
        m_bLightingDirty = true;
        m_pParent->m_bLightingDirty = true;
    }
    if (!isPainted) hangPictures(*this); // who paints it later counts on that, too
    m_pExitDestination = nullptr;
    m_exitDestinationIndex = NON_EXIT_INDEX;
    if (m_pVirtualNode) m_pVirtualNode->polygonRemoved(this);
    m_pVirtualNode = nullptr;
}
