/*
 * Owns its materials through a list, which gives their order, and finds them through a name index
 * beside it. Both must hold the same materials, so attach and remove change them together. A
 * material added by hand passes through setUniqueName before attach, while a loaded one is
 * attached under the name in its record. A category is stored as a small chunk with count and
 * name, followed by the records of its materials.
 */
#include "scenedoc/materials/MaterialsCategory.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/materials/TextureList.h"

#include <memory>

KV_MaterialsCategory::~KV_MaterialsCategory() { deleteMaterials(); }

void KV_MaterialsCategory::deleteMaterials() {
    // The index goes first, so that it holds no pointers to deleted materials.
    m_names.clear();
    for (KV_Material* material : m_materials) delete material;
    m_materials.clear();
}

void KV_MaterialsCategory::attach(KV_Material* material) {
    material->setParent(this);
    m_materials.push_back(material);
    m_names.insert(material);
}

KV_Material* KV_MaterialsCategory::add(int defaultScale, const char* file) {
    KV_Material* material = add(new KV_Material);
    material->setDefaultScale(defaultScale);
    if (*file == 0) return material;
    material->editName() = file;
    if (m_pTextureList->add(file, false)) material->addDiffuseTexture(m_pTextureList->get(file));
    // The material was already listed before it got the file's name, so that name has to be
    // checked again.
    return setUniqueName(material, false);
}

KV_Material* KV_MaterialsCategory::add(KV_Material* material) {
    material->setList(m_pTextureList);
    // Not yet attached, the material is in no index here; attach enters it under the name that is
    // settled now.
    setUniqueName(material, false);
    attach(material);
    return material;
}

void KV_MaterialsCategory::remove(KV_Material* material, bool del) {
    m_names.erase(material);
    m_materials.remove(material);
    material->setParent(nullptr); // an undo record may keep it longer than the category lives
    if (del) delete material;
}

void KV_MaterialsCategory::moveMaterial(KV_Material* material) {
    // Without this the material would be taken out and appended again, and so lose its place in
    // the order.
    if (material->getParent() == this) return;
    if (material->getParent()) material->getParent()->remove(material, false);
    add(material);
}

KV_Material* KV_MaterialsCategory::setUniqueName(KV_Material* material, bool dropDuplicates) {
    // Its own place in the list is not in its way.
    const bool listed = m_names.erase(material);
    const CString wanted = material->name();
    // Each try starts from the wanted name, so prefixes do not pile up: if "Wall" and "[1]Wall"
    // are taken, the result is "[2]Wall", not "[2][1]Wall".
    for (int number = 1; KV_Material* holder = get(material->name()); ++number) {
        // Tested against the holder of every name tried, numbered ones included. The caller's
        // pointer is dead after a match, so it must go on with the returned one.
        if (dropDuplicates && *material == *holder) {
            if (listed) m_materials.remove(material);
            delete material;
            return holder;
        }
        material->editName().Format("[%d]%s", number, wanted.GetString());
    }
    if (listed) m_names.insert(material);
    return material;
}

void KV_MaterialsCategory::load(R_MemoryFile& file) {
    for (int count = loadCategoryProperties(file); count > 0; --count) loadMaterial(file);
}

int KV_MaterialsCategory::loadCategoryProperties(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_MATERIALCATEGORY_VERSION);
    unsigned count;
    data >> count >> m_name;
    // The material records are still to come in the file, so a count above its remaining bytes
    // cannot be true. The check stands before the deletion, so a bad count leaves the present
    // materials alone.
    if (count > file.getRemaining()) file.throwDataError();
    deleteMaterials();
    return static_cast<int>(count);
}

KV_Material* KV_MaterialsCategory::loadMaterial(R_MemoryFile& file) {
    auto material = std::make_unique<KV_Material>();
    material->setList(m_pTextureList);
    // Until release, the unique_ptr deletes the material if the record is refused or reading
    // throws.
    if (!material->load(file)) return nullptr;
    attach(material.get());
    return material.release();
}

void KV_MaterialsCategory::save(R_MemoryFile& file, const KV_MaterialList& materials) const {
    file.createChunk(0, KAVRO_MATERIALCATEGORY_VERSION);
    // Counts the list passed in, which may be a part of the category, so that it agrees with the
    // records written below.
    file << static_cast<unsigned>(materials.size()) << m_name;
    file.closeChunk();
    for (const KV_Material* material : materials) material->save(file);
}
