#pragma once

#include "platform/direct3d/Program.h"
#include "platform/direct3d/State.h"
#include "platform/direct3d/Storage.h"

#include <array>
#include <map>
#include <memory>
#include <vector>

namespace direct3d {

// Brings what has changed of a state to OpenGL and draws. It remembers what OpenGL has been told, so that
// nothing is said twice, and keeps every program that was ever needed.
class Renderer {
public:
    Renderer();
    ~Renderer();
    Renderer(const Renderer&) = delete;
    Renderer& operator=(const Renderer&) = delete;

    // Without indices the vertices follow each other from the first one on.
    struct Draw {
        D3DPRIMITIVETYPE type;
        UINT count; // of vertices or indices
        UINT first;
        bool isIndexed;
        INT baseVertex;
        UINT minIndex;
    };
    HRESULT draw(State& state, const Draw& draw);
    HRESULT clear(State& state, const std::vector<D3DRECT>& parts, DWORD flags, D3DCOLOR colour, float z,
                  DWORD stencil);

    void forgetTarget() { m_target = 0; } // its picture has been exchanged

    Counters counters;

private:
    enum Setting {
        Blending,
        BlendFactors,
        DepthTest,
        DepthFunction,
        DepthWrites,
        Culling,
        CullFace,
        FillMode,
        ColourWrites,
        ClipPlanes,
        Dithering,
        PointSize,
        ScissorTest,
        Viewport,
        DepthRange,
        SettingCount,
    };
    using SamplerKey = std::array<DWORD, 12>;

    template <class Call> void set(Setting setting, std::uint64_t value, Call&& call);
    HRESULT prepare(State& state);
    HRESULT applyTarget(State& state);
    void applyOutput(const State& state);
    void applyViewport(const State& state);
    void applySamplers(State& state);
    HRESULT applyProgram(State& state);
    HRESULT applyVertices(State& state);
    unsigned findSampler(const SamplerKey& key);

    std::array<std::uint64_t, SettingCount> m_settings;
    std::map<ProgramKey, std::unique_ptr<Program>> m_programs;
    std::map<SamplerKey, unsigned> m_samplers;

    Program* m_program = nullptr;
    Transforms m_transforms{};
    unsigned m_viewVersion = 0, m_blendingVersion = 0;
    unsigned m_framebuffer = 0, m_vertexArray = 0, m_blendingBuffer = 0;
    unsigned m_target = 0, m_targetFace = 0, m_targetLevel = 0, m_depth = 0; // numbers of storages
    std::array<unsigned, State::samplerCount> m_textures{}, m_boundSamplers{};

    UINT m_enabledAttributes = 0;
    UINT m_vertexEnd = 0; // how many bytes of a vertex are read
};

} // namespace direct3d
