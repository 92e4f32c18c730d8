#pragma once

#include "outside/maths/Matrix4x3.h"

class R_MemoryFile;
class X_RigidBodyTrigger;
class X_RuntimeTriggerBase;

// What the game holds of a trigger.
class X_PhysicalTrigger {
public:
    // Takes over the body, and frees it in the end. One that a level owns must be released before this goes,
    // also when the game's constructor fails; else both free it.
    X_PhysicalTrigger(X_RigidBodyTrigger* body, X_RuntimeTriggerBase* runtimeTrigger);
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
