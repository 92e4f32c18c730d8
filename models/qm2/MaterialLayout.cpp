/*
 * Builds the layers of an engine material from a material record and notes in a layout which layer
 * carries which texture. buildMaterial() runs a Builder, which is itself the layout it fills in.
 * Materials with a picture and gouraud light but no vertex alpha come from the engine's helpers;
 * the others are put together layer by layer. getTextureLayer() decides which textures a record
 * has on the present device, both here and for QM_Material, so the layers and the loaded frames
 * match.
 */
#include "models/qm2/MaterialLayout.h"

#include "models/qm2/Exceptions.h"
#include "models/qm2/Material.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/materials/MaterialHelpers.h"

#include <algorithm>

namespace QM2 {

namespace {

// The device leaves highlights out of what its shaders draw unless it is told.
class SpecularMaterialSwitch : public P_MaterialSwitchObject {
public:
    void operator()(P_Material*) override { P_Driver::m_initializedDriver->setRenderState(29, 1); }
};
// It has no state, so one serves every material; they are given its address, and so it lives as
// long as the program.
SpecularMaterialSwitch specularSwitch;

// Diffuse light v0 times the picture t0, plus specular light v1 times the picture t1. With v0 0.5,
// t0 0.8, v1 0.6 and t1 0.5 that is 0.4 + 0.3 = 0.7. The textures must lie at 0 and 1, as
// buildHighlights() puts them.
const char* const SpecularShader = "ps.1.0\n"
                                   "tex t0\n"
                                   "tex t1\n"
                                   "mul r1, v1, t1\n"
                                   "mad r0, v0, t0, r1\n";

// From -1 to 1 on the surface, to 0 to 1 on the picture, which has its top first.
M_Matrix4 reflectionMatrix() {
    // The corner (-1, 1) comes out at (0, 0) and (1, -1) at (1, 1).
    M_Matrix4 m;
    m[0].x = 0.5f;
    m[1].y = -0.5f;
    m[2].z = 0;
    m[3] = {0.5f, 0.5f, 1, 1};
    return m;
}

class Builder : private QM_MaterialLayout {
    using Definitions = P_MaterialDefinitions;
    static constexpr unsigned DrawnLate = 6; // sort priority

public:
    Builder(P_Material& material, const QMMaterialChunk& record) : m_material(material), m_record(record) {}

    const QM_MaterialLayout& build(QM_MaterialCallback* callback) {
        m_material.setAmbientColor(m_record.ambient);
        int pictures = 0, coordinates = 0;
        countLayers(pictures, coordinates);
        if (callback) (*callback)(pictures, coordinates, m_record);

        // Vertex alpha needs a blending of its own, so such materials are put together by hand
        // even with a picture and gouraud light.
        if (has(Diffuse) && m_gouraud && !m_record.vertexAlpha) {
            buildTexture();
        } else {
            m_material.init(pictures, coordinates);
            if (has(Specular))
                buildHighlights();
            else if (has(Gloss))
                buildGlossy();
            else
                buildPlain();
        }

        m_material.enableFogging(m_record.fogging);
        m_material.setBackfaceCullingMode(m_record.twoSided ? Definitions::CULL_NONE
                                                            : Definitions::CULL_COUNTERCLOCKWISE);
        m_material.enableLighting(true);
        if (m_record.vertexAlpha) { // lit surfaces take the alpha of the material
            // Starts from the colour that the layers above have set and changes the alpha alone,
            // so it has to come after them. On the scale of 255 an alpha of 0.2 is 51.
            G_FColor diffuse = m_material.getDiffuseColor();
            diffuse.a = 255 * m_record.vertexAlphaValue;
            m_material.setDiffuseColor(diffuse);
        }
        // What shows through must be there already. Levels do the same.
        if (m_material.isTranslucent()) m_material.setSortPriority(DrawnLate);
        m_material.complete();
        countCoordinates();
        return *this;
    }

private:
    bool has(TextureType type) const { return getTextureLayer(m_record, type); }
    bool hasSolid() const { return m_record.diffuseLightingMode == 1 || (m_gouraud && !has(Diffuse)); }

    void countLayers(int& pictures, int& coordinates) const {
        // Diffuse, reflection and gloss pictures with mask channel 1 and lighting mode 1 make 4
        // layers and 4 sets. Highlights count as a picture but not as a set, as they lie on set 0.
        const bool ownGloss = has(Gloss) && m_record.maskChannel == 1;
        pictures = has(Diffuse) + has(Reflection) + has(Gloss) + has(Specular) + hasSolid();
        coordinates = has(Diffuse) + has(Reflection) + ownGloss + hasSolid();
    }

    // A picture under gouraud light: what nearly all materials are.
    void buildTexture() {
        const Definitions::FILTER_MODE filter = filterOf(Diffuse);
        // The helpers make the layers, so the numbers are written down here rather than counted in
        // m_next.
        textures[Diffuse] = 0;
        if (has(Reflection)) {
            if (!P_MaterialHelpers::makeTextureEnv(&m_material, filter))
                R_throw<QM_Exception_UnableToUseTextureEnvModulate2XMaterial>(m_record.name.c_str());
            textures[Reflection] = 1;
            textureMatrices.emplace_back(1, reflectionMatrix());
            return;
        }
        const bool drawn = m_record.alphaCompare ? P_MaterialHelpers::makeTextureTransparent(
                                                       &m_material, filter, m_record.edgeBlend, true, true)
                                                 : P_MaterialHelpers::makeTexture(&m_material, filter);
        if (!drawn) R_throw<QM_Exception_UnableToUseTextureModulate2XMaterial>(m_record.name.c_str());
        if (m_record.alphaCompare) {
            m_material.setAlphaReference(std::uint8_t(m_record.alphaReference));
            // Set here as well, because build() does it only for what the engine calls
            // translucent.
            m_material.setSortPriority(DrawnLate);
        }
    }

    // A shader adds the light's highlights where a second picture lets them.
    void buildHighlights() {
        const Definitions::FILTER_MODE filter = filterOf(Specular);
        // The numbers are those of t0 and t1 in the shader. Both pictures use set 0.
        m_material.addTextureLayer(0, 0, Definitions::BLENDING_OPAQUE, filter, Definitions::ADDRESS_WRAP);
        m_material.addTextureLayer(1, 0, Definitions::BLENDING_ADD, filter, Definitions::ADDRESS_WRAP);
        m_material.setPixelShader("specular", SpecularShader);
        m_material.setMaterialSwitchObjectBefore(&specularSwitch);
        m_material.setSpecularColor(m_record.specular);
        m_material.setSpecularExponent(m_record.specularExponent);
        textures[Specular] = 1;
        if (has(Diffuse)) {
            textures[Diffuse] = 0;
        } else { // without a picture the shader would see black
            // setTextures() then puts a plain map into layer 0, and the colour comes in through
            // the light.
            solidTexture = 0;
            m_material.setDiffuseColor(m_record.diffuse);
        }
    }

    // The reflection shows where the gloss lets it, below everything else.
    void buildGlossy() {
        // The gloss has a set of its own only beside a diffuse picture with a mask channel. Then
        // diffuse takes 0, gloss 1, a reflection made while drawing 2 and the solid layer 3. With
        // no diffuse picture, gloss, reflection and solid take 0, 1 and 2.
        const int gloss = has(Diffuse) && m_record.maskChannel ? 1 : 0;
        const int solid = has(Diffuse) ? 3 : 2;
        // Meshes have two sets of their own, and the reflection may share the second one.
        if (has(Reflection)) addReflection(m_record.reflectionMode == 2 ? 1 : gloss + 1);
        // Multiplies what lies below, so the reflection must already be there: 0.8 under a gloss
        // of 0.25 leaves 0.2.
        addTexture(Gloss, gloss, Definitions::BLENDING_MULTIPLY);
        if (has(Diffuse)) addTexture(Diffuse, 0, diffuseBlending());
        if (hasSolid()) addSolid(solid);
        addShading();
    }

    void buildPlain() {
        // Each layer has a set of its own, so m_next numbers both: diffuse 0, solid 1, reflection
        // 2, or solid 0 and reflection 1 without a diffuse picture.
        if (has(Diffuse)) addTexture(Diffuse, m_next, diffuseBlending());
        if (hasSolid()) addSolid(m_next);
        // Shading works on the layers before it, so an unlit reflection goes on top of it. With
        // neither a diffuse picture nor gouraud light the shading comes last.
        const bool below = !m_record.reflectionLit && (has(Diffuse) || m_gouraud);
        if (below) addShading();
        if (has(Reflection)) addReflection(m_next);
        if (!below) addShading();

        if (!m_record.alphaCompare) return;
        m_material.enableAlphaTest(true);
        m_material.setAlphaReference(std::uint8_t(m_record.alphaReference));
        if (!m_record.edgeBlend) m_material.forceBlendingOff();
    }

    void addTexture(TextureType type, int coordinates, Definitions::BLENDING_MODE blending,
                    Definitions::TEXTURE_ADDRESS_MODE address = Definitions::ADDRESS_WRAP) {
        textures[type] = m_next;
        m_material.addTextureLayer(m_next++, coordinates, blending, filterOf(type), address);
    }

    void addReflection(int coordinates) {
        Definitions::BLENDING_MODE blending = blendingOf(m_record.reflectionBlend);
        if (blending == Definitions::BLENDING_OPAQUE && m_next) blending = Definitions::BLENDING_MULTIPLY;
        if (m_record.reflectionMode == 2) // the mesh tells where it lies
            return addTexture(Reflection, coordinates, blending);
        addTexture(Reflection, coordinates, blending, Definitions::ADDRESS_CLAMP);
        m_material.setTextureCoordinateSource(coordinates, Definitions::COORDINATES_REFLECTION);
        m_material.enableTextureTransformation(coordinates, true);
        m_material.enableTextureProjection(coordinates, true);
        // Kept by texture layer, while the calls above go by coordinate set; in buildGlossy()
        // those may be 0 and 2.
        textureMatrices.emplace_back(textures[Reflection], reflectionMatrix());
    }

    void addSolid(int coordinates) {
        if (m_gouraud) {
            m_material.setDiffuseColor(m_record.diffuse);
        } else { // no layer has light in it, and so none the material's own
            m_material.setEmissiveColor(m_record.diffuse);
            solidColor = G_Color(m_record.diffuse);
        }
        Definitions::BLENDING_MODE blending = blendingOf(m_record.diffuseBlend);
        if (has(Diffuse)) blending = Definitions::BLENDING_ADD;
        if (m_record.vertexAlpha) blending = Definitions::BLENDING_VERTEX_ALPHA;
        solidTexture = m_next;
        solidCoordinates = coordinates;
        m_material.addTextureLayer(m_next++, coordinates, blending, P_Material::getDefaultFilter(),
                                   Definitions::ADDRESS_WRAP);
    }

    void addShading() {
        const auto onLayersBelow = [this] {
            return m_material.getInfoBlock()->getLayers().getLayerCount() > 0;
        };
        // The count is taken anew for each layer, so specular shading finds the gouraud layer
        // below it.
        if (m_gouraud) m_material.addShadingLayer(Definitions::SHADING_GOURAUD, onLayersBelow());
        if (m_record.specularLightingMode != 1 || has(Specular)) return;
        m_material.addShadingLayer(Definitions::SHADING_SPECULAR, onLayersBelow());
        m_material.enableSpecular(true);
        m_material.setSpecularColor(m_record.specular);
        m_material.setSpecularExponent(m_record.specularExponent);
    }

    static Definitions::BLENDING_MODE blendingOf(int blend) {
        if (blend == QMMaterialChunk::Additive) return Definitions::BLENDING_ADD;
        if (blend == QMMaterialChunk::Multiplicative) return Definitions::BLENDING_MULTIPLY;
        return Definitions::BLENDING_OPAQUE;
    }

    Definitions::BLENDING_MODE diffuseBlending() const {
        const std::optional<TextureLayerChunk>& opacity = m_record.layers[QMMaterialChunk::OpacityLayer];
        const bool alpha = opacity && !opacity->frameNames.empty();
        // Either alpha outranks the blend of the record: an additive picture with an opacity layer
        // blends by its alpha.
        if (alpha && m_record.vertexAlpha) return Definitions::BLENDING_TEXTURE_AND_VERTEX_ALPHA;
        if (alpha) return Definitions::BLENDING_TEXTURE_ALPHA;
        if (m_record.vertexAlpha) return Definitions::BLENDING_VERTEX_ALPHA;
        return blendingOf(m_record.diffuseBlend);
    }

    Definitions::FILTER_MODE filterOf(TextureType type) const {
        const TextureLayerChunk& layer = *getTextureLayer(m_record, type);
        const bool mipmaps = layer.mipmapMode != 1;
        switch (layer.filtering) {
        case 0:
            return mipmaps ? Definitions::FILTER_NONE_MIPMAPPED : Definitions::FILTER_NONE;
        case 1:
            return mipmaps ? Definitions::FILTER_BILINEAR_MIPMAPPED : Definitions::FILTER_BILINEAR;
        case 3:
            return Definitions::FILTER_TRILINEAR;
        case 4:
            return Definitions::FILTER_ANISOTROPIC;
        default:
            return P_Material::getDefaultFilter();
        }
    }

    // All sets up to the last one that is not made while drawing.
    void countCoordinates() {
        const P_MaterialInfo& info = *m_material.getInfoBlock();
        const P_LayerArray& layers = info.getLayers();
        for (int layer = 0; layer < layers.getLayerCount(); ++layer) {
            const int set = layers.getCoordinateSet(layer);
            // Textures on sets 0, 1 and 3 with a reflection on 2 give 4. With the reflection last,
            // on 2, the answer is 2.
            if (layers.isTexture(layer) &&
                info.getCoordinateSet(set).source != Definitions::COORDINATES_REFLECTION)
                coordinateLayers = std::max(coordinateLayers, set + 1);
        }
    }

    P_Material& m_material;
    const QMMaterialChunk& m_record;
    // Needs m_record, which must be declared before it.
    const bool m_gouraud = m_record.diffuseLightingMode == 2;
    int m_next = 0; // texture
};

} // namespace

const TextureLayerChunk* getTextureLayer(const QMMaterialChunk& record, QM_MaterialLayout::TextureType type) {
    // In the order of TextureType, which is the index.
    static constexpr QMMaterialChunk::Layer layers[] = {
        QMMaterialChunk::DiffuseLayer, QMMaterialChunk::ReflectionLayer, QMMaterialChunk::MaskLayer,
        QMMaterialChunk::SpecularLayer};
    // Highlights from a picture need a shader.
    if (type == QM_MaterialLayout::Specular &&
        P_Driver::m_initializedDriver->getDriverCaps().pixelShaderVersion < 0x100)
        return nullptr;
    // A layer without frames counts as none, so callers may rely on a first frame.
    const std::optional<TextureLayerChunk>& layer = record.layers[layers[type]];
    return layer && !layer->frameNames.empty() ? &*layer : nullptr;
}

QM_MaterialLayout buildMaterial(P_Material& material, const QMMaterialChunk& record,
                                QM_MaterialCallback* callback) {
    // The layout is copied out of the Builder before that is gone.
    return Builder(material, record).build(callback);
}

} // namespace QM2
