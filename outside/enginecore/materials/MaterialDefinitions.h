#pragma once

#include <cstdint>

// The numbers that materials are described with. A layer of a material is one 32-bit word, made of these:
//
//     bits  0-2   which texture of the material       bits 21-23  blending with what lies below
//     bits  3-5   texture coordinate set              bits 24-26  filter
//     bits 15-16  kind of layer                       bit  29     clamp
//     bits 17-18  diffuse operation
//     bits 19-20  specular operation                  bit  30     the next layer is its mask
//     bit  27     the diffuse light counts twice      bit  28     what the texture multiplies with, too
//
// Counted twice, medium grey leaves a surface as it is, so that light can make it brighter as well as darker.
class P_MaterialDefinitions {
public:
    enum BLENDING_MODE : std::uint32_t {
        BLENDING_OPAQUE = 0,
        BLENDING_ADD = 0x200000,
        BLENDING_MULTIPLY = 0x400000,
        BLENDING_VERTEX_ALPHA = 0x600000,
        BLENDING_TEXTURE_ALPHA = 0x800000,
        BLENDING_TEXTURE_AND_VERTEX_ALPHA = 0xA00000, // their product
        // Counted twice.
        BLENDING_MULTIPLY_DOUBLE = 0x10400000,
        BLENDING_MULTIPLY_DOUBLE_MASKED = 0x50400000, // only as far as the next layer lets it through
        BLENDING_TEXTURE_AND_DOUBLE_VERTEX_ALPHA = 0x10A00000,
        BLENDING_MASK = 0xE00000
    };

    enum FILTER_MODE : std::uint32_t {
        FILTER_DEFAULT = 0, // P_Material::getDefaultFilter
        FILTER_NONE = 0x1000000,
        FILTER_NONE_MIPMAPPED = 0x2000000, // from the nearest mipmap
        FILTER_BILINEAR = 0x4000000,
        FILTER_BILINEAR_MIPMAPPED = 0x5000000,
        FILTER_TRILINEAR = 0x6000000,
        FILTER_ANISOTROPIC = 0x7000000,
        FILTER_MASK = 0x7000000
    };

    enum TEXTURE_ADDRESS_MODE : std::uint32_t { ADDRESS_WRAP = 0, ADDRESS_CLAMP = 0x20000000 };

    // Light that goes onto the layers below. The numbers are those of the operations that this takes.
    enum SHADING_MODE : std::uint32_t {
        SHADING_GOURAUD = 0x40000,
        SHADING_GOURAUD_DOUBLE = 0x8040000, // counted twice
        SHADING_SPECULAR = 0x100000
    };

    enum LAYER_KIND : std::uint32_t { LAYER_SHADING = 0, LAYER_TEXTURE = 0x8000, LAYER_KIND_MASK = 0x18000 };
    enum DIFFUSE_OPERATION : std::uint32_t {
        DIFFUSE_COPY = 0x20000,
        DIFFUSE_MULTIPLY = 0x40000,
        DIFFUSE_ADD = 0x60000,
        DIFFUSE_MASK = 0x60000
    };
    enum SPECULAR_OPERATION : std::uint32_t {
        SPECULAR_COPY = 0x80000,
        SPECULAR_ADD = 0x100000,
        SPECULAR_MASK = 0x180000
    };

    enum TEXTURE_COORDINATE_SOURCE {
        COORDINATES_AS_THEY_ARE = 0,
        COORDINATES_2D = 1, // from the mesh
        COORDINATES_3D = 2,
        COORDINATES_NORMAL = 3, // made while drawing, in the camera's space
        COORDINATES_REFLECTION = 4,
        COORDINATES_POSITION = 5
    };

    enum SOURCE { SOURCE_MATERIAL = 0, SOURCE_VERTEX = 1 };

    enum CULLING_MODE { CULL_NONE = 0, CULL_COUNTERCLOCKWISE = 1, CULL_CLOCKWISE = 2 };

    enum DEPTH_BUFFER_MODE {
        DEPTH_IGNORE = 0,
        DEPTH_TEST = 1,
        DEPTH_WRITE = 2, // without a test
        DEPTH_TEST_AND_WRITE = 3
    };

    enum FOG_SOURCE { FOG_NONE = 0, FOG_MATERIAL = 1, FOG_LINEAR = 2, FOG_EXP = 3, FOG_EXP2 = 4 };

    static constexpr int MAXIMUM_LAYERS = 8; // textures, coordinate sets and passes alike
};
