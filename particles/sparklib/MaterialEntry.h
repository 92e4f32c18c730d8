#pragma once

#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/Material.h"
#include "particles/sparklib/SetFormat.h"

#include <memory>
#include <string>

// A picture file that particle sets carry. Files of one name and equal bytes count as one.
struct PS_Picture {
    std::string name;
    std::unique_ptr<const G_Image> image; // null once the load cache was flushed
};

// Many pictures in one, and the materials that show them without and under light.
struct PS_CombinedTexture {
    P_Map map;
    P_Material unlit, lit;
};

// A picture as particles of one blend mode draw it: a part of a combined texture.
struct PS_MaterialEntry {
    const PS_Picture* color = nullptr;
    const PS_Picture* alpha = nullptr; // null without one
    PS_BlendMode blendMode = PS_BlendMode::Alpha;
    std::shared_ptr<PS_CombinedTexture> texture;
    float u = 0, v = 0, width = 0, height = 0; // in the texture's coordinates
};
