#pragma once

#include "platform/physics/RigidBody.h"
#include "runtime/bodysim/RigidBody.h"

#include <memory>

// A body that the simulation moves, or that stands firm in it. Each kind leaves the world in its own
// destructor: later nobody could tell what kind of body left.
class X_RigidBodyEntity : public X_RigidBody {
public:
    ~X_RigidBodyEntity() override;

    bool isPhantom() const final { return false; }
    hkCollidable* getCollidable() final { return m_entity.get(); }
    const hkCollidable* getCollidable() const final { return m_entity.get(); }
    unsigned getCollisionMask() const final { return m_entity->getCollisionFilterInfo(); }
    void queryOverlaps(unsigned mask, std::vector<X_RigidBody*>& bodies) override;
    void addToWorld(const M_Matrix4x3& displayToWorld) override; // a fixed body stays where it was made
    void removeFromWorld() override;
    bool isAddedToWorld() const override { return m_entity->getWorld(); }
    // A fixed body cannot be moved while it is in the world.
    void setDisplayToWorldTransform(const M_Matrix4x3& transform) override;
    void getDisplayToWorldTransform(M_Matrix4x3& transform) const override;
    M_Vector3 getDisplayToWorldTranslation() const override;
    void getTransform(hkTransform& transform) const override { transform = m_entity->getTransform(); }
    void setTransform(const hkTransform& transform) override;
    void getAABB(M_Vector3& min, M_Vector3& max) const override;
    void load(R_MemoryFile& file) override;
    void save(R_MemoryFile& file) override;

    hkVector4 getPosition() const { return m_entity->getTransform().translation; }
    hkQuaternion getRotation() const { return hkQuaternion(m_entity->getTransform().rotation); }
    hkVector4 getCenterOfMassInWorldSpace() const { return m_entity->getCenterOfMass(); }

    float getMass() const { return m_entity->getMass(); } // 0 when nothing moves it
    float getRestitution() const { return m_entity->getRestitution(); }
    hkVector4 getLinearVelocity() const { return m_entity->getLinearVelocity(); }
    hkVector4 getAngularVelocity() const { return m_entity->getAngularVelocity(); }
    void getPointVelocity(hkVector4& velocity, const hkVector4& point) const {
        velocity = m_entity->getPointVelocity(point);
    }
    bool isKeyframed() const { return m_entity->getMotion() == hkMotion::Keyframed; }
    bool isActive() const { return m_entity->isActive(); }
    void forceActivate() { m_entity->activate(); }
    void forceDeactivate() { m_entity->deactivate(); }

    // Only a change that is worth waking the body for.
    void setLinearVelocity(const hkVector4& velocity);
    void setAngularVelocity(const hkVector4& velocity);
    void applyLinearImpulse(const hkVector4& impulse) { m_entity->applyLinearImpulse(impulse); }
    void applyAngularImpulse(const hkVector4& impulse) { m_entity->applyAngularImpulse(impulse); }
    void applyPointImpulse(const hkVector4& impulse, const hkVector4& point) {
        m_entity->applyPointImpulse(impulse, point);
    }
    void applyForce(const hkVector4& force, const hkVector4& point, float seconds = 0) {
        m_entity->applyForce(force, point, seconds);
    }
    void setVelocities(const M_Matrix4x3& target, float dt); // so that it reaches the target within `dt`
    void haltMovement();
    void clampLinearVelocity(float maximum);
    void applySpeedLimits(); // 22.5 units and 1.5 turns a second

    void bulletCollided(const M_Vector3& point, const M_Vector3& direction, float impulse);
    void pressureWave(float strength, const M_Vector3& centre);           // weaker with the distance
    M_Vector3 getPressure(float strength, const M_Vector3& centre) const; // the impulse that it gives

    // Against bodies that belong to one of the layers and may collide with this one.
    bool isPenetrating(unsigned mask) const;
    float getClosestDistance(unsigned mask) const; // the largest float when none is near

protected:
    void setEntity(const hkRigidBodyInfo& info); // makes it; its user data is this body

    std::unique_ptr<hkRigidBody> m_entity;

private:
    // Whatever may collide with it and whose box overlaps its own.
    std::vector<hkCollidable*> getCandidates(unsigned mask) const;
};
