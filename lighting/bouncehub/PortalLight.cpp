/*
 * Keeps the light that travels through portals in files, so that what was sent can be restored
 * until the client answers. A container needs create first, since later steps look up its empty
 * lumigraph. After that add collects, copyTo puts the collection into a cell file and markSent
 * sets it aside; then either forgetSent drops it or takeBack returns it to the collection. Files
 * are read and written through insistOn, which retries, except in copyTo.
 */
#include "lighting/bouncehub/PortalLight.h"

#include "gi/stream/Console.h"
#include "gi/stream/FileBinStream.h"
#include "lighting/bouncehub/ServerFailure.h"
#include "platform/services/Files.h"

namespace GI {

void PortalLight::create(const LumigraphContainer& container, const Lumigraph& empty) {
    // This copy is what markSent and forgetSent later write to start a file anew, and what fits
    // compares with.
    Lumigraph& own = m_empty[container.id] = empty;
    for (const std::string& name : {container.lumigraphName, container.lumigraphBackupName})
        if (!save(own, name))
            throw ServerFailure("(%s,%d in %s): Couldn't save lumigraph to temp directory, exiting..\n",
                                __FILE__, __LINE__, "GI::CalculationServer::startTask");
}

bool PortalLight::fits(const LumigraphContainer& container, const Lumigraph& light) const {
    const LumigraphSettings &own = m_empty.at(container.id).settings(), &other = light.settings();
    return own.spatialResX == other.spatialResX && own.spatialResY == other.spatialResY &&
           own.dirResU == other.dirResU && own.dirResV == other.dirResV;
}

void PortalLight::add(const LumigraphContainer& container, const Lumigraph& light) {
    const std::string& name = container.lumigraphName;
    // The file is read, added to and written back whole, so calls for one container must not
    // overlap.
    std::optional<Lumigraph> collected = load(name);
    if (!collected)
        throw ServerFailure("(%s, %d in %s): Couldn't read lumigraph %s from disk, exiting..\n", __FILE__,
                            __LINE__, "GI::CalculationServer::finishCell", name.c_str());
    if (!collected->accumulate(light)) throw ServerFailure("\n\n\ncouldn't accumulate, exiting..\n\n\n");
    if (!save(*collected, name))
        throw ServerFailure("Couldn't save lumigraph in %s, exiting..\n", name.c_str());
}

float PortalLight::energy(const LumigraphContainer& container) const {
    double energy = 0;
    const std::string& name = container.lumigraphName;
    const bool read = insistOn("read ", name, [&] {
        InFileBinStream file(path(name), true);
        energy = Lumigraph::readEnergy(file);
        return true;
    });
    if (!read) throw ServerFailure("\n\n\nCouldn't read total energy from %s, exiting..\n\n\n", name.c_str());
    return float(energy);
}

void PortalLight::copyTo(BinStream& cellFile, const LumigraphContainer& container) const {
    InFileBinStream file(path(container.lumigraphName));
    if (!file.good()) return cellFile.fail();
    char block[65536];
    // A file of 150000 bytes goes in blocks of 65536, 65536 and 18928. One that ends before its
    // stated size fails the stream.
    for (std::uint64_t left = file.size(); left != 0;) {
        const std::size_t count = std::min<std::uint64_t>(left, sizeof block);
        if (file.read(block, count) != count) return cellFile.fail();
        cellFile.write(block, count);
        left -= count;
    }
}

void PortalLight::markSent(LumigraphContainer& container) {
    // The swap comes first: the collection just sent gets the backup name, and the empty lumigraph
    // overwrites the other file. The other way round it would wipe out the light that was sent.
    container.swapFiles();
    if (!save(m_empty.at(container.id), container.lumigraphName))
        throw ServerFailure("Couldn't save lumigraph into %s\n", container.lumigraphName.c_str());
}

void PortalLight::forgetSent(const LumigraphContainer& container) {
    if (!save(m_empty.at(container.id), container.lumigraphBackupName))
        throw ServerFailure("\n\n\nCouldn't save lumigraph in %s, exiting!\n\n\n",
                            container.lumigraphBackupName.c_str());
}

float PortalLight::takeBack(LumigraphContainer& container) {
    if (energy(container) <= 0) {
        container.swapFiles(); // nothing has arrived since: what was sent is all there is
    } else {
        const std::string &name = container.lumigraphName, &sentName = container.lumigraphBackupName;
        std::optional<Lumigraph> collected = load(name);
        const std::optional<Lumigraph> sent = load(sentName);
        if (!collected || !sent)
            throw ServerFailure("Couldn't read lumigraph from %s or %s, exiting..\n", name.c_str(),
                                sentName.c_str());
        // The sum must be on disk before forgetSent empties the backup below, else the sent light
        // would be lost. An empty backup adds nothing, so the file stays as it is.
        if (!sent->empty() && (!collected->accumulate(*sent) || !save(*collected, name)))
            throw ServerFailure("Couldn't save lumigraph into %s or read its energy\n", name.c_str());
    }
    forgetSent(container);
    return energy(container);
}

void PortalLight::remove(const LumigraphContainer& container) {
    for (const std::string& name : {container.lumigraphName, container.lumigraphBackupName})
        if (!platform::removeFile(path(name))) consolePrintf("error deleting %s\n", name.c_str());
}

std::optional<Lumigraph> PortalLight::load(const std::string& name) const {
    std::optional<Lumigraph> lumigraph;
    const bool read = insistOn("read ", name, [&] {
        InFileBinStream file(path(name), true);
        // Each try makes a new lumigraph, so nothing of a half-read one is left.
        file >> lumigraph.emplace();
        return true;
    });
    return read ? std::move(lumigraph) : std::nullopt;
}

bool PortalLight::save(Lumigraph& lumigraph, const std::string& name) const {
    return insistOn("write ", name, [&] {
        OutFileBinStream file(path(name));
        file << lumigraph;
        return file.close();
    });
}

bool PortalLight::insistOn(const char* action, const std::string& name,
                           const std::function<bool()>& act) const {
    return insist(action + name, m_insistence, [&] {
        // A failed stream becomes false, which insist takes as a reason to try again; other
        // exceptions pass through.
        try {
            return act();
        } catch (const StreamError&) {
            return false;
        }
    });
}

} // namespace GI
