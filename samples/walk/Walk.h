#pragma once

#include "Messages.h"
#include "Model.h"
#include "RoomLight.h"
#include "Sight.h"
#include "outside/commonstore/SharedDB.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "particles/sparklib/ParticleSystem.h"
#include "platform/services/PlainTypes.h"
#include "runtime/bodysim/CharacterMovementProperties.h"
#include "runtime/bodysim/CharacterPhysicalProperties.h"
#include "runtime/bodysim/PhysicalCharacter.h"
#include "runtime/bodysim/PhysicalDynamicObject.h"
#include "runtime/bodysim/PhysicalSimulation.h"

#include <deque>
#include <limits>
#include <memory>
#include <numbers>
#include <set>
#include <string>
#include <vector>

// A level as its player walks through it, drawn by the engine's driver.
class Walk {
public:
    // The player begins at the level's first jump point, or without one in its first room. The pictures go to
    // the window; null draws for nobody. Throws an R_Exception*.
    Walk(R_MemoryFile&& level, const std::string& database, HWND window, int width, int height);
    ~Walk();
    Walk(const Walk&) = delete;
    Walk& operator=(const Walk&) = delete;

    // Puts effects and models side by side onto the floor before the player. Returns what cannot be shown,
    // and why.
    std::string show(const std::vector<std::string>& files);

    // Whoever plays turns it. It goes with the player's body, unless it flies.
    struct Eye {
        M_Vector3 position;
        float pitch = 0, yaw = 0, fieldOfView = std::numbers::pi_v<float> / 2;
    } eye;

    // A frame. The way is where the player wants to go: to the right, up and ahead, each from -1 to 1.
    void pass(float seconds, const M_Vector3& way);
    void jump();
    void use(); // what the player stands at
    void fly(); // or walk again, where there is room for the body
    void save(R_MemoryFile& file) const;
    // Throws an R_Exception*, and changes nothing, when that was another level.
    void load(R_MemoryFile& file);

    void resize(int width, int height, bool fillsScreen = false); // of the picture
    void draw();

private:
    struct Simulation {
        Simulation() { X_PhysicalSimulation::setup(); }
        ~Simulation() { X_PhysicalSimulation::cleanup(); }
    };
    // A door, a lift, a crate.
    struct Thing final : X_PhysicalDynamicObject {
        using X_PhysicalDynamicObject::X_PhysicalDynamicObject;
        ~Thing() { releaseRigidBody(); } // which is the level's
    };
    struct Figure {
        std::unique_ptr<Model> model;
        const X_LevelFSM* carrier = nullptr; // with which it goes along, and its place there
        M_Matrix4x3 onCarrier = {};
    };

    static P_Driver& startDriver(const P_Device& device);
    void fillWorld();
    void addEnemies();

    void begin();
    void setDown();
    void hide();
    bool isFlying() const { return m_player->isHidden(); }
    void movePlayer(float seconds, const M_Vector3& way);
    M_Matrix4x3 getPlace(const X_LevelDynamicMesh& mesh) const;
    void moveMeshes(float seconds);
    void showMeshes();
    void moveFigures(float seconds);
    void touchTriggers();

    void restore(R_MemoryFile& file);

    M_Matrix3 getRotation() const; // of the eye
    void leaveOutUnseen();

    const HWND m_window;
    // Each goes before what it is made of.
    Simulation m_simulation;
    X_SharedDB m_database;
    P_Device m_device;
    P_Driver& m_driver;
    std::unique_ptr<RoomLight> m_light;
    X_Level m_level;
    P_Scene m_scene;
    P_Camera m_camera;
    std::unique_ptr<Sight> m_sight;
    std::unique_ptr<Messages> m_messages;
    std::deque<Thing> m_things; // the level's dynamic meshes, in its order
    std::vector<Figure> m_figures;
    std::vector<std::unique_ptr<PS_ParticleSystem>> m_effects;

    X_CharacterPhysicalProperties m_physical;
    X_CharacterMovementProperties m_movement;
    std::unique_ptr<X_PhysicalCharacter> m_player;
    float m_bottom = std::numeric_limits<float>::max(); // whoever falls below has left the level
    std::set<int> m_touched;                            // the triggers that the player is in
};
