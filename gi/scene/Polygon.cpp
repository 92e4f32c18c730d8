/*
 * Stores, loads and prints the triangles of a cell with their texture layers. The write and read
 * methods have to name the same fields in the same order, since the record carries no field names.
 */
#include "gi/scene/Polygon.h"

#include "gi/scene/Records.h"

#include <iterator>

namespace GI {

void TextureLayer::dump(std::ostream& out) const {
    out << "TEXTURELAYER\n";
    out << "textureID: " << DumpedID{textureID} << '\n';
    out << "texture coordinates: ";
    for (const M_Vector2& uv : coordinates) out << "( " << uv.x << " , " << uv.y << " ) ";
    out << '\n';
}

void Polygon::write(BinStream& stream) const {
    stream.writeWords(vertexIndices, 3);
    stream.writeWords(cornerVectors, 3);
    // The one part whose length varies. Without layers a record takes the 105 bytes of
    // SmallestRecord, which must follow any change to the fields.
    writeWordList(stream, textureLayers);
    stream.writeWords(&lightmapLayer, 1);
    stream.writeWords(&radiosity, 1);
    // The enumeration goes out as a 32-bit number, the same width that read expects.
    stream << userPolygonID << std::uint32_t(renderSpec) << detailOffset << smooth;
}

void Polygon::read(BinStream& stream) {
    std::uint32_t spec;
    stream.readWords(vertexIndices, 3);
    stream.readWords(cornerVectors, 3);
    readWordList(stream, textureLayers);
    stream.readWords(&lightmapLayer, 1);
    stream.readWords(&radiosity, 1);
    stream >> userPolygonID >> spec >> detailOffset >> smooth;
    // Any number is taken here, also one that names no RenderSpec.
    renderSpec = RenderSpec(spec);
    check(stream);
}

void Polygon::dump(std::ostream& out) const {
    // In the order of RenderSpec, whose value is the index; a new value needs its name at the same
    // place.
    static const char* const names[] = {"OPAQUE", "ADD", "MUL", "BLEND", "NOSHADOWS"};
    out << "POLYGON \n";
    out << "UserPolygonID: " << DumpedID{userPolygonID} << '\n';
    out << "vertex indices: " << DumpedID{vertexIndices[0]} << ' ' << DumpedID{vertexIndices[1]} << ' '
        << DumpedID{vertexIndices[2]} << '\n';
    out << "radiosity: " << DumpedPoint{{radiosity.r, radiosity.g, radiosity.b}} << '\n';
    for (std::size_t i = 0; i < textureLayers.size(); ++i) {
        out << "texture layer" << i << ": ";
        textureLayers[i].dump(out);
    }
    out << "lightmap: ";
    lightmapLayer.dump(out);
    // The bound catches numbers beyond the table that came from a stream.
    out << "renderSpec: " << (renderSpec < std::size(names) ? names[renderSpec] : "UNKNOWN") << '\n';
    out << "detailOffset: " << detailOffset << '\n';
    out << "smooth: " << (smooth ? "YES" : "NO") << '\n';
}

} // namespace GI
