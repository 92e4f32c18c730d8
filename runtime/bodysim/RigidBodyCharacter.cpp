/*
 * Represents a character as an upright capsule phantom and sorts what overlaps it. A few flags are
 * folded into one layer mask, both at construction and whenever they change. Overlap reports are
 * routed by the type of the other body: portals, triggers and level items go into lists kept here,
 * while a dynamic object keeps the list itself and is handed the character.
 */
#include "runtime/bodysim/RigidBodyCharacter.h"

#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"

namespace {

unsigned getLayers(bool collidesWithCharacters, bool collidesAgainstDOs, bool primaryGroup,
                   bool inCinematicMode) {
    using L = X_CollisionLayers;
    // A cinematic overrides the other three flags. Otherwise the layers add up: a primary
    // character that collides with both kinds gets Player, PlayerAmongCharacters and
    // CharacterAmongObjects.
    if (inCinematicMode) return L::CinematicCharacter;
    unsigned layers = primaryGroup ? L::Player : L::Enemy;
    if (collidesWithCharacters) layers |= primaryGroup ? L::PlayerAmongCharacters : L::EnemyAmongCharacters;
    if (collidesAgainstDOs) layers |= L::CharacterAmongObjects;
    return layers;
}

} // namespace

X_RigidBodyCharacter::X_RigidBodyCharacter(float top, float bottom, float radius,
                                           X_RuntimeCharacterBase* runtimeCharacter, bool primaryGroup)
    : m_runtimeCharacter(runtimeCharacter) {
    // The ends are the centres of the round caps, so the capsule reaches a radius beyond each:
    // bottom 0.5, top 1.5 and radius 0.3 span 0.2 to 1.8.
    setPhantom(std::make_shared<hkCapsuleShape>(hkVector4(0, bottom, 0), hkVector4(0, top, 0), radius),
               getLayers(true, true, primaryGroup, false));
}

X_RigidBodyCharacter::~X_RigidBodyCharacter() {
    removeFromWorld();
    // The listed bodies remember the addresses of these vectors, so they must be let go before the
    // vectors are destroyed.
    clearOverlaps(m_overlappingPortals);
    clearOverlaps(m_overlappingTriggers);
    clearOverlaps(m_overlappingLevelItems);
}

void X_RigidBodyCharacter::setCollisionMask(bool collidesWithCharacters, bool collidesAgainstDOs,
                                            bool primaryGroup, bool inCinematicMode) {
    m_phantom->setCollisionFilterInfo(
        getLayers(collidesWithCharacters, collidesAgainstDOs, primaryGroup, inCinematicMode));
}

void X_RigidBodyCharacter::getCapsuleExtent(M_Vector3& start, M_Vector3& end, float& radius) const {
    // The cast relies on the constructor having given the phantom a capsule.
    const auto& capsule = static_cast<const hkCapsuleShape&>(*m_phantom->getShape());
    start = X_Convert::toMVector3(m_phantom->getTransform().transform(capsule.getStart()));
    end = X_Convert::toMVector3(m_phantom->getTransform().transform(capsule.getEnd()));
    radius = capsule.getRadius();
}

std::vector<X_RigidBody*>* X_RigidBodyCharacter::getListFor(const X_RigidBody& body) {
    switch (body.getType()) {
    case X_RigidBodyType::Portal:
        return &m_overlappingPortals;
    case X_RigidBodyType::Trigger:
        return &m_overlappingTriggers;
    case X_RigidBodyType::LevelItem:
        return &m_overlappingLevelItems;
    default:
        return nullptr;
    }
}

void X_RigidBodyCharacter::addOverlappingRigidBody(X_RigidBody* body) {
    if (body->getType() == X_RigidBodyType::DynamicObject)
        static_cast<X_RigidBodyDynamicObject*>(body)->addOverlappingCharacter(this);
    else if (std::vector<X_RigidBody*>* list = getListFor(*body))
        addOverlap(*list, body);
}

void X_RigidBodyCharacter::removeOverlappingRigidBody(X_RigidBody* body) {
    if (body->getType() == X_RigidBodyType::DynamicObject)
        static_cast<X_RigidBodyDynamicObject*>(body)->removeOverlappingCharacter(this);
    else if (std::vector<X_RigidBody*>* list = getListFor(*body))
        removeOverlap(*list, body);
}
