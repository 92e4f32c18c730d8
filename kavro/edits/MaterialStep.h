#pragma once

#include <set>
#include <vector>

class KV_Command;
class KV_LevelEntityPrefab;
class KV_Material;

// A change of materials as one undo step. Prefabs that use them hold copies in files of their own, which
// follow if the user agrees:
//
//     KV_MaterialStep step;
//     if (!step.begin(materials)) return KV_NOT_EXECUTED;
//     ... change them, and push the records
//     step.end(this);
class KV_MaterialStep {
public:
    // False when the user declines or a prefab cannot be brought up to date, of which he has been told.
    // Nothing has changed then.
    bool begin(const std::set<KV_Material*>& materials);
    bool changesPrefabs() const { return !m_prefabs.empty(); }
    void savePrefabs();
    void end(KV_Command* label); // saves them too

private:
    std::vector<KV_LevelEntityPrefab*> m_prefabs;
};

// Closes the macro that was opened last. When nothing has come into it there is no step to undo.
void KV_endMacro(KV_Command* label);

// After a command that ends without a selection.
void KV_clearSelectionAndNotify();
