#pragma once

#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"

#include <array>
#include <map>
#include <string>
#include <vector>

class KV_Material;
class R_MemoryFile;

namespace zoneforge {

struct RenderVertex {
    M_Vector3 position, levelPosition, normal;
    M_Vector2 texture, lightmap, detail;
};

// What is drawn with one material.
struct RenderGroup {
    const KV_Material* material = nullptr;
    bool hasLightmap = false;
    std::vector<RenderVertex> vertices;
    std::vector<std::array<int, 3>> triangles;
};
using RenderGroups = std::map<int, RenderGroup>; // by the material's place in the file

// Adds a mesh to the text that modelling programs read. They count z upwards.
void writeAscDump(R_MemoryFile& file, const std::string& name, const RenderGroups& groups);

} // namespace zoneforge
