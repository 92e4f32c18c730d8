#pragma once

#include "outside/enginecore/materials/MaterialInfo.h"
#include "outside/enginecore/materials/Shader.h"
#include "outside/mathgfx/Color.h"

#include <array>
#include <memory>

class P_Map;
class P_Material;

// Called by the driver around everything that it draws with a material, to change the device's state.
class P_MaterialSwitchObject {
public:
    virtual ~P_MaterialSwitchObject() = default;
    virtual void operator()(P_Material* material) = 0;
};

// How a surface looks. Layers lie on each other: textures, and shading that puts the light on them.
//
//     P_Material glass;
//     glass.init(1, 1);
//     glass.addTextureLayer(0, 0, P_Material::BLENDING_TEXTURE_ALPHA, P_Material::FILTER_BILINEAR,
//                           P_Material::ADDRESS_WRAP);
//     glass.addShadingLayer(P_Material::SHADING_GOURAUD, true);
//     glass.complete();
//     glass.setTexture(0, &map);
//
// A copy shares the layers, and so costs little; its textures, colours and states are its own. Maps belong to
// the caller.
class P_Material : public P_MaterialDefinitions {
public:
    P_Material() = default;
    P_Material(const P_Material&) = default;
    P_Material& operator=(const P_Material&) = default;
    virtual ~P_Material();

    // --- layers. They are set before the material is copied, since the copies share them.
    void init(int textureLayers, int coordinateLayers);
    // On those added so far. The layer shows the texture with its number.
    void addTextureLayer(int layer, int coordinateSet, BLENDING_MODE blending, FILTER_MODE filter,
                         TEXTURE_ADDRESS_MODE address);
    // On what lies below it, or in its place.
    void addShadingLayer(SHADING_MODE shading, bool onLayersBelow);
    void setTextureCoordinateSource(int coordinateSet, TEXTURE_COORDINATE_SOURCE source);
    void enableTextureTransformation(int coordinateSet, bool enable);
    void enableTextureProjection(int coordinateSet, bool enable);
    void forceBlendingOff();
    // Has the running driver find the passes now rather than when the material is first drawn. Throws
    // P_DriverException_Failed.
    virtual void complete();

    P_MaterialInfo* getInfoBlock() const { return m_info.get(); }
    bool isTranslucent() const { return m_info->isTranslucent(); }
    // Seen from any side only when its triangles are drawn from far to near. An alpha test lets through whole
    // pixels, so that their order hardly matters.
    bool needsSorting() const { return isTranslucent() && !m_alphaTest; }

    // --- textures
    void setTexture(int texture, P_Map* map);
    P_Map* getTexture(int texture) const { return m_textures[texture]; }
    int getTextureCount() const { return m_info->getTextureCount(); }

    // --- colours, each channel 0 to 255
    void setAmbientColor(const G_FColor& color) { change(m_ambientColor, color); }
    void setDiffuseColor(const G_FColor& color) { change(m_diffuseColor, color); }
    void setEmissiveColor(const G_FColor& color) { change(m_emissiveColor, color); }
    void setSpecularColor(const G_FColor& color) { change(m_specularColor, color); }
    void setSpecularExponent(float exponent) { change(m_specularExponent, exponent); }
    const G_FColor& getAmbientColor() const { return m_ambientColor; }
    const G_FColor& getDiffuseColor() const { return m_diffuseColor; }
    const G_FColor& getEmissiveColor() const { return m_emissiveColor; }
    const G_FColor& getSpecularColor() const { return m_specularColor; }
    float getSpecularExponent() const { return m_specularExponent; }

    // --- light
    void enableLighting(bool enable) { change(m_lighting, enable); }
    void disableLighting() { enableLighting(false); }
    void enableSpecular(bool enable) { change(m_specular, enable); }
    bool isLightingEnabled() const { return m_lighting; }
    bool isSpecularEnabled() const { return m_specular; }
    // Where alpha and the diffuse colour come from while there is no lighting.
    void setAlphaSource(SOURCE source) { change(m_alphaSource, source); }
    void setDiffuseSource(SOURCE source) { change(m_diffuseSource, source); }
    SOURCE getAlphaSource() const { return m_alphaSource; }
    SOURCE getDiffuseSource() const { return m_diffuseSource; }
    void setVertexNormalSource(SOURCE source) { change(m_vertexNormalSource, source); }
    SOURCE getVertexNormalSource() const { return m_vertexNormalSource; }
    // Two bits each for ambient, diffuse, specular and emissive light: 0 the material's colour, 1 the
    // vertex's diffuse colour, 2 its specular one.
    void setLightingColorSource(int source) { change(m_lightingColorSource, source); }
    int getLightingColorSource() const { return m_lightingColorSource; }

    // --- fog, whose reach the scene tells
    void enableFogging(bool enable);
    void setFogSource(FOG_SOURCE source);
    void setFogColor(const G_FColor& color) { change(m_fogColor, color); }
    FOG_SOURCE getFogSource() const { return m_fogSource; }
    const G_FColor& getFogColor() const { return m_fogColor; }

    // --- pixels
    void enableAlphaTest(bool enable) { change(m_alphaTest, enable); }
    bool isAlphaTestEnabled() const { return m_alphaTest; }
    void setAlphaReference(unsigned char reference) { change(m_alphaReference, reference); }
    unsigned char getAlphaReference() const { return m_alphaReference; }
    void setBackfaceCullingMode(CULLING_MODE mode) { change(m_cullingMode, mode); }
    CULLING_MODE getBackfaceCullingMode() const { return m_cullingMode; }
    void setDepthBufferMode(DEPTH_BUFFER_MODE mode) { change(m_depthBufferMode, mode); }
    DEPTH_BUFFER_MODE getDepthBufferMode() const { return m_depthBufferMode; }
    // Draws it a little nearer, so that it shows on the surface that it lies on.
    void setDetailOffset(float offset) { change(m_detailOffset, offset); }
    float getDetailOffset() const { return m_detailOffset; }
    void setTesselation(float segments) { change(m_tesselation, segments); }
    float getTesselation() const { return m_tesselation; }
    // Lower ones are drawn first. With 0 what is translucent follows what is not. Sprites and texts come last
    // and go by it among themselves.
    void setSortPriority(unsigned priority) { m_sortPriority = priority; }
    unsigned getSortPriority() const { return m_sortPriority; }

    // --- shaders. Without one the device's fixed steps draw the layers. With a screen they are assembled at
    // once: errors throw P_DriverException_Failed and leave the material as it was.
    //
    // Vertex shaders find the matrix to the screen in c0 to c3 (m4x4 oPos, v0, c0), and the light of objects
    // that have volume lighting in c4 to c14, as drivers/dx8drv/VolumeConstants.h lists it. Constants of
    // one's own begin at c15. v0 is the position, v3 the normal, v5 the diffuse colour, v7 the first texture
    // coordinates.
    void setVertexShader(const char* name, const char* text, const P_VertexFormat& format);
    void setPixelShader(const char* name, const char* text);
    void setVertexShaderFromFile(const char* fileName, const P_VertexFormat& format);
    void setPixelShaderFromFile(const char* fileName);
    P_Shader* getVertexShader() const { return m_vertexShader ? m_vertexShader->getShader() : nullptr; }
    P_Shader* getPixelShader() const { return m_pixelShader ? m_pixelShader->getShader() : nullptr; }

    // Not owned; null for none.
    void setMaterialSwitchObjectBefore(P_MaterialSwitchObject* object) { m_switchBefore = object; }
    void setMaterialSwitchObjectAfter(P_MaterialSwitchObject* object) { m_switchAfter = object; }
    P_MaterialSwitchObject* getMaterialSwitchObjectBefore() const { return m_switchBefore; }
    P_MaterialSwitchObject* getMaterialSwitchObjectAfter() const { return m_switchAfter; }

    // --- for drivers
    // What a vertex must carry to be drawn with this material.
    P_VertexFormat getPipelineVertexFormat() const;
    // Set by every change; the driver clears it when it has told the device.
    bool isChanged() const { return m_changed; }
    void setChanged(bool changed) { m_changed = changed; }

    // --- for all materials
    static void setDefaultFilter(FILTER_MODE filter) { sm_defaultFilter = filter; }
    static FILTER_MODE getDefaultFilter() { return sm_defaultFilter; }
    // While shadows are drawn, shaders are left out.
    static void setShadowMaterial(bool shadow) { sm_shadowMaterial = shadow; }
    static bool getShadowMaterial() { return sm_shadowMaterial; }
    static void setRuntimeFogEnable(bool enable);
    static bool getRuntimeFogEnable() { return sm_runtimeFog; }

private:
    // Set in copies too, and in what is overwritten by one: the device knows nothing of them.
    struct Mark {
        Mark() = default;
        Mark(const Mark&) {}
        Mark& operator=(const Mark&) { return *this = true; }
        Mark& operator=(bool mark) { return set = mark, *this; }
        operator bool() const { return set; }
        bool set = true;
    };

    P_MaterialInfo& changeInfo();
    template <class T> void change(T& field, const T& value) {
        field = value;
        m_changed = true;
    }

    static FILTER_MODE sm_defaultFilter;
    static bool sm_shadowMaterial, sm_runtimeFog;

    std::shared_ptr<P_MaterialInfo> m_info = std::make_shared<P_MaterialInfo>();
    std::array<P_Map*, MAXIMUM_LAYERS> m_textures{};
    std::shared_ptr<P_ShaderText> m_vertexShader, m_pixelShader;
    P_MaterialSwitchObject *m_switchBefore = nullptr, *m_switchAfter = nullptr;

    G_FColor m_ambientColor{255, 255, 255}, m_diffuseColor{255, 255, 255};
    G_FColor m_emissiveColor{0, 0, 0}, m_specularColor{0, 0, 0}, m_fogColor{0, 0, 0};
    float m_specularExponent = 0, m_detailOffset = 0, m_tesselation = 1;
    SOURCE m_alphaSource = SOURCE_MATERIAL, m_diffuseSource = SOURCE_MATERIAL;
    SOURCE m_vertexNormalSource = SOURCE_VERTEX;
    FOG_SOURCE m_fogSource = FOG_NONE;
    CULLING_MODE m_cullingMode = CULL_COUNTERCLOCKWISE;
    DEPTH_BUFFER_MODE m_depthBufferMode = DEPTH_TEST_AND_WRITE;
    int m_lightingColorSource = 0;
    unsigned m_sortPriority = 0;
    unsigned char m_alphaReference = 0;
    bool m_lighting = false, m_specular = false, m_alphaTest = false;
    Mark m_changed;
};
