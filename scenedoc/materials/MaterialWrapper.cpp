/*
 * Keeps the categories in one list and searches it from front to back. A lookup first compares
 * names as they are spelled, ignoring case, and then compares both sides again after
 * platform::storedText. Loading replaces the whole list, sorts it and has the texture list report
 * what is missing. The texture list must therefore be set before load, which also hands it to each
 * new category.
 */
#include "scenedoc/materials/MaterialWrapper.h"

#include "bedrock/MemoryFile.h"
#include "platform/services/Text.h"
#include "scenedoc/materials/TextureList.h"

#include <algorithm>
#include <vector>

static bool isSame(const CString& a, const CString& b) {
    return a.GetLength() == b.GetLength() && a.CompareNoCase(b) == 0;
}

static CString spelledToday(const CString& name) { return platform::storedText(name.GetString()).c_str(); }

KV_MaterialsCategory* KV_MaterialWrapper::addCategory(const CString& name) {
    // Only the first stage of the search counts here: a category that matches just after
    // conversion does not stop a new one from being made.
    if (KV_MaterialsCategory* category = findSpelled(name)) return category;
    KV_MaterialsCategory& category = m_categories.append(m_pTextureList);
    category.setName(name);
    return &category;
}

void KV_MaterialWrapper::removeCategory(KV_MaterialsCategory* category) { m_categories.remove(*category); }

KV_MaterialsCategory* KV_MaterialWrapper::findSpelled(const CString& name) const {
    for (const KV_MaterialsCategory& category : m_categories)
        if (isSame(category.name(), name)) return const_cast<KV_MaterialsCategory*>(&category);
    return nullptr;
}

KV_MaterialsCategory* KV_MaterialWrapper::find(const CString& name) const {
    // The literal spelling wins, so if both spellings of a name exist, each category is still
    // reached by its own.
    if (KV_MaterialsCategory* const category = findSpelled(name)) return category;
    const CString wanted = spelledToday(name);
    for (const KV_MaterialsCategory& category : m_categories)
        if (isSame(spelledToday(category.name()), wanted))
            return const_cast<KV_MaterialsCategory*>(&category);
    return nullptr;
}

KV_Material* KV_MaterialWrapper::find(const CString& categoryName, const CString& material) const {
    const KV_MaterialsCategory* category = find(categoryName);
    return category ? category->get(material) : nullptr;
}

KV_Material* KV_MaterialWrapper::getDefaultMaterial() const {
    const KV_MaterialsCategory* category = find("Default");
    return category ? category->getFirstMaterial() : nullptr;
}

void KV_MaterialWrapper::load(R_MemoryFile& file) {
    unsigned count;
    file >> count;
    clear();
    while (count-- > 0) m_categories.append(m_pTextureList).load(file);
    sort();
    // Reported once, after all categories are in, not once per category.
    m_pTextureList->reportMissing();
}

void KV_MaterialWrapper::sort() {
    // A category can be neither copied nor moved, and its materials point back to it. So pointers
    // are sorted, and the elements are then handed over one by one in that order. The sort is
    // stable: names that differ only in case keep their order.
    R_DLList<KV_MaterialsCategory> unsorted = std::move(m_categories);
    std::vector<KV_MaterialsCategory*> sorted;
    for (KV_MaterialsCategory& category : unsorted) sorted.push_back(&category);
    std::ranges::stable_sort(
        sorted, [](const auto* a, const auto* b) { return a->name().CompareNoCase(b->name()) < 0; });
    for (KV_MaterialsCategory* category : sorted)
        m_categories.take(m_categories.end(), unsorted, unsorted.at(*category));
}

void KV_MaterialWrapper::save(R_MemoryFile& file) const {
    // load reads this count first and expects exactly as many categories after it.
    file << static_cast<unsigned>(m_categories.count());
    for (const KV_MaterialsCategory& category : m_categories) category.save(file);
}
