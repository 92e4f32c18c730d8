#pragma once

#include "platform/max/Animatable.h"

#include <map>
#include <optional>
#include <vector>

// What a renderer asks of materials and maps, point by point.
namespace max {

class ShadeContext;

struct LightDesc {
    bool affectDiffuse = true, affectSpecular = true;

    virtual ~LightDesc() = default;
    // The light that comes to the point: its colour, where it comes from, the cosine to the normal, and how
    // much of it counts for the diffuse part. False when none comes.
    virtual bool Illuminate(ShadeContext& context, const Point3& normal, Color& color, Point3& direction,
                            float& cosine, float& diffuseCoef) = 0;
};

enum ShadeMode { SCMODE_NORMAL, SCMODE_SHADOW };

struct ShadeOutput {
    DWORD flags = 0;
    Color c, t; // colour and transparency
    float ior = 1;
    int gbufId = 0;

    void Reset() { *this = {}; }
};

// Whoever renders fills in the members.
class ShadeContext {
public:
    ShadeMode mode = SCMODE_NORMAL;
    bool doMaps = true;
    int mtlNum = 0;
    TimeValue time = 0;
    Point3 normal{0, 0, 1}, view{0, 0, -1}; // from the eye
    Color ambientLight;
    std::vector<LightDesc*> lights;
    Point3 uvw[2];                // by mapping channel
    float pixelU = 0, pixelV = 0; // how much of the map the point covers
    ShadeOutput out;

    // What a map has answered already at this point.
    std::optional<AColor> GetCache(const void* map) const {
        const auto found = m_cache.find(map);
        return found == m_cache.end() ? std::nullopt : std::optional(found->second);
    }
    void PutCache(const void* map, const AColor& color) { m_cache[map] = color; }
    void ClearCache() { m_cache.clear(); } // before the next point

private:
    std::map<const void*, AColor> m_cache;
};

// A picture over the unit square.
class MapSampler {
public:
    virtual ~MapSampler() = default;
    virtual AColor Sample(ShadeContext& context, float u, float v) = 0;
    virtual AColor SampleFilter(ShadeContext& context, float u, float v, float du, float dv) = 0;
};
class MapSamplerMono {
public:
    virtual ~MapSamplerMono() = default;
    virtual float Sample(ShadeContext& context, float u, float v) = 0;
    virtual float SampleFilter(ShadeContext& context, float u, float v, float du, float dv) = 0;
};

inline constexpr int UVWSRC_EXPLICIT = 0, UVWSRC_EXPLICIT2 = 2;

// Takes a picture's place on the surface from one of the mesh's two sets of coordinates.
class UVGen : public ReferenceTarget {
public:
    SClass_ID SuperClassID() override { return 0xC20; }
    RefTargetHandle Clone(RemapDir& remap) override;

    int GetUVWSource() const { return m_source; }
    void SetUVWSource(int source) { m_source = source; }
    void Reset() { m_source = UVWSRC_EXPLICIT; }
    void Update(TimeValue, Interval&) {}

    AColor EvalUVMap(ShadeContext& context, MapSampler* sampler, bool filter = true);
    float EvalUVMapMono(ShadeContext& context, MapSamplerMono* sampler, bool filter = true);
    Point3 EvalDeriv(ShadeContext& context, MapSamplerMono* sampler, bool filter = true);

private:
    const Point3& place(const ShadeContext& context) const {
        return context.uvw[m_source == UVWSRC_EXPLICIT2];
    }

    int m_source = UVWSRC_EXPLICIT;
};
UVGen* GetNewDefaultUVGen();

// The last change to what a map gives: as it is, until something else is wanted.
class TextureOutput : public ReferenceTarget {
public:
    SClass_ID SuperClassID() override { return 0xC40; }
    RefTargetHandle Clone(RemapDir& remap) override;

    void Reset() {}
    void Update(TimeValue, Interval&) {}
    AColor Filter(const AColor& color) const { return color; }
    float Filter(float value) const { return value; }
    Point3 Filter(const Point3& perturbation) const { return perturbation; }
};
TextureOutput* GetNewDefaultTextureOutput();

class Bitmap;

// A picture as a viewport shows it.
class TexHandle {
public:
    virtual ~TexHandle() = default;
    virtual void DeleteThis() { delete this; }
};
class TexHandleMaker {
public:
    virtual ~TexHandleMaker() = default;
    // Flag 1: colours are not multiplied by alpha yet; flag 2: alpha is shown as colour.
    virtual TexHandle* MakeHandle(Bitmap* bitmap, unsigned flags) = 0;
};

} // namespace max
