/*
 * Records where a model's meshes stand and later puts them back, matching by mesh number, so that
 * a model can be posed for a calculation and then returned.
 */
#include "models/qm2/ObjectAnimationState.h"

#include "models/qm2/BoneHandle.h"
#include "models/qm2/VirtualObject.h"

namespace QM2 {

void QM_ObjectAnimationState::construct(unsigned meshes) {
    m_matrices.assign(meshes, {});
    m_frozen.assign(meshes, false);
    m_constructed = true;
}

void QM_ObjectAnimationState::construct(const QM_VirtualObject& object) {
    construct(object.getTotalMeshes());
}

void QM_ObjectAnimationState::freeze(const QM_VirtualObject& object, const QM_BoneGroupHandle* group) {
    construct(object); // the levels of detail of a model have more meshes or fewer
    for (unsigned i = 0; i < m_matrices.size(); ++i) {
        // Without a group the whole model is recorded.
        m_frozen[i] = !group || group->hasMesh(object.getMesh(i));
        if (m_frozen[i]) m_matrices[i] = object.getMesh(i)->getObjectMatrix();
    }
}

void QM_ObjectAnimationState::restore(const QM_VirtualObject& object) const {
    // A model with more meshes than the pose keeps the surplus where it is, since find gives null
    // past the end.
    for (unsigned i = 0; i < object.getTotalMeshes(); ++i)
        if (const M_Matrix4x3* const matrix = find(i)) object.getMesh(i)->setObjectMatrix(*matrix);
}

} // namespace QM2
