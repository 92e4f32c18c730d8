/*
 * Adds a list of influence counts for each vertex to the triangle mesh and carries it along when
 * the mesh is duplicated.
 */
#include "outside/enginecore/geometry/SkinMesh.h"

#include "outside/enginecore/driver/CPUDriver.h"

#include <algorithm>

void P_SkinMesh::setInfluenceCounts(const int* counts) {
    // The list is sized by the current vertex count, so allocate must come first. With 3 bones, 5
    // becomes 3 and -1 becomes 0.
    m_influenceCounts.resize(getVertexCount());
    std::transform(counts, counts + getVertexCount(), m_influenceCounts.begin(),
                   [this](int count) { return std::clamp(count, 0, getVertexFormat().getBoneCount()); });
}

std::unique_ptr<P_Primitive> P_SkinMesh::createDuplicate(P_CPUDriver* driver) const {
    std::unique_ptr<P_SkinMesh> copy = driver->createSkinMesh(getVertexFormat());
    copy->duplicate(*this);
    return copy;
}

void P_SkinMesh::duplicate(const P_SkinMesh& other) {
    P_TriangleMeshBase::duplicate(other);
    m_influenceCounts = other.m_influenceCounts;
}
