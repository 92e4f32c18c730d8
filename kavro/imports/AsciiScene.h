#pragma once

#include "outside/maths/Matrix3.h"
#include "outside/maths/Vector2.h"
#include "platform/mfc/String.h"
#include "scenedoc/materials/Material.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

// What a modelling tool wrote into an ASCII scene file: materials and triangle meshes. The file is read whole
// before anything is made of it, so that a damaged one changes nothing.
struct KV_AsciiScene {
    struct Material {
        CString name, category;
        CString diffuseTexture, detailTexture, reflectionTexture, glossTexture; // empty: none
        DiffuseBlendType blendType = BLEND_NONE;
        int alphaReference = 0;
        bool adultContent = false, twoSided = false, edgeBlend = false, reflection = false, gloss = false;
    };
    struct Corner {
        int vertex, uv;
        std::array<std::uint8_t, 3> colour;
    };
    struct Triangle {
        std::array<Corner, 3> corners;
        int material, smoothingGroup;
    };
    struct Mesh {
        CString name;        // with its parents: "Room::Table"
        M_Matrix3d rotation; // without scale, which the vertices have
        M_Vector3d position;
        bool dynamic = false, castNoShadows = false, doNotRender = false;
        bool collisions = false, bulletCollisions = false, characterCollisions = false,
             blockExplosions = false;
        bool coloured = true; // all of its triangles are
        std::vector<M_Vector3d> vertices;
        std::vector<M_Vector2d> uvs;
        std::vector<Triangle> triangles;

        CString getEntityName() const;
        CString getParentPath() const;
    };

    std::vector<Material> materials;
    std::vector<Mesh> meshes;

    // False when something is missing or makes no sense; `error` says what, if there is more to say than
    // that. All indices of a scene that was read are right, and all its numbers finite.
    bool read(std::string text, CString& error);
};

// What is left of a placement without scale and mirrors.
M_Matrix3d KV_turnOf(const M_Matrix3d& placement);

// False when the file cannot be opened.
bool KV_readTextFile(const char* path, std::string& text);
