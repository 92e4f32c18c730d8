#pragma once

#include "bedrock/List.h"
#include "scenedoc/materials/MaterialsCategory.h"

// All materials of a document, by category.
class KV_MaterialWrapper {
public:
    explicit KV_MaterialWrapper(KV_TextureList* textures = nullptr) : m_pTextureList(textures) {}

    void setList(KV_TextureList* list) { m_pTextureList = list; }
    KV_MaterialsCategory* addCategory(const CString& name); // the existing one, if there is one
    void removeCategory(KV_MaterialsCategory* category);
    // Older levels spell names of the game database in UTF-8. Such a category is found by today's name, too.
    KV_MaterialsCategory* find(const CString& category) const;
    KV_Material* find(const CString& category, const CString& material) const;
    bool listExists(const CString& category) const { return find(category) != nullptr; }
    KV_Material* getDefaultMaterial() const; // the first one of the category "Default", or null
    R_DLList<KV_MaterialsCategory>& categories() { return m_categories; }
    const R_DLList<KV_MaterialsCategory>& categories() const { return m_categories; }
    void clear() { m_categories.clear(); }
    void sort(); // the categories, as a level has them that was loaded

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    KV_MaterialsCategory* findSpelled(const CString& name) const; // just so

    KV_TextureList* m_pTextureList;
    R_DLList<KV_MaterialsCategory> m_categories;
};
