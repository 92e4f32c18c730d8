#pragma once

#include "platform/mfc/String.h"

#include <map>
#include <memory>
#include <string>
#include <unordered_map>

class KV_LevelEntity;

// The names of an entity's children. No two of them share one, whatever the letter case.
class KV_ChildNames {
public:
    KV_LevelEntity* find(const CString& name) const; // null when no child has it
    void insert(const CString& name, KV_LevelEntity* child);
    void erase(const CString& name);

    // The name with the next number that no child has behind the same base: "Lamp" and "Lamp01" make
    // "Lamp02".
    CString getNextUniqueName(const CString& wanted) const;

private:
    // The numbers that children have behind one base.
    class Numbers {
    public:
        void insert(int number);
        void erase(int number);
        int nextFree(int number) const;

    private:
        std::unordered_map<int, int> m_uses; // "Lamp1" and "Lamp01" both use the 1
        std::map<int, int> m_runs;           // from each first number in a row to the free one behind it
    };

    void changeNumber(const std::string& foldedName, void (Numbers::*change)(int)) const;

    std::unordered_map<std::string, KV_LevelEntity*> m_children; // by the name in lower case
    // By base. Made when two names clash for the first time, and kept up from then on.
    mutable std::unique_ptr<std::unordered_map<std::string, Numbers>> m_numbers;
};
