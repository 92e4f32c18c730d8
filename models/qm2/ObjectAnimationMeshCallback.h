#pragma once

#include "models/qm2/LoaderCallbacks.h"

class P_TriangleMeshBase;
class P_VirtualObject;

namespace QM2 {

class QM_Material;
class QM_ObjectAnimation;

// Makes a mesh of each record and adds it to a model, which must have its materials already.
class QM_ObjectAnimationMeshCallback : public QM_MeshCallback {
public:
    explicit QM_ObjectAnimationMeshCallback(QM_ObjectAnimation* object) : m_object(object) {}

    void operator()(const MeshChunk& record) override;

protected:
    // Makes the parent's primitive of that index, in an old vertex format, with room for the triangles and
    // vertices. The group tells which of the mesh's vertices they are.
    virtual P_TriangleMeshBase* createMesh(P_VirtualObject* parent, int primitive, int oldVertexFormat,
                                           unsigned triangles, const GroupRun& vertices);

private:
    P_VirtualObject* create(const MeshChunk& record);
    void fillPrimitive(P_VirtualObject* mesh, int primitive, const MeshChunk& record);

    QM_ObjectAnimation* m_object;
};

} // namespace QM2
