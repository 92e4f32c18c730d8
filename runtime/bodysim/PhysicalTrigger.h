#pragma once

#include "outside/maths/Matrix4x3.h"

class R_MemoryFile;
class X_RigidBodyTrigger;
class X_RuntimeTriggerBase;

// What the game holds of a trigger.
class X_PhysicalTrigger {
public:
    X_PhysicalTrigger(X_RigidBodyTrigger* body, X_RuntimeTriggerBase* runtimeTrigger); // takes over the body
    ~X_PhysicalTrigger();
    X_PhysicalTrigger(const X_PhysicalTrigger&) = delete;
    X_PhysicalTrigger& operator=(const X_PhysicalTrigger&) = delete;

    X_RigidBodyTrigger* releaseRigidBody(); // gives the body back
    X_RigidBodyTrigger* getRigidBody() const { return m_body; }
    X_RuntimeTriggerBase* getRuntimeTrigger() const { return m_runtimeTrigger; }
    void moveToTransformation(const M_Matrix4x3& transform);

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file);

private:
    X_RigidBodyTrigger* m_body;
    X_RuntimeTriggerBase* m_runtimeTrigger;
};
