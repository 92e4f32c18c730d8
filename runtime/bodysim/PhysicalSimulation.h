#pragma once

#include "bedrock/Exception.h"
#include "platform/physics/World.h"

#include <memory>
#include <vector>

class X_HavokErrorHandler;
class X_RigidBody;
class X_RigidBodyCollector;

// What needs the simulated world was asked for before there is one.
class X_PhysicalSimulationException_NoWorld : public R_Exception {
public:
    explicit X_PhysicalSimulationException_NoWorld(const char* missing) {
        setError("There is no simulated world yet: %s", missing);
    }
};

// The one simulated world of the process. Programs call setup() once, createWorld() for each level, and
// cleanup() at the end. Bodies leave the world before it is freed.
//
// X_Level makes the world when it is read, which is why setup() comes before. A program that ends early needs
// no cleanup().
class X_PhysicalSimulation {
public:
    // Two bodies that touched in more points than createWorld allows a pair.
    struct TooManyContacts {
        X_RigidBody *bodyA, *bodyB;
        int pointCount;
    };

    static void setup();
    static void cleanup();
    static X_PhysicalSimulation* getInstance() { return sm_pInstance.get(); } // null before setup()

    // `size` is the edge of the cube around the origin that holds the level.
    void createWorld(float size);
    void freeWorld();
    static hkWorld* getWorld() { // null before createWorld()
        return sm_pInstance ? sm_pInstance->m_world.get() : nullptr;
    }
    // What needs the world throws an X_PhysicalSimulationException_NoWorld* before there is one, which names
    // the missing call. These are static so that they can say so before setup(), too.
    static hkWorld& requireWorld() {
        if (!sm_pInstance || !sm_pInstance->m_world) throwNoWorld();
        return *sm_pInstance->m_world;
    }

    // By exactly `dt` seconds. Callers keep each step between the two limits.
    static void stepSimulation(float dt);
    static constexpr float getMinStep() { return 0.001f; }
    static constexpr float getMaxStep() { return 1 / 85.0f; }

    // How far apart bodies are noticed.
    static float getTolerance() { return requireWorld().getCollisionTolerance(); }
    static float getGravity() { return requireWorld().getGravity().y; }
    X_RigidBodyCollector* getArbitraryRigidBodyCollector() const { return m_collector.get(); }

    void enableTooManyContactsInfo();
    const std::vector<TooManyContacts>* getTooManyContacts() const { return m_tooManyContacts.get(); }

    static void dumpHavokMemory(const char* fileName); // null for "havok_memory.txt"
    // Each frame adds what its steps took to "havok_metrics.txt".
    static void dumpMonitorBankBeginFrame();
    static void dumpMonitorBankEndFrame();

    ~X_PhysicalSimulation();

private:
    class ContactOverflowListener;

    X_PhysicalSimulation();
    [[noreturn]] static void throwNoWorld();

    static std::unique_ptr<X_PhysicalSimulation> sm_pInstance;
    static std::unique_ptr<X_HavokErrorHandler> sm_pErrorHandler;

    std::unique_ptr<std::vector<TooManyContacts>> m_tooManyContacts;
    std::unique_ptr<ContactOverflowListener> m_overflowListener;
    std::unique_ptr<X_RigidBodyCollector> m_collector;
    std::unique_ptr<hkWorld> m_world;
};
