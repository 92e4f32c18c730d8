#pragma once

#include "scenedoc/geometry/Mesh.h"

#include <numeric>
#include <span>
#include <vector>

// The edges that start or end at each vertex of a mesh, in the order of its polygons.
class KV_EdgesAtVertices {
public:
    struct Use {
        const KV_Edge* edge;
        int polygon; // its place in the mesh
        int end;     // the one that lies here
    };

    explicit KV_EdgesAtVertices(const KV_Mesh& mesh) : m_first(mesh.m_vertices.size() + 2) {
        for (const KV_Polygon& polygon : mesh.m_polygons)
            for (const KV_Edge& edge : polygon.m_edges)
                for (int vertex : edge.m_index) ++m_first[vertex + 2];
        std::partial_sum(m_first.begin(), m_first.end(), m_first.begin());
        m_uses.resize(m_first.back());
        int place = 0;
        for (const KV_Polygon& polygon : mesh.m_polygons) {
            for (const KV_Edge& edge : polygon.m_edges)
                for (int end = 0; end < 2; ++end)
                    m_uses[m_first[edge.index(end) + 1]++] = {&edge, place, end};
            ++place;
        }
    }

    std::span<const Use> at(int vertex) const {
        return {m_uses.data() + m_first[vertex], m_uses.data() + m_first[vertex + 1]};
    }

private:
    std::vector<int> m_first; // of each vertex, in the next
    std::vector<Use> m_uses;
};
