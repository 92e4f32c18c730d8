#pragma once

#include "gi/scene/Image.h"
#include "outside/mathgfx/Color.h"
#include "outside/mathgfx/Image.h"

#include <cstdint>
#include <memory>

class KV_RenderTexture;
class R_MemoryFile;

// The computed light on one surface, as floating-point colours.
class KV_Lightmap : public GI::ImageTemplate<GI::ColorF> {
public:
    static constexpr int KAVRO_LIGHTMAP_VERSION = 2;

    // Turns light into the colours that are shown. The base clamps.
    class ColorMap {
    public:
        virtual ~ColorMap() = default;
        virtual void mapColor(G_Color& out, const GI::ColorF& light) const;
    };

    KV_Lightmap();
    KV_Lightmap(const KV_Lightmap& other); // with a render texture of its own
    KV_Lightmap& operator=(const KV_Lightmap& other);
    ~KV_Lightmap() override;

    bool isEmpty() const { return !width() || !height(); } // files may hold such ones
    std::uint32_t getID() const { return m_id; }
    void setID(std::uint32_t id) { m_id = id; }
    bool isPassThrough() const { return m_bPassThrough; } // colours are shown as they are, past the curve
    void setPassThrough(bool passThrough) { m_bPassThrough = passThrough; }
    void lock() { m_bLocked = true; }
    void unlock() { m_bLocked = false; }
    void incrementRefCount() { ++m_refCount; }
    void decrementRefCount() { --m_refCount; }
    int getRefCount() const { return m_refCount; }

    void setPixel(int x, int y, const GI::ColorF& color);
    G_FColor getPixel(int x, int y) const; // opaque
    void copyFPMapFrom(const KV_Lightmap& other);
    void setValidLightmap(const GI::ImageTemplate<GI::ColorF>& computed);
    void set8BitMap(const G_Image& image);
    std::unique_ptr<G_Image> getImage(const ColorMap& colors) const;
    KV_RenderTexture* getRenderTexture(const ColorMap& colors);
    void freeRenderTexture();
    void setDirty() { m_bDirty = true; }

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    void loadPixels(R_MemoryFile& file, unsigned bytesPerPixel);

    bool m_bLocked = false, m_bPassThrough = false, m_bDirty = true;
    std::unique_ptr<KV_RenderTexture> m_renderTexture;
    std::uint32_t m_id = 0xFFFFFFFF;
    int m_refCount = 0;
};
