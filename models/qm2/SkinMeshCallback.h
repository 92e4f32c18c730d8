#pragma once

#include "models/qm2/ObjectAnimationMeshCallback.h"

namespace QM2 {

class QM_Skin;

// Makes the meshes of a skin, whose vertices follow the bones of a skeleton.
class QM_SkinMeshCallback : public QM_ObjectAnimationMeshCallback {
public:
    QM_SkinMeshCallback(QM_ObjectAnimation* skin, const QM_Skin& data, const QM_ObjectAnimation& skeleton);

protected:
    P_TriangleMeshBase* createMesh(P_VirtualObject* parent, int primitive, int oldVertexFormat,
                                   unsigned triangles, const GroupRun& vertices) override;

private:
    QM_ObjectAnimation* m_skin;
    const QM_Skin& m_data;
    std::vector<int> m_places; // of the data's bones in the skeleton
};

} // namespace QM2
