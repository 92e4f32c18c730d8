#pragma once

#include "models/qm2/ForwardingObject.h"
#include "models/qm2/ObjectAnimation.h"
#include "models/qm2/Skin.h"

#include <memory>

namespace QM2 {

// A skin on bones: a skeleton, whose meshes are the bones and are never drawn, and a skin, whose vertices
// follow them. Animations go to the skeleton, textures and materials to the skin. Several models may share a
// skeleton and then move alike.
class QM_VertexAnimation : public QM_ForwardingObject {
public:
    using Skin = QM_Skin;

    // Each constructor has its construct(), which first releases what the object held; when it fails, the
    // object is empty. Blocks are those of model scripts, by name or by their place in the script's current
    // block.
    QM_VertexAnimation() = default;
    template <class First, class... Others>
    requires(sizeof...(Others) > 0) explicit QM_VertexAnimation(First&& first, Others&&... others) {
        construct(std::forward<First>(first), std::forward<Others>(others)...);
    }
    QM_VertexAnimation(const QM_VertexAnimation& other) : QM_ForwardingObject() { construct(other, nullptr); }

    void construct(const char* scriptFile, const char* skeletonBlock, const char* skinBlock);
    void construct(R_Script* script, const char* skeletonBlock, const char* skinBlock);
    void construct(R_Script* skeletonScript, const char* skeletonBlock, R_Script* skinScript,
                   const char* skinBlock);
    void construct(R_Script* skeletonScript, int skeletonBlock, R_Script* skinScript, int skinBlock);
    void construct(const char* skeletonFile, const char* skeletonBlock, const char* skinFile,
                   const char* skinBlock);
    // Copies. Materials of those names come from the manager when there is one.
    void construct(const QM_VertexAnimation& other, const QM_MaterialManager* materials);
    void construct(const QM_ObjectAnimation* skeleton,
                   const QM_ObjectAnimation* skin); // the skin follows no bones
    void construct(const QM_ObjectAnimation& skeleton, R_Script* skinScript, int skinBlock);
    // On the skeleton of another model.
    void construct(QM_VertexAnimation* skeletonOwner, R_Script* skinScript, int skinBlock);
    void construct(QM_VertexAnimation* skeletonOwner, const QM_VertexAnimation& skinSource,
                   const QM_MaterialManager* materials);
    void destruct();
    bool isConstructed() const { return m_skin != nullptr; }

    const char* getObjectType() const override { return "QM_VertexAnimation"; }
    void dump(bool withChildren) const override;

    QM_ObjectAnimation* getSkeleton() const { return m_skeleton.get(); }
    QM_ObjectAnimation* getSkin() const { return m_skin.get(); }
    const Skin* getSkinData() const { return m_skinData.get(); } // null for a skin that follows no bones

    // From a mesh of the skin as it was modelled to where each bone holds it now, in the mesh's space.
    unsigned getBoneMatrixCount() const { return m_skeleton ? m_skeleton->getTotalMeshes() : 0; }
    const M_Matrix4x3& getBoneMatrix(unsigned bone, unsigned skinMesh = 0) const {
        return m_boneMatrices[skinMesh * getBoneMatrixCount() + bone];
    }
    // The scene does this each frame for what is seen.
    void updateBoneMatrices();

    bool updateVisibility(int index, float time) { return m_skin->updateVisibility(index, time); }
    bool updateVisibilityFrame(int index, float frame) { return m_skin->updateVisibilityFrame(index, frame); }
    void loadMaterials(const char* modelFile) { m_skin->loadMaterials(modelFile); }
    void remapMaterials(const QM_MaterialManager* materials) { m_skin->remapMaterials(materials); }

    // Those given by hand for the skin, else for the skeleton.
    float getBoundingRadius() override;
    const M_Vector3& getBoundingBoxMin() override;
    const M_Vector3& getBoundingBoxMax() override;

protected:
    bool executeAlways() override;

private:
    template <class Build> void build(Build&& build);
    void takeSkeleton(std::shared_ptr<QM_ObjectAnimation> skeleton);
    void takeSkin(std::unique_ptr<QM_ObjectAnimation> skin);
    void loadSkin(R_Script& script, int block);
    void copySkin(const QM_VertexAnimation& source, const QM_MaterialManager* materials);
    void setUpBones();
    QM_ObjectAnimation* withManual(bool (QM_ObjectAnimation::*bounds)() const) const;

    std::shared_ptr<QM_ObjectAnimation> m_skeleton;
    std::unique_ptr<Skin> m_skinData;
    std::unique_ptr<QM_ObjectAnimation> m_skin;
    // For each mesh of the skin, one of each bone. Copies share the first ones, which never change.
    std::shared_ptr<const std::vector<M_Matrix4x3>> m_inverseBindMatrices;
    std::vector<M_Matrix4x3> m_boneMatrices;
    // For each bone, the one that it hangs on, when that comes before it.
    std::vector<int> m_parents;
};

} // namespace QM2
