/*
 * Builds the rigid body of a small loose item, either from a geometry with given physical values
 * or after the model of an existing item. Both constructors fill a hkRigidBodyInfo, let setEntity
 * make the body from it and then give the entity the item's own collision listener. Neither adds
 * the body to the world; addToWorld does that later.
 */
#include "runtime/bodysim/RigidBodyLevelItem.h"

#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/HavokHelpers.h"

namespace {

constexpr unsigned Obstacles = X_CollisionLayers::RoomGeneric | X_CollisionLayers::ObjectGeneric;

} // namespace

X_RigidBodyLevelItem::X_RigidBodyLevelItem(X_HavokGeometry* geometry, float mass, float restitution,
                                           float friction, X_RuntimeLevelItemBase* runtimeItem)
    : m_runtimeItem(runtimeItem), m_collisionListener(Obstacles) {
    hkRigidBodyInfo info;
    info.shape = X_HavokHelpers::createConvexShape(geometry, "<unknown level item>");
    info.mass = mass;
    info.restitution = restitution;
    info.friction = friction;
    info.collisionFilterInfo = X_CollisionLayers::LevelItem;
    setEntity(info);
    m_entity->setCollisionListener(&m_collisionListener);
}

// The new item starts at the source's present place and with its present filter info, but with its
// own listener, no portals and no velocity taken over.
X_RigidBodyLevelItem::X_RigidBodyLevelItem(const X_RigidBodyLevelItem& source,
                                           X_RuntimeLevelItemBase* runtimeItem)
    : m_runtimeItem(runtimeItem), m_collisionListener(Obstacles) {
    hkRigidBodyInfo info;
    info.shape = source.m_entity->shareShape();
    info.transform = source.m_entity->getTransform();
    info.mass = source.getMass();
    info.restitution = source.getRestitution();
    info.friction = source.m_entity->getFriction();
    info.collisionFilterInfo = source.getCollisionMask();
    setEntity(info);
    m_entity->setCollisionListener(&m_collisionListener);
    shareGeometries(source);
}

X_RigidBodyLevelItem::~X_RigidBodyLevelItem() {
    // Has to happen while getType() still answers LevelItem, because a portal that is told of the
    // leaving casts by that type and edits m_overlappingPortals. The list is therefore cleared
    // only afterwards.
    removeFromWorld();
    clearOverlaps(m_overlappingPortals);
}
