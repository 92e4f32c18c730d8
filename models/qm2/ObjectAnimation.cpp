/*
 * Holds together what a model consists of: its meshes, its materials, its animations and the
 * bounds given by hand. Copying first empties the object, then clones the meshes, rebuilds their
 * hierarchy and brings the materials over. Meshes are found through two name maps that hold
 * indices into one list. When materials are exchanged, the old manager is needed to tell what the
 * meshes show, so it is replaced last. The methods for animated textures turn the name of a set
 * into its index and leave the rest to the material manager.
 */
#include "models/qm2/ObjectAnimation.h"

#include "bedrock/System.h"
#include "models/qm2/BoneHandle.h"
#include "models/qm2/Exceptions.h"
#include "outside/enginecore/scene/Scene.h"

#include <unordered_map>

namespace QM2 {

// These are shared by all objects. The setters store the bare pointer, so a callback must outlive
// the loads that may call it.
QM_MeshParentNotFoundCallback* QM_ObjectAnimation::sm_meshParentNotFound = nullptr;
QM_ObjectKeyframeAnimationCallback* QM_ObjectAnimation::sm_keyframeAnimation = nullptr;
QM_MeshLoadedCallback* QM_ObjectAnimation::sm_meshLoaded = nullptr;
QM_LoadMeshCallback* QM_ObjectAnimation::sm_loadMesh = nullptr;

void QM_ObjectAnimation::construct(const QM_ObjectAnimation& other, const QM_MaterialManager* materials) {
    // Without this test, destruct() would empty the very object that is to be copied.
    if (&other == this) return;
    destruct();
    P_BaseObject::duplicate(other);
    setFlag(VISIBLE, true); // the other may be hidden for where it stands
    setName(*other.getName() ? R_STR("%s (clone)", other.getName()) : "QM_ObjectAnimation clone(no name)");
    m_crossMode = other.m_crossMode;
    m_useSphere = other.m_useSphere;
    m_useBox = other.m_useBox;
    m_radius = other.m_radius;
    m_boxMin = other.m_boxMin;
    m_boxMax = other.m_boxMax;
    m_constructed = other.m_constructed;

    // Leads from each container of the other model to its counterpart here, starting with the
    // model itself, so that meshes hanging directly on the other hang on this one.
    std::unordered_map<const P_ObjectContainer*, P_ObjectContainer*> copies = {{&other, this}};
    for (const auto& mesh : other.m_meshes) {
        addMesh(new P_VirtualObject(*mesh));
        copies.emplace(mesh.get(), m_meshes.back().get());
    }
    // This takes a second pass because a parent may come later in the list than its child. A mesh
    // whose parent is not part of the other model is not attached to anything here.
    for (unsigned i = 0; i < m_meshes.size(); ++i)
        if (const auto parent = copies.find(other.m_meshes[i]->getParent()); parent != copies.end())
            m_meshes[i]->addTo(parent->second);
    m_animations = other.m_animations;

    m_materials = std::make_unique<QM_MaterialManager>(*other.m_materials);
    // Needs the meshes and the copied manager in place, since it looks up there what the meshes
    // show now.
    if (materials) remapMaterials(materials);
}

void QM_ObjectAnimation::destruct() {
    m_animations.clear();
    m_meshesByName.clear();
    m_meshesByExactName.clear();
    m_meshes.clear();
    // An empty manager and not null: the methods for textures use m_materials without a test.
    m_materials = std::make_unique<QM_MaterialManager>();
    m_crossMode = Interpolation::Linear;
    m_constructed = m_useSphere = m_useBox = false;
    m_radius = FLT_MAX;
    m_boxMin = m_boxMax = {FLT_MAX, FLT_MAX, FLT_MAX};
    // executeAlways() may have hidden the object by bounds that are now gone.
    setFlag(VISIBLE, true);
}

void QM_ObjectAnimation::dump(bool withChildren) const {
    P_BaseObject::dump(withChildren);
    for (const auto& [index, slot] : m_animations)
        Sys->verbose("  animation %i: %u frames, %i a second, for %i meshes\n", index, slot.frames,
                     slot.frameRate, slot.count);
}

// --- meshes

void QM_ObjectAnimation::addMesh(P_VirtualObject* mesh) {
    // Taken before the list grows, so it is the place that the new mesh will have.
    const int index = int(m_meshes.size());
    m_meshes.emplace_back(mesh);
    // Both maps keep the first mesh of a name. With "Arm" as 0 and "arm" as 1, the exact map has
    // both, while this one has just "Arm"; a later mesh with an equal name is reached by index
    // alone.
    m_meshesByName.emplace(mesh->getName(), index);
    m_meshesByExactName.emplace(mesh->getName(), index);
}

int QM_ObjectAnimation::findMesh(const R_String& name) const {
    // The exact spelling goes first, so that with "Arm" and "arm" in the model each is found by
    // its own name, and "ARM" falls through to the first of them.
    if (const int exact = findMeshCaseSensitive(name); exact >= 0) return exact;
    const auto found = m_meshesByName.find(name.c_str());
    return found == m_meshesByName.end() ? -1 : found->second;
}

int QM_ObjectAnimation::findMeshCaseSensitive(const R_String& name) const {
    const auto found = m_meshesByExactName.find(name);
    return found == m_meshesByExactName.end() ? -1 : found->second;
}

QM_BoneHandle QM_ObjectAnimation::getBoneHandle(const char* name) {
    const int index = findMesh(name);
    // Must come before the cast, which would turn -1 into a huge index.
    if (index < 0) R_throw<QM_Exception_BoneNotFound>(name, getName());
    return {name, unsigned(index)};
}

// --- materials

void QM_ObjectAnimation::loadMaterials(const char* modelFile) {
    // Loaded apart from the object's own manager, which remapMaterials() still needs. If loading
    // throws, the object keeps the materials it had. The local one may go afterwards, as a copy of
    // it is kept.
    QM_MaterialManager materials;
    loadMaterials(&materials, modelFile);
    remapMaterials(&materials);
}

void QM_ObjectAnimation::remapMaterials(const QM_MaterialManager* materials) {
    // The order matters: the meshes are remapped while m_materials still knows their present
    // materials, then those without a successor are copied over, and then the old manager goes. If
    // the object has "skin" and "eyes" and the new manager just "skin", the skin is exchanged and
    // "eyes" is added to the copy.
    auto own = std::make_unique<QM_MaterialManager>(*materials);
    for (const auto& mesh : m_meshes) own->remapMaterials(mesh.get(), m_materials.get());
    own->addMissingMaterials(*m_materials); // which are still shown
    m_materials = std::move(own);
}

// --- bounds

float QM_ObjectAnimation::getBoundingRadius() {
    return m_useSphere ? m_radius : P_BaseObject::getBoundingRadius();
}
const M_Vector3& QM_ObjectAnimation::getBoundingBoxMin() {
    return m_useBox ? m_boxMin : P_BaseObject::getBoundingBoxMin();
}
const M_Vector3& QM_ObjectAnimation::getBoundingBoxMax() {
    return m_useBox ? m_boxMax : P_BaseObject::getBoundingBoxMax();
}

// The core's own bounds of a model leave out its meshes: beside those given by hand they would hide it as
// soon as its origin is out of sight.
bool QM_ObjectAnimation::isInsideViewVolume(P_Camera* camera) {
    if (m_useSphere || m_useBox) {
        // Both flags are set, so a test without bounds given by hand is switched off: with a
        // sphere alone, SPHERE_TEST is on and BOX_TEST off.
        setFlag(SPHERE_TEST, m_useSphere);
        setFlag(BOX_TEST, m_useBox);
    }
    return P_BaseObject::isInsideViewVolume(camera);
}

// Bounds given by hand are those of the whole model: outside the view nothing of it is drawn.
bool QM_ObjectAnimation::executeAlways() {
    if (!m_useSphere && !m_useBox) return true;
    P_Scene* const scene = getScene();
    // Without a camera there is nothing to test against, and the flag stays as it is.
    if (!scene || !scene->getCamera()) return true;
    // A level of detail that was not chosen stays hidden, and so do the bones of a figure that is too far
    // away.
    const auto* const parent = dynamic_cast<P_BaseObject*>(getParent());
    const bool choosing =
        parent && (parent->getType() == TYPE_LOD || parent->getType() == TYPE_VERTEX_ANIMATION_LODS);
    // Under such a parent the flag carries its choice and has to be read before the next line
    // overwrites it. Elsewhere the old flag is ignored; it may be false from an earlier call, and
    // the object could then never come back into view.
    const bool chosen = !choosing || hasFlag(VISIBLE);
    setFlag(VISIBLE, chosen && isInsideViewVolume(scene->getCamera()));
    return true;
}

// --- animated textures

bool QM_ObjectAnimation::isValidTextureAnimationSet(const R_String& set) const {
    return m_materials->textureAnimationExists(set);
}
bool QM_ObjectAnimation::isValidTextureAnimation(const R_String& set, int member) const {
    // An unknown name becomes the index -1, for which the manager finds no member. The methods
    // below rely on this too: they give 0 or false, or do nothing, instead of failing.
    return m_materials->isValidAnimation(m_materials->getTextureAnimationIndex(set), member);
}
unsigned QM_ObjectAnimation::getTotalTextureAnimationSets() const {
    return m_materials->getTotalTextureAnimationSets();
}
unsigned QM_ObjectAnimation::getTotalTextureAnimations(const R_String& set) const {
    return m_materials->getTotalTextureAnimations(m_materials->getTextureAnimationIndex(set));
}
unsigned QM_ObjectAnimation::getTextureAnimationFrames(const R_String& set, int member) const {
    return m_materials->getTextureAnimationFrames(m_materials->getTextureAnimationIndex(set), member);
}
float QM_ObjectAnimation::getTextureAnimationLength(const R_String& set, int member) const {
    return m_materials->getTextureAnimationLength(m_materials->getTextureAnimationIndex(set), member);
}
float QM_ObjectAnimation::getTextureAnimationFPS(const R_String& set, int member) const {
    return m_materials->getTextureAnimationFPS(m_materials->getTextureAnimationIndex(set), member);
}
void QM_ObjectAnimation::setTextureAnimationFPS(const R_String& set, int member, float fps) {
    m_materials->setTextureAnimationFPS(m_materials->getTextureAnimationIndex(set), member, fps);
}
// True when at least one texture of the set reports that it played; the time goes unchanged to
// each of them.
bool QM_ObjectAnimation::animateTexture(const R_String& set, float time) {
    return m_materials->animateTexture(m_materials->getTextureAnimationIndex(set), time);
}
bool QM_ObjectAnimation::animateTextureFrame(const R_String& set, float frame) {
    return m_materials->animateTextureFrame(m_materials->getTextureAnimationIndex(set), frame);
}

} // namespace QM2
