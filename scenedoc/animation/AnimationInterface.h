/*
 * Forwards to the KV_Animation that the implementing class supplies through animation(), and
 * stores nothing itself.
 */
#pragma once

#include "scenedoc/animation/Animation.h"
#include "scenedoc/animation/MeshAnimation.h"

// The keyframes and animations of a mesh entity, as the editor reaches them.
class KV_AnimationInterface {
public:
    virtual ~KV_AnimationInterface() = default;
    // Returns a reference, so a static mesh needs a KV_Animation too; its accessors for keyframes
    // and animations then return null.
    virtual KV_Animation& animation() = 0;
    virtual const KV_Animation& animation() const = 0;

    // The object must also be a KV_LevelEntity, or the cast yields null and a found keyframe has
    // no entity to place.
    void gotoKeyframe(const std::string& name);
    bool addKeyframe(const std::string& name);
    void moveKeyframes(const KV_Animation::PlaceOf& placeOf) { animation().moveKeyframes(placeOf); }
    void transformKeyframes(const M_Matrix4x3d& m) { animation().transformKeyframes(m); }
    KV_MeshAnimations* accessAnimations() { return animation().accessAnimations(); }
    const KV_MeshAnimations* getAnimations() const { return animation().getAnimations(); }
    KV_Keyframes* accessKeyframes() { return animation().accessKeyframes(); }
    const KV_Keyframes* getKeyframes() const { return animation().getKeyframes(); }
    const std::string& getCurrentKeyframe() const { return animation().getCurrentKeyframe(); }
    const std::string& getDefaultKeyframe() const { return animation().getDefaultKeyframe(); }
    const std::string& getLightingKeyframe() const { return animation().getLightingKeyframe(); }
    // Takes ownership and destroys the previous set, so pointers got from accessKeyframes before
    // the call no longer hold.
    void setKeyframes(std::unique_ptr<KV_Keyframes> keyframes) {
        animation().setKeyframes(std::move(keyframes));
    }
    void setAnimations(std::unique_ptr<KV_MeshAnimations> animations) {
        animation().setAnimations(std::move(animations));
    }
    // Stores the name without looking it up or moving the entity, unlike gotoKeyframe.
    void setCurrentKeyframe(const std::string& name) { animation().setCurrentKeyframe(name); }
    void setDefaultKeyframe(const std::string& name) { animation().setDefaultKeyframe(name); }
    void setLightingKeyframe(const std::string& name) { animation().setLightingKeyframe(name); }
};
