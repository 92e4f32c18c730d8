/*
 * Smooths normals across polygons that polygon groups join. It walks the mesh in order, gathers
 * each polygon with its group partners, sums their face normals at each vertex and stores the unit
 * sums per polygon. The triangle variant runs this first, then gives each triangle corner its
 * polygon's normal at that vertex, or the flat face normal where there is none.
 */
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/geometry/Mesh.h"

#include <algorithm>
#include <unordered_map>

// Looks one step only: if A and B share a group, and B and C another, A yields {A, B} but B yields
// {A, B, C}.
std::set<KV_Polygon*> KV_Mesh::getAllPolysToSmooth(KV_Polygon* polygon, bool geometry) const {
    std::set<KV_Polygon*> polygons{polygon};
    for (KV_LevelEntityPolygonGroup* group : m_polygonGroups)
        if ((group->isSmooth() || (geometry && group->isSmoothGeometry())) && group->isMember(polygon))
            polygons.insert(group->getSet().begin(), group->getSet().end());
    return polygons;
}

void KV_Mesh::calculateVertexNormals(std::map<KV_Polygon*, VertexNormals>& normals, bool geometry) {
    std::vector<KV_Polygon*> polygons;
    std::unordered_map<const KV_Polygon*, int> places;
    for (KV_Polygon& polygon : m_polygons) {
        places.emplace(&polygon, static_cast<int>(polygons.size()));
        polygons.push_back(&polygon);
    }
    std::vector<bool> handled(polygons.size());
    std::vector<M_Vector3d> sums(m_vertices.size());
    for (std::size_t first = 0; first < polygons.size(); ++first) {
        if (handled[first]) continue;
        std::vector<int>
            smoothed; // together, in the order of the mesh, so that sums come out alike on every run
        for (KV_Polygon* polygon : getAllPolysToSmooth(polygons[first], geometry))
            if (auto place = places.find(polygon); place != places.end()) smoothed.push_back(place->second);
        std::sort(smoothed.begin(), smoothed.end());

        for (int place : smoothed)
            for (const KV_Edge& edge : polygons[place]->m_edges) {
                // Two polygons back to back would leave no normal at all.
                M_Vector3d& sum = sums[edge.index(0)];
                // With (1,0,0), (-1,0,0) and (0,1,0) the second is skipped, as it would cancel the
                // first, and the sum ends as (1,1,0).
                if (const auto next = sum + polygons[place]->m_normal; next.length() > 0) sum = next;
            }
        for (int place : smoothed) {
            handled[place] = true;
            const auto [entry, isNew] = normals.try_emplace(polygons[place]);
            // A polygon reached again through a later set keeps its first normals, as does one
            // that the caller had already filled in.
            if (!isNew) continue;
            for (const KV_Edge& edge : polygons[place]->m_edges)
                if (auto sum = sums[edge.index(0)]; sum.length() > 0)
                    entry->second[edge.index(0)] = sum.normalize();
        }
        // All rounds share the sums, so what this set touched must be zero again before the next.
        for (int place : smoothed)
            for (const KV_Edge& edge : polygons[place]->m_edges) sums[edge.index(0)] = {};
    }
}

void KV_Mesh::calculateVertexNormalsForTriangles(
    std::map<const KV_Triangle*, std::vector<M_Vector3d>>& normals) {
    std::map<KV_Polygon*, VertexNormals> byPolygon;
    calculateVertexNormals(byPolygon, false);
    for (const KV_Polygon& polygon : m_polygons) {
        // at() relies on the pass above giving each polygon an entry, even an empty one.
        const VertexNormals& atVertices = byPolygon.at(const_cast<KV_Polygon*>(&polygon));
        for (const KV_Triangle& triangle : polygon.m_triangles) {
            std::vector<M_Vector3d>& corners = normals[&triangle];
            corners.clear();
            for (const KV_Triangle::Corner& corner : triangle.m_corners) {
                const auto found = atVertices.find(corner.vertex);
                corners.push_back(found == atVertices.end() ? polygon.m_normal : found->second);
            }
        }
    }
}
