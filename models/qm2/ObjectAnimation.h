#pragma once

#include "models/qm2/BoneHandle.h"
#include "models/qm2/MaterialManager.h"
#include "models/qm2/ObjectAnimationSlot.h"
#include "models/qm2/VirtualObject.h"

#include <cfloat>
#include <initializer_list>

class R_Script;

namespace QM2 {

class QM_MeshCallback;
struct MeshChunk;
struct QM_GeometryKeys;

// These hear of what happens while models load.
class QM_MeshParentNotFoundCallback {
public:
    virtual ~QM_MeshParentNotFoundCallback() = default;
    // The mesh belongs to no other yet; without this callback it stays so.
    virtual void operator()(P_VirtualObject* mesh, const R_String& parentName) = 0;
};
class QM_ObjectKeyframeAnimationCallback {
public:
    virtual ~QM_ObjectKeyframeAnimationCallback() = default;
    // An animation for which the model has no mesh, as those of lights are. Without this callback they are
    // left out, and a file that has no others is an error.
    virtual void operator()(int index, QM_KeyframeAnimation* animation) = 0;
};
class QM_LoadMeshCallback {
public:
    virtual ~QM_LoadMeshCallback() = default;
    virtual bool operator()(const MeshChunk& record) = 0; // false leaves the mesh out
};
class QM_MeshLoadedCallback {
public:
    virtual ~QM_MeshLoadedCallback() = default;
    virtual void operator()(P_VirtualObject* mesh, const MeshChunk& record) = 0;
};

// A model of rigid meshes that hang on each other and move by animations.
//
//     R_Script script("hero.qm");
//     QM2::QM_ObjectAnimation hero(&script, "hero", nullptr, true);
//     hero.addTo(&scene);
//     hero.animateObject(1, seconds, nullptr);
class QM_ObjectAnimation : public QM_VirtualObject {
public:
    // Each constructor has its construct(), which first releases what the object held; when it fails, the
    // object is empty. Without a mesh callback the meshes are the object's own; with visibility, animations
    // may hide them.
    QM_ObjectAnimation() = default;
    QM_ObjectAnimation(R_Script* script, const char* block, QM_MeshCallback* callback, bool withVisibility) {
        construct(script, block, callback, withVisibility);
    }
    QM_ObjectAnimation(R_Script* script, int block, QM_MeshCallback* callback, bool withVisibility) {
        construct(script, block, callback, withVisibility);
    }
    // From files alone; the animation gets the index 0. It may be null.
    QM_ObjectAnimation(const char* modelFile, const char* animationFile, QM_MeshCallback* callback,
                       bool withVisibility) {
        construct(modelFile, animationFile, callback, withVisibility);
    }
    QM_ObjectAnimation(const QM_ObjectAnimation& other) : QM_VirtualObject() { construct(other, nullptr); }
    ~QM_ObjectAnimation() override { QM_ObjectAnimation::destruct(); }

    void construct(R_Script* script, const char* block, QM_MeshCallback* callback, bool withVisibility);
    void construct(R_Script* script, int block, QM_MeshCallback* callback, bool withVisibility);
    void construct(const char* modelFile, const char* animationFile, QM_MeshCallback* callback,
                   bool withVisibility);
    // A copy, with materials of those names from the manager when there is one. It shares the animations.
    void construct(const QM_ObjectAnimation& other, const QM_MaterialManager* materials);
    void destruct();
    bool isConstructed() const { return m_constructed; }

    const char* getObjectType() const override { return "QM_ObjectAnimation"; }
    void dump(bool withChildren) const override;

    static void setMeshParentNotFoundCallback(QM_MeshParentNotFoundCallback* c) { sm_meshParentNotFound = c; }
    static void setKeyframeAnimationCallback(QM_ObjectKeyframeAnimationCallback* c) {
        sm_keyframeAnimation = c;
    }
    static void setMeshLoadedCallback(QM_MeshLoadedCallback* callback) { sm_meshLoaded = callback; }
    static void setLoadMeshCallback(QM_LoadMeshCallback* callback) { sm_loadMesh = callback; }
    static QM_MeshParentNotFoundCallback* getMeshParentNotFoundCallback() { return sm_meshParentNotFound; }
    static QM_ObjectKeyframeAnimationCallback* getKeyframeAnimationCallback() { return sm_keyframeAnimation; }
    static QM_MeshLoadedCallback* getMeshLoadedCallback() { return sm_meshLoaded; }
    static QM_LoadMeshCallback* getLoadMeshCallback() { return sm_loadMesh; }

    // --- meshes
    void addMesh(P_VirtualObject* mesh); // the object owns it from now on
    unsigned getTotalMeshes() const override { return unsigned(m_meshes.size()); }
    P_VirtualObject* getMesh(unsigned index) const override {
        return index < m_meshes.size() ? m_meshes[index].get() : nullptr;
    }
    // Below zero when there is none. Letter case counts only where it tells two apart.
    int findMesh(const R_String& name) const;
    int findMeshCaseSensitive(const R_String& name) const;
    P_VirtualObject* getMeshByName(const R_String& name) const { return getMesh(unsigned(findMesh(name))); }
    P_VirtualObject* getMeshByNameCaseSensitive(const R_String& name) const {
        return getMesh(unsigned(findMeshCaseSensitive(name)));
    }
    QM_BoneHandle getBoneHandle(const char* name) override;

    // --- materials
    QM_MaterialManager* getMaterialManager() const { return m_materials.get(); }
    void loadMaterials(const char* modelFile); // takes the place of those that it has
    static void loadMaterials(QM_MaterialManager* materials, const char* modelFile);
    // The meshes show the materials of the same names. The object keeps a copy of the manager.
    void remapMaterials(const QM_MaterialManager* materials);
    void uploadTextures() override { m_materials->addToTextureMemory(); }

    // --- animations. Those of a script's block come beside the ones that are there, or in their place.
    void appendAnimations(R_Script* script, const char* block, bool withVisibility);
    void appendAnimations(R_Script* script, int block, bool withVisibility);
    void appendAnimations(const char* scriptFile, const char* block, bool withVisibility);
    void appendSingleAnimation(int index, const R_String& fileName, bool withVisibility);
    // False when the model has no such mesh. The index must be there.
    bool insertAnimation(const char* target, int index, QM_KeyframeAnimation* animation);
    void deleteAnimation(int index) { m_animations.erase(index); }
    void deleteAnimation(const char* target, int index);
    // Plays what another model with the same meshes has under the index.
    void shareAnimation(int index, const QM_ObjectAnimation* other);
    const QM_ObjectAnimationSlot* getAnimation(int index) const; // null when there is none
    QM_ObjectAnimationSlot* accessAnimation(int index);

    unsigned getTotalAnimations() const override { return unsigned(m_animations.size()); }
    int getMaximumAnimationIndex() const override {
        return m_animations.empty() ? -1 : m_animations.rbegin()->first;
    }
    bool isValidAnimation(int index) const override { return getAnimation(index); }
    unsigned getAnimationFrames(int index) const override;
    float getAnimationLength(int index) const override;
    float getAnimationFPS(int index) const override;
    void setAnimationFPS(int index, float fps) override;
    unsigned getAnimationLoopToFrame(int index) const override;
    float getAnimationLoopToTime(int index) const override;

    bool animateObject(int index, float time, QM_BoneGroupHandle* group) override;
    bool animateObjectFrame(int index, float frame, QM_BoneGroupHandle* group) override;
    // Moves the meshes that the animation has a part of the way from where they are.
    virtual bool subAnimateObject(int index, float time, float weight);
    void freezeAnimationState(QM_ObjectAnimationState* state, QM_BoneGroupHandle* group) override;
    void restoreAnimationState(QM_ObjectAnimationState* state) override;

    bool crossAnimateObject(QM_ObjectAnimationState* state, float weight, int a, float timeA, float weightA,
                            int b, float timeB, float weightB, QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(QM_ObjectAnimationState* first, float weight, QM_ObjectAnimationState* second,
                            const QM_BoneHandle& root, QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(QM_ObjectAnimationState* first, float weight, QM_ObjectAnimationState* second,
                            QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(QM_ObjectAnimationState* state, float weight, int index, float time,
                            QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(int a, float timeA, float weightA, int b, float timeB, float weightB, int c,
                            float timeC, QM_BoneGroupHandle* group) override;
    bool crossAnimateObject(int a, float timeA, float weightA, int b, float timeB,
                            QM_BoneGroupHandle* group) override;
    bool crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int a, float frameA,
                                 float weightA, int b, float frameB, float weightB,
                                 QM_BoneGroupHandle* group) override;
    bool crossAnimateObjectFrame(QM_ObjectAnimationState* state, float weight, int index, float frame,
                                 QM_BoneGroupHandle* group) override;
    bool crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB, float weightB,
                                 int c, float frameC, QM_BoneGroupHandle* group) override;
    bool crossAnimateObjectFrame(int a, float frameA, float weightA, int b, float frameB,
                                 QM_BoneGroupHandle* group) override;

    // Shows and hides the meshes as the animation has them. False when there is none.
    bool updateVisibility(int index, float time);
    bool updateVisibilityFrame(int index, float frame);

    // --- bounds. Those given by hand take the place of the ones that the core works out.
    float getBoundingRadius() override;
    const M_Vector3& getBoundingBoxMin() override;
    const M_Vector3& getBoundingBoxMax() override;
    bool isInsideViewVolume(P_Camera* camera) override;
    void setUseManualBoundingSphere(bool use) {
        m_useSphere = use;
        setFlag(VISIBLE, true); // until the bounds that are left hide it again
    }
    void setUseManualBoundingBox(bool use) {
        m_useBox = use;
        setFlag(VISIBLE, true);
    }
    bool getUseManualBoundingSphere() const { return m_useSphere; }
    bool getUseManualBoundingBox() const { return m_useBox; }
    void setManualBoundingSphereRadius(float radius) { m_radius = radius; }
    void setManualBoundingBoxMin(const M_Vector3& minimum) { m_boxMin = minimum; }
    void setManualBoundingBoxMax(const M_Vector3& maximum) { m_boxMax = maximum; }
    float getManualBoundingSphereRadius() const { return m_radius; }
    const M_Vector3& getManualBoundingBoxMin() const { return m_boxMin; }
    const M_Vector3& getManualBoundingBoxMax() const { return m_boxMax; }

    // --- animated textures
    bool isValidTextureAnimationSet(const R_String& set) const override;
    bool isValidTextureAnimation(const R_String& set, int member) const override;
    unsigned getTotalTextureAnimationSets() const override;
    unsigned getTotalTextureAnimations(const R_String& set) const override;
    unsigned getTextureAnimationFrames(const R_String& set, int member) const override;
    float getTextureAnimationLength(const R_String& set, int member) const override;
    float getTextureAnimationFPS(const R_String& set, int member) const override;
    void setTextureAnimationFPS(const R_String& set, int member, float fps) override;
    bool animateTexture(const R_String& set, float time) override;
    bool animateTextureFrame(const R_String& set, float frame) override;

protected:
    bool executeAlways() override;

private:
    struct Part;

    template <class Build> void build(Build&& build);
    void loadModel(const R_String& modelFile, QM_MeshCallback* callback);
    void setBounds(const QM_GeometryKeys& keys);
    void loadAnimations(R_Script& script, bool withVisibility);
    void loadAnimation(int index, const R_String& fileName, bool withVisibility, const R_Script* script);
    bool blend(std::initializer_list<Part> parts, const QM_BoneGroupHandle* group, Interpolation mode);

    static QM_MeshParentNotFoundCallback* sm_meshParentNotFound;
    static QM_ObjectKeyframeAnimationCallback* sm_keyframeAnimation;
    static QM_MeshLoadedCallback* sm_meshLoaded;
    static QM_LoadMeshCallback* sm_loadMesh;

    std::unique_ptr<QM_MaterialManager> m_materials = std::make_unique<QM_MaterialManager>();
    std::vector<std::unique_ptr<P_VirtualObject>> m_meshes;
    std::map<R_StringI, int> m_meshesByName;
    std::map<R_String, int> m_meshesByExactName;
    std::map<int, QM_ObjectAnimationSlot> m_animations;
    Interpolation m_crossMode = Interpolation::Linear;
    bool m_constructed = false;

    bool m_useSphere = false, m_useBox = false;
    float m_radius = FLT_MAX;
    M_Vector3 m_boxMin{FLT_MAX, FLT_MAX, FLT_MAX}, m_boxMax = m_boxMin;
};

} // namespace QM2
