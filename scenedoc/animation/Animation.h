#pragma once

#include "scenedoc/animation/Keyframes.h"

#include <functional>
#include <memory>
#include <string>

class KV_MeshAnimations;

// The keyframes and animations of one mesh entity. A static mesh has neither.
class KV_Animation {
public:
    static constexpr int KAVRO_ANIMATION_VERSION = 1;

    KV_Animation();
    KV_Animation(const KV_Animation& other);
    KV_Animation& operator=(const KV_Animation& other);
    ~KV_Animation();

    KV_MeshAnimations* accessAnimations() { return m_animations.get(); }
    const KV_MeshAnimations* getAnimations() const { return m_animations.get(); }
    KV_Keyframes* accessKeyframes() { return m_keyframes.get(); }
    const KV_Keyframes* getKeyframes() const { return m_keyframes.get(); }
    const std::string& getCurrentKeyframe() const { return m_currentKeyframe; }
    const std::string& getDefaultKeyframe() const { return m_defaultKeyframe; }
    const std::string& getLightingKeyframe() const { return m_lightingKeyframe; }
    void setKeyframes(std::unique_ptr<KV_Keyframes> keyframes);
    void setAnimations(std::unique_ptr<KV_MeshAnimations> animations);
    void setCurrentKeyframe(const std::string& name) { m_currentKeyframe = name; }
    void setDefaultKeyframe(const std::string& name) { m_defaultKeyframe = name; }
    void setLightingKeyframe(const std::string& name) { m_lightingKeyframe = name; }

    void makeDynamic(KV_LevelEntity* entity); // with a first keyframe where it stands
    void makeStatic(KV_LevelEntity* entity);  // back at its default keyframe
    // Where the entity stands; one of that name stays as it is. False when the mesh is static.
    bool addKeyframe(KV_LevelEntity* entity, const std::string& name);
    void gotoKeyframe(KV_LevelEntity* entity, const std::string& name);
    // Puts each keyframe where the function wants it, and the animations follow.
    using PlaceOf = std::function<M_Matrix4x3d(const std::string& name, const M_Matrix4x3d& old)>;
    void moveKeyframes(const PlaceOf& placeOf);
    void transformKeyframes(const M_Matrix4x3d& matrix);

    void loadAnimations(R_MemoryFile& file);
    void saveAnimations(R_MemoryFile& file) const;

private:
    std::unique_ptr<KV_Keyframes> m_keyframes; // outlive the animations, which refer to them
    std::unique_ptr<KV_MeshAnimations> m_animations;
    std::string m_currentKeyframe, m_defaultKeyframe, m_lightingKeyframe;
};
