#pragma once

#include "bedrock/String.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

// The name by which a record is looked up. Letter case does not count.
class X_SharedDBIdentifier {
public:
    void setNameString(const char* name) { m_name = name; }
    bool operator<(const X_SharedDBIdentifier& other) const { return m_name < other.m_name; }

private:
    R_StringI m_name;
};

// The records of one kind, in the order of their file.
template <class Record> class X_SharedDBContainer {
public:
    X_SharedDBContainer() = default;
    explicit X_SharedDBContainer(std::vector<Record> records) : m_records(std::move(records)) {
        for (int index = 0; index < getCount(); ++index) {
            X_SharedDBIdentifier name;
            name.setNameString(m_records[index].getName().c_str());
            m_byName.emplace_back(std::move(name), index);
        }
        std::sort(m_byName.begin(), m_byName.end());
    }

    int getCount() const { return static_cast<int>(m_records.size()); }
    const Record* get(int index) const { // null outside
        return index >= 0 && index < getCount() ? &m_records[index] : nullptr;
    }
    auto begin() const { return m_records.begin(); }
    auto end() const { return m_records.end(); }

    // False, and the index stays, when no record has the name.
    bool findIndexByName(const char* name, int& index) const {
        X_SharedDBIdentifier wanted;
        wanted.setNameString(name);
        const auto found = std::lower_bound(m_byName.begin(), m_byName.end(), std::pair(wanted, 0));
        if (found == m_byName.end() || wanted < found->first) return false;
        index = found->second;
        return true;
    }
    const Record* find(const char* name) const {
        int index = -1;
        findIndexByName(name, index);
        return get(index);
    }

private:
    std::vector<Record> m_records;
    std::vector<std::pair<X_SharedDBIdentifier, int>> m_byName;
};
