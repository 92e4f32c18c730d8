#pragma once

#include "bedrock/MemoryFile.h"

// The elements of one kind that lie in a room: their keys, and where they are in the level. A key that the
// level lacks has a null element. Whoever iterates moves the one cursor.
template <class Key, class Element> class X_LevelDBRoomContents {
public:
    int getCount() const { return int(m_elements.size()); }
    const std::vector<Key>& getKeys() const { return m_keys; }
    Element* getFirst() const {
        m_next = 0;
        return getNext();
    }
    Element* getNext() const { return m_next < m_elements.size() ? m_elements[m_next++] : nullptr; }

    template <class Container> void add(const Key& key, Container& container) {
        m_keys.push_back(key);
        m_elements.push_back(container.find(key));
    }
    void remove(const Key& key) {
        const auto found = std::find(m_keys.begin(), m_keys.end(), key);
        if (found == m_keys.end()) return;
        const auto index = std::size_t(found - m_keys.begin());
        if (index < m_next) --m_next; // whoever removes while he iterates misses none
        m_elements.erase(m_elements.begin() + std::ptrdiff_t(index));
        m_keys.erase(found);
    }

    void readKeys(R_MemoryFile& file) { file >> m_keys; }
    void writeKeys(R_MemoryFile& file) const { file << m_keys; }
    template <class Container> void lookUp(Container& container) {
        m_elements.clear();
        m_elements.reserve(m_keys.size());
        for (const Key& key : m_keys) m_elements.push_back(container.find(key));
    }

private:
    std::vector<Key> m_keys;
    std::vector<Element*> m_elements;
    mutable std::size_t m_next = 0;
};
