/*
 * Counts the bodies and geometries of the present world, static and dynamic ones apart. Anyone may
 * read the figures, but only the friends can change them, through add() and remove().
 */
#pragma once

#include <memory>

class X_RigidBody;

// What the present world holds. There is an instance from createWorld() to freeWorld().
class X_PhysicalSimulationStatistics {
public:
    // Null while there is no world, so readers must test it.
    static const X_PhysicalSimulationStatistics* getInstance() { return sm_pInstance.get(); }

    int getStaticRigidBodyCount() const { return m_static.bodies; }
    int getDynamicRigidBodyCount() const { return m_dynamic.bodies; }
    int getStaticGeometricRigidBodyCount() const { return m_static.geometricBodies; }
    int getDynamicGeometricRigidBodyCount() const { return m_dynamic.geometricBodies; }
    int getStaticRigidBodyGeometryCount() const { return m_static.geometries; }
    int getDynamicRigidBodyGeometryCount() const { return m_dynamic.geometries; }
    int getStaticRigidBodyConcaveGeometryCount() const { return m_static.concaveGeometries; }
    int getDynamicRigidBodyConcaveGeometryCount() const { return m_dynamic.concaveGeometries; }

private:
    friend class X_PhysicalSimulation;
    friend class X_RigidBodyEntity;
    friend class X_RigidBodyPhantom;

    // A geometric body with three geometries, one of them concave, adds 1, 1, 3 and 1. Another
    // body adds only to the first count.
    struct Counts {
        int bodies = 0, geometricBodies = 0, geometries = 0, concaveGeometries = 0;
    };

    static void setup();
    static void cleanup();
    // Each add() needs one remove() with the same geometries, or the counts stay wrong until the
    // next setup().
    static void add(const X_RigidBody* body) { count(body, 1); }
    static void remove(const X_RigidBody* body) { count(body, -1); }
    static void count(const X_RigidBody* body, int sign);

    static std::unique_ptr<X_PhysicalSimulationStatistics> sm_pInstance;

    Counts m_static, m_dynamic;
};
