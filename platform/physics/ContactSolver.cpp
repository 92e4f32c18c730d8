#include "platform/physics/ContactSolver.h"

#include <algorithm>

namespace {

// Bullet takes back a share of every error in each step, however short: the shorter it is, the faster it
// throws out what is deep in something else. From here on the share shrinks with the step.
constexpr btScalar ShortStep = 1 / 60.0f;

} // namespace

void ContactSolver::convertContacts(btPersistentManifold** manifolds, int count,
                                    const btContactSolverInfo& info) {
    btContactSolverInfo gentle = info;
    gentle.m_erp2 *= std::min(info.m_timeStep / ShortStep, btScalar(1));
    btContactSolverInfo thorough = gentle;
    thorough.m_solverMode |= SOLVER_USE_2_FRICTION_DIRECTIONS;
    const auto isTurned = [](const btCollisionObject* object) {
        return !static_cast<const btRigidBody*>(object)->getTotalTorque().fuzzyZero();
    };
    for (int i = 0; i < count; ++i) {
        const bool turns = isTurned(manifolds[i]->getBody0()) || isTurned(manifolds[i]->getBody1());
        btSequentialImpulseConstraintSolver::convertContacts(manifolds + i, 1, turns ? thorough : gentle);
    }
    limitContacts();
    for (int i = 0; i < m_tmpSolverContactFrictionConstraintPool.size(); ++i) {
        btSolverConstraint& friction = m_tmpSolverContactFrictionConstraintPool[i];
        const btSolverBody &a = m_tmpSolverBodyPool[friction.m_solverBodyIdA],
                           &b = m_tmpSolverBodyPool[friction.m_solverBodyIdB];
        const btScalar speed = friction.m_relpos1CrossNormal.dot(a.m_externalTorqueImpulse) +
                               friction.m_relpos2CrossNormal.dot(b.m_externalTorqueImpulse);
        friction.m_rhs -= speed * friction.m_jacDiagABInv;
    }
}

void ContactSolver::limitContacts() {
    // The function that Bullet takes for contacts knows no upper limit.
    setConstraintRowSolverLowerLimit(getActiveConstraintRowSolverGeneric());
    if (limits.empty()) return;
    const auto islandOf = [this](int id) {
        const btRigidBody* const body = m_tmpSolverBodyPool[id].m_originalBody;
        return body ? body->getIslandTag() : -1;
    };
    for (int i = 0; i < m_tmpSolverContactConstraintPool.size(); ++i) {
        btSolverConstraint& contact = m_tmpSolverContactConstraintPool[i];
        const auto found =
            limits.find(std::max(islandOf(contact.m_solverBodyIdA), islandOf(contact.m_solverBodyIdB)));
        if (found != limits.end()) contact.m_upperLimit = found->second;
    }
}

void ContactSolver::convertJoints(btTypedConstraint** joints, int count, const btContactSolverInfo& info) {
    btContactSolverInfo gentle = info;
    gentle.m_timeStep = std::max(info.m_timeStep, ShortStep);
    btSequentialImpulseConstraintSolver::convertJoints(joints, count, gentle);
}
