#pragma once

#include "outside/maths/Matrix3.h"
#include "outside/maths/Vector2.h"

#include <span>
#include <stdexcept>

namespace GI {

// A portal whose vertices and normal give no plane. The text is for the console, without a line end.
class InvalidPortalException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// Where a portal lies: the rectangle around it, and the sphere from which the directions of its light are
// measured.
struct PortalFrame {
    bool constructed = false;
    M_Matrix3 axes; // the rows: along the rectangle's sides u and v, and the normal n
    M_Vector3 centre;
    float halfExtentU = 0, halfExtentV = 0;
    float sphereRadius = 0;

    // Lays the rectangle around a portal's vertices. Throws an InvalidPortalException, and changes nothing
    // then.
    void fit(std::span<const M_Vector3> vertices, const M_Vector3& normal);

    M_Vector3 toLocal(const M_Vector3& direction) const { return direction * axes.transposed(); }
    M_Vector3 toWorld(const M_Vector3& direction) const { return direction * axes; }

    // From -1 to 1 along each side; points beyond the rectangle count as on its edge.
    M_Vector2 portalCoords(const M_Vector3& point) const;
    // Where a ray meets the portal's plane. False when it does not.
    bool intersectPlane(const M_Vector3& origin, const M_Vector3& direction, M_Vector3& out) const;
};

} // namespace GI
