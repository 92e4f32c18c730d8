#pragma once

#include "gi/scene/ID.h"
#include "gi/scene/Image.h"
#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"

namespace GI {

struct TextureLayer {
    std::uint32_t textureID = NoID;
    M_Vector2 coordinates[3]; // one for each corner

    void dump(std::ostream& out) const;
};
static_assert(sizeof(TextureLayer) == 28, "layers are stored as they lie in memory");

// A triangle of a cell.
struct Polygon {
    enum RenderSpec : std::uint32_t { Opaque, Add, Mul, Blend, NoShadows };

    std::uint32_t vertexIndices[3] = {NoID, NoID, NoID}; // into the cell's vertices
    M_Vector3 cornerVectors[3];
    std::vector<TextureLayer> textureLayers;
    TextureLayer lightmapLayer;
    ColorF radiosity;                   // the light that it emits
    std::uint32_t userPolygonID = NoID; // the polygon of the level
    RenderSpec renderSpec = Opaque;
    float detailOffset = 0;
    bool smooth = false;

    static constexpr std::size_t SmallestRecord = 105;
    void write(BinStream& stream) const;
    void read(BinStream& stream);
    void dump(std::ostream& out) const;
};

} // namespace GI
