/*
 * Keeps two arrays of counters, one for events and one for resources that exist. Overloads on the
 * two enumerations pick the array, so a caller can't mix them up.
 */
#pragma once

#include <array>
#include <cstdint>

namespace D {

// Counts what reaches the device during a frame and what resources exist, for the statistics overlay.
class Stats {
public:
    // Counted from clear() on.
    enum DynamicStat : int {
        SetRenderState,
        SetTextureStageState,
        SetSamplerState,
        SetTransform,
        SetStreamSource,
        SetIndices,
        SetVertexShader,
        SetPixelShader,
        SetVertexShaderConstant,
        SetPixelShaderConstant,
        SetTexture,
        DrawPrimitive,
        DrawIndexedPrimitive,
        VBLock,
        IBLock,
        // Stays last, as it gives the array its size. A new entry goes before it and needs a name
        // at the same place in getName.
        DynamicStatCount
    };
    // What there is now.
    enum StaticStat : int { VBCount, IBCount, TextureCount, VBBytes, IBBytes, TextureBytes, StaticStatCount };

    static Stats* getInstance();

    // Unsigned sums wrap around where signed ones would be undefined. A total above 2147483647
    // reads as negative in get.
    void add(DynamicStat stat, int amount) { m_dynamic[stat] += std::uint32_t(amount); }
    int get(DynamicStat stat) const { return int(m_dynamic[stat]); }
    void add(StaticStat stat, int amount) { m_static[stat] += std::uint32_t(amount); }
    void sub(StaticStat stat, int amount) { m_static[stat] -= std::uint32_t(amount); }
    int get(StaticStat stat) const { return int(m_static[stat]); }

    static const char* getName(DynamicStat stat);
    static const char* getName(StaticStat stat);

    // Leaves the static counters alone: living resources still subtract their share when they are
    // destroyed.
    void clear() { m_dynamic = {}; }

private:
    Stats() = default;

    std::array<std::uint32_t, DynamicStatCount> m_dynamic{};
    std::array<std::uint32_t, StaticStatCount> m_static{};
};

} // namespace D
