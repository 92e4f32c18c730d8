#pragma once

#include "gi/scene/Polygon.h"
#include "outside/maths/Matrix4x3.h"

#include <vector>

class KV_Material;
class KV_Polygon;

// A polygon of a cell, and how it is lit.
struct CV_LitPolygon {
    const KV_Polygon* polygon;
    M_Matrix4x3d placement; // in the world
    GI::Polygon::RenderSpec renderSpec;
    bool smooth;
    bool emits;
    std::vector<std::uint32_t> triangles; // in the cell
};

// Which polygons share a light map, so that no seam shows between them: neighbours in one plane that are lit
// alike, as many as fit into the largest light map. An emitting polygon stays alone. Groups and their members
// are places in the list, in rising order.
std::vector<std::vector<std::size_t>> CV_findMappingGroups(const std::vector<CV_LitPolygon>& polygons);
