#pragma once

#include "outside/maths/Matrix4x3.h"
#include "platform/physics/Types.h"

class R_MemoryFile;
class X_RigidBodyDynamicObject;
class X_RuntimeDynamicObjectBase;

// What the game holds of a dynamic object. Without a body it is a dummy, and nothing moves it.
//
// At first it is keyframed and out of the world. A crate that falls and can be pushed takes both of these:
//
//     crate.setState(true, true, false, false);
//     crate.moveToTransformation(place);
//
// Characters push only what weighs less than 200 kilograms: of solid wood that is an edge of 0.69 metres.
class X_PhysicalDynamicObject {
public:
    // Takes over the body, and frees it in the end. One that a level owns must be released before this goes,
    // also when the game's constructor fails; else both free it. The float belongs to the game, and is only
    // saved.
    X_PhysicalDynamicObject(bool active, X_RigidBodyDynamicObject* body,
                            X_RuntimeDynamicObjectBase* runtimeObject, float value);
    ~X_PhysicalDynamicObject();
    X_PhysicalDynamicObject(const X_PhysicalDynamicObject&) = delete;
    X_PhysicalDynamicObject& operator=(const X_PhysicalDynamicObject&) = delete;

    X_RigidBodyDynamicObject* releaseRigidBody(); // gives the body back
    X_RigidBodyDynamicObject* getRigidBody() const { return m_body; }
    X_RuntimeDynamicObjectBase* getRuntimeObject() const { return m_runtimeObject; }
    bool isDummy() const { return !m_body; }
    bool isActive() const; // it may move, or something has moved it
    bool isKeyframed() const { return m_keyframed; }
    bool collidesAgainstCharacters() const { return m_collidesAgainstCharacters; }

    // An inactive object stands where it is until something moves it. The velocities are lost unless they are
    // to be kept.
    void setState(bool active, bool collidesAgainstCharacters, bool keyframed, bool keepVelocities);

    void moveToTransformation(const M_Matrix4x3& transform); // at once
    // The same; also tells the velocities that it had.
    void moveToTransformation(M_Vector3& linearVelocity, M_Vector3& angularVelocity,
                              const M_Matrix4x3& transform);
    M_Matrix4x3 getCurrentTransformation() const;

    void setVelocities(const M_Matrix4x3& target, float dt); // so that it reaches the target within `dt`
    void clampLinearVelocity(float maximum);
    void applySpeedLimits();
    void haltMovement();
    M_Vector3 getPointVelocity(const M_Vector3& point) const;
    void getPointVelocity(hkVector4& velocity, const hkVector4& point) const;
    M_Vector3 getCurrentVelocity() const;
    float getCurrentVelocity(float radius) const; // of the fastest point that far from the centre of mass

    void hittingCharacterController(const M_Vector3& point, const M_Vector3& direction, float impulse,
                                    const M_Vector3& characterVelocity);
    void bulletCollided(const M_Vector3& point, const M_Vector3& direction, float impulse);
    void pressureWave(float strength, const M_Vector3& centre); // weaker with the distance
    // The hardest impact since the last call, if it was harder than the limit.
    bool evaluateCollisionEvents(int& surfaceMaterial, M_Matrix4x3& contactFrame, float minimumImpact);

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file);

private:
    void place(const M_Matrix4x3& transform);
    void settle(); // or not, as it is active

    X_RigidBodyDynamicObject* m_body;
    bool m_active, m_collidesAgainstCharacters = false, m_keyframed = true;
    float m_value;
    X_RuntimeDynamicObjectBase* m_runtimeObject;
};
