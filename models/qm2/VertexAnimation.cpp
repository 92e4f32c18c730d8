/*
 * Joins a skeleton, whose meshes serve as bones, to a skin, and works out the matrices that carry
 * the skin's vertices along. The construct overloads lead to build, which empties the object,
 * takes a skeleton and then a skin, and measures how they fit. From then on executeAlways renews
 * the matrices, and the skin's meshes read them through pointers into m_boneMatrices. A skeleton
 * may be shared by several of these objects, but it hangs under one parent at a time, and another
 * takes it over when that one lets go.
 */
#include "models/qm2/VertexAnimation.h"

#include "bedrock/Script.h"
#include "bedrock/System.h"
#include "models/qm2/Exceptions.h"
#include "models/qm2/ModelScript.h"
#include "models/qm2/ObjectAnimationState.h"
#include "models/qm2/SkinMeshCallback.h"
#include "outside/enginecore/scene/Scene.h"

#include <unordered_map>

namespace QM2 {

// --- building

template <class Build> void QM_VertexAnimation::build(Build&& build) {
    const R_MemoryScope scope("QM Memory Container");
    // The old parts go before the new ones are made. A caller that builds from parts of this same
    // object must therefore hold or copy them beforehand.
    destruct();
    try {
        build();
        // Needs both the skeleton and the skin, so each build step has to take the two.
        setUpBones();
        // It may be drawn before the scene asks it. A skin that follows no bones keeps this pose.
        updateBoneMatrices();
        // What can be seen of the model is told by hand or not at all.
        setFlag(SPHERE_TEST, withManual(&QM_ObjectAnimation::getUseManualBoundingSphere));
        setFlag(BOX_TEST, withManual(&QM_ObjectAnimation::getUseManualBoundingBox));
    } catch (...) {
        // A failure at any step leaves an empty object, not a skeleton without its skin.
        destruct();
        throw;
    }
}

void QM_VertexAnimation::destruct() {
    // These lists hold plain pointers to the skin and skeleton, so they are emptied before their
    // targets go. The skin in turn goes before m_boneMatrices, into which its meshes point.
    m_animated.clear();
    m_textured.clear();
    m_skin.reset();
    m_skinData.reset();
    if (m_skeleton && m_skeleton->getParent() == this) m_skeleton->remove(); // others may go on with it
    m_skeleton.reset();
    m_inverseBindMatrices.reset();
    m_boneMatrices.clear();
}

static std::shared_ptr<QM_ObjectAnimation> copySkeleton(const QM_ObjectAnimation& skeleton) {
    auto copy = std::make_shared<QM_ObjectAnimation>(skeleton);
    copy->setObjectMatrix({}); // it stands where its new model does
    return copy;
}

void QM_VertexAnimation::takeSkeleton(std::shared_ptr<QM_ObjectAnimation> skeleton) {
    m_skeleton = std::move(skeleton);
    m_animated = {m_skeleton.get()};
    m_skeleton->enable(false);
    for (unsigned i = 0; i < m_skeleton->getTotalMeshes(); ++i) m_skeleton->getMesh(i)->enable(false);
    // A shared skeleton stays under the model that has it now. If that model lets go,
    // updateBoneMatrices hangs it here.
    if (!m_skeleton->getParent()) m_skeleton->addTo(this);
}

void QM_VertexAnimation::takeSkin(std::unique_ptr<QM_ObjectAnimation> skin) {
    m_skin = std::move(skin);
    m_textured = {m_skin.get()};
    m_skin->addTo(this);
}

// The skeleton must have been taken already, because the callback looks up the data's bones in it
// by name.
void QM_VertexAnimation::loadSkin(R_Script& script, int block) {
    {
        const R_ScriptLock inBlock(script, unsigned(block));
        checkObjectBlock(script);
        const R_String fileName = readGeometry(script).skinFile;
        if (fileName.empty())
            R_throw<QM_Exception_InvalidScriptParameter>(script.staticNesting(),
                                                         "\"SkinData\" must name the file of a skin!");
        m_skinData = std::make_unique<Skin>(fileName);
    }
    auto skin = std::make_unique<QM_ObjectAnimation>();
    // The callback keeps a reference to the skin data, which is why the data is stored in the
    // object before the skin is read.
    QM_SkinMeshCallback callback(skin.get(), *m_skinData, *m_skeleton);
    skin->construct(&script, block, &callback, true); // its own animations may hide it
    takeSkin(std::move(skin));
    // Comes after takeSkin, since it reads both parts through this object. The callback lets
    // misfits through until here: a bone that the skeleton lacks was given place 0 for the time
    // being.
    m_skinData->checkDataValidity(this);
}

void QM_VertexAnimation::copySkin(const QM_VertexAnimation& source, const QM_MaterialManager* materials) {
    // A source without skin data gives a skin without it, and executeAlways then leaves the
    // matrices alone.
    if (source.m_skinData) m_skinData = std::make_unique<Skin>(*source.m_skinData);
    auto skin = std::make_unique<QM_ObjectAnimation>();
    skin->construct(*source.m_skin, materials);
    takeSkin(std::move(skin));
}

void QM_VertexAnimation::construct(R_Script* skeletonScript, int skeletonBlock, R_Script* skinScript,
                                   int skinBlock) {
    build([&] {
        const R_String nesting = skeletonScript->staticNesting();
        takeSkeleton(std::make_shared<QM_ObjectAnimation>(skeletonScript, skeletonBlock, nullptr, false));
        m_skeleton->animateObjectFrame(0, 0, nullptr);
        loadSkin(*skinScript, skinBlock);
        setName(R_STR("QM_VertexAnimation %s, %s; %s, %s", nesting.c_str(),
                      skeletonScript->getBlockName(unsigned(skeletonBlock)), skinScript->staticNesting(),
                      skinScript->getBlockName(unsigned(skinBlock))));
    });
}

// The place of a skin's block, which must be the only one of its name.
static int findSkinBlock(const R_Script& script, const char* name) {
    const R_Script::Blocks blocks[] = {{name, 1, 1}, {nullptr, 0, 0}};
    script.blockCheck(blocks, true);
    return int(script.getBlockIndex(name, 0));
}

void QM_VertexAnimation::construct(R_Script* skeletonScript, const char* skeletonBlock, R_Script* skinScript,
                                   const char* skinBlock) {
    // Emptied here as well as in build, because the blocks are looked up before build starts. If
    // that throws, the object is empty as after other failures.
    destruct();
    construct(skeletonScript, int(skeletonScript->getBlockIndex(skeletonBlock, 0)), skinScript,
              findSkinBlock(*skinScript, skinBlock));
}

void QM_VertexAnimation::construct(R_Script* script, const char* skeletonBlock, const char* skinBlock) {
    construct(script, skeletonBlock, script, skinBlock);
    setName(R_STR("QM_VertexAnimation %s, %s %s", script->staticNesting(), skeletonBlock, skinBlock));
}

void QM_VertexAnimation::construct(const char* scriptFile, const char* skeletonBlock, const char* skinBlock) {
    destruct();
    R_Script script(scriptFile);
    construct(&script, skeletonBlock, &script, skinBlock);
    // Replaces the name that the inner construct gave.
    setName(R_STR("QM_VertexAnimation %s %s (%s)", skeletonBlock, skinBlock, scriptFile));
}

void QM_VertexAnimation::construct(const char* skeletonFile, const char* skeletonBlock, const char* skinFile,
                                   const char* skinBlock) {
    destruct();
    R_Script skeletonScript(skeletonFile), skinScript(skinFile);
    construct(&skeletonScript, skeletonBlock, &skinScript, skinBlock);
}

void QM_VertexAnimation::construct(const QM_VertexAnimation& other, const QM_MaterialManager* materials) {
    // Building from itself would empty the source first, so it is left as it is.
    if (&other == this) return;
    if (!other.isConstructed()) return destruct();
    build([&] {
        P_BaseObject::duplicate(other);
        // Has to follow duplicate, which brings the other's flags along.
        setFlag(VISIBLE, true); // the other may be a level of detail that is not shown
        takeSkeleton(copySkeleton(*other.m_skeleton));
        copySkin(other, materials);
        setName(*other.getName() ? R_STR("%s (clone)", other.getName())
                                 : "QM_VertexAnimation clone(no name)");
    });
    // The copy may have been measured in another way than the original, so it takes the original's
    // list. The list is constant, and clones share it.
    m_inverseBindMatrices = other.m_inverseBindMatrices;
    // Both have the same number of bones and meshes, so the assignment fits in the storage already
    // there and the meshes' pointers stay good. Without skin data nothing would bring these
    // matrices up to date later.
    if (!m_skinData) m_boneMatrices = other.m_boneMatrices; // in place, where the meshes look for them
}

void QM_VertexAnimation::construct(const QM_ObjectAnimation* skeleton, const QM_ObjectAnimation* skin) {
    // Copied first, here and below: they may be this object's.
    const R_String name = R_STR("QM_VertexAnimation %s %s", skeleton->getName(), skin->getName());
    auto ownSkeleton = copySkeleton(*skeleton);
    auto ownSkin = std::make_unique<QM_ObjectAnimation>(*skin);
    build([&] {
        takeSkeleton(std::move(ownSkeleton));
        takeSkin(std::move(ownSkin));
        setName(name.c_str());
    });
}

void QM_VertexAnimation::construct(const QM_ObjectAnimation& skeleton, R_Script* skinScript, int skinBlock) {
    const R_String name = skeleton.getName();
    auto ownSkeleton = copySkeleton(skeleton);
    build([&] {
        takeSkeleton(std::move(ownSkeleton));
        loadSkin(*skinScript, skinBlock);
        setName(R_STR("QM_VertexAnimation %s %s %s", name.c_str(), skinScript->staticNesting(),
                      skinScript->getBlockName()));
    });
}

void QM_VertexAnimation::construct(QM_VertexAnimation* skeletonOwner, R_Script* skinScript, int skinBlock) {
    // Holding it keeps the skeleton alive while build empties this object. It has then lost its
    // parent, and takeSkeleton hangs it here again.
    const std::shared_ptr<QM_ObjectAnimation> skeleton =
        skeletonOwner->m_skeleton; // which may be this object's
    build([&] {
        takeSkeleton(skeleton);
        loadSkin(*skinScript, skinBlock);
        setName(R_STR("QM_VertexAnimation %s %s", m_skeleton->getName(), m_skin->getName()));
    });
}

void QM_VertexAnimation::construct(QM_VertexAnimation* skeletonOwner, const QM_VertexAnimation& skinSource,
                                   const QM_MaterialManager* materials) {
    // build would clear the skin before copySkin could read it. The temporary copy lives until the
    // call returns.
    if (&skinSource == this) return construct(skeletonOwner, QM_VertexAnimation(skinSource), materials);
    const std::shared_ptr<QM_ObjectAnimation> skeleton = skeletonOwner->m_skeleton;
    build([&] {
        takeSkeleton(skeleton);
        copySkin(skinSource, materials);
        setName(R_STR("QM_VertexAnimation %s %s", m_skeleton->getName(), m_skin->getName()));
    });
}

// --- bones

// The skin was made on the skeleton as the first animation begins. One that is in the middle of a step, or is
// moved by other models too, goes on from there.
void QM_VertexAnimation::setUpBones() {
    const unsigned bones = m_skeleton->getTotalMeshes(), meshes = m_skin->getTotalMeshes();
    QM_ObjectAnimationState pose(*m_skeleton);
    // No group is given, so the matrices of all bones are recorded, to be restored once the
    // measuring is done.
    pose.freeze(*m_skeleton, nullptr);
    m_skeleton->animateObjectFrame(0, 0, nullptr);
    m_skin->animateObjectFrame(0, 0, nullptr);
    m_skin->setObjectMatrix({});
    // The bones of one mesh lie together, mesh after mesh. With 3 bones, bone 1 of mesh 2 is at 2
    // * 3 + 1 = 7. updateBoneMatrices walks the list in the same order.
    m_boneMatrices.clear();
    for (unsigned mesh = 0; mesh < meshes; ++mesh)
        for (unsigned bone = 0; bone < bones; ++bone)
            // Both within their own models: a shared skeleton may stand elsewhere.
            m_boneMatrices.push_back(m_skeleton->getMesh(bone)->getObjectToWorldMatrix() *
                                     m_skeleton->getWorldToObjectMatrix() * m_skin->getObjectToWorldMatrix() *
                                     m_skin->getMesh(mesh)->getWorldToObjectMatrix());
    pose.restore(*m_skeleton);
    std::vector<M_Matrix4x3> inverse = m_boneMatrices;
    // The inverse takes a vertex from its mesh into the bone's own space as it was at the start.
    // Multiplied by the bone's present place, it gives the movement since then, which is none
    // while the bone stands still.
    for (M_Matrix4x3& matrix : inverse) matrix.invert();
    m_inverseBindMatrices = std::make_shared<const std::vector<M_Matrix4x3>>(std::move(inverse));

    std::unordered_map<const P_ObjectContainer*, int> indices;
    m_parents.clear();
    // A parent is found only if it comes earlier in the list, so its number is below that of its
    // child and its place is ready when the child needs it. Bones directly under the skeleton, or
    // listed before their parent, get -1.
    for (unsigned bone = 0; bone < bones; ++bone) {
        const auto parent = indices.find(m_skeleton->getMesh(bone)->getParent());
        m_parents.push_back(parent == indices.end() ? -1 : parent->second);
        indices.emplace(m_skeleton->getMesh(bone), int(bone));
    }

    for (unsigned mesh = 0; mesh < meshes; ++mesh) {
        std::vector<const M_Matrix4x3*> palette(bones);
        // The meshes keep these addresses, so m_boneMatrices must not grow or move from here on.
        for (unsigned bone = 0; bone < bones; ++bone) palette[bone] = &getBoneMatrix(bone, mesh);
        m_skin->getMesh(mesh)->setBoneMatrices(palette);
    }
}

void QM_VertexAnimation::updateBoneMatrices() {
    if (!m_skeleton->getParent()) { // the model that had it is gone
        m_skeleton->addTo(this);
        m_skeleton->setFlag(VISIBLE, true);
    }
    const unsigned bones = getBoneMatrixCount();
    const P_ObjectContainer* const skeleton = m_skeleton.get();
    const M_Matrix4x3& toWorld = m_skeleton->getObjectToWorldMatrix();
    // Of the bones. One list for all models stays within the processor's reach.
    static std::vector<M_Matrix4x3> places;
    // The list grows to the largest skeleton met and does not shrink. Its contents hold for one
    // mesh at a time and are written anew for the next, whose toMesh differs.
    places.resize(std::max(places.size(), std::size_t(bones)));
    M_Matrix4x3* const place = places.data();
    // Both pointers run on through all meshes without being set back, so each pass must step them
    // once for each bone.
    const M_Matrix4x3* inverseBind = m_inverseBindMatrices->data();
    M_Matrix4x3* result = m_boneMatrices.data();
    for (unsigned mesh = 0; mesh < m_skin->getTotalMeshes(); ++mesh) {
        const M_Matrix4x3& toMesh = m_skin->getMesh(mesh)->getWorldToObjectMatrix();
        for (unsigned bone = 0; bone < bones; ++bone) {
            // From bone to bone, which spares the core the matrices of each.
            const P_VirtualObject& object = *m_skeleton->getMesh(bone);
            const P_ObjectContainer* const above = object.getParent();
            // The parent noted in setUpBones is used only while the bone still hangs there. For
            // bone 1 under bone 0, own matrix 1 times place 0 equals own 1 * own 0 * toWorld *
            // toMesh. A bone right under the skeleton starts such a chain, and one that hangs
            // elsewhere takes its full world matrix.
            const int parent = m_parents[bone];
            if (parent >= 0 && above == m_skeleton->getMesh(unsigned(parent)))
                place[bone] = object.getObjectMatrix() * place[parent];
            else if (above == skeleton)
                place[bone] = object.getObjectMatrix() * toWorld * toMesh;
            else
                place[bone] = object.getObjectToWorldMatrix() * toMesh;
            *result++ = *inverseBind++ * place[bone];
        }
    }
}

bool QM_VertexAnimation::executeAlways() {
    // A level of detail that was not chosen is not seen either.
    if (!m_skinData || !hasFlag(VISIBLE)) return false;
    P_Scene* const scene = getScene();
    // The view is tested only when the skin has bounds set by hand. Without them, or without a
    // scene or camera, the matrices are renewed regardless. A skin outside the view keeps its last
    // ones until it comes back.
    const bool manual = m_skin->getUseManualBoundingBox() || m_skin->getUseManualBoundingSphere();
    if (!manual || !scene || !scene->getCamera() || m_skin->isInsideViewVolume(scene->getCamera()))
        updateBoneMatrices();
    return false;
}

// --- bounds

QM_ObjectAnimation* QM_VertexAnimation::withManual(bool (QM_ObjectAnimation::*bounds)() const) const {
    // The skin's own bounds go before the skeleton's. Null means that neither has any, or that the
    // object is empty, and the callers then fall back on P_BaseObject.
    for (QM_ObjectAnimation* const object : {m_skin.get(), m_skeleton.get()})
        if (object && (object->*bounds)()) return object;
    return nullptr;
}

float QM_VertexAnimation::getBoundingRadius() {
    QM_ObjectAnimation* const object = withManual(&QM_ObjectAnimation::getUseManualBoundingSphere);
    return object ? object->getBoundingRadius() : P_BaseObject::getBoundingRadius();
}
// Chooses by the same test as getBoundingBoxMax, so the two corners belong to one box.
const M_Vector3& QM_VertexAnimation::getBoundingBoxMin() {
    QM_ObjectAnimation* const object = withManual(&QM_ObjectAnimation::getUseManualBoundingBox);
    return object ? object->getBoundingBoxMin() : P_BaseObject::getBoundingBoxMin();
}
const M_Vector3& QM_VertexAnimation::getBoundingBoxMax() {
    QM_ObjectAnimation* const object = withManual(&QM_ObjectAnimation::getUseManualBoundingBox);
    return object ? object->getBoundingBoxMax() : P_BaseObject::getBoundingBoxMax();
}

void QM_VertexAnimation::dump(bool withChildren) const {
    // A skin is taken after a skeleton and a failed build drops both, so testing the skin is
    // enough.
    if (m_skin) {
        Sys->verbose("Skin object:\n");
        m_skin->dump(withChildren);
        Sys->verbose("Skeleton object:\n");
        m_skeleton->dump(withChildren);
    }
    P_BaseObject::dump(withChildren);
}

} // namespace QM2
