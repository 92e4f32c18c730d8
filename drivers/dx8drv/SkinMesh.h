#pragma once

#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/maths/Matrix4x3.h"

// A mesh that follows bones. A device that leaves vertices to the processor moves them itself; for others
// they are moved here, whenever something has changed.
class P_D3DSkinMesh final : public P_SkinMesh {
public:
    using P_SkinMesh::P_SkinMesh;

    void preload() override;
    void process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) override;

private:
    bool needsSkinning(const P_VirtualObject& object) const;
    void skin(const P_VirtualObject& object);

    // Those that the device's vertices were moved with last.
    std::vector<M_Matrix4x3> m_bones;
    int m_quality = 0;
};
