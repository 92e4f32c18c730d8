/*
 * Loads and saves pictures in the encoded form of their source, and turns a lightmap into an
 * engine map on demand. Loading goes through one static buffer shared by all images, from which
 * each takes its own copy, so two loads must not run at the same time.
 */
#include "runtime/zonestore/Image.h"

#include "bedrock/System.h"

G_Image::Buffer X_LevelDBImage::sm_decodeBuffer;
X_LevelDBMapCreation X_LevelDBLightmap::sm_creation{.mipmaps = 1};

void X_LevelDBImage::loadBase(R_MemoryFile& file) {
    unsigned format;
    file >> format;
    const unsigned length = file.readCount();
    if (length > sm_decodeBuffer.size()) {
        Sys->verbose("X_LevelDBImage decode buffer reallocate, %d -> %d\n", int(sm_decodeBuffer.size()),
                     int(length));
        // Emptied first, so resize has no old bytes to carry over.
        freeDecodeBuffer();
        sm_decodeBuffer.resize(length);
    }
    // The buffer may be longer than this picture, so length counts and not size().
    file.read(sm_decodeBuffer.data(), length);
    setSource(G_Image::Format(format), sm_decodeBuffer.data(), int(length));
}

void X_LevelDBImage::saveBase(R_MemoryFile& file) const {
    file << unsigned(m_format) << getSourceLength();
    file.write(getSourceData(), unsigned(getSourceLength()));
}

void X_LevelDBImage::setSource(G_Image::Format format, const void* data, int length) {
    const auto* const bytes = static_cast<const std::uint8_t*>(data);
    // A negative length counts as 0 and leaves no source.
    m_source = G_Image::Buffer(bytes, bytes + std::max(length, 0));
    m_format = format;
}

void X_LevelDBImage::freeSourceData() { setSource(G_Image::NoSource, nullptr, 0); }

void X_LevelDBImage::freeDecodeBuffer() { sm_decodeBuffer = {}; }

P_Map* X_LevelDBLightmap::getEngineLightmap() {
    // A map once made is answered even after its source was freed.
    if (m_map || !hasSource()) return m_map.get();
    G_Image image = decode();
    image.setAlpha(false); // nothing shows it, and light of 16 bits needs them all
    auto map = std::make_unique<P_Map>(&image, nullptr);
    sm_creation.finish(*map, R_STR("LDB lightmap %ix%i", map->getWidth(), map->getHeight()));
    // Kept only when finished: if decoding throws, m_map stays null and the next call tries again.
    m_map = std::move(map);
    return m_map.get();
}
