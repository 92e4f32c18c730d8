#pragma once

#include "scenedoc/entities/NameIndex.h"
#include "scenedoc/materials/Material.h"

#include <list>

using KV_MaterialList = std::list<KV_Material*>;

// Walks materials; stands on the first one when made.
class KV_MatIterator {
public:
    explicit KV_MatIterator(const KV_MaterialList& list) : m_list(&list), m_at(list.begin()) {}
    void begin() { m_at = m_list->begin(); }
    bool end() const { return m_at == m_list->end(); }
    KV_MatIterator& operator++() {
        ++m_at;
        return *this;
    }
    KV_Material* operator*() const { return *m_at; }
    bool operator!=(const KV_MatIterator& other) const { return m_at != other.m_at; }

private:
    const KV_MaterialList* m_list;
    KV_MaterialList::const_iterator m_at;
};

// Materials under a name, which also tells their surface in the shared game database.
class KV_MaterialsCategory {
public:
    static constexpr int KAVRO_MATERIALCATEGORY_VERSION = 1;

    explicit KV_MaterialsCategory(KV_TextureList* textures = nullptr) : m_pTextureList(textures) {}
    KV_MaterialsCategory(const KV_MaterialsCategory&) = delete;
    KV_MaterialsCategory& operator=(const KV_MaterialsCategory&) = delete;
    ~KV_MaterialsCategory();

    const CString& name() const { return m_name; }
    CString& editName() { return m_name; }
    void setName(const CString& name) { m_name = name; }
    void setList(KV_TextureList* list) { m_pTextureList = list; }

    // A new one, whose layers start at the document's default scale. An image file gives it its picture and
    // its name.
    KV_Material* add(int defaultScale = 0, const char* file = "");
    KV_Material* add(KV_Material* material);      // takes it over, under a unique name
    void remove(KV_Material* material, bool del); // what is not deleted belongs to the caller
    void moveMaterial(KV_Material* material);     // from its old category
    // Gives a material a free name. With `dropDuplicates` a material that equals the one of its name is
    // deleted and the existing one returned.
    KV_Material* setUniqueName(KV_Material* material, bool dropDuplicates);
    KV_Material* get(const char* name) const { return m_names.find(name); }
    KV_Material* getFirstMaterial() const { return m_materials.empty() ? nullptr : m_materials.front(); }
    int numMaterials() const { return static_cast<int>(m_materials.size()); }
    bool hasMaterials() const { return !m_materials.empty(); }
    KV_MatIterator createMaterialIterator() const { return KV_MatIterator(m_materials); }
    const KV_MaterialList& accessList() const { return m_materials; }
    void setOrder(const KV_MaterialList& materials) { m_materials = materials; } // the same ones

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const { save(file, m_materials); }
    void save(R_MemoryFile& file, const KV_MaterialList& materials) const; // with just these
    int loadCategoryProperties(R_MemoryFile& file); // returns how many materials follow
    // Null when the record is no material. After the last one, KV_TextureList::reportMissing.
    KV_Material* loadMaterial(R_MemoryFile& file);

private:
    friend class KV_Material; // tells of new names

    void attach(KV_Material* material);
    void deleteMaterials();

    CString m_name;
    KV_TextureList* m_pTextureList;
    KV_MaterialList m_materials;
    KV_NameIndex<KV_Material> m_names;
};
