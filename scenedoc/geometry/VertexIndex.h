#pragma once

#include "scenedoc/geometry/PointGrid.h"

class KV_Mesh;

// While it lives, KV_Mesh::addVertexCheck looks vertices up instead of comparing with all of them: for work
// that adds many, such as cutting every polygon of a mesh. Meanwhile no vertex may move or go.
class KV_VertexIndex {
public:
    static constexpr double Reach = 0.01; // of a look-up

    explicit KV_VertexIndex(KV_Mesh& mesh);
    ~KV_VertexIndex();
    KV_VertexIndex(const KV_VertexIndex&) = delete;
    KV_VertexIndex& operator=(const KV_VertexIndex&) = delete;

    // The first vertex nearer than the tolerance; -1 when there is none.
    int find(const M_Vector3d& position, double tolerance);

private:
    KV_Mesh& m_mesh;
    KV_VertexIndex* const m_pOuter; // another one's work may contain this
    KV_PointGrid m_grid{Reach, 0};
    std::size_t m_capacity = 0, m_known = 0;
};
