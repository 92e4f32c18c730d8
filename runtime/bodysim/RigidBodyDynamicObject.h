#pragma once

#include "runtime/bodysim/CollisionListener.h"
#include "runtime/bodysim/RigidBodyEntity.h"

#include <string>

class X_RigidBodyDynamicObject;
class X_RuntimeDynamicObjectBase;

// Tells an object that it began to move.
class X_ActivationListenerDynamicObject final : public hkActivationListener {
public:
    explicit X_ActivationListenerDynamicObject(X_RigidBodyDynamicObject& body) : m_body(body) {}
    void activated(hkRigidBody&) override;

private:
    X_RigidBodyDynamicObject& m_body;
};

// A movable thing: a crate, a door, an elevator. Made of one convex hull for each geometry.
class X_RigidBodyDynamicObject final : public X_RigidBodyEntity {
public:
    // The mass follows from the density and the volume; of a hollow object from its surface and thickness.
    // The geometries belong to the body from then on.
    static X_RigidBodyDynamicObject*
    allocateRigidBodyDynamicObject(const std::vector<X_HavokGeometry*>& geometries, float density,
                                   float restitution, float friction, bool hasDecals, bool isHollow,
                                   float surfaceThickness, const char* name);
    static X_RigidBodyDynamicObject*
    allocateRigidBodyDynamicObject(const X_RigidBodyDynamicObject& source); // shares its geometries

    X_RigidBodyDynamicObject(const std::vector<X_HavokGeometry*>& geometries, float density,
                             float restitution, float friction, bool hasDecals, bool isHollow,
                             float surfaceThickness, const char* name);
    X_RigidBodyDynamicObject(const X_RigidBodyDynamicObject& source);
    ~X_RigidBodyDynamicObject() override;

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::DynamicObject; }
    bool isGeometric() const override { return m_isGeometric; }
    bool isDynamic() const override { return true; }
    void extractCollisionDetails(int& surfaceMaterial, const X_HavokGeometry*& geometry,
                                 const X_LineSegment& segment, const hkShape::hkRayResults& hit,
                                 const hkCollidable* collidable) const override;

    const std::string& getName() const { return m_name; }
    bool hasDecals() const { return m_hasDecals; }
    bool isElevator() const { return m_isElevator; }
    void setIsElevator(bool elevator) { m_isElevator = elevator; }

    // Whose it is; null until an X_PhysicalDynamicObject holds it.
    X_RuntimeDynamicObjectBase* getRuntimeObject() const { return m_runtimeObject; }
    void setRuntimeObject(X_RuntimeDynamicObjectBase* object) { m_runtimeObject = object; }

    // A keyframed object goes where its velocities carry it and nothing stops it.
    void setState(bool keyframed, bool collidesAgainstCharacters);
    float getCurrentVelocity(float radius) const; // of the fastest point that far from the centre of mass
    // A character runs into it and pushes, and makes it hardly faster than itself.
    void hittingCharacterController(const M_Vector3& point, const M_Vector3& direction, float impulse,
                                    const M_Vector3& characterVelocity);
    // It lay still, and something has woken it.
    void notifyActivated();
    bool wasActivated() const { return m_wasActivated; }
    void resetActivation() { m_wasActivated = false; }

    X_CollisionListener& getCollisionListener() { return m_collisionListener; }

    // Whose boxes touch its own. Characters begin half a metre up, so who stands on it is not among them.
    // Those that have any are listed for the whole process.
    const std::vector<X_RigidBody*>& getOverlappingCharacters() const { return m_overlappingCharacters; }
    void addOverlappingCharacter(X_RigidBody* character);
    void removeOverlappingCharacter(X_RigidBody* character);
    const std::vector<X_RigidBody*>& getOverlappingPortals() const { return m_overlappingPortals; }
    void addOverlappingPortal(X_RigidBody* portal);
    void removeOverlappingPortal(X_RigidBody* portal);
    static const std::vector<X_RigidBody*>& getDynamicObjectsWithOverlaps() { return sm_withOverlaps; }

private:
    void make(const hkRigidBodyInfo& info);
    void updateListing();
    static void addDynamicObjectWithOverlap(X_RigidBodyDynamicObject* body);
    static void removeDynamicObjectWithOverlap(X_RigidBodyDynamicObject* body);
    void applyCollisionImpulse2(const hkVector4& point, const hkVector4& direction, float impulse,
                                const hkVector4& characterVelocity);

    static std::vector<X_RigidBody*> sm_withOverlaps;

    std::string m_name;
    X_RuntimeDynamicObjectBase* m_runtimeObject = nullptr;
    bool m_isGeometric, m_hasDecals, m_isElevator = false;
    bool m_collidesAgainstCharacters = true, m_wasActivated = false;
    float m_mass = 0;            // also while it is keyframed
    unsigned m_geometryMask = 0; // the layers of its geometries
    std::vector<X_RigidBody*> m_overlappingCharacters, m_overlappingPortals;
    X_CollisionListener m_collisionListener;
    X_ActivationListenerDynamicObject m_activationListener{*this};
};
