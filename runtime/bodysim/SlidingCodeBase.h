#pragma once

#include "outside/maths/Matrix4x3.h"
#include "runtime/bodysim/OverlapClosestPointsDetails.h"

#include <vector>

class R_MemoryFile;
class X_RigidBody;
class X_RigidBodyPhantom;

// Moves a phantom through the world in short steps and lets it slide along what is in its way.
class X_SlidingCodeBase {
public:
    X_SlidingCodeBase(X_RigidBodyPhantom* phantom, float maxStep);
    virtual ~X_SlidingCodeBase() = default;

    // Adds what it moved to `totalMoved` and to the position. False when the last step was blocked. A
    // displacement too short to matter only places the phantom, unless it is forced.
    bool slide(M_Vector3& totalMoved, M_Vector3& position, const M_Vector3& displacement,
               const M_Matrix3& rotation, bool force, unsigned filterMask, const X_RigidBody* ignoredBody);

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file);

protected:
    static constexpr float WalkableSlope = 0.64279f; // the least y of a ground's normal: 50 degrees
    static constexpr float ShortestMove = 0.0001f;   // that is worth a look at what is around

    // One step: `achieved` receives how far it went. `inPlace` looks for contacts before the step instead of
    // behind it.
    virtual bool slideStep(M_Vector3& achieved, const M_Vector3& position, const M_Vector3& requested,
                           const M_Matrix3& rotation, bool inPlace, unsigned filterMask,
                           const X_RigidBody* ignoredBody);
    // Sees what the phantom is close to during a step.
    virtual void contactsFound(const std::vector<X_OverlapClosestPointsDetails>&) {}

    void place(const M_Vector3& position, const M_Matrix3& rotation);

    X_RigidBodyPhantom* m_phantom;
    float m_maxStep;
    float m_lastDistance;       // to the closest contact, after the last step
    M_Vector3 m_lastCorrection; // what the last step achieved, less what was asked
    float m_progress = 0;       // how much of the way is behind it after the present step

private:
    // Whether the contact is with a surface too steep to walk on, and not with an edge.
    bool isSlope(const hkContactPoint& contact, unsigned filterMask, const X_RigidBody* ignoredBody) const;
};
