#pragma once

#include "kavro/framework/UndoStack.h"

#include <optional>
#include <set>
#include <vector>

class KV_LevelEntityPrefab;
class KV_Material;

// A change of materials as one undo step. Prefabs that use them hold copies in files of their own, which
// follow if the user agrees:
//
//     KV_MaterialStep step;
//     if (!step.begin(materials, this)) return KV_NOT_EXECUTED;
//     ... change them, and push the records
//     step.end();
class KV_MaterialStep {
public:
    // False when the user declines or a prefab cannot be brought up to date, of which he has been told.
    // Nothing has changed then.
    bool begin(const std::set<KV_Material*>& materials, KV_Command* label);
    bool changesPrefabs() const { return m_changesPrefabs; } // they have been read anew
    void end(); // saves them; there is no step when nothing was pushed

private:
    std::optional<KV_UndoScope> m_step;
    std::uint64_t m_before = 0; // the number of the newest record
    bool m_changesPrefabs = false;
    std::vector<KV_LevelEntityPrefab*> m_prefabs; // that use the materials
};
