#include "gi/net/NetException.h"
#include "gi/stream/Console.h"
#include "gi/stream/FileBinStream.h"
#include "lighting/bounceworker/CellClient.h"
#include "lighting/exchange/CellFile.h"
#include "lighting/exchange/Messages.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace GI {

namespace {

// Little light is not worth another visit to the next cell, unless it falls on one spot: whoever leaves a
// door ajar looks for the strip of light behind it.
bool isWorthSending(const Lumigraph& lumigraph) {
    constexpr float LeastEnergy = 50, LeastBrightness = 40; // at 20, dim doorways cost a third more visits
    if (float(lumigraph.energy()) > LeastEnergy) return true;
    const LumigraphSettings& s = lumigraph.settings();
    // The outermost points of the grid have half of the others' area, and a slit has no others.
    const auto part = [](int i, int size) { return i == 0 || i == size - 1 ? 0.5f : 1.0f; };
    for (int y = 0; y < s.spatialResY; ++y)
        for (int x = 0; x < s.spatialResX; ++x) {
            const float area = lumigraph.cellArea() * part(x, s.spatialResX) * part(y, s.spatialResY);
            if (lumigraph.cellLuminance(x, y) > LeastBrightness * area) return true;
        }
    return false;
}

std::string withName(const char* format, const std::string& name) {
    const std::string shown = platform::shownName(name);
    std::string text(std::size_t(std::snprintf(nullptr, 0, format, shown.c_str())), '\0');
    std::snprintf(text.data(), text.size() + 1, format, shown.c_str());
    return text;
}

// The server names files in the shared folder, and gets no others.
std::string inFolder(const std::string& folder, const std::string& name) {
    return folder + "\\" + platform::fileNameOf(name);
}

// What leaves through a portal is measured as what enters.
Lumigraph emptyCopy(const Lumigraph& lumigraph) {
    Lumigraph copy;
    copy.build(lumigraph.settings());
    copy.copyFrame(lumigraph);
    return copy;
}

// Far from the origin a float does not tell the points of a surface from those just above it, where rays
// begin. So a cell whose middle lies there is lit as if it lay near. Others stay, to the last digit.
M_Vector3 wayToOrigin(const Cell& cell) {
    constexpr float Step = 1024;
    M_Vector3 way;
    if (cell.vertices.empty()) return way;
    for (int axis = 0; axis < 3; ++axis) {
        const auto [lowest, highest] =
            std::minmax_element(cell.vertices.begin(), cell.vertices.end(),
                                [=](const M_Vector3& a, const M_Vector3& b) { return a[axis] < b[axis]; });
        way[axis] = -Step * std::round(((*lowest)[axis] + (*highest)[axis]) / (2 * Step));
    }
    return way;
}

} // namespace

void CellClient::handleCellTask(const N_Message& message) {
    if (m_task) abortCell();
    try {
        const auto [share, name, dispatch] = contentOf<CellTask>(message);
        platform::distrustLinksBelow(share);
        m_task.reset(new Task{share, inFolder(share, name), dispatch, Patience(m_limits.arrival)});
    } catch (const StreamError&) {
        consolePrintf("UNKNOWN MESSAGE\n");
    }
}

// The share can be away, full, or late to show what another machine has written. So a step that fails is
// taken again from its beginning.
void CellClient::tryInShare(void (CellClient::*step)()) {
    if (!m_task->patience.isDue()) return;
    try {
        (this->*step)();
    } catch (const ClientFailure&) {
        const bool first = !m_task->patience.isStrained();
        if (!m_task->patience.bearsFailure()) throw;
        // Whoever takes a silent client for a dead one and ends it loses the cell.
        if (first && m_task->stage == Task::Stage::Leaving)
            consolePrintf("Couldn't hand back the cell: the share is away or full. Trying again..\n");
    }
}

void CellClient::readCell() {
    const std::string& name = m_task->cellFile;
    std::unique_ptr<Task> task(new Task{m_task->shareDirectory, name, m_task->dispatch, m_task->patience});
    InFileBinStream file(name);
    if (!file.good()) throw ClientFailure(withName("Couldn't open %s for reading cell, exiting..", name));
    // Whoever cannot answer would keep the level waiting.
    if (!platform::ReplacingFile(resultFileName(task->shareDirectory, task->dispatch)).isOpen())
        throw ClientFailure(withName("Couldn't write into %s, exiting..", task->shareDirectory) + " " +
                            platform::lastError());
    Scene& scene = task->scene;
    try {
        GI::readCell(file, scene);
        for (const std::uint32_t portal : scene.cells.begin()->second.portalIDs)
            task->lumigraphIds.push_back(scene.portals.at(portal).lumigraphID);
    } catch (const std::exception&) {
        throw ClientFailure(withName("Couldn't read cell from %s, exiting..", name));
    }
    Cell& cell = scene.cells.begin()->second;
    const M_Vector3 way = task->way = wayToOrigin(cell);
    for (M_Vector3& vertex : cell.vertices) vertex += way;
    for (auto& [id, portal] : scene.portals)
        for (M_Vector3& corner : portal.triangulation) corner += way;
    float energy = cell.energy;
    for (const std::uint32_t id : task->lumigraphIds) {
        Lumigraph& incoming = task->incomingLumigraphs[id];
        try {
            file >> incoming;
        } catch (const StreamError&) {
            throw ClientFailure("Couldn't load lumigraph, exiting..\n");
        }
        incoming.move(way);
        energy += float(incoming.energy());
        task->outgoingLumigraphs[id] = emptyCopy(incoming);
    }
    consolePrintf("scene with cell %d\n", int(cell.id));
    consolePrintf("Quality settings:\n VP %d\nMaxE/shoot %.1f%%\nMinShootE %.1f%%\n%s\n\n",
                  int(scene.viewportSize), double(scene.maxEnergyPerShoot), double(scene.minShootEnergy),
                  scene.ignorePortals ? "IGNORE PORTALS" : "");
    try {
        task->solver.emplace(scene, energy, task->incomingLumigraphs, task->outgoingLumigraphs);
    } catch (const std::exception& error) {
        throw ClientFailure(withName("Couldn't read cell from %s, exiting..", name) + " " + error.what());
    }
    file.close();
    platform::removeFile(name);
    task->lastAliveTime = std::chrono::steady_clock::now();
    task->stage = Task::Stage::Lighting;
    m_task = std::move(task);
}

void CellClient::sendFinishedCell() {
    const std::string name = writeFinishedCell();
    try {
        m_service.send(messageOf(CellResult{name}), m_connection);
        consolePrintf("scene sent to server.\n");
    } catch (const N_NetException*) {
        consolePrintf(" packet send failed\n");
        platform::removeFile(name);
    }
    abortCell();
}

// Returns the file's name.
std::string CellClient::writeFinishedCell() {
    Task& task = *m_task;
    const std::string name = resultFileName(task.shareDirectory, task.dispatch);
    OutFileBinStream file(name);
    if (!file.good()) throw ClientFailure("Couldn't open temp file for sending. Exiting..\n");
    task.solver.reset();
    writeLight(file, task.scene);
    if (!file.good()) throw ClientFailure("Couldn't write scene into temp file. Exiting..\n");
    for (const std::uint32_t id : task.lumigraphIds) {
        Lumigraph& lumigraph = task.outgoingLumigraphs[id];
        const bool leaves = isWorthSending(lumigraph);
        try {
            writeLeavingLight(file, leaves ? &lumigraph : nullptr);
        } catch (const StreamError&) {
            file.fail();
        }
        if (!file.good())
            throw ClientFailure(leaves ? "Couldn't write lumigraph into temp file. Exiting..\n"
                                       : "Couldn't write empty lumigraph tag into temp file. Exiting..\n");
    }
    if (!file.close()) throw ClientFailure("Couldn't write scene into temp file. Exiting..\n");
    return name;
}

} // namespace GI
