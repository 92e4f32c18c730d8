/*
 * Stores, loads and prints a portal: its ids, its normal, three point lists and the grid wishes
 * for its lumigraph.
 */
#include "gi/scene/Portal.h"

#include "gi/scene/Records.h"

namespace GI {

void Portal::write(BinStream& stream) const {
    // The order is the format, and read has to follow it. With three empty lists the record has
    // the 44 bytes of SmallestRecord.
    stream << id << destinationID << lumigraphID;
    stream.writeWords(&normal, 1);
    writeWordList(stream, vertices);
    writeWordList(stream, convexHull);
    writeWordList(stream, triangulation);
    stream << sampleDensity << directions;
}

void Portal::read(BinStream& stream) {
    stream >> id >> destinationID >> lumigraphID;
    stream.readWords(&normal, 1);
    readWordList(stream, vertices);
    readWordList(stream, convexHull);
    readWordList(stream, triangulation);
    stream >> sampleDensity >> directions;
    // Checked once at the end, when the fields have already been overwritten, so a failed read
    // does not keep the old portal.
    check(stream);
}

void Portal::dump(std::ostream& out) const {
    // The size comes first, so an empty list still shows up as 0.
    const auto dumpPoints = [&](const char* label, const std::vector<M_Vector3>& points) {
        out << label << "\nsize: " << points.size() << '\n';
        for (const M_Vector3& point : points) out << DumpedPoint{point} << '\n';
    };
    out << "PORTAL ID: " << DumpedID{id} << '\n';
    out << "destinationID: " << DumpedID{destinationID} << '\n';
    out << "lumigraphID: " << DumpedID{lumigraphID} << '\n';
    out << "normal: " << DumpedPoint{normal} << '\n';
    dumpPoints("vertex dump:", vertices);
    dumpPoints("convex hull dump:", convexHull);
    dumpPoints("triangulation dump:", triangulation);
}

} // namespace GI
