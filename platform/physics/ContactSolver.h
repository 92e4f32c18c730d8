#pragma once

#include "platform/physics/Bullet.h"

#include <map>

// Bullet's solver, which is as gentle in short steps as in long ones here, and presses no harder than it is
// told.
//
// Its friction does not see how a force turns a body, and rubs only against the way in which that slides.
// What somebody stands on beside its middle would creep across the floor. This one sees it, and rubs both
// ways there.
struct ContactSolver final : btSequentialImpulseConstraintSolver {
    void convertContacts(btPersistentManifold** manifolds, int count,
                         const btContactSolverInfo& info) override;
    void convertJoints(btTypedConstraint** joints, int count, const btContactSolverInfo& info) override;

    // The strongest impulse that a contact may have, by islands of touching bodies.
    std::map<int, btScalar> limits;

private:
    void limitContacts();
};
