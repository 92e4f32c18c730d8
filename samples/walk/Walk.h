#pragma once

#include "outside/commonstore/SharedDB.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "particles/sparklib/ParticleSystem.h"
#include "platform/services/PlainTypes.h"
#include "runtime/zonert/Level.h"
#include "scenedoc/document/Camera.h"

#include <memory>
#include <string>
#include <vector>

// A level as the game shows it, drawn by the engine's driver, with its moving parts on their ways.
class Walk {
public:
    // Exports the level, reads what comes of it and stands at its first jump point, or without one in its
    // first room. The pictures go to the window; null draws for nobody.
    // Throws an R_Exception*.
    Walk(const std::string& level, const std::string& database, HWND window, int width, int height);
    ~Walk();
    Walk(const Walk&) = delete;
    Walk& operator=(const Walk&) = delete;

    // Exports a document of the particle editor and plays what comes of it.
    void addEffect(const std::string& document, const M_Vector3& place);

    KV_Camera eye; // from where it is seen

    void resize(int width, int height); // of the picture, which is four to three
    void pass(double seconds);
    void draw();

private:
    struct Simulation {
        Simulation();
        ~Simulation();
    };

    static P_Driver& startDriver(const P_Device& device);
    void exportAndRead(const std::string& level, const std::string& database);
    void enterLevel();
    void moveMeshes();

    const HWND m_window;
    // Each goes before what it is made of.
    Simulation m_simulation;
    X_SharedDB m_database;
    P_Device m_device;
    P_Driver& m_driver;
    X_Level m_level;
    P_Scene m_scene;
    P_Camera m_camera;
    std::vector<std::unique_ptr<PS_ParticleSystem>> m_effects;
    double m_time = 0;
};
