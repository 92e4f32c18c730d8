#pragma once

#include "platform/direct3d/Declaration.h"
#include "platform/direct3d/ShaderCode.h"

#include <array>
#include <compare>
#include <string>

// Inside this library: everything that decides about the text of a program. States that only change numbers,
// such as colours and matrices, stay out of it and reach the program as uniforms.
namespace direct3d {

struct VertexKey {
    // How a texture coordinate set is made.
    struct Coordinates {
        BYTE source =
            0;         // 0 to 7: a set of the vertex; 8 normal, 9 position, 10 reflection, seen by the camera
        BYTE size = 0; // floats of the set in the vertex
        BYTE transform = 0; // how many results of the texture matrix count; 0 without it
        auto operator<=>(const Coordinates&) const = default;
    };
    static constexpr BYTE cameraNormal = 8, cameraPosition = 9, cameraReflection = 10;

    unsigned shader = 0; // 0: the fixed pipeline; what follows then counts
    bool isTransformed = false;
    std::array<bool, 2> hasColours{}; // in the vertex; what it lacks is a constant of the program
    bool hasNormal = false;
    bool isLit = false, hasSpecular = false, normalizes = false, hasLocalViewer = false;
    std::array<BYTE, 4> colourSources{}; // D3DMATERIALCOLORSOURCE: diffuse, ambient, specular, emissive
    BYTE blendMatrices = 0;
    bool blendsByIndex = false;
    BYTE fog = 0; // D3DFOGMODE; fogFromVertex: the specular colour's alpha
    bool fogsByRange = false;
    std::array<Coordinates, 8> coordinates{};

    BYTE clipPlanes = 0; // in both kinds

    static constexpr BYTE fogFromVertex = 4;
    auto operator<=>(const VertexKey&) const = default;
};

struct PixelKey {
    struct Stage {
        BYTE colourOperation = 0; // D3DTEXTUREOP; 0 ends the stages
        std::array<BYTE, 3> colourArguments{};
        BYTE alphaOperation = 0;
        std::array<BYTE, 3> alphaArguments{};
        bool toTemporary = false;
        auto operator<=>(const Stage&) const = default;
    };
    enum Sampler : BYTE { Unbound = 0, Flat = 1, Cube = 2, DividedByThird = 4, DividedByFourth = 8 };
    enum Fog : BYTE { NoFog = 0, VertexFog = 4, ByDepth = 8 }; // else D3DFOGMODE, of w or with ByDepth of z

    unsigned shader = 0;
    std::array<Stage, 8> stages{};
    std::array<BYTE, 16> samplers{};
    BYTE coordinates = 0; // the sets that come from the vertices
    bool addsSpecular = false;
    BYTE fog = NoFog;
    BYTE alphaTest = 0; // D3DCMPFUNC, 0 without a test

    auto operator<=>(const PixelKey&) const = default;
};

struct ProgramKey {
    VertexKey vertex;
    PixelKey pixel;
    auto operator<=>(const ProgramKey&) const = default;
};

struct State;
ProgramKey programKey(const State& state);

// Null when the vertices that are set lack it.
const D3DVERTEXELEMENT9* findElement(const State& state, BYTE usage, BYTE index);

// The texts of the two halves. Shader codes are given where the key names one.
std::string vertexText(const ProgramKey& key, const ShaderCode* shader);
std::string pixelText(const PixelKey& key, const ShaderCode* shader);

// The vertex elements that the fixed pipeline reads; the place in the list is the location.
std::vector<ShaderCode::Input> fixedInputs(const ProgramKey& key);

} // namespace direct3d
