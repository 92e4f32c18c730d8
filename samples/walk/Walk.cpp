/*
 * Builds a playable level out of its rooms, meshes, triggers and enemies, and moves, draws, saves
 * and restores it. The constructor fills the scene and the simulated world; after that a frame is
 * pass() followed by draw(). In pass() the messages go first, then meshes and player move, the
 * simulation steps, and pictures and triggers catch up. The eye is shared by all of this: a
 * walking body sets it, and in flight it moves by itself. Whether one flies is kept nowhere but in
 * the hidden state of the player's body.
 */
#include "Walk.h"

#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "particles/sparkedit/model/Configuration.h"
#include "platform/mfc/Archive.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"
#include "runtime/bodysim/SavedValues.h"
#include "runtime/zonert/LevelMaterials.h"
#include "runtime/zonert/LevelObjects.h"
#include "runtime/zonert/LevelRoom.h"
#include "runtime/zonert/LevelTrigger.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Effects take the positive value, the player's body the negative one. By v * v / 2g a jump at
// speed 6 rises 36 / 40 = 0.9, where 9.81 would make it about 1.8.
constexpr float Gravity = 9.81f, PlayersGravity = -20; // which makes jumps short
constexpr float EyeHeight = 1.6f, Speed = 3, JumpingSpeed = 6;
const M_Vector3 Up(0, 1, 0);

M_Matrix3 turn(const M_Vector3& axis, float angle) { return M_Matrix3().makeRotation(axis, angle); }
// Row 2 of a matrix is its direction ahead. Along z that gives 0, along x a quarter turn.
float getYaw(const M_Matrix4x3& place) { return std::atan2(place[2].x, place[2].z); }

// How far that way is free for the player, at most as far as it goes.
float findFreeWay(const M_Vector3& from, const M_Vector3& way) {
    X_LineSegmentTestResult hit;
    X_LineSegmentTest::getInstance()->findClosestPointOfCollision(
        &hit, {from, from + way}, X_CollisionLayers::RoomPlayer | X_CollisionLayers::ObjectPlayer, 0, nullptr,
        nullptr);
    // The limit makes the full length stand for a free way, which setDown() tests for.
    return std::min(hit.getCollisionDistance(), way.length());
}

} // namespace

// --- what a game does first

P_Driver& Walk::startDriver(const P_Device& device) {
    // Runs in the constructor's list of members, so m_device has to be declared before m_driver.
    P_Driver* const driver = device.getFirstDriver();
    if (!driver) R_throw<P_DriverException_Failed>("There is no driver that can draw here.");
    driver->init();
    device.getFirstCPUDriver()->init();
    return *driver;
}

Walk::Walk(R_MemoryFile&& level, const std::string& database, HWND window, int width, int height)
    : m_window(window), m_database(database, true), m_driver(startDriver(m_device)),
      m_physical(PlayersGravity) {
    resize(width, height); // materials are made for a device that is there
    X_LevelMaterials::setDetailTextures(true);
    m_level.construct(level, &m_database);
    // begin() falls back on the last room, so there must be at least one.
    if (!m_level.getRoomCount()) R_throw<P_DriverException_Failed>("The level has no rooms.");
    // fillWorld() needs both of these: the messages tell where meshes and triggers are, and the
    // light is put onto the meshes.
    m_messages = std::make_unique<Messages>(m_level);
    m_light = std::make_unique<RoomLight>(m_level);
    fillWorld();
    m_sight = std::make_unique<Sight>(m_level);
    m_camera.addTo(&m_scene);
    // The player has to exist before begin() and pass(), since both change or ask its state.
    m_player = std::make_unique<X_PhysicalCharacter>(0.0f, 1.95f, 0.31f, nullptr, true, &m_physical,
                                                     &m_movement, 100'000.0f);
    addEnemies();
    begin();
    m_messages->begin();
    // A frame without time, so that all is in place for the first picture. The simulation makes no
    // step, and in moveMeshes() the slightest difference of place counts as a jump.
    pass(0, {});
}

// Members go in the reverse order of their declaration. So the things release their rigid bodies
// while the level, which owns those, is still there.
Walk::~Walk() = default;

void Walk::fillWorld() {
    constexpr float deepestFall = 5; // below the level
    for (int i = 0; i < m_level.getRoomCount(); ++i) {
        const X_LevelRoom& room = *m_level.getRoom(i);
        // With rooms whose lowest points are at 0 and -3 the bottom is at -8. setDown() looks for
        // a floor down to there, and movePlayer() starts again below it.
        m_bottom = std::min(m_bottom, room.getBoundingBoxMin().y - deepestFall);
        room.getMesh()->addTo(&m_scene);
        for (int body = 0; body < room.getRigidBodyCount(); ++body)
            room.getRigidBody(body)->addToWorld(room.getMatrix());
    }
    for (int i = 0; i < m_level.getPointLightCount(); ++i)
        m_level.getPointLight(i)->getLight()->addTo(&m_scene);
    // Machines on which another one hangs. Those without a parent add null, which does no harm, as
    // only machines of meshes are looked up.
    std::set<const X_LevelFSM*> carriers;
    for (int i = 0; i < m_level.getFSMCount(); ++i)
        carriers.insert(m_level.getFSM(i)->getParentDynamicMeshFSM());
    for (int i = 0; i < m_level.getDynamicMeshCount(); ++i) {
        const X_LevelDynamicMesh& mesh = *m_level.getDynamicMesh(i);
        mesh.getMesh()->addTo(&m_scene);
        if (!mesh.dynamicLightmapped()) m_light->replaceLightmaps(*mesh.getMesh());
        // What has no animation and hangs together with nothing is a crate: it stands there until it is
        // pushed, or what it stands on.
        const X_LevelFSM* const machine = mesh.getFSM();
        const bool isCrate =
            !mesh.getAnimationCount() && !machine->getParentDynamicMeshFSM() && !carriers.contains(machine);
        // Crate or not, each mesh gets one, so that thing i belongs to dynamic mesh i, as
        // moveMeshes() and showMeshes() expect. A deque grows without moving its elements, and so
        // without destroying one, which would release its body.
        Thing& thing = m_things.emplace_back(
            true, static_cast<X_RigidBodyDynamicObject*>(mesh.getRigidBody()), nullptr, 0.0f);
        thing.setState(!isCrate, mesh.characterCollisions(), !isCrate, false);
        thing.moveToTransformation(getPlace(mesh));
    }
    showMeshes();
    for (int i = 0; i < m_level.getTriggerCount(); ++i) {
        const X_LevelTrigger& trigger = *m_level.getTrigger(i);
        // Triggers that hang on another machine are moved on by moveMeshes(); the others stay
        // here.
        trigger.getRigidBody()->addToWorld(m_messages->getPlace(*trigger.getFSM()));
    }
}

// The game database knows their skins by name only, so all look alike.
void Walk::addEnemies() {
    const std::string figure = platform::programFolder() + "/samples/models/figure.qm";
    // It was modelled beside its origin, and looks back along z while they look ahead.
    const M_Matrix4x3 turned =
        M_Matrix4x3({}, {-0.5f, 0, 0.25f}) * M_Matrix4x3(turn(Up, std::numbers::pi_v<float>), {});
    for (int i = 0; i < m_level.getEnemyCount(); ++i) {
        const X_LevelEnemy& enemy = *m_level.getEnemy(i);
        const X_LevelFSM* const machine = m_messages->find(enemy.getName());
        // An enemy whose machine has a parent rides on that, and moveFigures() places it anew in
        // each frame. Without a machine or a parent it stays where the level puts it.
        const X_LevelFSM* const carrier = machine ? machine->getParentDynamicMeshFSM() : nullptr;
        m_figures.push_back({std::make_unique<Model>(figure), carrier});
        if (carrier) m_figures.back().onCarrier = turned * machine->getObjectToParent();
        m_figures.back().model->getObject().setObjectMatrix(turned * enemy.getMatrix());
        m_figures.back().model->getObject().addTo(&m_scene);
    }
}

// --- what artists made

static std::unique_ptr<PS_ParticleSystem> loadEffect(const std::string& file) {
    auto effect = std::make_unique<PS_ParticleSystem>();
    if (platform::matchesWildcard("*.pse", file)) { // as the particle editor exports it
        CFile stored(file.c_str(), CFile::modeRead);
        CArchive archive(&stored, CArchive::load);
        PSE_Configuration document;
        document.load(archive, true, nullptr); // a picture that is missing fails the export
        // What the editor stores is turned into a runtime set in memory, which the effect then
        // reads from its beginning.
        R_MemoryFile set(8192);
        document.writeRuntimeSet(set);
        set.seek(0, R_MemoryFile::SeekAbsolute);
        effect->construct(set, Gravity);
    } else {
        effect->construct(file.c_str(), Gravity);
    }
    // From now on pass() moves it, by the same seconds as everything else.
    effect->setManualUpdate(true);
    return effect;
}

// Two rounds: the first loads the files and adds up the length of the row, which must be known
// before the second can place anything. A file that fails with a CException leaves a line in the
// result, and the others go on.
std::string Walk::show(const std::vector<std::string>& files) {
    constexpr float distance = 3, gap = 0.5f;
    struct Exhibit {
        P_BaseObject& object;
        float width, height; // the latter above the floor, which must not cut effects
    };
    // The references last while m_figures and m_effects grow, because those hold pointers and the
    // objects themselves do not move.
    std::vector<Exhibit> row;
    float length = 0;
    std::string errors;
    for (const std::string& file : files) try {
            if (platform::matchesWildcard("*.qm*", file)) {
                m_figures.push_back({std::make_unique<Model>(file)});
                const Model& model = *m_figures.back().model;
                row.push_back({model.getObject(), model.getWidth() + gap, 0});
            } else {
                m_effects.push_back(loadEffect(file));
                row.push_back({*m_effects.back(), 1 + gap, 0.25f});
            }
            length += row.back().width;
        } catch (CException* error) {
            char reason[1024];
            error->GetErrorMessage(reason, sizeof reason);
            // MFC throws pointers. The text is copied before the exception is freed.
            error->Delete();
            errors += platform::shownName(file) + " cannot be shown: " + reason + "\n";
        }

    // In the middle, or as far aside as the walls ask for.
    const M_Matrix3 ahead = turn(Up, eye.yaw);
    M_Vector3 place = eye.position;
    // Only the yaw counts, so looking up or down does not matter. Looking 3.5 ahead and stepping
    // back 0.5 gives 3 when the way is free, and 1.5 before a wall at 2.
    place += ahead[2] * (findFreeWay(place, ahead[2] * (distance + gap)) - gap);
    const float left = findFreeWay(place, -ahead[0] * length), right = findFreeWay(place, ahead[0] * length);
    // Where the row starts. For a length of 3 that is -1.5 in the open. A wall 1 to the right
    // makes it -2, so that the row ends at the wall; a wall 0.5 to the left makes it -0.5. If both
    // are too near, the left one decides.
    place += ahead[0] * std::max(std::min(-length / 2, right - length), -left);
    for (const auto& [object, width, height] : row) {
        place += ahead[0] * (width / 2);
        // The place is at the height of the eye, so a level floor is 1.6 below. Where none is
        // found within 3.2, the object hangs at that depth. Half of the width before and half
        // after put each object into the middle of its share.
        const float floor = findFreeWay(place, -Up * (2 * EyeHeight));
        object.setObjectMatrix({ahead, place - Up * (floor - height)});
        object.addTo(&m_scene);
        place += ahead[0] * (width / 2);
    }
    // Effects of earlier calls start again, too.
    for (const auto& effect : m_effects) effect->reset(); // to where it stands now
    return errors;
}

// --- the player

void Walk::begin() {
    // Also the way back for whoever fell out of the level, as movePlayer() calls it in the middle
    // of a frame.
    eye.pitch = eye.yaw = 0;
    // Files begin with the last ones.
    if (const int count = m_level.getJumppointCount()) {
        const M_Matrix4x3& start = m_level.getJumppoint(count - 1)->getMatrix();
        eye.position = start.translation;
        eye.yaw = getYaw(start);
    } else {
        const X_LevelRoom& room = *m_level.getRoom(m_level.getRoomCount() - 1);
        const M_Vector3 &low = room.getBoundingBoxMin(), &high = room.getBoundingBoxMax();
        eye.position = {(low.x + high.x) / 2, low.y, (low.z + high.z) / 2};
        if (low.x > high.x) eye.position = {}; // it has no walls that one sees
    }
    // Up to here the position was that of the feet.
    eye.position += Up * EyeHeight;
    setDown();
}

// Onto the floor below the eye. Where there is none, or no room, the body stays out of the world.
void Walk::setDown() {
    const float deepest = eye.position.y - m_bottom, floor = findFreeWay(eye.position, -Up * deepest);
    m_movement.resetProperties();
    m_physical.setPhysicalTransformation({turn(Up, eye.yaw), eye.position - Up * floor});
    m_player->setState(X_PhysicalCharacter::Alive, false, true, false, true);
    // The floor equals the deepest value when the ray met nothing. An eye that flew below the
    // bottom makes the deepest value negative, and no floor is less than that, so it goes on
    // flying as well.
    if (floor >= deepest || !m_player->dragDown()) hide();
}

void Walk::hide() {
    // The second argument hides the body, and isFlying() asks for nothing else.
    m_player->setState(X_PhysicalCharacter::Alive, true, true, false, true);
    // Whoever lands in a trigger enters it anew, and raises it again.
    m_touched.clear();
}

// Landing can fail, as setDown() itself ends in hide() where the body finds no place. Then one is
// still flying.
void Walk::fly() { isFlying() ? setDown() : hide(); }

// In the air nothing happens, so there is no second jump from there. Otherwise the speed is only
// noted; movePlayer() hands it to the body.
void Walk::jump() {
    // The velocity of all jumps together.
    if (!m_physical.isAirborne())
        m_movement.setJumpingVelocity(m_movement.getJumpingVelocity() + JumpingSpeed);
}

void Walk::movePlayer(float seconds, const M_Vector3& way) {
    m_movement.resetVelocities();
    // The remainder takes the shorter way round: from a yaw of 3.1 to one of -3.1 it turns by
    // 0.08, not back by 6.2.
    m_movement.addAngularMovementDelta(std::remainder(
        eye.yaw - getYaw(m_physical.getPhysicalTransformation()), 2 * std::numbers::pi_v<float>));
    // Up and down do not count on foot. Normalizing keeps slanting ways from being faster: ahead
    // and right together still make 3 a second, not 4.2.
    m_movement.addMovementDelta(M_Vector3(way.x, 0, way.z).normalizeSafe() * (Speed * seconds));
    m_movement.normalizeVelocities(seconds);
    m_player->update(seconds);

    const M_Matrix4x3 body = m_physical.getVisibleTransformation();
    // On foot the body leads and the eye follows, so whatever stops the body also stops the eye.
    eye.position = body.translation + Up * EyeHeight;
    eye.yaw = getYaw(body); // what it stands on may have turned it
    if (body.translation.y < m_bottom) begin();
}

void Walk::touchTriggers() {
    // The body ends at the knees, so that it gets over steps. Plates on the floor are for the feet.
    const M_Vector3 feet = eye.position - Up * EyeHeight;
    std::vector<X_LineSegmentTestResult> below;
    // A ray from 1 above the feet down to them finds the plates which the body, ending higher,
    // does not overlap.
    if (!isFlying())
        X_LineSegmentTest::getInstance()->findAllCollisions(below, {feet + Up, feet},
                                                            X_CollisionLayers::Trigger, 0, nullptr, nullptr);
    std::set<int> touched;
    for (int i = 0; i < m_level.getTriggerCount(); ++i) {
        const X_LevelTrigger& trigger = *m_level.getTrigger(i);
        std::vector<X_RigidBody*> inside;
        trigger.getRigidBody()->queryOverlaps(X_CollisionLayers::PlayerAmongCharacters, inside);
        const bool isBelow = std::ranges::any_of(below, [&](const X_LineSegmentTestResult& hit) {
            return hit.getCollidingRigidBody() == trigger.getRigidBody();
        });
        if (inside.empty() && !isBelow) continue;
        touched.insert(i);
        // Only entering counts: whoever stays inside for a hundred frames raises it once. Other
        // triggers are just remembered, for use().
        if (trigger.isPlayerTrigger() && !m_touched.contains(i))
            m_messages->raise(*trigger.getFSM(), "T_Activate");
    }
    // Replaced only after the loop, which compares with the frame before.
    m_touched = touched;
}

// Works on what touchTriggers() found last. Unlike there, each call raises the trigger again.
void Walk::use() {
    for (const int i : m_touched)
        if (m_level.getTrigger(i)->isUseTrigger())
            m_messages->raise(*m_level.getTrigger(i)->getFSM(), "T_Activate");
}

// --- what it does in each frame

void Walk::pass(float seconds, const M_Vector3& way) {
    // First, because meshes, triggers and figures ask it below for their places in this frame.
    m_messages->pass(seconds);
    moveMeshes(seconds);
    // In flight nothing is in the way, and ahead is where the eye looks, also up or down. Here the
    // way is not normalized, so two directions at once are faster than one.
    if (isFlying())
        eye.position += way * (Speed * seconds) * getRotation();
    else
        movePlayer(seconds, way);
    // Rounding up keeps each step within the limit: if that were 0.02, a frame of 0.05 would make
    // 3 steps of 0.017. No time makes no steps, and so no division by zero.
    const int steps = int(std::ceil(seconds / X_PhysicalSimulation::getMaxStep()));
    for (int i = 0; i < steps; ++i) X_PhysicalSimulation::stepSimulation(seconds / float(steps));
    // After the steps, since crates are shown where the simulation has left them.
    showMeshes();
    touchTriggers();

    moveFigures(seconds);
    for (const auto& effect : m_effects) {
        effect->update(seconds);
        m_light->shineOn(*effect, effect->getPosition() + Up);
        if (!effect->isActive()) effect->reset(); // once more
    }
}

// Of picture and body, which both count from the mesh's middle.
M_Matrix4x3 Walk::getPlace(const X_LevelDynamicMesh& mesh) const {
    // The shift to the middle comes first, then the machine's place: a middle at (0, 1, 0) and a
    // machine at (5, 0, 0) that is not turned make (5, 1, 0).
    return M_Matrix4x3({}, mesh.getMeshMidpoint()) * m_messages->getPlace(*mesh.getFSM());
}

// What is faster than anything moves has jumped to where another animation begins.
static bool hasJumped(const M_Matrix4x3& from, const M_Matrix4x3& to, float seconds) {
    // In a frame of 0.015 seconds the limit is 0.3. A lift at speed 2 gets 0.03 far; one that is
    // suddenly 1 away has jumped.
    constexpr float fastest = 20;
    float way = 0; // of its middle, and of what turns about that a metre away
    for (int row = 0; row < 4; ++row) way = std::max(way, (to[row] - from[row]).length());
    return way > fastest * seconds;
}

// Doors and lifts go where their velocities carry them.
void Walk::moveMeshes(float seconds) {
    for (int i = 0; i < m_level.getDynamicMeshCount(); ++i) {
        const X_LevelDynamicMesh& mesh = *m_level.getDynamicMesh(i);
        Thing& thing = m_things[std::size_t(i)];
        // Crates belong to the simulation, which alone moves them.
        if (!thing.isKeyframed()) continue;
        const M_Matrix4x3 place = getPlace(mesh);
        // Measured from where showMeshes() put the picture last. As a velocity, a jump of 1 in
        // 0.015 seconds would be 67 a second, enough to hurl away what stands there.
        if (hasJumped(mesh.getMesh()->getObjectMatrix(), place, seconds)) thing.moveToTransformation(place);
        thing.setVelocities(place, seconds);
    }
    for (int i = 0; i < m_level.getTriggerCount(); ++i) {
        const X_LevelTrigger& trigger = *m_level.getTrigger(i);
        if (trigger.getFSM()->getParentDynamicMeshFSM())
            trigger.getRigidBody()->setDisplayToWorldTransform(m_messages->getPlace(*trigger.getFSM()));
    }
}

void Walk::showMeshes() {
    for (int i = 0; i < m_level.getDynamicMeshCount(); ++i) {
        const X_LevelDynamicMesh& mesh = *m_level.getDynamicMesh(i);
        P_VirtualObject& object = *mesh.getMesh();
        const Thing& thing = m_things[std::size_t(i)];
        const M_Matrix4x3 place = thing.isKeyframed() ? getPlace(mesh) : thing.getCurrentTransformation();
        // Most stand still, and to find their rooms takes long in a large level.
        if (object.getObjectMatrix() == place && object.getVolumeLighting().enabled) continue;
        object.setObjectMatrix(place);
        // Gets here when it has moved, but also when it has no volume lighting yet, so that what
        // never moves is lit once.
        m_light->shineOn(object, place.translation);
    }
}

void Walk::moveFigures(float seconds) {
    for (const auto& [model, carrier, onCarrier] : m_figures) {
        P_BaseObject& object = model->getObject();
        // The turn and the place on the carrier are already in onCarrier, so only the carrier's
        // own place is to be added.
        if (carrier) object.setObjectMatrix(onCarrier * m_messages->getPlace(*carrier));
        model->pass(seconds);
        for (unsigned i = 0; i < model->getMeshes().getTotalMeshes(); ++i)
            m_light->shineOn(*model->getMeshes().getMesh(i), object.getPosition() + Up);
    }
}

void Walk::resize(int width, int height, bool fillsScreen) {
    if (!fillsScreen) {
        m_driver.setWindowMode(m_window, width, height, P_DisplayMode::MULTISAMPLE_NONE);
        return;
    }
    P_Driver::ScreenMode screen;
    // Only the mode is the driver's, the first in its list, which must not be empty. The size is
    // the caller's.
    screen.mode = m_driver.getDriverCaps().modes.front().get();
    screen.window = m_window;
    screen.width = width;
    screen.height = height;
    m_driver.setFullscreenMode(screen);
}

// Pitch first, about the eye's own axis, then yaw about the upright one. The other way round the
// horizon would tilt.
M_Matrix3 Walk::getRotation() const { return turn({1, 0, 0}, eye.pitch) * turn(Up, eye.yaw); }

// Whoever flies may look at the rooms from outside.
void Walk::leaveOutUnseen() {
    // The camera must already be where the eye is, which draw() sees to.
    m_sight->look(m_camera);
    for (int i = 0; i < m_level.getRoomCount(); ++i)
        m_level.getRoom(i)->getMesh()->setFlag(P_BaseObject::VISIBLE, isFlying() || m_sight->seesRoom(i));
    for (int i = 0; i < m_level.getDynamicMeshCount(); ++i) {
        const X_LevelDynamicMesh& mesh = *m_level.getDynamicMesh(i);
        P_VirtualObject& object = *mesh.getMesh();
        object.setFlag(P_BaseObject::VISIBLE,
                       isFlying() || m_sight->seesRoom(mesh.getFSM()->getRoomIndex()) || // it may be outside
                           m_sight->seesBall(object.getPosition(), object.getBoundingRadiusInWorld()));
    }
}

void Walk::draw() {
    m_camera.setObjectMatrix({getRotation(), eye.position});
    m_camera.setFieldOfView(eye.fieldOfView);
    leaveOutUnseen();
    m_driver.clear({0, 0, 0}, P_Driver::CLEAR_ALL);
    m_driver.beginScene();
    m_scene.render(&m_camera);
    m_driver.endScene();
    m_driver.swapScreen();
}

// --- saved games

void Walk::save(R_MemoryFile& file) const {
    // Nothing in the file tells what comes next, so restore() has to read in just this order.
    // Effects, figures and the field of view are not in it.
    file << eye.position << eye.pitch << eye.yaw << m_touched;
    m_messages->save(file);
    for (const Thing& thing : m_things) thing.save(file);
    m_physical.save(file);
    m_movement.save(file);
    m_player->save(file);
}

void Walk::load(R_MemoryFile& file) {
    // restore() changes one part after the other and may throw halfway. The state from before is
    // kept in memory and put back then, and the caller gets the same exception.
    R_MemoryFile before(8192);
    save(before);
    try {
        restore(file);
    } catch (...) {
        before.toRead();
        restore(before);
        throw;
    }
}

void Walk::restore(R_MemoryFile& file) {
    X_SavedValues(file) >> eye.position >> eye.pitch >> eye.yaw;
    file >> m_touched;
    // A set is sorted, so its first and last numbers speak for all. With 4 triggers {0, 3} passes
    // and {4} does not; use() takes these numbers without asking again.
    if (!m_touched.empty() && (*m_touched.begin() < 0 || *m_touched.rbegin() >= m_level.getTriggerCount()))
        file.throwDataError();
    m_messages->load(file);
    for (Thing& thing : m_things) thing.load(file);
    m_physical.load(file); // before the player, who is put where it says
    m_movement.load(file);
    m_player->load(file);
    // Otherwise the pictures would stay at their old places until the next frame, and hasJumped()
    // would measure from there.
    showMeshes();
}
