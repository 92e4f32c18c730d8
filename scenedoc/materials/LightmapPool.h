#pragma once

#include "scenedoc/materials/LightmapCurve.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>

// The lightmaps of a document, by id. Surfaces count their references; a lightmap goes with its last one.
class KV_LightmapPoolInterface {
public:
    virtual ~KV_LightmapPoolInterface() = default;
    virtual KV_Lightmap* getLightmap(std::uint32_t id) = 0; // null when there is none
    virtual const KV_Lightmap* getLightmap(std::uint32_t id) const = 0;
    // Both ignore ids that the pool does not hold; 0xFFFFFFFF is none.
    virtual void referenceLightmap(std::uint32_t id) = 0;
    virtual void dereferenceLightmap(std::uint32_t id) = 0;
    virtual KV_LightmapCurve* getLightmapCurve() = 0;
    virtual const KV_LightmapCurve* getLightmapCurve() const = 0;
    virtual void load(R_MemoryFile& file) = 0;
    virtual void save(R_MemoryFile& file) const = 0;
    virtual void debugCheck() = 0; // drops lightmaps that nothing refers to
};

class KV_LightmapPool : public KV_LightmapPoolInterface {
public:
    static constexpr int KAVRO_LIGHTMAPPOOL_VERSION = 1;

    KV_LightmapPool() = default;
    KV_LightmapPool(const KV_LightmapPool& other) { *this = other; }
    KV_LightmapPool& operator=(const KV_LightmapPool& other);

    KV_Lightmap* allocateNew(std::uint32_t id); // the one of that id, when there is one
    std::uint32_t getNextFreeID() const;
    void deleteLightmap(std::uint32_t id) { m_lightmaps.erase(id); }
    void setDirtyFlags();
    int getCount() const { return static_cast<int>(m_lightmaps.size()); }
    const std::map<std::uint32_t, std::unique_ptr<KV_Lightmap>>& lightmaps() const { return m_lightmaps; }

    KV_Lightmap* getLightmap(std::uint32_t id) override;
    const KV_Lightmap* getLightmap(std::uint32_t id) const override;
    void referenceLightmap(std::uint32_t id) override;
    void dereferenceLightmap(std::uint32_t id) override;
    KV_LightmapCurve* getLightmapCurve() override { return &m_curve; }
    const KV_LightmapCurve* getLightmapCurve() const override { return &m_curve; }
    void load(R_MemoryFile& file) override;
    void save(R_MemoryFile& file) const override;
    void save(R_MemoryFile& file, const std::set<std::uint32_t>& ids) const; // just these
    void debugCheck() override;

private:
    void loadLightmaps(R_MemoryFile& file);

    std::map<std::uint32_t, std::unique_ptr<KV_Lightmap>> m_lightmaps;
    KV_LightmapCurve m_curve;
};
