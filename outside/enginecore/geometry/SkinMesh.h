#pragma once

#include "outside/enginecore/geometry/TriangleMesh.h"

#include <vector>

// A mesh that follows the bone matrices of its object. Its vertices carry the weights and numbers of the
// matrices.
class P_SkinMesh : public P_TriangleMeshBase {
public:
    using P_TriangleMeshBase::P_TriangleMeshBase;
    std::unique_ptr<P_Primitive> createDuplicate(P_CPUDriver* driver) const override;

    // How many influences each vertex really has, so that the others need not be worked out. The mesh copies
    // the list, one number for each vertex; those without one take as many as the format has bones.
    void setInfluenceCounts(const int* counts);
    int getInfluenceCount(unsigned vertex) const {
        return vertex < m_influenceCounts.size() ? m_influenceCounts[vertex]
                                                 : getVertexFormat().getBoneCount();
    }

protected:
    void duplicate(const P_SkinMesh& other);

private:
    std::vector<std::uint8_t> m_influenceCounts;
};
