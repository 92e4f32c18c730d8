/*
 * Ties handles to the bones of a model by index and releases them again. A group also collects the
 * bones in a set, which grows with each attached model until detach() empties it.
 */
#include "models/qm2/BoneHandle.h"

#include "models/qm2/VirtualObject.h"

namespace QM2 {

void QM_BoneHandle::attach(QM_VirtualObject* object) {
    m_parent = object;
    m_bone = object->getMesh(m_index);
}

void QM_BoneHandle::detach() {
    m_parent = nullptr;
    m_bone = nullptr;
}

void QM_BoneGroupHandle::attach(QM_VirtualObject* object) {
    for (QM_BoneHandle& handle : m_handles) {
        handle.attach(object);
        m_bones.insert(handle.getBoneObject());
    }
}

void QM_BoneGroupHandle::detach() {
    for (QM_BoneHandle& handle : m_handles) handle.detach();
    m_bones.clear();
}

} // namespace QM2
