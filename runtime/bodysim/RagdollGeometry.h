#pragma once

#include "platform/physics/Shape.h"

#include <memory>
#include <vector>

class P_VirtualObject;
class X_HavokGeometry;
class X_SharedDBRagdoll;

// The shapes of a ragdoll's bones, made once for each model.
class X_RagdollGeometry {
public:
    X_RagdollGeometry() = default;
    X_RagdollGeometry(const std::vector<P_VirtualObject*>* boneObjects,
                      const X_SharedDBRagdoll* description) {
        construct(boneObjects, description);
    }
    ~X_RagdollGeometry() { destruct(); }
    X_RagdollGeometry(const X_RagdollGeometry&) = delete;
    X_RagdollGeometry& operator=(const X_RagdollGeometry&) = delete;

    // The model's object of each bone of the description, in its order. Only bones without a capsule need
    // theirs.
    void construct(const std::vector<P_VirtualObject*>* boneObjects, const X_SharedDBRagdoll* description);
    void destruct(); // after the ragdolls that use it

    int getShapeCount() const { return static_cast<int>(m_shapes.size()); }
    const std::shared_ptr<const hkShape>& getShape(int bone) const { return m_shapes[bone]; }

private:
    std::vector<std::shared_ptr<const hkShape>> m_shapes;
    std::vector<X_HavokGeometry*> m_geometries; // behind those that are not capsules
};
