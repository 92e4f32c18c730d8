/*
 * Keeps the light on a surface as three floats a pixel, converts it from and to 8-bit images, and
 * stores it in files. The texture for drawing is built from the pixels when first asked for and
 * then kept; copying and loading mark it as out of date.
 */
#include "scenedoc/materials/Lightmap.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/materials/RenderTexture.h"

#include <climits>

static_assert(sizeof(GI::ColorF) == 12, "Pixels go into files as they lie in memory.");

// The plain conversion without any adjustment, which getImage also uses for lightmaps that are
// passed through.
void KV_Lightmap::ColorMap::mapColor(G_Color& out, const GI::ColorF& light) const {
    out = G_Color(G_FColor(light.r, light.g, light.b));
}

KV_Lightmap::KV_Lightmap() = default;
KV_Lightmap::~KV_Lightmap() = default;

KV_Lightmap::KV_Lightmap(const KV_Lightmap& other) : GI::ImageTemplate<GI::ColorF>() { *this = other; }

KV_Lightmap& KV_Lightmap::operator=(const KV_Lightmap& other) {
    if (this == &other) return *this;
    copyFPMapFrom(other);
    m_bLocked = other.m_bLocked;
    m_bPassThrough = other.m_bPassThrough;
    m_id = other.m_id;
    m_refCount = other.m_refCount;
    // The texture is not copied. The mark makes this lightmap build its own from the new pixels.
    m_bDirty = true;
    return *this;
}

void KV_Lightmap::setPixel(int x, int y, const GI::ColorF& color) { pixel(x, y) = color; }

G_FColor KV_Lightmap::getPixel(int x, int y) const {
    const GI::ColorF& light = pixel(x, y);
    return {light.r, light.g, light.b};
}

void KV_Lightmap::copyFPMapFrom(const KV_Lightmap& other) { setValidLightmap(other); }

void KV_Lightmap::setValidLightmap(const GI::ImageTemplate<GI::ColorF>& computed) {
    // Calls the operator of the base class, so size and pixels change while number, use count and
    // flags stay.
    GI::ImageTemplate<GI::ColorF>::operator=(computed);
}

void KV_Lightmap::set8BitMap(const G_Image& image) {
    // The loop below needs one colour for each pixel, so this format goes through a converted copy
    // first.
    if (image.isDdsFormat()) return set8BitMap(G_Image(image, true));
    create(image.getWidth(), image.getHeight());
    for (std::size_t i = 0; i < pixelCount(); ++i) {
        const G_FColor color(image.getPixels()[i]);
        pixels()[i] = {color.r, color.g, color.b};
    }
}

std::unique_ptr<G_Image> KV_Lightmap::getImage(const ColorMap& colors) const {
    const ColorMap direct;
    // A lightmap that is passed through ignores the caller's colours.
    const ColorMap& map = m_bPassThrough ? direct : colors;
    auto image = std::make_unique<G_Image>(width(), height());
    for (std::size_t i = 0; i < pixelCount(); ++i) map.mapColor(image->getPixels()[i], pixels()[i]);
    return image;
}

KV_RenderTexture* KV_Lightmap::getRenderTexture(const ColorMap& colors) {
    // The colours matter only when the texture is built. After a change to them, freeRenderTexture
    // has to be called to see it. The pointer stays owned by the lightmap.
    if (m_bDirty || !m_renderTexture)
        m_renderTexture = std::make_unique<KV_RenderTexture>(*getImage(colors), false);
    m_bDirty = false;
    return m_renderTexture.get();
}

void KV_Lightmap::freeRenderTexture() { m_renderTexture.reset(); }

void KV_Lightmap::load(R_MemoryFile& file) {
    // Only peeks, so the older form can still be read from the same position.
    R_MemoryFile::Chunk data = file.peekChunk();
    m_bPassThrough = false;
    m_bDirty = true;
    if (!data.isValid()) return loadPixels(file, 16); // the older form: four floats a pixel, the last unused
    KV_noteVersion(data, KAVRO_LIGHTMAP_VERSION);
    // Moves the file behind the chunk, however much of it is read below.
    file.skipChunk();
    loadPixels(data, 12);
    // Version 1 ends after the pixels and keeps the false set above.
    if (data.getVersion() >= 2) data >> m_bPassThrough;
}

void KV_Lightmap::loadPixels(R_MemoryFile& file, unsigned bytesPerPixel) {
    unsigned width, height;
    file >> width >> height;
    // Checked before memory is taken. The product is formed in 64 bits, and the rest of the file
    // limits it: 100 bytes at 12 a pixel allow 8 pixels.
    if (width > INT_MAX || height > INT_MAX ||
        std::uint64_t(width) * height > file.getRemaining() / bytesPerPixel)
        file.throwDataError();
    create(static_cast<int>(width), static_cast<int>(height));
    // The file has the layout of the memory here, so one read is enough. The older form has to
    // drop its fourth float pixel by pixel.
    if (bytesPerPixel == sizeof(GI::ColorF)) {
        file.read(pixels(), static_cast<unsigned>(pixelCount() * sizeof(GI::ColorF)));
        return;
    }
    for (std::size_t i = 0; i < pixelCount(); ++i) {
        float unused;
        file.read(&pixels()[i], sizeof(GI::ColorF));
        file.read(&unused, sizeof unused);
    }
}

// The order has to match load: size, pixels, then the flag, which older versions lack at the end.
void KV_Lightmap::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LIGHTMAP_VERSION);
    file << static_cast<unsigned>(width()) << static_cast<unsigned>(height());
    file.write(pixels(), static_cast<unsigned>(pixelCount() * sizeof(GI::ColorF)));
    file << m_bPassThrough;
    file.closeChunk();
}
