#pragma once

#include "platform/physics/Phantom.h"
#include "runtime/bodysim/OverlapClosestPointsDetails.h"
#include "runtime/bodysim/RigidBody.h"

#include <memory>

class X_RigidBodyPhantom;

// Tells a body who enters and leaves its box.
class X_PhantomListener final : public hkPhantomListener {
public:
    explicit X_PhantomListener(X_RigidBodyPhantom& body) : m_body(body) {}

    void overlapAdded(hkCollidable& other) override;
    void overlapRemoved(hkCollidable& other) override;

private:
    X_RigidBodyPhantom& m_body;
};

// A body that takes no part in the dynamics and only reports what is near it.
//
// Each kind leaves the world in its own destructor: later the calls no longer reach it.
class X_RigidBodyPhantom : public X_RigidBody {
public:
    ~X_RigidBodyPhantom() override;

    bool isPhantom() const final { return true; }
    bool isDynamic() const final { return true; }
    hkCollidable* getCollidable() final { return m_phantom.get(); }
    const hkCollidable* getCollidable() const final { return m_phantom.get(); }
    unsigned getCollisionMask() const final { return m_phantom->getCollisionFilterInfo(); }
    void queryOverlaps(unsigned mask, std::vector<X_RigidBody*>& bodies) override;
    void addToWorld(const M_Matrix4x3& displayToWorld) override;
    void removeFromWorld() override;
    bool isAddedToWorld() const override { return m_phantom->getWorld(); }
    void setDisplayToWorldTransform(const M_Matrix4x3& transform) override;
    void getDisplayToWorldTransform(M_Matrix4x3& transform) const override;
    M_Vector3 getDisplayToWorldTranslation() const override;
    void getTransform(hkTransform& transform) const override { transform = m_phantom->getTransform(); }
    void setTransform(const hkTransform& transform) override { m_phantom->setTransform(transform); }
    void getAABB(M_Vector3& min, M_Vector3& max) const override;
    void load(R_MemoryFile& file) override;
    void save(R_MemoryFile& file) override;

    // Called when a body enters the box or leaves it. They may move bodies and take them out of the world,
    // but not free them.
    virtual void addOverlappingRigidBody(X_RigidBody*) {}
    virtual void removeOverlappingRigidBody(X_RigidBody*) {}

    hkVector4 getPosition() const { return m_phantom->getTransform().translation; }
    void setAABB(const M_Vector3& min, const M_Vector3& max);

    // The closest points of all near bodies that belong to one of the layers, with this body as `a`; valid
    // until the next call of any phantom. `closest` receives the index of the nearest one, or -1.
    const std::vector<X_OverlapClosestPointsDetails>& getCollisionDetails(int& closest, unsigned mask,
                                                                          const X_RigidBody* ignore) const;
    // `other` is the body that it penetrates most, and the normal points away from that; null and zero when
    // it penetrates none.
    bool isPenetrating(X_RigidBody*& other, M_Vector3& normal, unsigned mask,
                       const X_RigidBody* ignore) const;
    bool isPenetrating(unsigned mask, const X_RigidBody* ignore) const;

protected:
    // Makes the phantom; its user data is this body.
    void setPhantom(std::shared_ptr<const hkShape> shape, unsigned collisionMask);

    std::unique_ptr<hkPhantom> m_phantom;

private:
    static std::vector<X_OverlapClosestPointsDetails> sm_closestPointDetails;

    X_PhantomListener m_listener{*this};
};
