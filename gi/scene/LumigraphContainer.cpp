/*
 * Keeps an id and the two file names derived from it, and stores, loads and prints them.
 */
#include "gi/scene/LumigraphContainer.h"

#include "gi/scene/Records.h"

namespace GI {

void LumigraphContainer::setId(std::uint32_t newID) {
    id = newID;
    // Id 7 gives LumigraphA7.dat and LumigraphB7.dat.
    lumigraphName = "LumigraphA" + std::to_string(id) + ".dat";
    lumigraphBackupName = "LumigraphB" + std::to_string(id) + ".dat";
}

void LumigraphContainer::write(BinStream& stream) const {
    // The names are stored too, because after swapFiles they no longer follow from the id.
    stream << id << lumigraphName << lumigraphBackupName;
}

void LumigraphContainer::read(BinStream& stream) {
    stream >> id >> lumigraphName >> lumigraphBackupName;
    check(stream);
}

void LumigraphContainer::dump(std::ostream& out) const {
    out << "LumigraphContainer ID: " << DumpedID{id} << '\n';
    out << "LumigraphName: " << lumigraphName << " \n";
    out << "LumigraphBackupName: " << lumigraphBackupName << " \n";
}

} // namespace GI
