/*
 * Builds up a material's layers and works out what vertices must carry for them. The layers lie in
 * a P_MaterialInfo that copies share, and every change to them goes through changeInfo, which
 * throws away the passes found so far. After init come the layers, then complete, and only then
 * copies: a later change would reach all of them but mark only this one as changed. Textures, fog
 * and shaders belong to each copy.
 */
#include "outside/enginecore/materials/Material.h"

#include "bedrock/File.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/OutputPrimitive.h"

#include <algorithm>
#include <string>

P_Material::FILTER_MODE P_Material::sm_defaultFilter = FILTER_TRILINEAR;
bool P_Material::sm_shadowMaterial = false;
bool P_Material::sm_runtimeFog = true;

P_Material::~P_Material() {
    // Otherwise the pointer would outlive the material, and a new one at the same address could be
    // taken for the one drawn last.
    if (P_OutputPrimitive::m_currentMaterial == this) P_OutputPrimitive::forgetCurrentMaterial();
}

void P_Material::setRuntimeFogEnable(bool enable) {
    sm_runtimeFog = enable;
    P_OutputPrimitive::forgetCurrentMaterial(); // which the device draws with the old setting
}

// --- layers

void P_Material::init(int textureLayers, int coordinateLayers) {
    m_info = std::make_shared<P_MaterialInfo>(); // copies keep the one that they share
    // Starting values only: adding a layer with a higher number raises them.
    m_info->m_textureCount = textureLayers;
    m_info->m_coordinateCount = coordinateLayers;
    m_textures = {};
    m_changed = true;
}

// Passes that were found for the layers as they are now are of no use afterwards.
P_MaterialInfo& P_Material::changeInfo() {
    m_info->freeDeviceInfo();
    m_changed = true;
    return *m_info;
}

void P_Material::addTextureLayer(int layer, int coordinateSet, BLENDING_MODE blending, FILTER_MODE filter,
                                 TEXTURE_ADDRESS_MODE address) {
    P_MaterialInfo& info = changeInfo();
    // Texture and coordinate set take three bits each, so both must lie in 0 to 7. Texture 1 with
    // set 2 gives 1 | 2 << 3 = 17.
    info.m_layers.add(unsigned(layer) | unsigned(coordinateSet) << 3 | LAYER_TEXTURE | blending | filter |
                      address);
    info.m_textureCount = std::max(info.m_textureCount, layer + 1);
    info.m_coordinateCount = std::max(info.m_coordinateCount, coordinateSet + 1);
    const std::uint32_t mode = blending & BLENDING_MASK;
    // These modes need the alpha of the vertices, which getPipelineVertexFormat asks for if that
    // is its source.
    if (mode == BLENDING_VERTEX_ALPHA || mode == BLENDING_TEXTURE_AND_VERTEX_ALPHA)
        info.m_flags |= P_MaterialInfo::USES_ALPHA;
}

void P_Material::addShadingLayer(SHADING_MODE shading, bool onLayersBelow) {
    P_MaterialInfo& info = changeInfo();
    const int layers = info.m_layers.getLayerCount();
    const bool diffuse = shading != SHADING_SPECULAR;
    // Shading on layers below adds no layer but goes into the word of the topmost one. With
    // nothing below, it becomes a layer of its own even if onLayersBelow is set.
    if (onLayersBelow && layers)
        info.m_layers[layers - 1] |= shading;
    else
        info.m_layers.add(diffuse ? std::uint32_t(DIFFUSE_COPY) : std::uint32_t(SPECULAR_COPY));
    info.m_flags |= diffuse ? P_MaterialInfo::USES_DIFFUSE : P_MaterialInfo::USES_SPECULAR;
}

void P_Material::setTextureCoordinateSource(int coordinateSet, TEXTURE_COORDINATE_SOURCE source) {
    // This does not raise the number of coordinate sets. A set counts only once init or a texture
    // layer has included it.
    changeInfo().m_coordinateSets[coordinateSet].source = source;
}
void P_Material::enableTextureTransformation(int coordinateSet, bool enable) {
    changeInfo().m_coordinateSets[coordinateSet].transformation = enable;
}
void P_Material::enableTextureProjection(int coordinateSet, bool enable) {
    changeInfo().m_coordinateSets[coordinateSet].projection = enable;
}

void P_Material::forceBlendingOff() {
    P_LayerArray& layers = changeInfo().m_layers;
    // The lowest layer alone decides how the whole goes onto the background, so the blending among
    // the others stays.
    if (layers.getLayerCount()) layers[0] &= ~BLENDING_MASK;
}

void P_Material::complete() { m_info->getDeviceInfo(); }

// --- what a copy has of its own

void P_Material::setTexture(int texture, P_Map* map) {
    change(m_textures[texture], map);
    // Passes that were found already are told of the new map; they need not be found again, since
    // the layers are the same.
    if (m_info->m_deviceInfo) m_info->m_deviceInfo->setTexture(texture, map);
}

void P_Material::enableFogging(bool enable) {
    // Enabling fog that is already on keeps its source, which may be another than FOG_LINEAR.
    if (enable != (m_fogSource != FOG_NONE)) setFogSource(enable ? FOG_LINEAR : FOG_NONE);
}

void P_Material::setFogSource(FOG_SOURCE source) {
    change(m_fogSource, source);
    if (source != FOG_NONE) m_info->m_flags |= P_MaterialInfo::USES_FOG; // which harms no copy without fog
}

static void setShader(std::shared_ptr<P_ShaderText>& shader, std::shared_ptr<P_ShaderText> text) {
    // Assembled before the old shader is replaced, so an error thrown here leaves the old one in
    // place. Without a screen this waits until the shader is asked for.
    if (P_Driver::m_initializedDriver->hasMode()) text->getShader();
    shader = std::move(text);
}

void P_Material::setVertexShader(const char* name, const char* text, const P_VertexFormat& format) {
    setShader(m_vertexShader, std::make_shared<P_ShaderText>(P_ShaderText::VERTEX, name, text, format));
    m_changed = true;
}
void P_Material::setPixelShader(const char* name, const char* text) {
    setShader(m_pixelShader, std::make_shared<P_ShaderText>(P_ShaderText::PIXEL, name, text));
    m_changed = true;
}

static std::string loadText(const char* fileName) {
    // The string ends in a zero of its own beyond the file's size, so the text can be passed on as
    // a C string.
    std::string text(File->size(fileName), '\0');
    File->load(text.data(), fileName, unsigned(text.size()));
    return text;
}

void P_Material::setVertexShaderFromFile(const char* fileName, const P_VertexFormat& format) {
    // The loaded text is a temporary that lives until this call returns.
    setVertexShader(fileName, loadText(fileName).c_str(), format);
}
void P_Material::setPixelShaderFromFile(const char* fileName) {
    setPixelShader(fileName, loadText(fileName).c_str());
}

P_VertexFormat P_Material::getPipelineVertexFormat() const {
    P_VertexFormat format;
    format.setHasPosition();
    format.setTextureCoordinateCount(m_info->getTextureCoordinateCount());
    // Normals are needed for lighting, or for coordinates that are worked out from them even
    // without lighting.
    bool normal = m_lighting && m_vertexNormalSource == SOURCE_VERTEX;
    for (int set = 0; set < format.getTextureCoordinateCount(); ++set) {
        const TEXTURE_COORDINATE_SOURCE source = m_info->getCoordinateSet(set).source;
        if (source == COORDINATES_3D) format.setTextureCoordinateDimension(set, 3);
        if (source == COORDINATES_NORMAL || source == COORDINATES_REFLECTION) normal = true;
    }
    format.setHasNormal(normal);

    if (m_lighting) {
        for (int light = 0; light < 4; ++light) {
            // Takes the two bits of each kind of light in turn. For a source of 4 the ambient bits
            // give 0 and the diffuse bits 1, so the vertices need a diffuse colour.
            const int source = m_lightingColorSource >> 2 * light & 3;
            if (source == 1) format.setHasDiffuseAndAlpha();
            if (source == 2) format.setHasSpecularAndFog();
        }
    } else {
        const unsigned flags = m_info->getFlags();
        // Colour and alpha share one vertex field, so either is enough to require it. Layers must
        // use the value, and it must come from the vertices rather than the material.
        format.setHasDiffuseAndAlpha(
            (flags & P_MaterialInfo::USES_DIFFUSE && m_diffuseSource == SOURCE_VERTEX) ||
            (flags & P_MaterialInfo::USES_ALPHA && m_alphaSource == SOURCE_VERTEX));
    }
    return format;
}
