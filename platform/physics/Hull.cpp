/*
 * Runs qhull on a copy of the coordinates and translates its facets back into indices of the
 * caller's points. One pass over the facets fills planes and triangles together, so a flat side
 * can give one plane but several triangles. Too few points, an error from qhull and too thin a
 * hull all end in the same empty result.
 */
#include "platform/physics/Hull.h"

#include <algorithm>
#include <cstdio>
#include <memory>

extern "C" {
#include <libqhull_r/qhull_ra.h>
}

namespace {

constexpr float Flat = 0.001f;

// A slab 0.0005 thick is flat: measured from its top plane, its corners lie at 0 and -0.0005, all
// above -0.001.
bool isFlat(const hkArray<hkVector4>& points, const hkHull& hull) {
    return std::any_of(hull.planes.begin(), hull.planes.end(), [&](const hkVector4& plane) {
        return std::all_of(hull.vertices.begin(), hull.vertices.end(),
                           [&](int i) { return plane.dot3(points[i]) + plane.w > -Flat; });
    });
}

} // namespace

hkHull hkComputeHull(const hkArray<hkVector4>& points) {
    hkHull hull;
    if (points.size() < 4) return hull;
    std::vector<coordT> coordinates;
    coordinates.reserve(points.size() * 3);
    for (const hkVector4& p : points) coordinates.insert(coordinates.end(), {p.x, p.y, p.z});

    // What qhull has to say is about points that have no hull, and our callers say that better.
    const std::unique_ptr<FILE, int (*)(FILE*)> silence(std::fopen("/dev/null", "w"), std::fclose);
    qhT state;
    qhT* const qh = &state;
    qh_zero(qh, silence.get());
    // Qt makes qhull split its facets into triangles, which the array of three corners below
    // relies on.
    char command[] = "qhull Qt Pp";
    // False leaves the coordinates to the vector, so qhull does not free them.
    if (qh_new_qhull(qh, 3, static_cast<int>(points.size()), coordinates.data(), False, command,
                     silence.get(), silence.get()) == 0) {
        vertexT *vertex, **vertexp;
        FORALLvertices hull.vertices.push_back(qh_pointid(qh, vertex->point));
        std::sort(hull.vertices.begin(), hull.vertices.end());
        facetT* facet;
        FORALLfacets {
            const hkVector4 plane(static_cast<float>(facet->normal[0]), static_cast<float>(facet->normal[1]),
                                  static_cast<float>(facet->normal[2]), static_cast<float>(facet->offset));
            // One of the triangles of a flat side stands for all of them.
            if (!facet->tricoplanar || facet->keepcentrum) hull.planes.push_back(plane);
            std::array<int, 3> corners;
            int corner = 0;
            FOREACHvertex_(facet->vertices) corners[corner++] = qh_pointid(qh, vertex->point);
            const hkVector4 &a = points[corners[0]], &b = points[corners[1]], &c = points[corners[2]];
            if ((b - a).cross(c - a).dot3(plane) < 0) std::swap(corners[1], corners[2]);
            hull.triangles.push_back(corners);
        }
    }
    // Also runs after an error. This frees the long blocks, and the next call the short ones.
    qh_freeqhull(qh, !qh_ALL);
    int memoryLeft, blocksLeft;
    qh_memfreeshort(qh, &memoryLeft, &blocksLeft);
    return isFlat(points, hull) ? hkHull() : hull;
}
