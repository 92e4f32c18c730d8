#pragma once

#include "models/qm2/MaterialLayout.h"
#include "models/qm2/Texture.h"

#include <memory>

class P_Material;
class P_PrimitiveInstance;

namespace QM2 {

// May change materials while they are built.
class QM_MaterialCallback {
public:
    virtual ~QM_MaterialCallback() = default;
    // When the material is ready.
    virtual void operator()(P_Material* /*material*/, const QMMaterialChunk& /*record*/) {}
    // Before it gets its layers.
    virtual void operator()(int& /*textureLayers*/, int& /*coordinateLayers*/,
                            const QMMaterialChunk& /*record*/) {}
};

// A material of a model with its textures, made from the record in the model's file. Copies share the
// engine's material.
class QM_Material {
public:
    enum TextureType {
        Diffuse = QM_MaterialLayout::Diffuse,
        Reflection = QM_MaterialLayout::Reflection,
        Gloss = QM_MaterialLayout::Gloss,
        Specular = QM_MaterialLayout::Specular,
        TextureTypeCount = QM_MaterialLayout::TextureTypeCount
    };

    QM_Material() = default;
    explicit QM_Material(const QMMaterialChunk& record) { construct(record); }
    void construct(const QMMaterialChunk& record);
    void destruct() { *this = {}; }

    // While there is one, every material is built by itself; without, equal ones are copies of the first.
    static void setCallback(QM_MaterialCallback* callback) { sm_callback = callback; }
    static QM_MaterialCallback* getCallback() { return sm_callback; }
    // Forgets the materials that others are copied from.
    static void freeStaticData();

    const R_String& getName() const { return m_name; }
    P_Material* getMaterial() const { return m_material.get(); }
    // Has it shown there, with its texture matrices.
    void applyTo(P_PrimitiveInstance& instance) const;

    bool hasInvisibleGeometry() const { return m_invisibleGeometry; }
    // A plain colour, on texture coordinates that need no values.
    bool hasSolidLayer() const { return m_layout.solidTexture != QM_MaterialLayout::None; }
    int getSolidLayerIndex() const { return m_layout.solidCoordinates; }
    const G_FColor& getSolidColor() const { return m_solidColor; }
    bool hasVertexAlpha() const { return m_hasVertexAlpha; }
    float getVertexAlpha() const { return m_vertexAlpha; }
    int getTextureCoordinateLayerCount() const { return m_layout.coordinateLayers; }

    int getTextureMatrixCount() const { return int(m_layout.textureMatrices.size()); }
    const M_Matrix4& getTextureMatrix(int index) const { return m_layout.textureMatrices[index].second; }
    int getTextureMatrixTextureLayer(int index) const { return m_layout.textureMatrices[index].first; }
    bool hasTextureMatrix(int layer) const;
    void setTextureMatrix(int layer, const M_Matrix4& matrix);

    // The file of one frame; empty when there is none.
    R_String getTextureName(TextureType type, int frame) const;
    int getTextureAnimationFrames(TextureType type) const { return int(m_textures[type].frames.size()); }
    float getTextureAnimationLength(TextureType type) const; // in seconds
    int getTextureAnimationFPS(TextureType type) const { return m_textures[type].frameRate; }
    void setTextureAnimationFPS(TextureType type, int fps) { m_textures[type].frameRate = fps; }
    // False when the material has no such texture.
    bool animateTexture(TextureType type, float seconds);
    bool animateTextureFrame(TextureType type, float frame);

    void addToTextureMemory() const;
    void removeFromTextureMemory() const;

private:
    struct AnimatedTexture {
        std::vector<QM_Texture> frames;
        int frameRate = 0;
        int startFrame = 0;
        bool looping = false;
    };
    static AnimatedTexture loadTexture(const TextureLayerChunk& layer, const TextureLayerChunk* alpha);
    void makeMaterial(const QMMaterialChunk& record);
    void setTextures();

    static QM_MaterialCallback* sm_callback;

    R_String m_name;
    std::shared_ptr<P_Material> m_material;
    std::shared_ptr<P_Map> m_solidMap;
    QM_MaterialLayout m_layout;
    AnimatedTexture m_textures[TextureTypeCount];
    G_FColor m_solidColor;
    float m_vertexAlpha = 1;
    bool m_invisibleGeometry = false, m_hasVertexAlpha = false;
};

} // namespace QM2
