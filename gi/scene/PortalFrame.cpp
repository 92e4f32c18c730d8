/*
 * Fits a rectangle with its own axes and a surrounding sphere to a portal's vertices, then uses
 * them to turn world points into portal coordinates and to meet rays with the portal's plane. The
 * other methods rely on the axes, centre and extents that fit leaves behind.
 */
#include "gi/scene/PortalFrame.h"

#include "gi/scene/Covariance.h"

#include <algorithm>
#include <string>
#include <tuple>
#include <vector>

namespace GI {

void PortalFrame::fit(std::span<const M_Vector3> vertices, const M_Vector3& normal) {
    static int fitted = 0; // by this program so far: the portal's number in the message
    const auto refuse = [] {
        throw InvalidPortalException("invalid portal orientation, id " + std::to_string(fitted));
    };
    // One NaN or infinity makes the whole sum not finite, so a single test covers three
    // coordinates.
    const auto finite = [](const M_Vector3& p) { return std::isfinite(p.x + p.y + p.z); };
    if (vertices.empty() || !std::all_of(vertices.begin(), vertices.end(), finite)) refuse();

    // Both sides of an opening list the same vertices in another order, and have to get the same rectangle.
    std::vector<M_Vector3> points(vertices.begin(), vertices.end());
    // Float sums depend on their order, so the same points must be added up in the same sequence.
    std::sort(points.begin(), points.end(), [](const M_Vector3& a, const M_Vector3& b) {
        return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z);
    });
    M_Vector3 low = points[0], high = points[0];
    for (const M_Vector3& p : points) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }

    M_Matrix3 spread, vectors;
    M_Vector3 mean, values;
    covariance(points, spread, mean);
    symmetricEigen(spread, vectors, values);
    const auto flatter = [&](const M_Vector3& a, const M_Vector3& b) {
        return std::abs(a.dot(normal)) < std::abs(b.dot(normal));
    };
    // The eigenvector most nearly at right angles to the normal lies best in the portal. What it
    // still has along n is then taken away.
    M_Vector3 u = *std::min_element(vectors.rows, vectors.rows + 3, flatter), n = normal;
    n.normalize();
    u -= n * u.dot(n);
    u.normalize();
    M_Vector3 v = n ^ u;
    v.normalize();
    // For unit axes at right angles v ^ n is u again. The negated form also refuses NaN. Nothing
    // in the frame has changed up to here.
    if (!(std::abs(std::abs(u.dot(v ^ n)) - 1) <= 0.001f)) refuse();
    ++fitted;

    axes = {u, v, n};
    centre = (low + high) * 0.5f;
    halfExtentU = halfExtentV = 0;
    for (const M_Vector3& p : points) {
        halfExtentU = std::max(halfExtentU, std::abs((p - centre).dot(u)));
        halfExtentV = std::max(halfExtentV, std::abs((p - centre).dot(v)));
    }
    // The margin keeps the rectangle's corners inside the sphere: half extents of 3 and 4 give 5.5
    // instead of 5.
    sphereRadius = 1.1f * std::hypot(halfExtentU, halfExtentV);
    constructed = true;
}

M_Vector2 PortalFrame::portalCoords(const M_Vector3& point) const {
    // Coordinates run from -1 to 1 across the rectangle, and points outside move to its edge. For
    // 0 / 0 the result is 1.
    const M_Vector3 d = point - centre;
    // These two also take what a rectangle without an extent gives.
    const auto clamped = [](float value) { return std::fmax(-1.0f, std::fmin(1.0f, value)); };
    return {clamped(d.dot(axes[0]) / halfExtentU), clamped(d.dot(axes[1]) / halfExtentV)};
}

// Accepts planes met from either side, and an origin on the plane. When it returns false, out is
// untouched.
bool PortalFrame::intersectPlane(const M_Vector3& origin, const M_Vector3& direction, M_Vector3& out) const {
    const float towards = direction.dot(axes[2]);
    if (towards == 0) return false;
    const float t = (centre - origin).dot(axes[2]) / towards;
    if (t < 0) return false;
    out = origin + direction * t;
    return true;
}

} // namespace GI
