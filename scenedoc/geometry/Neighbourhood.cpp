/*
 * Finds the polygons of a mesh that may lie edge to edge without comparing every pair. The
 * constructor puts the ends of all edges into a point grid, then walks each edge through it and
 * notes other polygons with a nearly parallel edge ending close by. These are only candidates:
 * hasPartner and createSharedEdgeLists run the finer tests on them. The pointers kept here hold
 * only while the mesh's polygons stay where they are.
 */
#include "scenedoc/geometry/Neighbourhood.h"

#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/PointGrid.h"

#include <algorithm>

using Vector = M_Vector3d;

// Two edges that run along each other have an end of one on the other.
KV_Neighbourhood::KV_Neighbourhood(KV_Mesh& mesh) {
    struct Edge {
        int polygon;
        Vector start, end, direction;
    };
    std::vector<Edge> edges;
    for (KV_Polygon& polygon : mesh.m_polygons) {
        polygon.buildBoundingBox(true);
        // The polygon itself is pushed after its edges, so the list's size is already its number.
        for (const KV_Edge& edge : polygon.m_edges)
            edges.push_back({static_cast<int>(polygons.size()), edge.getLocal(0), edge.getLocal(1),
                             edge.dir().normalizeSafe()});
        polygons.push_back(&polygon);
    }
    const double reach = 2 * KV_Polygon::s_dEdgeThickness;
    KV_PointGrid ends(mesh.getCellSize(reach), 2 * edges.size());
    for (std::size_t i = 0; i < edges.size(); ++i) {
        ends.add(edges[i].start, static_cast<int>(i));
        ends.add(edges[i].end, static_cast<int>(i));
    }
    near.resize(polygons.size());
    for (const Edge& edge : edges)
        ends.visitAlong(edge.start, edge.end, reach, [&](int number, const Vector&) {
            // The squared sine is the same for opposite directions; below 0.1 means less than
            // about 18 degrees.
            const Edge& other = edges[number];
            // A rough look keeps the spokes of a fan apart.
            if (other.polygon != edge.polygon && (edge.direction ^ other.direction).lengthSquared() < 0.1) {
                near[edge.polygon].push_back(other.polygon);
                near[other.polygon].push_back(edge.polygon);
            }
            // False keeps the end in the grid for the edges still to come.
            return false;
        });
    // A pair is noted once for each end found, from either side, so repeats are normal.
    for (std::vector<int>& others : near) {
        std::sort(others.begin(), others.end());
        others.erase(std::unique(others.begin(), others.end()), others.end());
    }
}

bool KV_Neighbourhood::hasPartner(const KV_Edge& edge, int polygon) const {
    Vector a, b;
    return std::any_of(near[polygon].begin(), near[polygon].end(), [&](int other) {
        return polygons[other]->bbIntersect(polygons[polygon]) &&
               std::any_of(polygons[other]->m_edges.begin(), polygons[other]->m_edges.end(),
                           [&](const KV_Edge& candidate) { return edge.sharesSpaceLocal(&candidate, a, b); });
    });
}

void KV_Neighbourhood::createSharedEdgeLists() const {
    for (std::size_t i = 0; i < polygons.size(); ++i) {
        polygons[i]->m_sharedEdgePolygons.clear();
        for (int other : near[i])
            if (polygons[i]->sharesEdgeSpace(polygons[other]))
                polygons[i]->m_sharedEdgePolygons.push_back(polygons[other]);
    }
}
