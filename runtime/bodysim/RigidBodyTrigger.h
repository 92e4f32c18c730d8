/*
 * Declares the phantom body of a trigger, which knows whether its shape came from geometries and
 * to whom it belongs. The owner is a plain pointer that is set after construction, and a copy does
 * not take it over.
 */
#pragma once

#include "runtime/bodysim/RigidBodyPhantom.h"

class X_RuntimeTriggerBase;

// A space that notices who is inside.
class X_RigidBodyTrigger final : public X_RigidBodyPhantom {
public:
    static X_RigidBodyTrigger* allocateRigidBodyTrigger(float radius);
    static X_RigidBodyTrigger* allocateRigidBodyTrigger(const std::vector<X_HavokGeometry*>& geometries);
    static X_RigidBodyTrigger* allocateRigidBodyTrigger(const X_RigidBodyTrigger& source); // shares its shape

    explicit X_RigidBodyTrigger(float radius);
    explicit X_RigidBodyTrigger(const std::vector<X_HavokGeometry*>& geometries);
    X_RigidBodyTrigger(const X_RigidBodyTrigger& source);
    // This has to happen here: once the base destructor runs, virtual calls no longer reach the
    // overrides of this class.
    ~X_RigidBodyTrigger() override { removeFromWorld(); }

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::Trigger; }
    bool isGeometric() const override { return m_isGeometric; }

    // Whose it is; null until an X_PhysicalTrigger holds it.
    X_RuntimeTriggerBase* getRuntimeTrigger() const { return m_runtimeTrigger; }
    void setRuntimeTrigger(X_RuntimeTriggerBase* trigger) { m_runtimeTrigger = trigger; }

private:
    bool m_isGeometric;
    X_RuntimeTriggerBase* m_runtimeTrigger = nullptr;
};
