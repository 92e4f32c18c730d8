#pragma once

#include "models/qm2/VertexAnimation.h"
#include "outside/enginecore/scene/LODObject.h"

namespace QM2 {

// One model in several levels of detail, of which the core shows one by the distance of the camera.
template <class Level> class QM_AnimationLODs : public QM_ForwardingObject {
public:
    void destruct();
    bool isConstructed() const { return m_lod != nullptr; }

    P_LODObject* getEngineLODObject() const { return m_lod.get(); }
    int calculateLOD() { return m_lod->calculateLOD(); }
    int getLevelCount() const { return int(m_levels.size()); }
    Level* getLODObject(int level) const { return m_levels[level].get(); }
    Level* getUsedLODObject() const; // null beyond the last distance, and before a scene was drawn

    void loadMaterials(const char* modelFile) {
        for (const auto& level : m_levels) level->loadMaterials(modelFile);
    }
    void remapMaterials(const QM_MaterialManager* materials) {
        for (const auto& level : m_levels) level->remapMaterials(materials);
    }

    // Those of the most detailed level, when they were given by hand.
    float getBoundingRadius() override;
    const M_Vector3& getBoundingBoxMin() override;
    const M_Vector3& getBoundingBoxMax() override;

protected:
    template <class Build> void build(int levels, Build&& build);
    void addLevel(std::unique_ptr<Level> level, float distance);
    // A scene that is just being drawn asks only those that were in it before.
    void linkToScene() override {
        if (m_lod) m_lod->calculateLOD();
    }
    void nameAsCloneOf(const QM_AnimationLODs& other, const char* type);

    Level& usedOrLast() const {
        Level* const used = getUsedLODObject();
        return used ? *used : *m_levels.back();
    }
    QM_VirtualObject& textured() const override { return usedOrLast(); }
    virtual QM_ObjectAnimation* bounded() const = 0; // null while there is nothing

private:
    std::unique_ptr<P_LODObject> m_lod;
    std::vector<std::unique_ptr<Level>> m_levels;
};

// Levels of rigid meshes, which are all animated. Questions go to the one that is shown.
class QM_ObjectAnimationLODs : public QM_AnimationLODs<QM_ObjectAnimation> {
public:
    QM_ObjectAnimationLODs() = default;
    QM_ObjectAnimationLODs(R_Script* script, int levels, const int* blocks, const float* distances,
                           bool withVisibility) {
        construct(script, levels, blocks, distances, withVisibility);
    }
    QM_ObjectAnimationLODs(R_Script* script, int levels, const int* blocks, bool withVisibility) {
        construct(script, levels, blocks, withVisibility);
    }
    QM_ObjectAnimationLODs(const QM_ObjectAnimationLODs& other) : QM_AnimationLODs() { construct(other); }

    // Each level is a block of the script, by its place, and serves up to its distance.
    void construct(R_Script* script, int levels, const int* blocks, const float* distances,
                   bool withVisibility);
    // With the distances that the script tells.
    void construct(R_Script* script, int levels, const int* blocks, bool withVisibility);
    void construct(const QM_ObjectAnimationLODs& other);

    ObjectType getType() const override { return TYPE_OBJECT_ANIMATION_LODS; }
    const char* getObjectType() const override { return "QM_ObjectAnimationLODs"; }

    bool updateVisibility(int index, float time);
    bool updateVisibilityFrame(int index, float frame);

protected:
    QM_VirtualObject& animated() const override { return usedOrLast(); }
    QM_VirtualObject* posed() const override { return getUsedLODObject(); }
    QM_ObjectAnimation* bounded() const override { return isConstructed() ? getLODObject(0) : nullptr; }
};

// Levels of skins on one skeleton, which belongs to the first.
class QM_VertexAnimationLODs : public QM_AnimationLODs<QM_VertexAnimation> {
public:
    QM_VertexAnimationLODs() = default;
    QM_VertexAnimationLODs(R_Script* skeletonScript, int skeletonBlock, int levels, R_Script* skinScript,
                           const int* skinBlocks, const float* distances) {
        construct(skeletonScript, skeletonBlock, levels, skinScript, skinBlocks, distances);
    }
    QM_VertexAnimationLODs(R_Script* skeletonScript, int skeletonBlock, int levels, R_Script* skinScript,
                           const int* skinBlocks) {
        construct(skeletonScript, skeletonBlock, levels, skinScript, skinBlocks);
    }
    QM_VertexAnimationLODs(const QM_ObjectAnimation& skeleton, int levels, R_Script* skinScript,
                           const int* skinBlocks) {
        construct(skeleton, levels, skinScript, skinBlocks);
    }
    QM_VertexAnimationLODs(const QM_VertexAnimationLODs& other) : QM_AnimationLODs() {
        construct(other, nullptr);
    }

    void construct(R_Script* skeletonScript, int skeletonBlock, int levels, R_Script* skinScript,
                   const int* skinBlocks, const float* distances);
    void construct(R_Script* skeletonScript, int skeletonBlock, int levels, R_Script* skinScript,
                   const int* skinBlocks);
    // On a copy of the skeleton, without what hangs on its bones.
    void construct(const QM_ObjectAnimation& skeleton, int levels, R_Script* skinScript,
                   const int* skinBlocks);
    void construct(const QM_VertexAnimationLODs& other, const QM_MaterialManager* materials);

    ObjectType getType() const override { return TYPE_VERTEX_ANIMATION_LODS; }
    const char* getObjectType() const override { return "QM_VertexAnimationLODs"; }

    QM_ObjectAnimation* getSkeleton() const { return getLODObject(0)->getSkeleton(); }
    // Of all levels. They answer for the first.
    bool updateVisibility(int index, float time);
    bool updateVisibilityFrame(int index, float frame);

protected:
    bool executeAlways() override;
    QM_ObjectAnimation* bounded() const override { return isConstructed() ? getSkeleton() : nullptr; }

private:
    void placeSkeleton();
    template <class MakeFirst> void buildSkins(MakeFirst&& makeFirst, int levels, R_Script* skinScript,
                                               const int* skinBlocks, const float* distances);
};

} // namespace QM2
