#pragma once

#include "outside/maths/Matrix4x3.h"

class R_MemoryFile;
class X_HavokGeometry;
class X_RigidBodyLevelItem;
class X_RuntimeLevelItemBase;

// What the game holds of a level item.
class X_PhysicalLevelItem {
public:
    // The geometry belongs to the item from then on. One that does not start active lies still, where it is
    // added first, until something touches it.
    X_PhysicalLevelItem(X_HavokGeometry* geometry, float mass, float restitution, float friction,
                        X_RuntimeLevelItemBase* runtimeItem, bool startsActive);
    X_PhysicalLevelItem(const X_PhysicalLevelItem& source, X_RuntimeLevelItemBase* runtimeItem); // shares it
    ~X_PhysicalLevelItem();
    X_PhysicalLevelItem& operator=(const X_PhysicalLevelItem&) = delete;

    void addToSimulation(const M_Matrix4x3& transform);
    void removeFromSimulation();
    bool isAddedToSimulation() const;
    bool isActive() const;
    bool isPenetrating() const; // a room or a dynamic object

    M_Vector3 getCurrentPosition() const;
    M_Matrix4x3 getCurrentTransformation() const;
    void setAngularVelocity(const M_Vector3& velocity);
    X_RigidBodyLevelItem* getRigidBody() const { return m_body; }
    X_RuntimeLevelItemBase* getRuntimeItem() const;

    void bulletCollided(const M_Vector3& point, const M_Vector3& direction, float impulse);
    void pressureWave(float strength, const M_Vector3& centre); // weaker with the distance
    bool evaluateCollisionEvents(int& surfaceMaterial,
                                 M_Matrix4x3& contactFrame); // the hardest since the last call

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file);

private:
    X_RigidBodyLevelItem* m_body;
    M_Vector3 m_firstPlace;
    bool m_startsActive, m_wasAdded = false;
};
