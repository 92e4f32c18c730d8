#include "scenedoc/document/Document.h"
#include "scenedoc/geometry/Measures.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/materials/Material.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace {

using Vector = M_Vector3d;
using Space = M_PlanarSpace3d;
using UV = M_Vector2Template<float>;

// The rectangle that texture coordinates cover.
struct UVRange {
    UV min{FLT_MAX, FLT_MAX}, max{-FLT_MAX, -FLT_MAX};

    void widen(const UV& uv) {
        min = {std::min(min.x, uv.x), std::min(min.y, uv.y)};
        max = {std::max(max.x, uv.x), std::max(max.y, uv.y)};
    }
    // By how many whole repeats of the texture its centre lies away from the first one. What is not finite
    // must not spoil the space.
    UV repeats() const {
        const auto whole = [](double min, double max) {
            const double centre = min + (max - min) / 2;
            return std::isfinite(centre) ? static_cast<float>(std::floor(centre)) : 0;
        };
        return {whole(min.x, max.x), whole(min.y, max.y)};
    }
};

bool showsLightLayer(const KV_Polygon& polygon) {
    const KV_Document* document = polygon.getParent() ? polygon.getParent()->getDocument() : nullptr;
    return polygon.getMaterial() && polygon.getMaterial()->hasLightLayer() && document &&
           document->getPreferences()->getRenderingMode() == RM_LIGHT_LAYER_ONLY;
}

// The axes u and u x n, for which outlines run clockwise in (u, v).
Space spaceAlong(const Vector& u, const Vector& normal, const Vector& origin) {
    return Space({u, u ^ normal, normal}, origin);
}

} // namespace

const Space& KV_Polygon::getUVSpace(int id) const {
    const auto found = m_uvSpaces.find(id);
    return found != m_uvSpaces.end() ? found->second : m_uvSpaces.at(0);
}

Space& KV_Polygon::editUVSpace(int id) {
    setUVDirty();
    m_uvMin.emplace(id, UVRange().min);
    m_uvMax.emplace(id, UVRange().max);
    return m_uvSpaces[id];
}

void KV_Polygon::addUVSpace(int id) {
    if (!m_uvSpaces.emplace(id, m_uvSpaces.at(0)).second) return;
    m_uvMin[id] = m_uvMin[0];
    m_uvMax[id] = m_uvMax[0];
}

void KV_Polygon::deleteUVSpace(int id) {
    m_uvSpaces.erase(id);
    m_uvMin.erase(id);
    m_uvMax.erase(id);
}

int KV_Polygon::getUVSpaceID() const { return showsLightLayer(*this) && hasUVSpace(2) ? 2 : 0; }

void KV_Polygon::setUVDirty() {
    m_bUVDirty = true;
    if (m_pParent) m_pParent->m_bUVDirty = true;
}

Space KV_Polygon::getSpace() const {
    const Vector normal = Vector(m_normal).normalizeSafe();
    const Vector& axis = getUVSpace(0).basis[0];
    const Vector u = axis - axis.projectedOn(normal);
    // A texture axis that stands upright on the polygon gives no direction.
    if (!(u.length() > 1e-6 * axis.length())) return getFrame();
    return spaceAlong(u, normal, m_pointOnPlane);
}

Space KV_Polygon::getFrame() const {
    // A polygon that is being made may have its texture space before its normal.
    return s_frameOf(m_normal == Vector() ? getUVSpace(0).basis[2] : m_normal, m_pointOnPlane);
}

Space KV_Polygon::s_frameOf(const Vector& direction, const Vector& pointOnPlane) {
    const Vector normal = Vector(direction).normalizeSafe();
    return spaceAlong(unitAcross(normal), normal, pointOnPlane);
}

void KV_Polygon::planarMap(const Space& worldSpace) {
    Space local = worldSpace;
    local.transform(m_pParent->getInverseWorldRotation());
    const Vector direction = Vector(local.basis[2]).normalizeSafe();
    // Seen nearly from the side, the texture would be stretched beyond use.
    if (std::acos(std::min(std::abs(direction.dot(m_normal)), 1.0)) > 1.5533430344777779) return;

    const auto ontoPlane = [&](const Vector& axis) {
        return axis - direction * (m_normal.dot(axis) / m_normal.dot(direction));
    };
    Vector origin = m_pParent->worldToObject(worldSpace.origin);
    projectAlong(origin, direction);
    local.basis = {ontoPlane(local.basis[0]), ontoPlane(local.basis[1]), m_normal};
    local.updateInverse();
    local.origin = origin;
    editUVSpace(getUVSpaceID()) = local;
}

void KV_Polygon::calculateUVCoordinates() {
    const int id = getUVSpaceID();
    UVRange texture, lightmap;
    m_uvMin[id] = texture.min;
    m_uvMax[id] = texture.max;

    const Space& space = getUVSpace(id);
    for (KV_Triangle& triangle : m_triangles) {
        for (int i = 0; i < triangle.size(); ++i) {
            KV_Triangle::Corner& corner = triangle.m_corners[i];
            const Vector& position = triangle.getVertexLocal(i);
            corner.texture = UV(space.project(position));
            corner.lightmap = m_lightmapMapping.getRenderingUV(position);
            texture.widen(corner.texture);
            lightmap.widen(corner.lightmap);
        }
    }

    // Whole repeats are taken off, since far from 0 floats place a texture badly.
    const UV away = texture.repeats(), lightmapAway = lightmap.repeats();
    editUVSpace(id).offset -= M_Vector2d(away);

    Space detail = getUVSpace(0);
    const bool detailed = getMaterial() && getMaterial()->getBlendType() == BLEND_DETAIL && !m_edges.empty();
    if (detailed) {
        // So many repeats per unit of distance, counted from the first corner.
        if (const double scale = getMaterial()->getDetailScale()) {
            detail.setULength(1 / scale);
            detail.setVLength(1 / scale);
        }
        detail.origin = m_edges.front().getLocal(0);
    }
    for (KV_Triangle& triangle : m_triangles)
        for (int i = 0; i < triangle.size(); ++i) {
            KV_Triangle::Corner& corner = triangle.m_corners[i];
            corner.texture -= away;
            corner.lightmap -= lightmapAway;
            corner.detail = detailed ? UV(detail.project(triangle.getVertexLocal(i))) : UV();
        }
    m_uvMin[id] = texture.min - away;
    m_uvMax[id] = texture.max - away;
    m_bUVRangesValid = true;
}
