#pragma once

#include "models/records/Record.h"

namespace QM2 {

class QM_BoneGroupHandle;
class QM_VirtualObject;

// A pose of a model: where each of its meshes, or of its bones, is. It serves models that have as many.
class QM_ObjectAnimationState {
public:
    QM_ObjectAnimationState() = default;
    explicit QM_ObjectAnimationState(unsigned meshes) { construct(meshes); }
    explicit QM_ObjectAnimationState(const QM_VirtualObject& object) { construct(object); }

    // Empty poses, which restore nothing.
    void construct(unsigned meshes);
    void construct(const QM_VirtualObject& object);
    void destruct() { *this = {}; }
    bool isConstructed() const { return m_constructed; }

    Vector<M_Matrix4x3>& accessMatrixVector() { return m_matrices; }
    Vector<bool>& accessStateFrozenVector() { return m_frozen; }

    // Null when the pose does not tell of the mesh.
    const M_Matrix4x3* find(unsigned mesh) const {
        return mesh < m_frozen.size() && m_frozen[mesh] ? &m_matrices[mesh] : nullptr;
    }

    void freeze(const QM_VirtualObject& object, const QM_BoneGroupHandle* group);
    void restore(const QM_VirtualObject& object) const;

private:
    Vector<M_Matrix4x3> m_matrices;
    Vector<bool> m_frozen;
    bool m_constructed = false;
};

} // namespace QM2
