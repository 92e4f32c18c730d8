/*
 * Holds a scene while clients light it cell by cell, and keeps the light so far in a working file.
 * The constructor queues the cells with their energy; from then on a cell is either in m_queue or,
 * while a client has it, in m_sent. writeCellFile and markSent hand out the first cell, and
 * takeResult or takeBack returns it to the queue. A result adds to the light maps and passes light
 * through portals, which raises the energy of the cells behind them. finish darkens shared texels,
 * saves the scene and removes the task's folder.
 */
#include "lighting/bouncehub/TaskScene.h"

#include "gi/scene/Records.h"
#include "gi/stream/Console.h"
#include "gi/stream/FileBinStream.h"
#include "lighting/bouncehub/CoverageMapGenerator.h"
#include "lighting/bouncehub/ServerFailure.h"
#include "lighting/exchange/CellFile.h"
#include "lighting/exchange/SharedTexels.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace GI {

namespace {

// The grid on a portal: fine enough for the edges of shadows, and with two samples a side at least, or a door
// ajar would pass no light.
constexpr float SampleDensity = 8;
constexpr int Directions = 16;

// Limits the samples to 2 to 64 and rounds up to a power of two. A portal 1.5 units wide at a
// density of 8 asks for 12 samples and gets 16; one 0.1 wide asks for 0.8 and gets 2.
int gridSide(float samples) {
    return int(std::bit_ceil(unsigned(std::fmax(2.0f, std::fmin(samples, 64.0f)))));
}

// The comparison is false for NaN, so that is refused along with infinite and huge values before
// they can spread through the sums.
bool isSound(const Cell& cell) {
    const auto inReach = [](float value) { return std::abs(value) < 1e9f; };
    return std::all_of(cell.vertices.begin(), cell.vertices.end(),
                       [&](const M_Vector3& v) { return inReach(v.x) && inReach(v.y) && inReach(v.z); }) &&
           std::all_of(cell.strips.begin(), cell.strips.end(),
                       [&](const Strip& strip) { return inReach(strip.texelDensity); }) &&
           std::all_of(cell.polygons.begin(), cell.polygons.end(), [&](const Polygon& polygon) {
               const ColorF& light = polygon.radiosity;
               return inReach(light.r) && inReach(light.g) && inReach(light.b) &&
                      std::find(std::begin(polygon.vertexIndices), std::end(polygon.vertexIndices), NoID) ==
                          std::end(polygon.vertexIndices);
           });
}

// The same opening from its other side. Fitting the frame anew would mirror the light.
PortalFrame farSide(PortalFrame frame) {
    // Only the third axis turns. The other two stay, so a sample has the same place in the grid on
    // both sides and passOn can add the light as it is.
    frame.axes[2] = -frame.axes[2];
    return frame;
}

} // namespace

// Members are initialized in the order of their declaration, so m_folder and m_insistence have to
// be declared before m_portalLight. The scene is checked before the folder is made, so an unsound
// file leaves no folder behind.
TaskScene::TaskScene(const std::string& sceneFile, std::string workingFile, std::string folder,
                     Insistence insistence)
    : m_workingFile(std::move(workingFile)), m_folder(std::move(folder)), m_insistence(std::move(insistence)),
      m_portalLight(m_folder, m_insistence) {
    InFileBinStream file(sceneFile, true);
    file >> m_scene;
    for (const auto& [id, cell] : m_scene.cells) require(file, isSound(cell));
    file.close();

    if (!insist("create the task's folder", m_insistence, [&] { return platform::createFolder(m_folder); }))
        throw ServerFailure("couldn't create task directory\n");
    // No destructor runs for an object whose constructor throws, so the cleaning up is done here
    // as well.
    try {
        for (auto& [id, cell] : m_scene.cells) {
            cell.id = id;
            cell.energy = cellEnergy(cell);
            m_totalEnergy += cell.energy;
            m_queue.insert({cell.energy, id});
        }
        createPortalLight();
        createLightMaps();
        consolePrintf("saving working file...\n");
        if (!writeWorkingFile()) throw ServerFailure("Couldn't write temp scene, exiting..\n");
    } catch (...) {
        removePortalLight();
        removeFolder();
        throw;
    }
    consolePrintf("--- Task initialized.\n");
}

// After finish() the folder is normally gone, so isShareThere() is false and nothing is removed
// twice.
TaskScene::~TaskScene() {
    if (!isShareThere()) return;
    removePortalLight();
    removeFolder();
}

void TaskScene::createPortalLight() {
    // What the file says of lumigraphs are names of whoever wrote it.
    m_scene.lumigraphs.clear();
    for (auto& [id, portal] : m_scene.portals) portal.lumigraphID = NoID;
    // Has to be complete before the first lumigraph is made, since the pairing asks whether the
    // opposite portal belongs to a cell. If two cells name the same portal, emplace keeps the
    // first.
    for (const auto& [id, cell] : m_scene.cells)
        for (const std::uint32_t portal : cell.portalIDs) m_portalCells.emplace(portal, id);

    for (auto& [id, cell] : m_scene.cells)
        for (const std::uint32_t portal : cell.portalIDs) createPortalLight(portal);
    // An opening that leads nowhere passes no light.
    for (auto& [id, cell] : m_scene.cells)
        std::erase_if(cell.portalIDs, [&](std::uint32_t portal) {
            const auto found = m_scene.portals.find(portal);
            return found == m_scene.portals.end() || found->second.lumigraphID == NoID;
        });
}

// Makes the lumigraphs of both sides at once, so the call for the opposite portal finds its ID set
// and returns. The two portals must name each other as destination.
void TaskScene::createPortalLight(std::uint32_t id) {
    const auto portal = m_scene.portals.find(id);
    if (portal == m_scene.portals.end() || portal->second.lumigraphID != NoID) return;
    Portal& near = portal->second;
    const auto opposite = m_scene.portals.find(near.destinationID);
    if (opposite == m_scene.portals.end() || opposite->second.destinationID != id ||
        !m_portalCells.contains(near.destinationID))
        return;

    PortalFrame frame;
    try {
        frame.fit(near.vertices, near.normal);
    } catch (const InvalidPortalException& error) {
        consolePrintf("%s\n", error.what());
        return;
    }
    // Zero directions in the file give the default of 16, and 100 are cut to 64.
    const int directions = near.directions ? int(std::min(near.directions, 64u)) : Directions;
    const float density = near.sampleDensity > 0 ? near.sampleDensity : SampleDensity;
    LumigraphSettings settings(directions, directions);
    settings.density = density;
    settings.spatialResX = gridSide(2 * frame.halfExtentU * density);
    settings.spatialResY = gridSide(2 * frame.halfExtentV * density);
    Lumigraph empty;
    empty.build(settings);
    // Both sides get the grid worked out for the near one, even if the opposite portal asks for
    // other values, because light from one side is added to the other.
    for (Portal* side : {&near, &opposite->second}) {
        const LumigraphContainer& container = m_scene.addLumigraphContainer();
        side->lumigraphID = container.id;
        empty.setFrame(side == &near ? frame : farSide(frame));
        m_portalLight.create(container, empty);
    }
}

void TaskScene::createLightMaps() {
    // In a cell without strips each polygon gets its own: three polygons give three strips, with
    // the indices 0, 1 and 2.
    for (auto& [id, cell] : m_scene.cells) {
        if (!cell.strips.empty()) continue;
        cell.strips.resize(cell.polygons.size());
        for (std::size_t i = 0; i < cell.strips.size(); ++i)
            cell.strips[i].polygonIndices = {std::uint32_t(i)};
    }
    if (hasLightMaps()) return;
    CoverageMapGenerator generator(m_scene);
    generator.fitLightmaps();
    generator.createCoverageMaps();
}

// Whether the scene comes with light maps, and everything that belongs to them.
bool TaskScene::hasLightMaps() const {
    // It is all or nothing: if one light map lacks its image, coverage or strip IDs,
    // createLightMaps runs the generator for the whole scene.
    if (m_scene.lightMaps.empty() || m_scene.lightMaps.size() != m_scene.coverageMaps.size()) return false;
    for (const auto& [id, cell] : m_scene.cells)
        for (const std::uint32_t lightMap : lightMapsOf(cell)) {
            const auto found = m_scene.lightMaps.find(lightMap);
            if (found == m_scene.lightMaps.end() || found->second.imagesF.empty() ||
                !m_scene.coverageMaps.contains(lightMap) || !m_scene.stripIDMaps.contains(lightMap))
                return false;
        }
    return true;
}

// Where the share has gone, the system may show an empty folder under its name, which takes new files too.
bool TaskScene::isShareThere() const { return platform::fileInfo(m_folder).has_value(); }

bool TaskScene::waitForShare() const {
    return insist("find the share", m_insistence, [&] { return isShareThere(); });
}

bool TaskScene::writeWorkingFile() {
    return insist("write " + platform::shownName(m_workingFile), m_insistence, [&] {
        OutFileBinStream file(m_workingFile);
        // While this is set, writing the scene notes where each light map lies in the file;
        // updateWorkingFile needs these positions.
        m_scene.lightMapOffsets = &m_lightMapOffsets;
        file << m_scene;
        m_scene.lightMapOffsets = nullptr;
        // Writing can seem to succeed though the share has gone, so it counts only if the task's
        // folder is still there. Otherwise insist writes the file again from the start.
        if (!isShareThere()) file.fail();
        return file.close();
    });
}

float TaskScene::getSentEnergy(std::uint32_t cell) const {
    const auto sent = m_sent.find(cell);
    return sent == m_sent.end() ? 0 : sent->second.energy;
}

// The queue must not be empty. Nothing changes in it here, so a failed write can be repeated;
// markSent must follow before the queue changes, as it takes whichever cell is first by then.
bool TaskScene::writeCellFile(const std::string& name) const {
    const QueuedCell& next = m_queue.begin()->second;
    const Cell& cell = m_scene.cells.at(next.cell);
    OutFileBinStream file(name);
    if (!file.good()) return false;
    writeCell(file, m_scene, cell, next.ownLight);
    for (const std::uint32_t portal : cell.portalIDs) m_portalLight.copyTo(file, containerOf(portal));
    if (!isShareThere()) file.fail();
    return file.close();
}

std::uint32_t TaskScene::markSent() {
    const QueuedCell sent = m_queue.takeFirst();
    m_sent.emplace(sent.cell, sent);
    // Separates what the client got from light that arrives later, so that takeResult can drop the
    // one and keep the other.
    for (const std::uint32_t portal : m_scene.cells.at(sent.cell).portalIDs)
        m_portalLight.markSent(containerOf(portal));
    return sent.cell;
}

TaskScene::Result TaskScene::takeResult(std::uint32_t id, const std::string& fileName) {
    // Without the share, a finished file would look like a missing one.
    if (!waitForShare()) throw ServerFailure("Couldn't find the share, exiting..\n");
    const Cell& cell = m_scene.cells.at(id);
    FinishedCell result;
    try {
        InFileBinStream file(fileName);
        if (!file.good()) return Result::Missing;
        file.setThrowOnFailure(true);
        result.read(file, m_scene, cell);
        // portalLight runs parallel to cell.portalIDs and may have gaps. The scene is untouched up
        // to here, so after Missing or Unsound the cell is still in m_sent, where takeBack expects
        // it.
        for (std::size_t i = 0; i < cell.portalIDs.size(); ++i)
            require(file, !result.portalLight[i] ||
                              m_portalLight.fits(containerOf(cell.portalIDs[i]), *result.portalLight[i]));
    } catch (const std::exception&) { // also one that asks for more memory than there is
        return Result::Unsound;
    }

    for (const auto& [lightMap, texture] : result.lightMaps) {
        const ImageF& light = texture.imagesF[0];
        ColorF* sum = m_scene.lightMaps.at(lightMap).imagesF[0].pixels();
        for (std::size_t i = 0; i < light.pixelCount(); ++i) {
            sum[i].r += light.pixels()[i].r;
            sum[i].g += light.pixels()[i].g;
            sum[i].b += light.pixels()[i].b;
        }
    }
    for (auto& [id, texture] : result.coverageMaps)
        if (hasShared(texture.intensityF[0])) m_shared[id] = std::move(texture.intensityF[0]);
    // Has to come before the cell leaves m_sent: a portal may lead back into the same cell, which
    // passOn would then find in neither table.
    for (std::size_t i = 0; i < cell.portalIDs.size(); ++i)
        if (result.portalLight[i]) passOn(cell.portalIDs[i], *result.portalLight[i]);

    float arrived = 0; // while the client was at work
    for (const std::uint32_t portal : cell.portalIDs) {
        m_portalLight.forgetSent(containerOf(portal));
        arrived += m_portalLight.energy(containerOf(portal));
    }
    updateWorkingFile(result.lightMaps);
    m_sent.erase(id);
    // A cell's own light goes out only once. If it was sent with 5 and got 2 meanwhile, it is
    // queued with 2. With 0 it is queued too, and advanceTask takes a greatest energy of 0 as the
    // end.
    m_queue.insert({arrived, id, false});
    return Result::Taken;
}

void TaskScene::passOn(std::uint32_t portal, const Lumigraph& light) {
    const std::uint32_t opposite = m_scene.portals.at(portal).destinationID;
    m_portalLight.add(containerOf(opposite), light);
    const std::uint32_t cell = m_portalCells.at(opposite);
    const float energy = float(light.energy());
    // A cell that isn't queued is with a client. The energy noted for it in m_sent is worked out
    // anew from the portal light when the cell returns.
    if (!m_queue.addEnergy(cell, energy)) m_sent.at(cell).energy += energy;
}

// Overwrites only the light maps that changed, with the sums from m_scene and not the light passed
// in. That needs each light map to keep its size in bytes.
void TaskScene::updateWorkingFile(const Scene::Table<Texture>& lightMaps) {
    const bool updated = insist("write " + platform::shownName(m_workingFile), m_insistence, [&] {
        OutFileBinStream file(m_workingFile, OutFileBinStream::Mode::Update);
        for (const auto& [id, light] : lightMaps) {
            file.setPosition(m_lightMapOffsets.at(id));
            file << m_scene.lightMaps.at(id);
        }
        return file.close();
    });
    if (!updated) throw ServerFailure("Couldn't update lightmaps into master scene file, exiting..\n");
}

void TaskScene::takeBack(std::uint32_t id) {
    const Cell& cell = m_scene.cells.at(id);
    QueuedCell lost = m_sent.at(id);
    // Worked out anew, not added to. Own light of 5 and portal light of 2 give 7, but only 2 if
    // the own light was delivered in an earlier round.
    lost.energy = lost.ownLight ? cell.energy : 0;
    for (const std::uint32_t portal : cell.portalIDs)
        lost.energy += m_portalLight.takeBack(containerOf(portal));
    m_sent.erase(id);
    m_queue.insert(lost);
}

void TaskScene::finish() {
    const char* const failure = "Couldn't save finished document, exiting..\n";
    if (!waitForShare()) throw ServerFailure("%s", failure);
    // Done only at the end, as later results would add to texels already darkened.
    for (const auto& [id, coverage] : m_shared)
        darkenShared(m_scene.lightMaps.at(id).imagesF[0], coverage,
                     m_scene.stripIDMaps.at(id).intensity32.at(0));
    removePortalLight(); // first: a full disk needs its room
    const bool written = writeWorkingFile();
    // Comes after the writing, because isShareThere() looks for this very folder and
    // writeWorkingFile would fail without it.
    removeFolder();
    if (!written) throw ServerFailure("%s", failure);
}

// Clearing the table leaves a second call nothing to remove, and keeps the lumigraphs out of the
// scene that finish saves.
void TaskScene::removePortalLight() {
    for (const auto& [id, container] : m_scene.lumigraphs) m_portalLight.remove(container);
    m_scene.lumigraphs.clear();
}

void TaskScene::removeFolder() {
    if (!platform::removeFolder(m_folder)) consolePrintf("couldn't remove task directory\n");
}

} // namespace GI
