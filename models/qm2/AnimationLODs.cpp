/*
 * Joins several levels of a model into one object and lets the core's LOD object choose which is
 * shown. All the construct() methods end in build(), which empties the object, creates the LOD
 * object, runs a function that adds the levels and links the result to the scene. The base class
 * forwards calls through the lists m_animated and m_textured. Rigid levels are all in both; of the
 * skins just the first is animated, because it owns the skeleton that the others use.
 */
#include "models/qm2/AnimationLODs.h"

#include "bedrock/System.h"
#include "models/qm2/ModelScript.h"

namespace QM2 {

// --- both kinds

template <class Level> void QM_AnimationLODs<Level>::destruct() {
    // These lists hold bare pointers to the levels, so they are emptied before the levels are
    // freed. Without m_lod the object counts as not constructed. Calling this on an empty object
    // does nothing.
    m_animated.clear();
    m_textured.clear();
    m_levels.clear();
    m_lod.reset();
}

// The function passed in may rely on m_lod but finds no levels. Since the old content goes first,
// nothing it reads may belong to this object. If it throws, the half-built object is emptied and
// the exception passed on, so a caller sees either all levels or none.
template <class Level> template <class Build> void QM_AnimationLODs<Level>::build(int levels, Build&& build) {
    const R_MemoryScope scope("QM Memory Container");
    destruct();
    try {
        m_lod = std::make_unique<P_LODObject>(levels);
        m_lod->addTo(this);
        build();
        linkToScene();
        // Set after the levels were added, so it holds for clones too, whatever duplicate() did to
        // the flags.
        setFlag(SPHERE_TEST, false);
    } catch (...) {
        destruct();
        throw;
    }
}

// The present count is the new level's index, so it must be read before the level is stored.
// Levels are added in order, the most detailed first.
template <class Level> void QM_AnimationLODs<Level>::addLevel(std::unique_ptr<Level> level, float distance) {
    m_lod->setLODObject(getLevelCount(), level.get(), distance);
    m_textured.push_back(level.get());
    m_levels.push_back(std::move(level));
}

template <class Level>
void QM_AnimationLODs<Level>::nameAsCloneOf(const QM_AnimationLODs& other, const char* type) {
    // A source called "Tree" gives "Tree (clone)"; one without a name gives its type, as in "Clone
    // of QM_ObjectAnimationLODs(no name)".
    setName(*other.getName() ? R_STR("%s (clone)", other.getName()) : R_STR("Clone of %s(no name)", type));
}

template <class Level> Level* QM_AnimationLODs<Level>::getUsedLODObject() const {
    return m_lod ? dynamic_cast<Level*>(m_lod->getUsedLODObject()) : nullptr;
}

// A sphere given by hand comes from bounded(), which is the first rigid level or the skeleton of
// the skins. Without one, or while the object is empty, the core's own answer is used.
template <class Level> float QM_AnimationLODs<Level>::getBoundingRadius() {
    QM_ObjectAnimation* const object = bounded();
    return object && object->getUseManualBoundingSphere() ? object->getBoundingRadius()
                                                          : P_BaseObject::getBoundingRadius();
}
// The box has a flag of its own, so a model can have a box given by hand and a calculated sphere.
template <class Level> const M_Vector3& QM_AnimationLODs<Level>::getBoundingBoxMin() {
    QM_ObjectAnimation* const object = bounded();
    return object && object->getUseManualBoundingBox() ? object->getBoundingBoxMin()
                                                       : P_BaseObject::getBoundingBoxMin();
}
template <class Level> const M_Vector3& QM_AnimationLODs<Level>::getBoundingBoxMax() {
    QM_ObjectAnimation* const object = bounded();
    return object && object->getUseManualBoundingBox() ? object->getBoundingBoxMax()
                                                       : P_BaseObject::getBoundingBoxMax();
}

// The template's bodies are in this source file, so other files can link to these two kinds alone.
// A new kind of level needs its line here.
template class QM_AnimationLODs<QM_ObjectAnimation>;
template class QM_AnimationLODs<QM_VertexAnimation>;

static std::vector<float> readDistances(R_Script& script, int levels, const int* blocks) {
    std::vector<float> distances;
    for (int i = 0; i < levels; ++i) {
        // Enters the block for one round of the loop and leaves it again at the end, also when
        // reading throws.
        const R_ScriptLock inBlock(script, unsigned(blocks[i]));
        distances.push_back(readGeometry(script).distance);
    }
    return distances;
}

// --- rigid meshes

void QM_ObjectAnimationLODs::construct(R_Script* script, int levels, const int* blocks,
                                       const float* distances, bool withVisibility) {
    build(levels, [&] {
        // Named after the first block, so there must be at least one level.
        setName(R_STR("QM_ObjectAnimationLODs %s %s", script->staticNesting(),
                      script->getBlockName(unsigned(blocks[0]))));
        for (int i = 0; i < levels; ++i)
            addLevel(std::make_unique<QM_ObjectAnimation>(script, blocks[i], nullptr, withVisibility),
                     distances[i]);
        m_animated = m_textured;
    });
}

void QM_ObjectAnimationLODs::construct(R_Script* script, int levels, const int* blocks, bool withVisibility) {
    // Emptied before the script is read: if reading fails, no old model is left behind. The
    // distances are a temporary that lives until the inner construct() returns.
    destruct();
    construct(script, levels, blocks, readDistances(*script, levels, blocks).data(), withVisibility);
}

void QM_ObjectAnimationLODs::construct(const QM_ObjectAnimationLODs& other) {
    // Copying onto itself has to stop here, as build() would destroy the source first. A copy of
    // an empty object is empty.
    if (&other == this) return;
    if (!other.isConstructed()) return destruct();
    build(other.getLevelCount(), [&] {
        P_BaseObject::duplicate(other);
        // Comes after duplicate(), so that the clone's name is the one that stays.
        nameAsCloneOf(other, getObjectType());
        for (int i = 0; i < other.getLevelCount(); ++i)
            addLevel(std::make_unique<QM_ObjectAnimation>(*other.getLODObject(i)),
                     other.getEngineLODObject()->getRange(i));
        m_animated = m_textured;
    });
}

bool QM_ObjectAnimationLODs::updateVisibility(int index, float time) {
    bool any = false;
    // Uses |= and not ||, which would skip the remaining levels after the first visible one. An
    // empty object answers false.
    for (int i = 0; i < getLevelCount(); ++i) any |= getLODObject(i)->updateVisibility(index, time);
    return any;
}
bool QM_ObjectAnimationLODs::updateVisibilityFrame(int index, float frame) {
    bool any = false;
    for (int i = 0; i < getLevelCount(); ++i) any |= getLODObject(i)->updateVisibilityFrame(index, frame);
    return any;
}

// --- skins

void QM_VertexAnimationLODs::placeSkeleton() {
    getSkeleton()->addTo(this); // not below a level, which may be hidden
    // The skeleton is looked up anew at each measurement instead of being kept, so a replaced one
    // leaves no stale pointer. The distance is taken at its first mesh.
    getEngineLODObject()->measureAt([this]() -> const P_BaseObject* {
        const QM_ObjectAnimation* const skeleton = getSkeleton(); // the first level may have got another one
        return skeleton ? skeleton->getMesh(0) : nullptr;
    });
}

// Common part of the constructors from scripts. makeFirst creates level 0 together with its
// skeleton; the later skins are built on getLODObject(0), so level 0 must already have been added
// when they are made.
template <class MakeFirst>
void QM_VertexAnimationLODs::buildSkins(MakeFirst&& makeFirst, int levels, R_Script* skinScript,
                                        const int* skinBlocks, const float* distances) {
    build(levels, [&] {
        for (int i = 0; i < levels; ++i) {
            auto level = i ? std::make_unique<QM_VertexAnimation>(getLODObject(0), skinScript, skinBlocks[i])
                           : makeFirst();
            level->setName(R_STR("QM_VertexAnimationLODs %d %s, %s", i, skinScript->staticNesting(),
                                 skinScript->getBlockName(unsigned(skinBlocks[i]))));
            addLevel(std::move(level), distances[i]);
        }
        placeSkeleton();
        // The skeleton is shared, so animating one level moves all skins; listing the others would
        // apply the same animation to it again.
        m_animated = {getLODObject(0)};
        setName(R_STR("QM_VertexAnimationLODs %s; %s, %s", getSkeleton()->getName(),
                      skinScript->staticNesting(), skinScript->getBlockName(unsigned(skinBlocks[0]))));
    });
}

void QM_VertexAnimationLODs::construct(R_Script* skeletonScript, int skeletonBlock, int levels,
                                       R_Script* skinScript, const int* skinBlocks, const float* distances) {
    // A function and not a finished level, so that the skin is created inside build(), after the
    // old content is gone and where a failure is cleaned up.
    const auto makeFirst = [&] {
        return std::make_unique<QM_VertexAnimation>(skeletonScript, skeletonBlock, skinScript, skinBlocks[0]);
    };
    buildSkins(makeFirst, levels, skinScript, skinBlocks, distances);
}

void QM_VertexAnimationLODs::construct(R_Script* skeletonScript, int skeletonBlock, int levels,
                                       R_Script* skinScript, const int* skinBlocks) {
    destruct();
    construct(skeletonScript, skeletonBlock, levels, skinScript, skinBlocks,
              readDistances(*skinScript, levels, skinBlocks).data());
}

void QM_VertexAnimationLODs::construct(const QM_ObjectAnimation& skeleton, int levels, R_Script* skinScript,
                                       const int* skinBlocks) {
    // Read before anything is emptied, unlike in the overload above, because the skeleton passed
    // in may be part of this object. If reading fails, the old model stays.
    const std::vector<float> distances = readDistances(*skinScript, levels, skinBlocks);
    QM_ObjectAnimation source(skeleton); // which may be this object's
    // The copy is given the original's name again, which buildSkins() puts into the name of the
    // whole object.
    source.setName(skeleton.getName());
    const auto makeFirst = [&] {
        return std::make_unique<QM_VertexAnimation>(source, skinScript, skinBlocks[0]);
    };
    buildSkins(makeFirst, levels, skinScript, skinBlocks, distances.data());
}

void QM_VertexAnimationLODs::construct(const QM_VertexAnimationLODs& other,
                                       const QM_MaterialManager* materials) {
    if (&other == this) return;
    if (!other.isConstructed()) return destruct();
    build(other.getLevelCount(), [&] {
        P_BaseObject::duplicate(other);
        nameAsCloneOf(other, getObjectType());
        for (int i = 0; i < other.getLevelCount(); ++i) {
            const QM_VertexAnimation& source = *other.getLODObject(i);
            // Later levels are tied to the new first level, not to the source's, so the clone
            // moves independently of the original.
            addLevel(i ? std::make_unique<QM_VertexAnimation>(getLODObject(0), source, materials)
                       : std::make_unique<QM_VertexAnimation>(source, materials),
                     other.getEngineLODObject()->getRange(i));
        }
        placeSkeleton();
        m_animated = {getLODObject(0)};
    });
}

bool QM_VertexAnimationLODs::updateVisibility(int index, float time) {
    // The first level is left to the end because its answer is the result. There must be a first
    // level; an empty object may not be asked.
    for (int i = 1; i < getLevelCount(); ++i) getLODObject(i)->updateVisibility(index, time);
    return getLODObject(0)->updateVisibility(index, time);
}
bool QM_VertexAnimationLODs::updateVisibilityFrame(int index, float frame) {
    for (int i = 1; i < getLevelCount(); ++i) getLODObject(i)->updateVisibilityFrame(index, frame);
    return getLODObject(0)->updateVisibilityFrame(index, frame);
}

// Beyond the last distance what a figure carries goes with it.
bool QM_VertexAnimationLODs::executeAlways() {
    // The skeleton hangs on this object and not on a level, so hiding the levels does not hide it.
    // A negative level means that the camera is beyond the last distance. While the object is
    // empty bounded() is null, which also keeps calculateLOD() from being called without m_lod.
    if (QM_ObjectAnimation* const skeleton = bounded()) skeleton->setFlag(VISIBLE, calculateLOD() >= 0);
    return true;
}

} // namespace QM2
