#pragma once

#include "bedrock/String.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <set>
#include <vector>

namespace QM2 {

class QM_VirtualObject;

// A bone of a model by its place and name. Attached to a model it gives the bone itself; detach it before
// that goes.
class QM_BoneHandle {
public:
    QM_BoneHandle() = default;
    QM_BoneHandle(const R_String& name, unsigned index) : m_name(name), m_index(index) {}

    void attach(QM_VirtualObject* object);
    void detach();

    const R_String& getBoneName() const { return m_name; }
    unsigned getBoneIndex() const { return m_index; }
    P_VirtualObject* getBoneObject() const { return m_bone; } // these two are null while it is detached
    QM_VirtualObject* getQMParentObject() const { return m_parent; }

    // In the space of the bone above it.
    const M_Matrix4x3& getMatrix() const { return m_bone->getObjectMatrix(); }
    // For writing at once.
    M_Matrix4x3& accessMatrix() const { return m_bone->accessObjectMatrix(); }
    const M_Matrix4x3& getWorldMatrix() const { return m_bone->getObjectToWorldMatrix(); }

private:
    R_String m_name;
    unsigned m_index = 0;
    P_VirtualObject* m_bone = nullptr;
    QM_VirtualObject* m_parent = nullptr;
};

// Some bones of a model, which animations can be held to.
class QM_BoneGroupHandle {
public:
    QM_BoneGroupHandle() = default;
    QM_BoneGroupHandle(int count, const QM_BoneHandle* handles) : m_handles(handles, handles + count) {}

    void attach(QM_VirtualObject* object);
    void detach();

    int getTotalHandles() const { return int(m_handles.size()); }
    QM_BoneHandle& getHandle(int index) { return m_handles[index]; }
    // Of all models that the group was attached to since it was detached.
    bool hasMesh(P_VirtualObject* mesh) const { return m_bones.count(mesh); }

private:
    std::vector<QM_BoneHandle> m_handles;
    std::set<P_VirtualObject*> m_bones;
};

} // namespace QM2
