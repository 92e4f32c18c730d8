#pragma once

#include "bedrock/MemoryFile.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

// Named elements that it owns, in the order of their names.
template <class Key, class Value> class KV_AnimationContainer {
public:
    virtual ~KV_AnimationContainer() = default;

    virtual std::unique_ptr<Value> allocate() = 0;

    Value* find(const Key& name) const {
        auto found = m_elements.find(name);
        return found == m_elements.end() ? nullptr : found->second.get();
    }
    // False, and the element is gone, when the name is taken.
    bool insert(const Key& name, std::unique_ptr<Value> element) {
        return element && m_elements.emplace(name, std::move(element)).second;
    }
    // Gives the element to the caller; null when there is none.
    std::unique_ptr<Value> erase(const Key& name) {
        auto node = m_elements.extract(name);
        return node.empty() ? nullptr : std::move(node.mapped());
    }
    // False, and nothing changes, when there is no such element or another one has the new name.
    bool reindex(const Key& newName, const Key& oldName) {
        auto node = m_elements.extract(oldName);
        if (node.empty()) return false;
        node.key() = newName;
        auto result = m_elements.insert(std::move(node));
        if (result.inserted) return true;
        result.node.key() = oldName;
        m_elements.insert(std::move(result.node));
        return false;
    }
    void killAll() { m_elements.clear(); }
    // Into the elements that have the same names here, as far as there are any: undo records refer to them.
    void copyElements(const KV_AnimationContainer& other) {
        std::erase_if(m_elements, [&](const auto& entry) { return !other.find(entry.first); });
        for (const auto& [name, element] : other) {
            std::unique_ptr<Value>& own = m_elements[name];
            if (own)
                *own = *element;
            else
                own = std::make_unique<Value>(*element);
        }
    }
    int getCount() const { return static_cast<int>(m_elements.size()); }
    // The base and the first free number, from 0 on.
    Key getNextUniqueName(const Key& base) const {
        for (int number = 0;; ++number) {
            Key name = base + std::to_string(number).c_str();
            if (!find(name)) return name;
        }
    }
    std::vector<Key> getNames() const {
        std::vector<Key> names;
        for (const auto& [name, element] : m_elements) names.push_back(name);
        return names;
    }
    auto begin() const { return m_elements.begin(); }
    auto end() const { return m_elements.end(); }

    virtual void load(R_MemoryFile& file) {
        for (int count = file.readCount(); count > 0; --count) {
            std::unique_ptr<Value> element = allocate();
            Key name;
            file >> name;
            element->load(file);
            insert(name, std::move(element));
        }
    }
    virtual void save(R_MemoryFile& file) const {
        file.writeCount(m_elements.size());
        for (const auto& [name, element] : m_elements) {
            file << name;
            element->save(file);
        }
    }

private:
    std::map<Key, std::unique_ptr<Value>> m_elements;
};
