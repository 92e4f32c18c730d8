#pragma once

#include "outside/maths/Vector3.h"
#include "platform/physics/Types.h"

#include <memory>

class X_RigidBodyCamera;

// Finds out how far a camera can go. It slides along walls, so one that backs away from somebody may end up
// beside them: X_FatLineSegmentTest tells how far it is free straight ahead.
class X_PhysicalCamera {
public:
    explicit X_PhysicalCamera(float radius);
    ~X_PhysicalCamera();
    X_PhysicalCamera(const X_PhysicalCamera&) = delete;
    X_PhysicalCamera& operator=(const X_PhysicalCamera&) = delete;

    void addToSimulation();
    void removeFromSimulation();
    void setCollisionMask(bool collides);                            // else it passes through everything
    M_Vector3 moveAlong(const M_Vector3& from, const M_Vector3& to); // returns where it gets

private:
    bool pushAwayFromClosestCollision(hkVector4& position, unsigned mask); // false when nothing pushed

    std::unique_ptr<X_RigidBodyCamera> m_body;  // keeps the distance
    std::unique_ptr<X_RigidBodyCamera> m_point; // small, for where the other does not fit
};
