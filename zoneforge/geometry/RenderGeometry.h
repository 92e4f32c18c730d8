#pragma once

#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"

#include <vector>

class KV_LevelEntity;
class KV_Polygon;

namespace zoneforge {

struct LevelExport;

struct TessVertex {
    M_Vector3 position, normal; // in the object's space
    M_Vector3 levelPosition;
    M_Vector2 texture, detail, lightmap;
    const KV_Polygon* polygon = nullptr;

    bool operator==(const TessVertex&) const = default;
};

// Edge k runs from corner k to the next one. Its neighbour lies on its other side, within the same triangle
// that both were cut from.
struct TessTriangle {
    int corners[3];
    int neighbours[3] = {-1, -1, -1};
    int neighbourEdges[3] = {-1, -1, -1};
    const KV_Polygon* polygon;
    float maxEdgeLength;
};

struct RenderGeometry {
    std::vector<TessVertex> vertices;
    std::vector<TessTriangle> triangles;
    int cornerCount = 0; // of the polygons, before equal ones became one vertex
};

// The polygons of an object's editable meshes as triangles. Triangle meshes are left to the caller.
RenderGeometry collectPolygons(const LevelExport& level, const KV_LevelEntity& object,
                               const std::vector<const KV_LevelEntity*>& meshes);

// The same, cut until their edges are as short as their materials and polygon groups ask.
RenderGeometry buildRenderGeometry(LevelExport& level, const KV_LevelEntity& object,
                                   const std::vector<const KV_LevelEntity*>& meshes);

// Cuts every edge that is too long once.
void tesselate(RenderGeometry& geometry);

} // namespace zoneforge
