/*
 * Starts the physics library, owns the one simulated world and steps it. setup() must come first;
 * createWorld() then builds the world with its filter, overflow listener, collector and counters,
 * and freeWorld() takes them all down. Stepping and timing reach the world through requireWorld(),
 * which throws when a call was left out. The dump methods write memory and timing figures to text
 * files.
 */
#include "runtime/bodysim/PhysicalSimulation.h"

#include "bedrock/Profile.h"
#include "bedrock/System.h"
#include "platform/services/DiskPath.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/FatLineSegmentTest.h"
#include "runtime/bodysim/HavokBedrockStreamBuffer.h"
#include "runtime/bodysim/HavokErrorHandler.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/PhysicalSimulationStatistics.h"
#include "runtime/bodysim/RigidBody.h"
#include "runtime/bodysim/RigidBodyCollector.h"

#include <cstdio>

namespace {

constexpr int MaximumContactPoints = 250; // of two bodies

// Enables each layer on the left against the layers joined on the right. Camera, for example, is
// listed against RoomGeneric alone. A new layer needs a row, or a place on the right of one, to be
// enabled here.
hkLayerFilter makeCollisionFilter() {
    using L = X_CollisionLayers;
    struct Pair {
        unsigned layer, collidesWith;
    };
    constexpr Pair Pairs[] = {
        {L::MovingObject, L::RoomGeneric | L::ObjectGeneric},
        {L::Object, L::Portal},
        {L::Player, L::RoomPlayer | L::Portal},
        {L::PlayerAmongCharacters, L::AllCharacters | L::Trigger | L::LevelItem},
        {L::Enemy, L::RoomEnemy | L::Portal},
        {L::EnemyAmongCharacters, L::EnemyAmongCharacters | L::Trigger},
        {L::CinematicCharacter, L::Portal | L::Trigger},
        {L::CharacterAmongObjects, L::ObjectPlayer | L::ObjectEnemy},
        {L::RagdollBone, L::RoomGeneric | L::ObjectGeneric | L::Portal},
        {L::Trigger, L::Portal},
        {L::LevelItem, L::RoomGeneric | L::ObjectGeneric | L::Portal},
        {L::Camera, L::RoomGeneric},
    };
    hkLayerFilter filter;
    for (const Pair& pair : Pairs) filter.enable(pair.layer, pair.collidesWith);
    return filter;
}

} // namespace

// Records pairs of bodies only while the list exists, which enableTooManyContactsInfo() makes. The
// entries hold plain pointers, so they are of use only while those bodies live.
class X_PhysicalSimulation::ContactOverflowListener final : public hkContactOverflowListener {
public:
    explicit ContactOverflowListener(X_PhysicalSimulation& simulation) : m_simulation(simulation) {}

    void contactOverflow(hkCollidable& a, hkCollidable& b, int pointCount) override {
        if (auto& list = m_simulation.m_tooManyContacts)
            list->push_back({X_RigidBody::get(a), X_RigidBody::get(b), pointCount});
    }

private:
    X_PhysicalSimulation& m_simulation;
};

std::unique_ptr<X_PhysicalSimulation> X_PhysicalSimulation::sm_pInstance;
std::unique_ptr<X_HavokErrorHandler> X_PhysicalSimulation::sm_pErrorHandler;

X_PhysicalSimulation::X_PhysicalSimulation() = default;
X_PhysicalSimulation::~X_PhysicalSimulation() { freeWorld(); }

void X_PhysicalSimulation::setup() {
    // Whoever ends early, after an error, leaves the world behind. It has to go before the static objects
    // that it uses, and those are older than this one.
    static const struct AtExit {
        // This also runs when the program has called cleanup() itself, so what cleanup() does must
        // bear being repeated.
        ~AtExit() { cleanup(); }
    } atExit;
    hkSystem::start();
    // The constructor is private, so std::make_unique cannot be used.
    sm_pInstance.reset(new X_PhysicalSimulation);
    sm_pErrorHandler = std::make_unique<X_HavokErrorHandler>();
    hkSystem::setErrorHandler(sm_pErrorHandler.get());
    X_LineSegmentTest::setup();
}

// The order matters: the world goes with the instance while the library still runs, and the error
// handler goes last because the library was given its address.
void X_PhysicalSimulation::cleanup() {
    X_LineSegmentTest::cleanup();
    X_FatLineSegmentTest::cleanup();
    sm_pInstance.reset();
    hkSystem::stop();
    sm_pErrorHandler.reset();
}

void X_PhysicalSimulation::createWorld(float size) {
    freeWorld();
    hkWorldInfo info;
    info.gravity = {0, -9.81f, 0};
    info.collisionTolerance = 0.1f;
    // The box reaches 16 beyond the level on every side: a size of 100 gives a half edge of 66.
    const float half = (size + 32) / 2;
    info.broadphaseBox = {{-half, -half, -half}, {half, half, half}};
    m_world = std::make_unique<hkWorld>(info);
    m_world->setCollisionFilter(makeCollisionFilter());
    m_overflowListener = std::make_unique<ContactOverflowListener>(*this);
    // The world gets a plain pointer, so the listener has to outlive it.
    m_world->setContactOverflowListener(m_overflowListener.get(), MaximumContactPoints);
    m_collector = std::make_unique<X_RigidBodyCollector>();
    // The counters begin at zero with each world.
    X_PhysicalSimulationStatistics::setup();
}

// Without a world this does no harm, so createWorld() and the destructor call it without asking.
// The listener goes after the world that refers to it.
void X_PhysicalSimulation::freeWorld() {
    m_collector.reset();
    m_world.reset();
    m_overflowListener.reset();
    m_tooManyContacts.reset();
    X_PhysicalSimulationStatistics::cleanup();
}

// With an instance, the missing call can only be createWorld(); without one it is setup().
void X_PhysicalSimulation::throwNoWorld() {
    R_throw<X_PhysicalSimulationException_NoWorld>(
        sm_pInstance
            ? "X_PhysicalSimulation::createWorld() has not been called. Levels do that when they are "
              "read after setup()."
            : "X_PhysicalSimulation::setup() has not been called.");
}

// `dt` reaches the world unchanged: the limits in the class are not enforced here.
void X_PhysicalSimulation::stepSimulation(float dt) {
    const R_Profile profile("Physical Sim Stepping");
    requireWorld().step(dt);
}

// Call this after createWorld(), which drops the list by way of freeWorld(). Calling it again
// begins an empty list.
void X_PhysicalSimulation::enableTooManyContactsInfo() {
    m_tooManyContacts = std::make_unique<std::vector<TooManyContacts>>();
}

void X_PhysicalSimulation::dumpHavokMemory(const char* fileName) {
    R_MemoryFile file(8192);
    X_HavokBedrockStreamBuffer stream(file);
    hkSystem::writeMemoryStatistics(stream);
    if (!fileName) fileName = "havok_memory.txt";
    // A failed write is only reported, and the program goes on.
    if (!file.save(fileName)) Sys->verbose("Unable to write \"%s\"\n", platform::shownName(fileName).c_str());
}

// Clears the step times, so that the end of the frame reports only the steps since this call.
void X_PhysicalSimulation::dumpMonitorBankBeginFrame() { requireWorld().resetStepTimes(); }

void X_PhysicalSimulation::dumpMonitorBankEndFrame() {
    const hkStepTimes& times = requireWorld().getStepTimes();
    char text[200];
    // The times are in seconds: 0.0021 is printed as 2.100 ms.
    const int length =
        std::snprintf(text, sizeof text, "Steps: %d\nColliding: %.3f ms\nSolving: %.3f ms\nAll: %.3f ms\n\n",
                      times.steps, times.collide * 1000, times.solve * 1000, times.total * 1000);
    R_MemoryFile file(text, static_cast<unsigned>(length), false);
    // The first frame of a process begins the file anew.
    static bool begun = false;
    const char* const name = "havok_metrics.txt";
    if (!(begun ? file.append(name) : file.save(name))) Sys->verbose("Unable to write \"%s\"\n", name);
    // Set even if the write failed, so later frames append and never begin the file again.
    begun = true;
}
