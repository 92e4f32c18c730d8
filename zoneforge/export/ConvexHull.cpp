/*
 * Finds the outline around a polygon's corners by projecting them onto two axes in its plane and
 * walking the sorted points twice, once in each direction. The original world positions travel
 * along with the flat coordinates, so the result needs no projecting back.
 */
#include "zoneforge/export/ConvexHull.h"

#include "scenedoc/geometry/Mesh.h"

#include <algorithm>

namespace zoneforge {

M_Vector3 findWorldNormal(const KV_Polygon& polygon) {
    return M_Vector3(polygon.m_normal * polygon.getParent()->getWorldRotation());
}

// Andrew's monotone chain: the corners sorted across the plane, then the outline above and below them.
std::vector<M_Vector3> findConvexHull(const KV_Polygon& polygon) {
    const M_Vector3 normal = findWorldNormal(polygon);
    M_Vector3 u = M_Vector3(1, 0, 0) ^ normal;
    // A normal along X gives a zero product, so Y takes over.
    if (u == M_Vector3()) u = M_Vector3(0, 1, 0) ^ normal;
    const M_Vector3 w = u ^ normal;

    struct Corner {
        M_Vector3 place;
        double x, y;
    };
    std::vector<Corner> corners;
    for (const KV_Edge& edge : polygon.m_edges) {
        const M_Vector3 place(edge.getWorld(0));
        corners.push_back({place, u.dot(place), w.dot(place)});
    }
    std::stable_sort(corners.begin(), corners.end(),
                     [](const Corner& a, const Corner& b) { return a.x != b.x ? a.x < b.x : a.y > b.y; });

    std::vector<Corner> hull;
    const auto addChain = [&hull](auto at, auto end) {
        const std::size_t start = hull.size();
        for (; at != end; ++at) {
            const auto turnsLeft = [&](const Corner& a, const Corner& b) {
                return (b.x - a.x) * (at->y - a.y) - (b.y - a.y) * (at->x - a.x) > 0;
            };
            // A cross product of zero also removes the middle corner, which drops points on a
            // line. Counting from start protects the earlier chain.
            while (hull.size() >= start + 2 && !turnsLeft(hull[hull.size() - 2], hull.back()))
                hull.pop_back();
            hull.push_back(*at);
        }
        if (!hull.empty()) hull.pop_back(); // the next chain begins there
    };
    addChain(corners.begin(), corners.end());
    addChain(corners.rbegin(), corners.rend());

    std::vector<M_Vector3> places;
    // The chains turn left in u and w, but u ^ w points against the normal; reversing makes the
    // outline counterclockwise around it.
    for (auto corner = hull.rbegin(); corner != hull.rend(); ++corner) places.push_back(corner->place);
    return places;
}

} // namespace zoneforge
