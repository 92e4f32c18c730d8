/*
 * Stores a cell in a BinStream, restores it and prints it as text. The cell puts no names or tags
 * between its fields, so write and read must go through them in the same order; a change to one
 * needs the same change in the other. Reading ends with a check of the indices that point within
 * the cell.
 */
#include "gi/scene/Cell.h"

#include "gi/scene/Records.h"

namespace GI {

void Cell::write(BinStream& stream) const {
    stream << id;
    writeList(stream, polygons);
    writeList(stream, strips);
    writeWordList(stream, vertices);
    writeWordList(stream, portalIDs);
    stream.writeWords(&worldTransform, 1);
    stream << std::uint32_t(indexLists.size());
    for (const auto& list : indexLists) writeWordList(stream, list);
    stream << energy;
}

void Cell::read(BinStream& stream) {
    stream >> id;
    readList(stream, polygons);
    readList(stream, strips);
    readWordList(stream, vertices);
    readWordList(stream, portalIDs);
    stream.readWords(&worldTransform, 1);
    // Each list takes at least four bytes, those of its own count.
    indexLists.resize(stream.readCount(4));
    for (auto& list : indexLists) readWordList(stream, list);
    stream >> energy;

    // Whoever lights the cell follows these without looking again.
    bool valid = true;
    // A polygon may leave a vertex out with NoID: with 8 vertices, 7 and NoID pass and 8 does not.
    for (const Polygon& polygon : polygons)
        for (const std::uint32_t vertex : polygon.vertexIndices)
            valid &= vertex < vertices.size() || vertex == NoID;
    // NoID has no such exception here. The index lists refer to the level's polygons, whose number
    // is not known in this place.
    for (const Strip& strip : strips)
        for (const std::uint32_t polygon : strip.polygonIndices) valid &= polygon < polygons.size();
    require(stream, valid);
}

// The index lists and the energy are not printed.
void Cell::dump(std::ostream& out) const {
    out << "CELL ID: " << DumpedID{id} << '\n';
    out << polygons.size() << " polygons\n";
    for (const Polygon& polygon : polygons) {
        out << "Polygon dump - ";
        polygon.dump(out);
    }
    out << strips.size() << " strips\n";
    for (const Strip& strip : strips) {
        out << "Strip dump - ";
        strip.dump(out);
    }
    out << vertices.size() << " vertices\n";
    for (const M_Vector3& vertex : vertices) out << "Vertex dump - " << DumpedPoint{vertex} << '\n';
    out << portalIDs.size() << " portalIDs\n";
    // A portal that is NoID gets an extra space before the line's end.
    for (const std::uint32_t portal : portalIDs)
        out << "PortalID dump - " << DumpedID{portal} << (portal == NoID ? " \n" : "\n");
    out << "World transform dump\n";
    for (const M_Vector4& row : worldTransform.rows)
        out << "( " << row.x << " , " << row.y << " , " << row.z << " , " << row.w << " ) \n";
}

} // namespace GI
