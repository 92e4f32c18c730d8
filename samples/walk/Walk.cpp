#include "samples/walk/Walk.h"

#include "bedrock/MemoryFile.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/driver/DriverException.h"
#include "particles/sparkedit/model/Configuration.h"
#include "platform/mfc/Archive.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/zonert/LevelDynamicMesh.h"
#include "runtime/zonert/LevelFSM.h"
#include "runtime/zonert/LevelObjects.h"
#include "runtime/zonert/LevelRoom.h"
#include "zoneforge/export/LevelFile.h"
#include "zoneforge/export/Zoneforge.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <limits>

Walk::Simulation::Simulation() { X_PhysicalSimulation::setup(); }
Walk::Simulation::~Simulation() { X_PhysicalSimulation::cleanup(); }

P_Driver& Walk::startDriver(const P_Device& device) {
    P_Driver* const driver = device.getFirstDriver();
    if (!driver) R_throw<P_DriverException_Failed>("There is no driver that can draw here.");
    driver->init();
    device.getFirstCPUDriver()->init();
    return *driver;
}

Walk::Walk(const std::string& level, const std::string& database, HWND window, int width, int height)
    : m_window(window), m_database(database, true), m_driver(startDriver(m_device)) {
    resize(width, height); // materials are made for a device that is there
    try {
        exportAndRead(level, database);
    } catch (const R_Exception* error) {
        const std::string text =
            platform::shownName(level) + " cannot be shown.\n\n" + error->getErrorMessage();
        R_throw<P_DriverException_Failed>(text.c_str());
    }
    for (int i = 0; i < m_level.getRoomCount(); ++i) m_level.getRoom(i)->getMesh()->addTo(&m_scene);
    for (int i = 0; i < m_level.getDynamicMeshCount(); ++i)
        m_level.getDynamicMesh(i)->getMesh()->addTo(&m_scene);
    m_camera.addTo(&m_scene);
    enterLevel();
    moveMeshes();
}

Walk::~Walk() = default;

void Walk::exportAndRead(const std::string& level, const std::string& database) {
    const std::string folder = platform::privateTemporaryFolder("walk");
    if (folder.empty()) R_throw<P_DriverException_Failed>("There is no place for the level.");
    const struct Cleaning {
        const std::string& folder;
        ~Cleaning() {
            std::error_code ignored;
            std::filesystem::remove_all(folder, ignored);
        }
    } cleaning{folder};
    static std::string errors;
    errors = "The level could not be exported.";
    zoneforge::setErrorDialogCallback([](const std::string& text) {
        errors = text;
        return true;
    });
    const std::string exported = folder + "/level.ldb";
    const char* const arguments[] = {exported.c_str()};
    if (!zoneforge::exportLevelFile(database, level, 1, arguments))
        R_throw<P_DriverException_Failed>(errors.c_str());
    R_MemoryFile file(exported.c_str(), R_MemoryFile::FileMethod);
    m_level.construct(file, &m_database);
}

void Walk::enterLevel() {
    constexpr float eyes = 1.6f, head = 0.2f; // above the floor, and below the ceiling at least
    const X_LevelJumppoint* const start = m_level.getJumppointCount() ? m_level.getJumppoint(0) : nullptr;
    const int index = start ? start->getRoomIndex() : 0;
    M_Vector3 foot;
    float ceiling = std::numeric_limits<float>::max();
    if (index >= 0 && index < m_level.getRoomCount()) {
        const X_LevelRoom& room = *m_level.getRoom(index);
        const M_Vector3 low = room.getBoundingBoxMin() * room.getMatrix(),
                        high = room.getBoundingBoxMax() * room.getMatrix();
        foot = {(low.x + high.x) / 2, low.y, (low.z + high.z) / 2};
        ceiling = high.y;
    }
    if (start) {
        const M_Matrix4x3& place = start->getMatrix();
        foot = place.translation;
        eye.setAngles(0, std::atan2(place[2].x, place[2].z), 0);
    } else {
        eye.setAngles(0, 0, 0);
    }
    eye.setPosition(foot.x, std::min(foot.y + eyes, ceiling - head), foot.z);
}

void Walk::addEffect(const std::string& document, const M_Vector3& place) {
    CFile file(document.c_str(), CFile::modeRead);
    CArchive archive(&file, CArchive::load);
    PSE_Configuration effect;
    effect.load(archive, true, nullptr); // a picture that is missing fails the export
    R_MemoryFile set(8192);
    effect.writeRuntimeSet(set);
    set.seek(0, R_MemoryFile::SeekAbsolute);

    constexpr float gravity = 9.81f;
    auto playing = std::make_unique<PS_ParticleSystem>(set, gravity);
    playing->setManualUpdate(true);
    playing->setPosition(place);
    playing->addTo(&m_scene);
    playing->reset(); // to where it stands now
    m_effects.push_back(std::move(playing));
}

void Walk::resize(int width, int height) {
    m_driver.setWindowMode(m_window, width, height, P_DisplayMode::MULTISAMPLE_NONE);
}

void Walk::pass(double seconds) {
    m_time += seconds;
    moveMeshes();
    for (const auto& effect : m_effects) effect->update(float(seconds));
}

static bool isNear(const M_Matrix4x3& a, const M_Matrix4x3& b) {
    float difference = 0;
    for (int row = 0; row < 4; ++row) difference += (a[row] - b[row]).lengthSquared();
    return difference < 1e-4f;
}

// Each goes all its ways in turn, with a rest before each, and begins with the one that starts where it
// stands.
static M_Matrix4x3 placeOf(const X_LevelDynamicMesh& mesh, double time) {
    constexpr double rest = 1.5;
    const M_Matrix4x3& start = mesh.getFSM()->getMatrix();
    const int ways = mesh.getAnimationCount();
    int way = 0;
    while (way < ways && !isNear(mesh.getAnimation(way)->getMatrixAt(0), start)) ++way;
    if (way == ways) return start;
    double round = 0;
    for (int i = 0; i < ways; ++i) round += rest + mesh.getAnimation(i)->getLength();
    time = std::fmod(time, round);
    while (time > rest + mesh.getAnimation(way)->getLength()) {
        time -= rest + mesh.getAnimation(way)->getLength();
        way = (way + 1) % ways;
    }
    return mesh.getAnimation(way)->getMatrixAt(float(time - rest));
}

void Walk::moveMeshes() {
    for (int i = 0; i < m_level.getDynamicMeshCount(); ++i) {
        const X_LevelDynamicMesh& mesh = *m_level.getDynamicMesh(i);
        P_VirtualObject& object = *mesh.getMesh();
        // Its vertices count from its middle, not from the point about which it turns.
        object.setObjectMatrix(M_Matrix4x3({}, mesh.getMeshMidpoint()) * placeOf(mesh, m_time));

        const int room = mesh.getFSM()->getRoomIndex();
        if (room < 0) continue;
        M_Vector3 ambient, directional, direction;
        m_level.getRoom(room)->getVolumeLighting()->sample(object.getPosition(), ambient, directional,
                                                           direction);
        P_VolumeLighting& light = object.accessVolumeLighting();
        const auto colour = [](const M_Vector3& shares) {
            return G_FColor(shares.x * 255, shares.y * 255, shares.z * 255);
        };
        light.enabled = true;
        light.ambient = colour(ambient);
        light.lights[0] = {-direction, colour(directional)};
    }
}

void Walk::draw() {
    m_camera.setObjectMatrix({M_Matrix3(eye.getMatrix()), M_Vector3(eye.readPosition())});
    m_camera.setFieldOfView(float(eye.getFOV()));
    m_driver.clear({0, 0, 0}, P_Driver::CLEAR_ALL);
    m_driver.beginScene();
    m_scene.render(&m_camera);
    m_driver.endScene();
    m_driver.swapScreen();
}
