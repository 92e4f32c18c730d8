#pragma once

#include "kavro/edits/PrefabFolder.h"
#include "platform/mfc/String.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

class KV_Command;
enum KV_CommandResult : int;
class KV_LevelEntityPrefab;
class KV_Material;
struct KV_PrefabSource;

// Carries the content of prefabs between the open level and their files. An instance's type is the path of
// its file.
class KV_PrefabUpdater {
public:
    // The type that the prefab manager marks in the scene view; empty for none.
    const std::string& getLocatedPrefab() const { return m_locatedPrefab; }
    void setLocatedPrefab(const std::string& path);

    KV_PrefabFolder& accessFolder() { return m_folder; }

    // Makes a change one step. When `act` answers false, all of it is taken back, what was selected is so
    // again, and the output window says `failure`; nothing has been executed then.
    KV_CommandResult change(KV_Command* command, const char* failure, const std::function<bool()>& act);

    // Replaces the content by that of the file, and the name too if asked. Inside the caller's macro. On
    // failure the user has been told, and the instance is as it was.
    bool refreshPrefab(KV_LevelEntityPrefab* prefab, bool takeName);
    void closePrefab(KV_LevelEntityPrefab* prefab); // with undo; one that is closed stays so
    // All or none, as such a change. `prepare` makes an instance ready, or leaves it out.
    KV_CommandResult refreshPrefabs(const std::vector<KV_LevelEntityPrefab*>& prefabs, KV_Command* command,
                                    const char* failure,
                                    const std::function<bool(KV_LevelEntityPrefab*)>& prepare);

    // Writes the content to a file, welded if asked. Throws when it cannot be written; the old file stays.
    // The caller has asked whether somebody else's work lies there.
    void savePrefab(KV_LevelEntityPrefab* prefab, const CString& path, bool weld, float tolerance);
    void savePrefabTypes(const std::vector<KV_LevelEntityPrefab*>& prefabs); // each file once

    // Before materials change: which instances use them, and whether the user lets them follow.
    void findPrefabsUsingMaterials(const std::set<KV_Material*>& materials,
                                   std::vector<KV_LevelEntityPrefab*>& result);
    bool confirmMaterialChange(const std::set<KV_Material*>& materials,
                               std::vector<KV_LevelEntityPrefab*>& result);

    bool checkPrefabFile(const KV_LevelEntityPrefab* prefab, CString& message); // false with the reason

private:
    void setSource(KV_LevelEntityPrefab* prefab, const KV_PrefabSource& source); // with undo

    std::string m_locatedPrefab;
    KV_PrefabFolder m_folder;
};
