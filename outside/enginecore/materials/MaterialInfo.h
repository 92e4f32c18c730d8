#pragma once

#include "outside/enginecore/driver/Registered.h"
#include "outside/enginecore/materials/LayerArray.h"

#include <memory>

class P_Map;

// The passes in which a device draws a material's layers. Drivers derive theirs from it; this one stands for
// a device that draws every material in one pass.
class P_DeviceMaterialInfo {
public:
    virtual ~P_DeviceMaterialInfo() = default;

    // Finds the passes, then keeps them. Throws P_DriverException_Failed when the device cannot draw the
    // layers.
    virtual void validate(const P_LayerArray& /*layers*/) {}
    virtual void endValidation() {}
    virtual int getPassCount() const { return 1; }
    // A texture of the material was exchanged for another.
    virtual void setTexture(int /*texture*/, P_Map* /*map*/) {}
};

// What copies of a material share: its layers and the passes that a driver made of them.
class P_MaterialInfo : public P_MaterialDefinitions, private P_Registered<P_MaterialInfo> {
public:
    struct CoordinateSet {
        TEXTURE_COORDINATE_SOURCE source = COORDINATES_AS_THEY_ARE;
        bool transformation = false, projection = false;

        // Looked up by the direction in the world, as in a cube map.
        bool reflectsWorld() const {
            return source == COORDINATES_REFLECTION && !transformation && !projection;
        }
    };
    // What the layers use of a vertex.
    enum Flags { USES_DIFFUSE = 0x1000, USES_SPECULAR = 0x2000, USES_ALPHA = 0x4000, USES_FOG = 0x8000 };

    ~P_MaterialInfo() { freeDeviceInfo(); }

    const P_LayerArray& getLayers() const { return m_layers; }
    int getTextureCount() const { return m_textureCount; }
    int getTextureCoordinateCount() const { return m_coordinateCount; }
    const CoordinateSet& getCoordinateSet(int set) const { return m_coordinateSets[set]; }
    unsigned getFlags() const { return m_flags; }
    // Something of what lies behind shows through.
    bool isTranslucent() const {
        return m_layers.getLayerCount() && m_layers.getBlending(0) != BLENDING_OPAQUE;
    }

    // The passes of the running driver, found on first use. Throws P_DriverException_Failed.
    P_DeviceMaterialInfo& getDeviceInfo();
    int getPassCount() { return getDeviceInfo().getPassCount(); }

    static void freeDeviceParts(); // when a driver stops

private:
    friend class P_Material;
    friend P_Registered<P_MaterialInfo>;

    void freeDeviceInfo();

    P_LayerArray m_layers;
    int m_textureCount = 0, m_coordinateCount = 0;
    CoordinateSet m_coordinateSets[MAXIMUM_LAYERS];
    unsigned m_flags = 0;
    std::unique_ptr<P_DeviceMaterialInfo> m_deviceInfo;
};
