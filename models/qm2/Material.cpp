/*
 * Turns a material record into an engine material with its textures, and animates those textures
 * by frame. construct() loads the pictures, has the material built or copied from an equal earlier
 * one, and then sets the textures into the layers that the layout names. Materials built without a
 * callback are kept as templates by name until freeStaticData(). Copies of a QM_Material share the
 * engine's material, so a frame shown through one appears in the others, while frame rates and
 * texture matrices belong to each copy.
 */
#include "models/qm2/Material.h"

#include "bedrock/Random.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/PrimitiveInstance.h"
#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/Material.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

namespace QM2 {

QM_MaterialCallback* QM_Material::sm_callback = nullptr;

namespace {

struct Template {
    QMMaterialChunk record;
    bool highlights; // depend on the device
    P_Material material;
    QM_MaterialLayout layout;
};

std::multimap<R_String, Template>& templates() {
    static std::multimap<R_String, Template> templates; // by name, of which few are alike
    return templates;
}

// One for all materials, while any has a solid layer of the colour.
std::shared_ptr<P_Map> getSolidMap(const G_Color& color) {
    static std::map<std::array<std::uint8_t, 3>, std::weak_ptr<P_Map>> all;
    // The entry outlives its map: once the last user is gone lock() gives null and the map is made
    // anew in the same place.
    std::weak_ptr<P_Map>& shared = all[{color.r, color.g, color.b}];
    std::shared_ptr<P_Map> map = shared.lock();
    if (map) return map;
    const P_DriverCaps& caps = P_Driver::m_initializedDriver->getDriverCaps();
    G_Image plain(std::max(caps.minimumTextureWidth, 1), std::max(caps.minimumTextureHeight, 1));
    std::fill_n(plain.getPixels(), plain.getWidth() * plain.getHeight(), color);
    map = std::make_shared<P_Map>(&plain, nullptr);
    map->validate();
    shared = map;
    return map;
}

} // namespace

void QM_Material::freeStaticData() { templates().clear(); }

void QM_Material::construct(const QMMaterialChunk& record) {
    // Built apart and moved over at the end, so an exception on the way leaves the old material
    // whole.
    QM_Material made;
    made.m_name = record.name;
    made.m_invisibleGeometry = record.invisibleGeometry;
    made.m_solidColor = record.diffuse;
    made.m_hasVertexAlpha = record.vertexAlpha;
    if (record.vertexAlpha) made.m_vertexAlpha = record.vertexAlphaValue;

    const std::optional<TextureLayerChunk>& opacity = record.layers[QMMaterialChunk::OpacityLayer];
    for (int type = 0; type < TextureTypeCount; ++type)
        if (const auto* const layer = getTextureLayer(record, QM_MaterialLayout::TextureType(type)))
            made.m_textures[type] = loadTexture(*layer, type == Diffuse && opacity ? &*opacity : nullptr);
    // The textures come first, since makeMaterial() looks at the specular frames, and
    // setTextures() needs the layout it fills in.
    made.makeMaterial(record);
    made.setTextures();
    if (sm_callback) (*sm_callback)(made.m_material.get(), record);
    *this = std::move(made);
}

void QM_Material::makeMaterial(const QMMaterialChunk& record) {
    const bool highlights = !m_textures[Specular].frames.empty();
    const auto [first, last] = templates().equal_range(record.name);
    const auto found = std::find_if(first, last, [&](const auto& entry) {
        // The same record can give another layout on another device. A template with a specular
        // layer, used where no specular frames were loaded, would make setTextures() take the
        // front of an empty list.
        return entry.second.highlights == highlights && entry.second.record == record;
    });
    if (!sm_callback && found != last) {
        // A copy, since each material later gets textures and animation frames of its own.
        m_material = std::make_shared<P_Material>(found->second.material);
        m_layout = found->second.layout;
        return;
    }
    m_material = std::make_shared<P_Material>();
    m_layout = buildMaterial(*m_material, record, sm_callback);
    // What a callback changed is for its program alone.
    if (!sm_callback) templates().emplace(record.name, Template{record, highlights, *m_material, m_layout});
}

void QM_Material::setTextures() {
    for (int type = 0; type < TextureTypeCount; ++type)
        if (m_layout.textures[type] != QM_MaterialLayout::None)
            m_material->setTexture(m_layout.textures[type], m_textures[type].frames.front().getMap());
    if (!hasSolidLayer()) return;
    // Held here as well, because the shared table keeps only a weak pointer and the engine is
    // given a bare one.
    m_solidMap = getSolidMap(m_layout.solidColor);
    m_material->setTexture(m_layout.solidTexture, m_solidMap.get());
}

// An alpha of fewer frames goes on with its last one.
QM_Material::AnimatedTexture QM_Material::loadTexture(const TextureLayerChunk& layer,
                                                      const TextureLayerChunk* alpha) {
    AnimatedTexture texture;
    const std::size_t alphaFrames = alpha ? alpha->frameNames.size() : 0;
    for (std::size_t i = 0; i < layer.frameNames.size(); ++i) {
        QM_Texture::CreateInfo info{layer.frameNames[i], "", std::max(layer.mipmapMode, 0)};
        if (alphaFrames) info.alphaFileName = alpha->frameNames[std::min(i, alphaFrames - 1)];
        texture.frames.emplace_back(info);
    }
    // Three pictures A B C become A B C C B A, so both ends show for two frames.
    if (layer.endCondition == TextureLayerChunk::PingPong)
        for (std::size_t i = layer.frameNames.size(); i--;)
            texture.frames.push_back(QM_Texture(texture.frames[i]));
    texture.looping = layer.endCondition != TextureLayerChunk::Hold;
    texture.frameRate = layer.playbackRate;
    // The remainder needs at least one frame, which getTextureLayer() guarantees. A start beyond
    // the last frame is brought into range in animateTextureFrame().
    texture.startFrame = layer.randomStartFrame ? R_rand() % int(texture.frames.size()) : layer.startFrame;
    return texture;
}

void QM_Material::applyTo(P_PrimitiveInstance& instance) const {
    instance.setMaterial(m_material.get());
    instance.setSorting(m_material->needsSorting());
    for (const auto& [layer, matrix] : m_layout.textureMatrices) instance.setTextureMatrix(layer, matrix);
}

bool QM_Material::hasTextureMatrix(int layer) const {
    return std::any_of(m_layout.textureMatrices.begin(), m_layout.textureMatrices.end(),
                       [=](const auto& entry) { return entry.first == layer; });
}

void QM_Material::setTextureMatrix(int layer, const M_Matrix4& matrix) {
    for (auto& entry : m_layout.textureMatrices)
        if (entry.first == layer) return void(entry.second = matrix);
    m_layout.textureMatrices.emplace_back(layer, matrix);
}

R_String QM_Material::getTextureName(TextureType type, int frame) const {
    const std::vector<QM_Texture>& frames = m_textures[type].frames;
    return frame >= 0 && frame < int(frames.size()) ? frames[frame].getFilename() : R_String();
}

float QM_Material::getTextureAnimationLength(TextureType type) const {
    const int frameRate = getTextureAnimationFPS(type);
    // Three pictures in ping-pong at 15 frames per second make 6 / 15 = 0.4 seconds. A rate of 0
    // gives 0 rather than a division.
    return frameRate ? float(getTextureAnimationFrames(type)) / float(frameRate) : 0;
}

bool QM_Material::animateTexture(TextureType type, float seconds) {
    // Cut off before the rounding below: 0.37 seconds at 10 per second are 3.7, which shows frame
    // 3, not 4.
    return animateTextureFrame(type, std::trunc(float(getTextureAnimationFPS(type)) * seconds));
}

bool QM_Material::animateTextureFrame(TextureType type, float frame) {
    const AnimatedTexture& texture = m_textures[type];
    const int layer = m_layout.textures[type];
    // A texture may be loaded and still have no layer, such as the reflection of a material made
    // by buildHighlights().
    if (texture.frames.empty() || layer == QM_MaterialLayout::None || !std::isfinite(frame)) return false;
    const long long count = (long long)texture.frames.size();
    // Beyond this a float tells no single frames.
    long long shown = texture.startFrame + std::llround(std::clamp(frame, -1e9f, 1e9f));
    if (shown >= count && !texture.looping) shown = count - 1;
    // With 4 frames from frame 1, asking for 5 gives 6: looping shows 6 % 4 = 2, holding stays at
    // 3. Asking for -3 gives -2, and the added count makes that 2.
    shown = (shown % count + count) % count;
    m_material->setTexture(layer, texture.frames[shown].getMap());
    return true;
}

void QM_Material::addToTextureMemory() const {
    for (const AnimatedTexture& texture : m_textures)
        for (const QM_Texture& frame : texture.frames) frame.addToTextureMemory();
}
void QM_Material::removeFromTextureMemory() const {
    for (const AnimatedTexture& texture : m_textures)
        for (const QM_Texture& frame : texture.frames) frame.removeFromTextureMemory();
}

} // namespace QM2
