/*
 * Places a picture on the surface: UVGen takes the point's coordinates from the chosen mapping
 * channel and asks the sampler for the value there, over the pixel's extent when filtering. The
 * Clone methods make a new object, and UVGen's also carries over the chosen channel before
 * BaseClone does its part.
 */
#include "platform/max/Shading.h"

namespace max {

RefTargetHandle UVGen::Clone(RemapDir& remap) {
    auto* const copy = new UVGen;
    copy->m_source = m_source;
    BaseClone(this, copy, remap);
    return copy;
}

AColor UVGen::EvalUVMap(ShadeContext& context, MapSampler* sampler, bool filter) {
    const Point3& uvw = place(context);
    return filter ? sampler->SampleFilter(context, uvw.x, uvw.y, context.pixelU, context.pixelV)
                  : sampler->Sample(context, uvw.x, uvw.y);
}

float UVGen::EvalUVMapMono(ShadeContext& context, MapSamplerMono* sampler, bool filter) {
    const Point3& uvw = place(context);
    return filter ? sampler->SampleFilter(context, uvw.x, uvw.y, context.pixelU, context.pixelV)
                  : sampler->Sample(context, uvw.x, uvw.y);
}

// The slope along u and v by forward differences, from three samples: 0.5 here and 0.75 one step
// further give 0.25 * 512 = 128.
Point3 UVGen::EvalDeriv(ShadeContext& context, MapSamplerMono* sampler, bool filter) {
    constexpr float step = 1 / 512.0f;
    const Point3& uvw = place(context);
    const auto at = [&](float u, float v) {
        return filter ? sampler->SampleFilter(context, u, v, context.pixelU, context.pixelV)
                      : sampler->Sample(context, u, v);
    };
    const float here = at(uvw.x, uvw.y);
    return {(at(uvw.x + step, uvw.y) - here) / step, (at(uvw.x, uvw.y + step) - here) / step, 0};
}

UVGen* GetNewDefaultUVGen() { return new UVGen; }

RefTargetHandle TextureOutput::Clone(RemapDir& remap) {
    auto* const copy = new TextureOutput;
    BaseClone(this, copy, remap);
    return copy;
}

TextureOutput* GetNewDefaultTextureOutput() { return new TextureOutput; }

} // namespace max
