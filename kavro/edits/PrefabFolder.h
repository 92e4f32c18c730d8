#pragma once

#include "bedrock/String.h"

#include <map>
#include <optional>
#include <string>

// Where the files of prefabs lie. A level names them as they lay where it was made, which may be the home of
// somebody else; here they are looked for below the "Prefab Directory".
class KV_PrefabFolder {
public:
    // The file that instances of this type are read from and written to: the one that they name, else the one
    // below the folder whose path ends most like that. Where none does, or several do alike, it stays the one
    // that they name. The output window tells what was taken instead.
    std::string find(const R_StringI& type);
    void lookAgain() { m_files.reset(); } // colleagues add files and move them

private:
    std::optional<std::multimap<R_StringI, std::string>> m_files; // by their names alone
    std::map<R_StringI, std::string> m_told;
};
