#pragma once

#include "platform/direct3d/Device.h"

#include <array>
#include <map>
#include <memory>
#include <vector>

// Inside this library: what callers have set on a device, and what of it has changed since the last draw.
namespace direct3d {

// Uniforms are sent by group; a program compares the version of a group with the one that it has last seen.
enum class Group {
    World,
    View, // projection and viewport too
    Blending,
    TextureMatrices,
    Lights,
    Material,
    Fog,
    Stages,
    AlphaReference,
    ClipPlanes,
    VertexConstants,
    PixelConstants,
    Count,
};

struct State {
    static constexpr DWORD stageCount = 8, samplerCount = 16, lightCount = 8, clipPlaneCount = 6,
                           matrixCount = 256;

    State();
    void reset(); // to the defaults

    struct Light {
        D3DLIGHT9 values;
        bool isEnabled = false;
    };

    std::array<DWORD, 256> render{};
    std::array<std::array<DWORD, 33>, stageCount> stages{};
    std::array<std::array<DWORD, 12>, samplerCount> samplers{};
    std::array<Pointer<IDirect3DBaseTexture9>, samplerCount> textures;

    D3DMATRIX view, projection;
    std::vector<D3DMATRIX> world; // matrixCount of them
    std::array<D3DMATRIX, stageCount> textureMatrices;
    D3DVIEWPORT9 viewport{};
    D3DMATERIAL9 material{};
    std::map<DWORD, Light> lights;
    std::array<std::array<float, 4>, clipPlaneCount> clipPlanes{};

    Pointer<IDirect3DVertexShader9> vertexShader;
    Pointer<IDirect3DPixelShader9> pixelShader;
    std::vector<std::array<float, 4>> vertexConstants; // 256
    std::vector<std::array<float, 4>> pixelConstants;  // 32

    Pointer<IDirect3DVertexDeclaration9> declaration;
    Pointer<IDirect3DVertexBuffer9> vertices;
    UINT vertexOffset = 0, vertexStride = 0;
    Pointer<IDirect3DIndexBuffer9> indices;

    Pointer<IDirect3DSurface9> target, depth;

    // What has to be worked out again before the next draw.
    bool outputChanged = true;  // blending, depth, culling, ...
    bool programChanged = true; // a state that shows in a program's text
    bool verticesChanged = true;
    bool indicesChanged = true;
    bool targetChanged = true;
    DWORD samplersChanged = 0xFFFF; // one bit each
    std::array<unsigned, static_cast<std::size_t>(Group::Count)> versions;

    void change(Group group) { ++versions[static_cast<std::size_t>(group)]; }
    unsigned version(Group group) const { return versions[static_cast<std::size_t>(group)]; }

    float renderFloat(D3DRENDERSTATETYPE state) const;
};

constexpr D3DMATRIX identity{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

} // namespace direct3d
