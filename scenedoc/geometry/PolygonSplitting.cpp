/*
 * Cuts a polygon along a plane and joins two into one, in both cases through a flat KV_2DPolygon
 * that puts out the finished polygons. For a join, canUnify tells the user why it refuses and asks
 * unificationLegal last; buildFrom repeats none of these checks, so they belong before it. The
 * lightmap mapping travels with the parts, so that they keep their light when joined again.
 */
#include "platform/mfc/MessageBox.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/Polygon2D.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

using Vector = M_Vector3d;
using Plane = M_Plane3d;

constexpr double Tolerance = 0.00001;

// The parts of a lit polygon keep its lightmap, each in the frame of the whole.
bool shareLight(const KV_LightmapMapping& a, const KV_LightmapMapping& b) {
    const M_PlanarSpace3d &first = a.getPhysicalSpace(), &second = b.getPhysicalSpace();
    // Exact comparison will do, because split copies the mapping whole and its parts hold equal
    // numbers.
    return a.isLightmapValid() && b.isLightmapValid() && a.getLightmapID() == b.getLightmapID() &&
           first.basis == second.basis && first.origin == second.origin && first.offset == second.offset;
}

} // namespace

// The nearest and farthest corners decide. With a tolerance below 2, distances of -2, 0 and 3 cut
// the polygon in two, while 0, 0 and 3 send it uncut to the front. A polygon within the tolerance
// of the plane, or without edges, goes to the front as well. The lists are appended to, not
// cleared.
void KV_Polygon::split(const Plane& plane, KV_Mesh* mesh, std::vector<KV_Polygon*>* front,
                       std::vector<KV_Polygon*>* back, bool) {
    double smallest = std::numeric_limits<double>::max(), largest = -smallest;
    for (const KV_Edge& edge : m_edges) {
        smallest = std::min(smallest, plane.signedDistance(edge.getLocal(0)));
        largest = std::max(largest, plane.signedDistance(edge.getLocal(0)));
    }
    const bool inFront = largest > s_dSplitTolerance, behind = smallest < -s_dSplitTolerance;
    m_ngons.clear(); // pieces of an earlier classification must not stand for the outline

    const auto addParts = [&](const Vector& side, std::vector<KV_Polygon*>& parts) {
        KV_2DPolygon flat(this, Tolerance);
        if (inFront && behind) flat.cut(Plane(side, plane.origin), s_dSplitTolerance);
        for (KV_Polygon* part : flat.outputPolygons(mesh, false, true)) {
            part->m_lightmapMapping = m_lightmapMapping;
            part->referenceLightmap(true);
            part->triangulize(true);
            parts.push_back(part);
        }
    };
    if (inFront || !behind) addParts(plane.normal, *front);
    if (behind) addParts(-plane.normal, *back);
}

std::vector<KV_Polygon*> KV_Polygon::buildFrom(KV_Polygon* a, KV_Polygon* b) {
    copyPropertiesLocal(a);
    KV_2DPolygon flat(this, Tolerance);
    flat.addKnownVertices(*a);
    flat.addKnownVertices(*b);

    gpc_polygon outlines[2], both;
    a->create_gpc_polygon(&outlines[0], flat.getSpace());
    b->create_gpc_polygon(&outlines[1], flat.getSpace());
    gpc_polygon_clip(GPC_UNION, &outlines[0], &outlines[1], &both);
    flat.createFrom(&both);
    // GPC allocates the contours of the union too; createFrom must have read them before they go.
    for (gpc_polygon* polygon : {&outlines[0], &outlines[1], &both}) gpc_free_polygon(polygon);

    std::vector<KV_Polygon*> polygons = flat.outputPolygons(m_pParent, false, false);
    for (KV_Polygon* polygon : polygons)
        if (shareLight(a->m_lightmapMapping, b->m_lightmapMapping)) {
            polygon->m_lightmapMapping = a->m_lightmapMapping;
            polygon->referenceLightmap(true);
        } else {
            // Neither mapping serves for the whole here, so each result is fitted anew at a's
            // resolution; b's is dropped.
            polygon->m_lightmapMapping.setResolution(a->m_lightmapMapping.getResolution());
            polygon->m_lightmapMapping.initialFitLightmap(polygon, true);
        }
    return polygons;
}

// Overwrites out without freeing it, so it must not own any contours yet.
void KV_Polygon::create_gpc_polygon(gpc_polygon* out, const M_PlanarSpace3d& space) {
    *out = {0, nullptr, nullptr};
    std::vector<gpc_vertex> corners;
    for (const std::vector<KV_Edge*>& lasso : getLassos()) {
        corners.clear();
        for (const KV_Edge* edge : lasso) {
            const M_Vector2d at = space.project(edge->getLocal(0));
            corners.push_back({at.x, at.y});
        }
        const gpc_vertex_list contour = {static_cast<int>(corners.size()), corners.data()};
        // getLassos has to give the outline first: its flag is 0 > 0, no hole, and later contours
        // count as holes. The library copies the corners, so the buffer can be reused.
        gpc_add_contour(out, &contour, out->num_contours > 0);
    }
}

bool KV_Polygon::canUnify(const KV_Polygon* other) const {
    if (other == this) return false;
    const auto refuse = [](const char* reason) {
        AfxMessageBox(reason);
        return false;
    };
    if (m_pParent != other->m_pParent) return refuse("Polys have to be in the same object!");
    // This compares directions alone: 0.002 radians are 0.115 degrees and refused. Parallel
    // polygons at different heights are left to the next test, as they share no edge.
    const float degrees = static_cast<float>(angle(m_normal, other->m_normal, true)) * 180 / 3.1415927f;
    if (degrees > 0.1) return refuse("Polys have to be coplanar!");
    Vector a, b;
    if (!findCommonEdgeSegment(other, a, b)) return refuse("Polys have to share edges!");
    if (!unificationLegal(other)) return refuse("Polygons cannot be exits or touched by the same exit!");
    return true;
}

bool KV_Polygon::unificationLegal(const KV_Polygon* other) const {
    if (isExitPolygon() != other->isExitPolygon()) return false;
    std::vector<const KV_Polygon*> exits;
    for (const KV_Polygon& polygon : m_pParent->m_polygons)
        if (polygon.isExitPolygon() && &polygon != this && &polygon != other &&
            &polygon != m_pExitDestination && &polygon != other->m_pExitDestination)
            exits.push_back(&polygon);
    if (exits.empty()) return true;

    // An exit that touches the common edge would end in the middle of the merged polygon.
    for (const KV_Edge& own : m_edges)
        for (const KV_Edge& edge : other->m_edges) {
            Vector start, end, a, b;
            if (!own.sharesSpaceLocal(&edge, start, end)) continue;
            const Vector along = own.dir().normalizeSafe();
            for (const KV_Polygon* exit : exits)
                for (const KV_Edge& touching : exit->m_edges) {
                    if (!touching.sharesSpaceLocal(&own, a, b) && !touching.sharesSpaceLocal(&edge, a, b))
                        continue;
                    // The exit's side may run either way. The braces make minmax return copies;
                    // with two plain arguments it would return references to temporaries that are
                    // gone.
                    const auto [low, high] = std::minmax({along.dot(a), along.dot(b)});
                    // Positions are numbers along the common edge. If that runs from 2 to 6, an
                    // exit from 5 to 9 is refused, but one from 6 to 9 touches just the end and is
                    // allowed.
                    if (low < along.dot(end) && high > along.dot(start)) return false;
                }
        }
    return true;
}
