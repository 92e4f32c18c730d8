/*
 * Moves a bound into the world and tests it against the planes of a volume, one after another. The
 * first plane that rejects it gives false, so true only means that no single plane did. A volume
 * without planes lets everything through.
 */
#include "render/drawkit/Bound.h"

#include "outside/mathgfx/FastInverseSqrt.h"
#include "render/drawkit/ConvexVolume.h"

#include <algorithm>
#include <array>

bool R::BoundBox::isInsideVolume(const ConvexVolume* volume, const M_Matrix4x3& localToWorld) const {
    std::array<M_Vector3, 8> corners;
    for (int i = 0; i < 8; ++i) {
        // The three low bits of i choose the sides: 5 gives the largest x, the smallest y and the
        // largest z.
        const M_Vector3 corner(i & 1 ? m_max.x : m_min.x, i & 2 ? m_max.y : m_min.y,
                               i & 4 ? m_max.z : m_min.z);
        corners[std::size_t(i)] = corner * localToWorld;
    }
    for (int i = 0; i < volume->getPlaneCount(); ++i) {
        const M_Plane3& plane = volume->getPlane(i);
        const auto isInside = [&](const M_Vector3& corner) {
            // Only the sign counts here, so the normal may have any length but zero. A corner
            // exactly on the plane is not inside.
            return plane.normal.dot(corner - plane.origin) > 0;
        };
        if (std::none_of(corners.begin(), corners.end(), isInside)) return false;
    }
    return true;
}

bool R::BoundSphere::isInsideVolume(const ConvexVolume* volume, const M_Matrix4x3& localToWorld) const {
    const M_Vector3 center = m_center * localToWorld;
    const float radius = m_radius * M_fastSqrt(localToWorld[0].lengthSquared());
    for (int i = 0; i < volume->getPlaneCount(); ++i)
        if (volume->getPlane(i).signedDistance(center) < -radius) return false;
    return true;
}
