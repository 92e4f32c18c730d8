#pragma once

#include "runtime/zonestore/MapCreation.h"
#include "runtime/zonestore/ObjectBase.h"

// A picture as its file had it, decoded for whoever asks.
class X_LevelDBImage : public X_LevelDBObjectBase {
public:
    static constexpr unsigned SmallestSize = 4;

    X_LevelDBImage() = default;
    X_LevelDBImage(const X_LevelDBImage&) = delete;
    X_LevelDBImage& operator=(const X_LevelDBImage&) = delete;

    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    void setSource(G_Image::Format format, const void* data, int length); // copies the data
    void freeSourceData();
    bool hasSource() const { return !m_source.empty() && m_format != G_Image::NoSource; }
    G_Image::Format getSourceFormat() const { return m_format; }
    const std::uint8_t* getSourceData() const { return m_source.data(); }
    int getSourceLength() const { return int(m_source.size()); }

    // Both throw G_ImageException. What getImage answers goes back to freeImage.
    G_Image decode() const { return {m_format, getSourceData(), getSourceLength()}; }
    G_Image* getImage() const { return R_new<G_Image>(decode()); }
    static void freeImage(G_Image* image) { R_delete(image); }
    // Nothing decoded is kept, so what there is to free is the source.
    void freeData() { freeSourceData(); }

    // All images are read through one buffer, which grows and stays until it is freed.
    static void freeDecodeBuffer();

private:
    static G_Image::Buffer sm_decodeBuffer;

    G_Image::Format m_format = G_Image::NoSource;
    G_Image::Buffer m_source;
};

class X_LevelDBTextureImage : public X_LevelDBImage {};

class X_LevelDBLightmap : public X_LevelDBImage {
public:
    // Made when it is first asked for. Null when the picture was freed before; throws as decode() does.
    virtual P_Map* getEngineLightmap();

    // For all that are made from then on.
    static P_Map::MapType getLightmapCreationMapType() { return sm_creation.mapType; }
    static void setLightmapCreationMapType(P_Map::MapType type) { sm_creation.mapType = type; }
    static P_Map::BitsPerTexel getLightmapCreationBitsPerTexel() { return sm_creation.bitsPerTexel; }
    static void setLightmapCreationBitsPerTexel(P_Map::BitsPerTexel bits) { sm_creation.bitsPerTexel = bits; }
    static int getLightmapCreationMipmaps() { return sm_creation.mipmaps; }
    static void setLightmapCreationMipmaps(int levels) { sm_creation.mipmaps = levels; }
    static int getLightmapCreationID() { return X_LevelDBMapCreation::ID; }

private:
    static X_LevelDBMapCreation sm_creation;

    std::unique_ptr<P_Map> m_map;
};
