/*
 * Builds a model's meshes, materials and animation slots from a model file or a script block. Both
 * ways of constructing run inside build(), which empties the object first and empties it again on
 * failure. The model file is read twice, first for materials and then for meshes, since a mesh
 * looks its materials up by name while it is made. Animations come last, because a slot is sized
 * by the number of meshes and its records are matched to them by name. The loader's callbacks are
 * static, so the functions here hold a QM_LoaderState while they set them.
 */
#include "bedrock/File.h"
#include "bedrock/System.h"
#include "models/qm2/Exceptions.h"
#include "models/qm2/Loader.h"
#include "models/qm2/ModelScript.h"
#include "models/qm2/ObjectAnimation.h"
#include "models/qm2/ObjectAnimationMeshCallback.h"

#include <cmath>

namespace QM2 {

namespace {

// Fills a manager, with textures from the folders that the model names.
class QM_ObjectAnimationMaterialListCallback : public QM_MaterialListCallback {
public:
    explicit QM_ObjectAnimationMaterialListCallback(QM_MaterialManager* materials) : m_materials(materials) {}

    void operator()(const MaterialListChunk& list) override {
        // The path list is static and outlives one load, so it is emptied before this model's
        // folders go in.
        QM_Texture::clearTexturePathList();
        QM_Texture::addTexturePath(R_File::getCurrentDirectory()); // the model's
        // Empty names between separators are skipped. "a;;b" gives "a" from 0 to 1, nothing at 2,
        // and "b" from 3 to 4. After the last name find() returns npos, which std::min turns into
        // the length, and end + 1 then ends the loop.
        for (std::size_t begin = 0; begin < list.name.size();) {
            const std::size_t end = std::min(list.name.find(';', begin), list.name.size());
            if (end > begin)
                QM_Texture::addTexturePath(
                    R_File::getFullPathName(list.name.substr(begin, end - begin).c_str()));
            begin = end + 1;
        }
        for (const QMMaterialChunk& material : list.materials) m_materials->addMaterial(material);
    }

private:
    QM_MaterialManager* m_materials;
};

// Puts the animations of a file where the meshes are that they move. The exporter writes one for every node,
// also for empty ones, lamps and cameras, which a model has no mesh for.
class QM_ObjectAnimationKeyframeCallback : public QM_KeyframeAnimationCallback {
public:
    QM_ObjectAnimationKeyframeCallback(QM_ObjectAnimation& object, QM_ObjectAnimationSlot& slot, int index,
                                       bool withVisibility)
        : m_object(object), m_slot(slot), m_index(index), m_withVisibility(withVisibility) {}

    void operator()(const KeyframeAnimationChunk& record) override {
        const auto release = [](QM_KeyframeAnimation* animation) { animation->release(); };
        // The reference that came with new is given back by release() at the end of the call, also
        // when something throws. A slot or callback that keeps the animation needs a reference of
        // its own.
        const std::unique_ptr<QM_KeyframeAnimation, decltype(release)> animation(
            new QM_KeyframeAnimation(record, m_withVisibility), release);
        // The program's callback is asked only about targets that the model lacks. What it
        // receives does not count as left out, so it cannot lead to the exception in
        // loadAnimation().
        const int mesh = m_object.findMeshCaseSensitive(record.header.target);
        if (mesh >= 0)
            m_slot.insert(unsigned(mesh), animation.get());
        else if (QM_ObjectKeyframeAnimationCallback* const callback =
                     QM_ObjectAnimation::getKeyframeAnimationCallback())
            (*callback)(m_index, animation.get());
        else
            leaveOut(record.header.target);
    }

    const R_String& getFirstLeftOut() const { return m_firstLeftOut; }

private:
    void leaveOut(const R_String& target) {
        Sys->verbose("QM: no mesh for the animation of \"%s\"\n", target.c_str());
        if (m_firstLeftOut.empty()) m_firstLeftOut = target;
    }

    QM_ObjectAnimation& m_object;
    QM_ObjectAnimationSlot& m_slot;
    int m_index;
    bool m_withVisibility;
    R_String m_firstLeftOut;
};

R_String folderOf(const R_String& fileName) {
    R_String folder;
    R_File::getPath(fileName.c_str(), folder);
    return folder;
}

} // namespace

// --- the whole model

template <class Build> void QM_ObjectAnimation::build(Build&& build) {
    const R_MemoryScope scope("QM Memory Container");
    destruct();
    // Set before build() runs, so that the destruct() after a failure meets an object that counts
    // as constructed.
    m_constructed = true;
    try {
        build();
    } catch (...) {
        destruct();
        throw;
    }
}

void QM_ObjectAnimation::construct(R_Script* script, const char* block, QM_MeshCallback* callback,
                                   bool withVisibility) {
    // Done ahead of the lookup, so the old model is gone even if finding the block throws.
    destruct();
    construct(script, int(script->getBlockIndex(block, 0)), callback, withVisibility);
}

void QM_ObjectAnimation::construct(R_Script* script, int block, QM_MeshCallback* callback,
                                   bool withVisibility) {
    build([&] {
        // Read before the lock enters the block, so it tells where the block stands. The block's
        // own name is added once inside.
        const R_String nesting = script->staticNesting();
        const R_ScriptLock inBlock(*script, unsigned(block));
        setName(R_STR("%s, %s", nesting.c_str(), script->getBlockName()));
        checkObjectBlock(*script);
        const QM_GeometryKeys keys = readGeometry(*script);
        m_crossMode = keys.crossMode;
        loadModel(keys.modelFile, callback);
        setBounds(keys);
        loadAnimations(*script, withVisibility);
    });
}

void QM_ObjectAnimation::construct(const char* modelFile, const char* animationFile,
                                   QM_MeshCallback* callback, bool withVisibility) {
    build([&] {
        setName(modelFile);
        m_crossMode = Interpolation::Normalized;
        // loadModel() changes to the folder of the model, where a relative name would no longer
        // lead to the file.
        loadModel(R_File::getFullPathName(modelFile), callback);
        // Index 0 is also the one that blend() falls back on for meshes that another animation
        // does not move.
        if (animationFile) appendSingleAnimation(0, animationFile, withVisibility);
    });
}

static void loadMaterialList(QM_MaterialManager* materials, const R_String& modelFile, bool freeAfterLoad) {
    QM_ObjectAnimationMaterialListCallback callback(materials);
    QM_Loader::setMaterialListCallback(&callback);
    QM_Loader::load(modelFile, freeAfterLoad);
    // The callback is a local object, so the loader must not keep its address after this function.
    QM_Loader::setMaterialListCallback(nullptr);
}

void QM_ObjectAnimation::loadModel(const R_String& modelFile, QM_MeshCallback* callback) {
    // Both are fetched before the QM_LoaderState is made and set again for the second load, which
    // then reports to what the program had chosen.
    QM_LightCallback* const lights = QM_Loader::getLightCallback();
    QM_EnvironmentCallback* const environment = QM_Loader::getEnvironmentCallback();
    const R_FileDirectoryChange besideTheModel(folderOf(modelFile));
    const QM_LoaderState state;
    // The file is not freed after this pass, because the second load below reads it again and
    // frees it.
    loadMaterialList(m_materials.get(), modelFile, false);

    QM_ObjectAnimationMeshCallback own(this);
    // A callback from the caller replaces the own one entirely, so adding meshes to the model is
    // then its task.
    QM_Loader::setMeshCallback(callback ? callback : &own);
    // Lights stand among the meshes, and a program may want them.
    QM_Loader::setLightCallback(lights);
    QM_Loader::setEnvironmentCallback(environment);
    QM_Loader::load(modelFile, true);
}

void QM_ObjectAnimation::loadMaterials(QM_MaterialManager* materials, const char* modelFile) {
    const R_MemoryScope scope("QM Memory Container");
    const R_String name = R_File::getFullPathName(modelFile);
    const R_FileDirectoryChange besideTheModel(folderOf(name));
    const QM_LoaderState state;
    loadMaterialList(materials, name, true);
    if (!materials->getMaterialCount()) R_throw<QM_Exception_MaterialNotFound>(modelFile);
}

void QM_ObjectAnimation::setBounds(const QM_GeometryKeys& keys) {
    setFlag(BOX_TEST, keys.hasBox);
    setFlag(SPHERE_TEST, keys.hasSphere);
    m_useBox = keys.manualBox;
    m_useSphere = keys.manualSphere;
    m_boxMin = keys.boxMin;
    m_boxMax = keys.boxMax;
    m_radius = keys.radius;

    // A test without values, or values without their test, leaves the bounds to be calculated.
    // With hasBox true and manualBox false the function stops here. With no tests and no values
    // nothing is automatic, and the keys' radius and box are taken as they are.
    const bool automatic = keys.hasBox != keys.manualBox || keys.hasSphere != keys.manualSphere;
    setFlag(BOUNDS_CALCULATED, automatic);
    if (automatic) return;
    // The radius is the longer distance of the two corners from the origin: (-1, -2, -2) and (1,
    // 2, 2) give 3.
    if (m_useBox && !m_useSphere) m_radius = std::max(m_boxMin.length(), m_boxMax.length());
    if (m_useSphere && !m_useBox) {
        // The box becomes the cube whose corners touch the sphere. A radius of 3 gives a half side
        // of about 1.73, and a corner at that distance on each axis is 3 from the origin.
        const float half = m_radius / std::sqrt(3.0f);
        m_boxMax = {half, half, half};
        m_boxMin = -m_boxMax;
    }
    setBoundingRadius(m_radius);
    setBoundingBox(m_boxMin, m_boxMax);
    setFlag(BOUNDS_GIVEN, true);
}

// --- animations

void QM_ObjectAnimation::appendAnimations(R_Script* script, const char* block, bool withVisibility) {
    appendAnimations(script, int(script->getBlockIndex(block, 0)), withVisibility);
}

// Nothing is emptied here, unlike in construct(). The meshes must be there already, and other
// animations stay.
void QM_ObjectAnimation::appendAnimations(R_Script* script, int block, bool withVisibility) {
    const R_ScriptLock inBlock(*script, unsigned(block));
    static constexpr R_Script::Blocks blocks[] = {{"animation", 0, ~0u}, {nullptr, 0, 0}};
    script->blockCheck(blocks, false);
    loadAnimations(*script, withVisibility);
}

void QM_ObjectAnimation::appendAnimations(const char* scriptFile, const char* block, bool withVisibility) {
    R_Script script(scriptFile);
    appendAnimations(&script, block, withVisibility);
}

void QM_ObjectAnimation::appendSingleAnimation(int index, const R_String& fileName, bool withVisibility) {
    loadAnimation(index, fileName, withVisibility, nullptr);
}

void QM_ObjectAnimation::loadAnimations(R_Script& script, bool withVisibility) {
    // When one fails, those before it are already in place. They stay after appendAnimations(),
    // while construct() discards them with the whole model.
    for (const QM_AnimationKeys& keys : readAnimations(script))
        loadAnimation(keys.index, keys.fileName, withVisibility, &script);
}

// One that was there under the index stays when this one fails.
void QM_ObjectAnimation::loadAnimation(int index, const R_String& fileName, bool withVisibility,
                                       const R_Script* script) {
    const R_MemoryScope scope("QM Memory Container");
    // Filled aside and stored only at the end. Its size is fixed by the meshes of this moment.
    QM_ObjectAnimationSlot slot(getTotalMeshes());
    QM_ObjectAnimationKeyframeCallback callback(*this, slot, index, withVisibility);
    const QM_LoaderState state;
    QM_Loader::setKeyframeAnimationCallback(&callback);
    QM_Loader::load(fileName, true);
    // A file that fits partly is accepted: with three targets found and seven missing, the seven
    // are only logged. A file without animation records leaves no name behind and gives an empty
    // slot.
    if (!slot.count && !callback.getFirstLeftOut().empty()) // it belongs to another model
        R_throw<QM_Exception_AnimationTargetNotFound>(
            script ? script->staticNesting() : "<script not available>", callback.getFirstLeftOut().c_str());
    m_animations.insert_or_assign(index, std::move(slot));
}

} // namespace QM2
