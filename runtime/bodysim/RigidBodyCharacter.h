/*
 * Declares the phantom that stands for a character in overlap and collision tests. It carries a
 * pointer back to the runtime character, so that whoever finds the body can reach its owner. The
 * lists are filled and emptied through the two overridden overlap methods and are read-only to
 * others.
 */
#pragma once

#include "runtime/bodysim/RigidBodyPhantom.h"

class X_RuntimeCharacterBase;

// The capsule by which the world knows a character. Its axis stands upright above the body's position.
class X_RigidBodyCharacter final : public X_RigidBodyPhantom {
public:
    X_RigidBodyCharacter(float top, float bottom, float radius, X_RuntimeCharacterBase* runtimeCharacter,
                         bool primaryGroup);
    ~X_RigidBodyCharacter() override;

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::Character; }
    bool isGeometric() const override { return false; }

    void setCollisionMask(bool collidesWithCharacters, bool collidesAgainstDOs, bool primaryGroup,
                          bool inCinematicMode);
    void getCapsuleExtent(M_Vector3& start, M_Vector3& end, float& radius) const; // in the world
    X_RuntimeCharacterBase* getRuntimeCharacterBase() const { return m_runtimeCharacter; }

    const std::vector<X_RigidBody*>& getOverlappingPortals() const { return m_overlappingPortals; }
    const std::vector<X_RigidBody*>& getOverlappingTriggers() const { return m_overlappingTriggers; }
    const std::vector<X_RigidBody*>& getOverlappingLevelItems() const { return m_overlappingLevelItems; }
    void addOverlappingRigidBody(X_RigidBody* body) override;
    void removeOverlappingRigidBody(X_RigidBody* body) override;

private:
    std::vector<X_RigidBody*>* getListFor(const X_RigidBody& body); // null when it has none for its kind

    // Only stored and handed out; the body does not free it.
    X_RuntimeCharacterBase* m_runtimeCharacter;
    // These point to bodies owned elsewhere. Overlapping dynamic objects are missing here because
    // they list the character on their side.
    std::vector<X_RigidBody*> m_overlappingPortals, m_overlappingTriggers, m_overlappingLevelItems;
};
