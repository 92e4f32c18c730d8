#pragma once

#include <map>
#include <set>
#include <string>

// A file may give a name several times, a model only once: the later ones get a number.
class UniqueNames {
public:
    std::string add(const std::string& name) {
        std::string own = name;
        while (!m_taken.insert(own).second) own = name + " " + std::to_string(2 + m_repeated[name]++);
        return own;
    }

private:
    std::set<std::string> m_taken;
    std::map<std::string, int> m_repeated;
};
