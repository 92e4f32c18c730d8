#pragma once

#include "outside/enginecore/driver/Registered.h"
#include "outside/enginecore/driver/TextureFormat.h"
#include "outside/mathgfx/Image.h"

#include <memory>
#include <string>

class R_MemoryFile;

// What the device holds for a map. Drivers derive theirs from it.
class P_DriverMap {
public:
    virtual ~P_DriverMap() = default;
};

// A texture. It keeps its picture, so that every driver that is started can load it anew.
//
//     P_Map map(&image, nullptr);
//     map.setUsage(P_Map::USAGE_SPRITE);
//     map.validate();
class P_Map : private P_Registered<P_Map> {
public:
    enum Kind { ORDINARY, BUMP, LUMINANCE_BUMP, CUBE, VOLUME, BUMP_NORMAL };
    enum MapType { TYPE_TEXTURE = 0, TYPE_RENDER_TARGET = 2, TYPE_RENDER_TARGET_WITH_DEPTH = 3 };
    enum BitsPerTexel {
        BITS_MINIMUM,
        BITS_NORMAL,
        BITS_MAXIMUM
    }; // of the formats that the display mode offers
    enum Usage { USAGE_TEXTURE = 2, USAGE_SPRITE = 3, USAGE_PICTURE = 4, USAGE_LIGHTMAP = 6 };

    // Answers the size at which a map is wanted, so that its largest levels need not be loaded.
    using ScalingCallback = void (*)(const P_Map& map, int& width, int& height);
    static ScalingCallback m_scalingCallback;

    P_Map() = default;
    // Copies the pictures. The second gives the alpha, by its brightness; null for none.
    P_Map(const G_Image* image, const G_Image* alpha) { construct(image, alpha); }
    P_Map(const char* imageFile, const char* alphaFile);
    P_Map(const P_Map&) = delete;
    P_Map& operator=(const P_Map&) = delete;
    ~P_Map();

    // Settings stay as they are when the map gets another picture or none.
    void construct(const G_Image* image, const G_Image* alpha);
    // Reads exactly `size` bytes of an image file, whatever they hold. Throws G_ImageException.
    void construct(G_Image::Format format, R_MemoryFile& file, int size);
    void destruct();

    // Loads the texture into the device with the settings below; call it again after changing them. Throws
    // P_DriverException when the device has no such textures.
    void validate();
    // While there is no screen the texture only waits for one.
    bool isValidated() const { return m_validated; }
    // Compresses the texture in the device. Answers its bytes, or 0 when it stays as it is.
    unsigned convertToDDS();
    void addToTextureMemory();
    void removeFromTextureMemory();

    void setName(const char* name) { m_name = name; }
    const char* getName() const { return m_name.c_str(); }
    int getWidth() const { return m_width; }
    int getHeight() const { return m_height; }
    bool hasAlpha() const { return m_alpha; }
    const G_Image* getImage() const { return m_image.get(); } // null for a render target

    void setKind(Kind kind) { m_kind = kind; } // the picture of a cube map sets it itself
    Kind getKind() const { return m_kind; }
    void setMapType(MapType type) { m_type = type; }
    MapType getMapType() const { return m_type; }
    void setUsage(int usage) { m_usage = usage; }
    int getUsage() const { return m_usage; }
    void setBitsPerTexel(BitsPerTexel bits) { m_bitsPerTexel = bits; }
    BitsPerTexel getBitsPerTexel() const { return m_bitsPerTexel; }
    void setMipmapCount(int levels) { m_mipmapCount = levels; } // at most
    int getMipmapCount() const { return m_mipmapCount; }
    void setSize(int width, int height); // of a render target
    void setLODBias(float bias) { m_lodBias = bias; }
    float getLODBias() const { return m_lodBias; }

    // --- for drivers
    static P_Map* getFirstMap() { return getFirst(); }
    P_Map* getNextMap() const { return getNext(); }
    // Null while the running driver has not made it.
    P_DriverMap* getDriverMap() const { return m_driverMap.get(); }
    static void freeDeviceParts(); // when a driver stops
    // When one has a screen again: all maps that were validated. The log tells of those that it cannot have.
    static void restoreDeviceParts();

    // What the driver made of the settings.
    struct DeviceState {
        int mipmapCount = 1;
        bool compressed = false;
        P_TextureFormat format;
        unsigned bytes = 0;
        unsigned uses = 0;
    } m_device;

private:
    friend P_Registered<P_Map>;

    void setImage(G_Image image);
    void load();
    void freeDevicePart();

    std::string m_name;
    std::unique_ptr<G_Image> m_image;
    std::unique_ptr<P_DriverMap> m_driverMap;
    int m_width = 0, m_height = 0;
    int m_usage = USAGE_TEXTURE, m_mipmapCount = 16;
    float m_lodBias = 0;
    Kind m_kind = ORDINARY;
    MapType m_type = TYPE_TEXTURE;
    BitsPerTexel m_bitsPerTexel = BITS_NORMAL;
    bool m_alpha = false, m_validated = false, m_compressed = false;
};
