#pragma once

#include "gi/scene/Scene.h"
#include "lighting/bouncehub/CellQueue.h"
#include "lighting/bouncehub/PortalLight.h"
#include "lighting/serverkit/Patience.h"

#include <map>
#include <string>
#include <vector>

namespace GI {

// The scene of the running task: its cells, which wait for clients or are with them, and the light that
// passes between them. It knows files, but no clients and no network.
//
// All light is in one of three places: in the light maps, which the working scene file holds after every
// cell; in the portals' lumigraph files; or still unspread in a cell that has not been lit yet. All
// operations wait for a share that is away or full, unless they say otherwise, and throw a ServerFailure
// when they give up.
class TaskScene {
public:
    // Reads the scene and makes it ready. The folder is for the portals' light and gone at the end. Throws a
    // StreamError or a VersionConflictException when the file holds no scene.
    TaskScene(const std::string& sceneFile, std::string workingFile, std::string folder,
              Insistence insistence);
    // Leaves the working file with the light so far, when the server has to give up.
    ~TaskScene();

    const Scene& getScene() const { return m_scene; }
    const CellQueue& getQueue() const { return m_queue; }
    float getTotalEnergy() const { return m_totalEnergy; } // that the cells give off at first
    float getSentEnergy(std::uint32_t cell) const;         // of one that a client has

    // Writes the first cell of the queue for a client. False, at once, when the share does not take it.
    bool writeCellFile(const std::string& name) const;
    // The client has been told: the cell leaves the queue. Returns its id.
    std::uint32_t markSent();
    // Takes what a client has returned, and the cell waits for the light that arrived meanwhile. Otherwise
    // nothing has changed: there is no such file, or no sound result in it.
    enum class Result { Taken, Missing, Unsound };
    Result takeResult(std::uint32_t cell, const std::string& fileName);
    // The client is lost: the cell waits again, with all that was sent.
    void takeBack(std::uint32_t cell);

    // Writes the scene with its light, and removes the files of the light on its way.
    void finish();

private:
    void createPortalLight();
    void createPortalLight(std::uint32_t portal);
    void createLightMaps();
    bool hasLightMaps() const;
    bool writeWorkingFile();
    void updateWorkingFile(const Scene::Table<Texture>& lightMaps);
    void passOn(std::uint32_t portal, const Lumigraph& light);
    const LumigraphContainer& containerOf(std::uint32_t portal) const {
        return m_scene.lumigraphs.at(m_scene.portals.at(portal).lumigraphID);
    }
    LumigraphContainer& containerOf(std::uint32_t portal) {
        return m_scene.lumigraphs.at(m_scene.portals.at(portal).lumigraphID);
    }
    bool isShareThere() const;
    bool waitForShare() const;
    void removePortalLight();
    void removeFolder();

    Scene m_scene;
    std::string m_workingFile, m_folder;
    Insistence m_insistence;
    PortalLight m_portalLight;
    Scene::LightMapOffsets m_lightMapOffsets;             // in the working file
    std::map<std::uint32_t, ImageIntensityF> m_shared;    // coverage of the light maps with shared texels
    std::map<std::uint32_t, std::uint32_t> m_portalCells; // the cell of each portal
    CellQueue m_queue;
    std::map<std::uint32_t, QueuedCell> m_sent; // by cell
    float m_totalEnergy = 0;
};

} // namespace GI
