/*
 * Declares a dynamic body that ties a runtime item to its collision listener and to the portals it
 * overlaps. X_RigidBodyPortal keeps the portal list up to date, by calling the add and remove
 * methods as the item enters and leaves.
 */
#pragma once

#include "runtime/bodysim/CollisionListener.h"
#include "runtime/bodysim/RigidBodyEntity.h"

class X_RuntimeLevelItemBase;

// Something small that lies around to be picked up.
class X_RigidBodyLevelItem final : public X_RigidBodyEntity {
public:
    X_RigidBodyLevelItem(X_HavokGeometry* geometry, float mass, float restitution, float friction,
                         X_RuntimeLevelItemBase* runtimeItem);
    // Shares the geometry.
    X_RigidBodyLevelItem(const X_RigidBodyLevelItem& source, X_RuntimeLevelItemBase* runtimeItem);
    ~X_RigidBodyLevelItem() override;

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::LevelItem; }
    bool isGeometric() const override { return true; }
    bool isDynamic() const override { return true; }

    X_RuntimeLevelItemBase* getRuntimeItem() const { return m_runtimeItem; }
    X_CollisionListener& getCollisionListener() { return m_collisionListener; }

    const std::vector<X_RigidBody*>& getOverlappingPortals() const { return m_overlappingPortals; }
    void addOverlappingPortal(X_RigidBody* portal) { addOverlap(m_overlappingPortals, portal); }
    void removeOverlappingPortal(X_RigidBody* portal) { removeOverlap(m_overlappingPortals, portal); }

private:
    // Only stored and handed back; the body does not free it.
    X_RuntimeLevelItemBase* m_runtimeItem;
    std::vector<X_RigidBody*> m_overlappingPortals;
    // The entity is given the address of this member, so the body must have left the world before
    // it is destroyed.
    X_CollisionListener m_collisionListener;
};
