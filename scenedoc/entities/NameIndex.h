#pragma once

#include "bedrock/String.h"

#include <algorithm>
#include <functional>
#include <map>
#include <vector>

// Finds the elements of a list by their names, whatever the letter case. Of several with one name the oldest
// is found.
template <class Element> class KV_NameIndex {
public:
    Element* find(const char* name) const {
        indexRenamed();
        const auto found = m_elements.find(name);
        return found == m_elements.end() ? nullptr : m_elements.lower_bound(name)->second;
    }
    void insert(Element* element) {
        indexRenamed();
        m_elements.emplace(element->name().GetString(), element);
    }
    // While the element still has its name; false when it is not here.
    bool erase(Element* element) {
        auto [at, end] = m_elements.equal_range(element->name().GetString());
        for (; at != end; ++at) {
            if (at->second != element) continue;
            m_elements.erase(at);
            return true;
        }
        return std::erase(m_renamed, element) != 0;
    }
    void clear() {
        m_elements.clear();
        m_renamed.clear();
    }
    // Before an element's name changes. The new name counts from the next call on.
    void rename(Element* element) {
        if (erase(element)) m_renamed.push_back(element);
    }

private:
    void indexRenamed() const {
        for (Element* element : m_renamed) m_elements.emplace(element->name().GetString(), element);
        m_renamed.clear();
    }

    mutable std::multimap<R_StringI, Element*, std::less<>> m_elements;
    mutable std::vector<Element*> m_renamed;
};
