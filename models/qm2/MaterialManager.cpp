/*
 * Keeps a model's materials in a list, finds them by name, swaps those that an object's primitives
 * show, and plays animated textures in sets. The name map and the members of sets refer to
 * materials by their place in the list, so entries must keep their places. New materials go
 * through add(), which extends list, map and sets together. Playing goes from the index of a set
 * to its members, and from each member to one texture of one material.
 */
#include "models/qm2/MaterialManager.h"

#include "outside/enginecore/scene/VirtualObject.h"

#include <unordered_map>

namespace QM2 {

// The maps and sets are taken over as they are. They hold indices, not pointers, so they fit the
// clones as long as these are pushed in the same order.
QM_MaterialManager::QM_MaterialManager(const QM_MaterialManager& other)
    : m_byName(other.m_byName), m_sets(other.m_sets), m_setsByName(other.m_setsByName) {
    for (const auto& material : other.m_materials)
        m_materials.push_back(std::make_unique<QM_Material>(*material));
}

void QM_MaterialManager::addMissingMaterials(const QM_MaterialManager& other) {
    // The search also sees what earlier rounds added: of two materials with one name in the other
    // manager, just the first comes over.
    for (const auto& material : other.m_materials)
        if (!findMaterial(material->getName())) add(*material);
}

void QM_MaterialManager::add(const QM_Material& material) {
    const int index = getMaterialCount();
    m_materials.push_back(std::make_unique<QM_Material>(material));
    // A second material of the same name is still appended, but emplace() keeps the first entry,
    // so findMaterial() goes on giving the earlier one.
    m_byName.emplace(material.getName(), index);
    for (int i = 0; i < QM_Material::TextureTypeCount; ++i) {
        const auto type = QM_Material::TextureType(i);
        if (m_materials[index]->getTextureAnimationFrames(type) < 2) continue;
        // The count of sets is the index that a new set will get: with two there, an unknown first
        // file is entered as 2 and the emplace_back() below creates m_sets[2]. For a known file
        // the old index stays and the member joins that set.
        const auto [entry, isNew] =
            m_setsByName.emplace(m_materials[index]->getTextureName(type, 0), getTotalTextureAnimationSets());
        if (isNew) m_sets.emplace_back();
        m_sets[entry->second].push_back({index, type});
    }
}

QM_Material* QM_MaterialManager::findMaterial(const R_String& name) const {
    const auto found = m_byName.find(name);
    return found == m_byName.end() ? nullptr : getMaterial(found->second);
}

void QM_MaterialManager::remapMaterials(P_VirtualObject* object, const QM_MaterialManager* from) const {
    std::unordered_map<const P_Material*, const QM_Material*> shown;
    // A primitive knows its engine material only; this map leads back from there to the material
    // here, and so to its name.
    for (const auto& material : from->m_materials) shown.emplace(material->getMaterial(), material.get());
    for (int i = 0; i < object->getPrimitiveCount(); ++i) {
        P_PrimitiveInstance& instance = *object->getPrimitiveInstance(i);
        const auto old = shown.find(instance.getMaterial());
        if (old == shown.end()) continue;
        if (const QM_Material* const material = findMaterial(old->second->getName()))
            material->applyTo(instance);
    }
}

int QM_MaterialManager::getTextureAnimationIndex(const R_String& name) const {
    const auto found = m_setsByName.find(name);
    return found == m_setsByName.end() ? -1 : found->second;
}

const QM_MaterialManager::Member* QM_MaterialManager::find(int set, int member) const {
    // A set that is not there has 0 members, so m_sets is not touched for it. The -1 of
    // getTextureAnimationIndex() can thus be passed straight in.
    return member >= 0 && member < getTotalTextureAnimations(set) ? &m_sets[set][member] : nullptr;
}

int QM_MaterialManager::getTextureAnimationFrames(int set, int member) const {
    const Member* const found = find(set, member);
    return found ? getMaterial(found->material)->getTextureAnimationFrames(found->type) : 0;
}
float QM_MaterialManager::getTextureAnimationLength(int set, int member) const {
    const Member* const found = find(set, member);
    return found ? getMaterial(found->material)->getTextureAnimationLength(found->type) : 0;
}
float QM_MaterialManager::getTextureAnimationFPS(int set, int member) const {
    const Member* const found = find(set, member);
    return found ? float(getMaterial(found->material)->getTextureAnimationFPS(found->type)) : 0;
}
void QM_MaterialManager::setTextureAnimationFPS(int set, int member, float fps) {
    // The fraction is cut off: 12.9 is set as 12.
    if (const Member* const found = find(set, member))
        getMaterial(found->material)->setTextureAnimationFPS(found->type, int(fps));
}

bool QM_MaterialManager::animateTexture(int set, float seconds) {
    bool any = false;
    // Unlike ||, |= still makes the call when any is true already, so no member of the set is left
    // behind.
    for (int i = 0; i < getTotalTextureAnimations(set); ++i)
        any |= getMaterial(m_sets[set][i].material)->animateTexture(m_sets[set][i].type, seconds);
    return any;
}
bool QM_MaterialManager::animateTextureFrame(int set, float frame) {
    bool any = false;
    for (int i = 0; i < getTotalTextureAnimations(set); ++i)
        any |= getMaterial(m_sets[set][i].material)->animateTextureFrame(m_sets[set][i].type, frame);
    return any;
}

void QM_MaterialManager::addToTextureMemory() const {
    for (const auto& material : m_materials) material->addToTextureMemory();
}
void QM_MaterialManager::removeFromTextureMemory() const {
    for (const auto& material : m_materials) material->removeFromTextureMemory();
}

} // namespace QM2
