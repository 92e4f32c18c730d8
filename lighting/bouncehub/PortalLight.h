#pragma once

#include "gi/scene/Lumigraph.h"
#include "gi/scene/LumigraphContainer.h"
#include "lighting/serverkit/Patience.h"

#include <functional>
#include <map>
#include <optional>
#include <string>

namespace GI {

// The light on its way between the cells of the running task.
//
// Each portal has two lumigraph files in the task's folder. One collects the light that arrives at its cell.
// When a client gets the cell, the other one keeps what was sent with it, so that nothing is lost with the
// client. The portal's container names both, and the two change places with every cell that is sent.
//
// All operations wait for a share that is away, and throw a ServerFailure when a file still cannot be read or
// written when they give up.
class PortalLight {
public:
    PortalLight(std::string folder, Insistence insistence)
        : m_folder(std::move(folder)), m_insistence(std::move(insistence)) {}

    // Makes both files of a new container. The lumigraph is empty and gives the grids and the frame.
    void create(const LumigraphContainer& container, const Lumigraph& empty);
    // Whether light that a client returns has the same grids.
    bool fits(const LumigraphContainer& container, const Lumigraph& light) const;

    void add(const LumigraphContainer& container, const Lumigraph& light);
    float energy(const LumigraphContainer& container) const; // of what has been collected

    // Appends what has been collected to a cell file. Waits for nothing: when it fails, so does the stream,
    // and the cell file is begun anew.
    void copyTo(BinStream& cellFile, const LumigraphContainer& container) const;
    // The client has the cell: collecting starts anew.
    void markSent(LumigraphContainer& container);
    // The client has answered.
    void forgetSent(const LumigraphContainer& container);
    // The client is lost: what was sent with the cell is collected light again. Returns the energy of it all.
    float takeBack(LumigraphContainer& container);

    void remove(const LumigraphContainer& container);

private:
    std::string path(const std::string& name) const { return m_folder + "\\" + name; }
    std::optional<Lumigraph> load(const std::string& name) const;
    bool save(Lumigraph& lumigraph, const std::string& name) const;
    // Does something with a file until it succeeds. A StreamError is a failure.
    bool insistOn(const char* action, const std::string& name, const std::function<bool()>& act) const;

    std::string m_folder;
    Insistence m_insistence;
    std::map<std::uint32_t, Lumigraph> m_empty; // with the grids and frame of each container
};

} // namespace GI
