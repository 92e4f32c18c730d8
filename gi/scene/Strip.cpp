/*
 * Stores, loads and prints a strip; write and read must keep the same field order, since the
 * stream carries no field names.
 */
#include "gi/scene/Strip.h"

#include "gi/scene/Records.h"

namespace GI {

void Strip::write(BinStream& stream) const {
    stream << id << lightmapID;
    // An empty list is only its 4-byte count, which gives the smallest record: 8 + 4 + 18 = 30
    // bytes.
    writeWordList(stream, polygonIndices);
    stream << texelDensity << neverQueued << gathered << indexList << fullConeAngle << cutoffConeAngle;
}

void Strip::read(BinStream& stream) {
    stream >> id >> lightmapID;
    readWordList(stream, polygonIndices);
    stream >> texelDensity >> neverQueued >> gathered >> indexList >> fullConeAngle >> cutoffConeAngle;
    check(stream);
}

void Strip::dump(std::ostream& out) const {
    out << "Strip ID: " << DumpedID{id} << '\n';
    out << "Lightmap ID: " << DumpedID{lightmapID} << '\n';
    out << "Polygon Indices: ";
    for (const std::uint32_t index : polygonIndices) out << DumpedID{index} << ' ';
    out << '\n';
}

} // namespace GI
