/*
 * Holds the keyframes and the mesh animations of an entity together, since the animations point
 * into the keyframe set without owning it. Whatever replaces either container has to hand the
 * animations the new pointer, and old animations must go before the keyframes they refer to.
 * Placements travel from the entity into a keyframe, and from there as copies into the animations,
 * so moved keyframes need updateKeyframes afterwards. Loading builds both containers aside and
 * swaps them in at the end.
 */
#include "scenedoc/animation/Animation.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/LevelEntity.h"

#include <vector>

KV_Animation::KV_Animation() = default;
// Defined here because the header merely declares KV_MeshAnimations, and unique_ptr needs the
// complete type to delete it.
KV_Animation::~KV_Animation() = default;

KV_Animation::KV_Animation(const KV_Animation& other) { *this = other; }

KV_Animation& KV_Animation::operator=(const KV_Animation& other) {
    if (this == &other) return *this;
    // A container is replaced when one side lacks it; otherwise the elements are copied in place
    // and the container keeps its address.
    if (!other.m_keyframes || !m_keyframes)
        setKeyframes(other.m_keyframes ? std::make_unique<KV_Keyframes>() : nullptr);
    if (m_keyframes) m_keyframes->copyElements(*other.m_keyframes);
    if (!other.m_animations || !m_animations)
        setAnimations(other.m_animations ? std::make_unique<KV_MeshAnimations>(nullptr) : nullptr);
    if (m_animations) {
        m_animations->copyElements(*other.m_animations);
        // Copying an animation also copies its pointer to the other object's keyframes, so it must
        // be turned back to our own.
        m_animations->setKeyframes(m_keyframes.get());
    }
    m_currentKeyframe = other.m_currentKeyframe;
    m_defaultKeyframe = other.m_defaultKeyframe;
    m_lightingKeyframe = other.m_lightingKeyframe;
    return *this;
}

void KV_Animation::setKeyframes(std::unique_ptr<KV_Keyframes> keyframes) {
    // Comes first, as the next line destroys the old set that the animations still point to.
    if (m_animations) m_animations->setKeyframes(keyframes.get());
    m_keyframes = std::move(keyframes);
}

void KV_Animation::setAnimations(std::unique_ptr<KV_MeshAnimations> animations) {
    m_animations = std::move(animations);
    if (m_animations) m_animations->setKeyframes(m_keyframes.get());
}

void KV_Animation::makeDynamic(KV_LevelEntity* entity) {
    if (!m_keyframes) m_keyframes = std::make_unique<KV_Keyframes>();
    if (!m_animations) m_animations = std::make_unique<KV_MeshAnimations>(m_keyframes.get());
    // In an empty set this gives Keyframe_0; if that name is taken, Keyframe_1 is tried next.
    m_currentKeyframe = m_keyframes->getNextUniqueName("Keyframe_");
    m_defaultKeyframe = m_lightingKeyframe = m_currentKeyframe;
    addKeyframe(entity, m_currentKeyframe);
}

void KV_Animation::makeStatic(KV_LevelEntity* entity) {
    // Needs the keyframes, so it runs before they are dropped. If the default name is unknown, the
    // entity stays where it is.
    gotoKeyframe(entity, m_defaultKeyframe);
    m_animations.reset();
    m_keyframes.reset();
    m_currentKeyframe.clear();
    m_defaultKeyframe.clear();
    m_lightingKeyframe.clear();
}

bool KV_Animation::addKeyframe(KV_LevelEntity* entity, const std::string& name) {
    if (!m_keyframes) return false;
    std::unique_ptr<KV_Keyframe> keyframe = m_keyframes->allocate();
    keyframe->setMatrix(entity);
    m_keyframes->insert(name, std::move(keyframe));
    return true;
}

void KV_Animation::gotoKeyframe(KV_LevelEntity* entity, const std::string& name) {
    const KV_Keyframe* keyframe = m_keyframes ? m_keyframes->find(name) : nullptr;
    // An unknown name changes neither the entity nor the current name.
    if (!keyframe) return;
    const M_Matrix4x3d placement = keyframe->getMatrix();
    entity->setPosition(placement.translation);
    entity->setRotation(placement.rotation);
    m_currentKeyframe = name;
}

void KV_Animation::moveKeyframes(const PlaceOf& placeOf) {
    if (!m_keyframes) return;
    for (const auto& [name, keyframe] : *m_keyframes)
        keyframe->setMatrix(placeOf(name, keyframe->getMatrix()));
    // The animations hold their own copies of the end matrices, which would otherwise stay at the
    // old places.
    if (m_animations) m_animations->updateKeyframes();
}

void KV_Animation::transformKeyframes(const M_Matrix4x3d& matrix) {
    moveKeyframes([&](const std::string&, const M_Matrix4x3d& old) { return old * matrix; });
}

void KV_Animation::loadAnimations(R_MemoryFile& file) {
    auto keyframes = std::make_unique<KV_Keyframes>();
    auto animations = std::make_unique<KV_MeshAnimations>(keyframes.get());
    R_MemoryFile::Chunk chunk = file.peekChunk();
    R_MemoryFile& data = chunk.isValid() ? chunk : file; // older files have no chunk
    KV_noteVersion(chunk, KAVRO_ANIMATION_VERSION);
    file.skipChunk();

    // The containers sit in a block of their own, byte count first, with the keyframes ahead of
    // the animations as saveAnimations writes them.
    std::vector<std::uint8_t> bytes(data.readCount<unsigned>());
    data.read(bytes.data(), static_cast<unsigned>(bytes.size()));
    R_MemoryFile stream(bytes.data(), static_cast<unsigned>(bytes.size()), false);
    stream.setFilename(file.getFilename());
    keyframes->load(stream);
    animations->load(stream);

    data >> m_currentKeyframe >> m_defaultKeyframe;
    // Stands in for a missing lighting name: when the chunk names Keyframe_3 but no such keyframe
    // was loaded, the default is kept.
    m_lightingKeyframe = m_defaultKeyframe;
    if (chunk.isValid()) {
        std::string lighting;
        data >> lighting;
        if (keyframes->find(lighting)) m_lightingKeyframe = lighting;
    }
    animations->updateKeyframes();
    // The old animations go before the old keyframes. The new ones stay linked, because moving a
    // unique_ptr leaves the set at its address.
    m_animations = std::move(animations);
    m_keyframes = std::move(keyframes);
}

void KV_Animation::saveAnimations(R_MemoryFile& file) const {
    // A mesh that an undo step has made dynamic again may lack them.
    const KV_Keyframes noKeyframes;
    // An empty container still writes its count of zero, so the loader finds both in their places.
    const KV_MeshAnimations noAnimations(nullptr);
    R_MemoryFile stream(8192u);
    (m_keyframes ? *m_keyframes : noKeyframes).save(stream);
    (m_animations ? *m_animations : noAnimations).save(stream);
    file.createChunk(0, KAVRO_ANIMATION_VERSION);
    file << stream.getSize();
    file.write(stream.getAddress(), stream.getSize());
    file << m_currentKeyframe << m_defaultKeyframe << m_lightingKeyframe;
    file.closeChunk();
}
