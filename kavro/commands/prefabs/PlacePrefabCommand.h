#pragma once

#include "kavro/framework/Command.h"

class KV_CreateEntityUndo;
class KV_PrefabRefresh;

// Puts prefabs where the mouse points on the grid, aligned to it if asked. Files and place can come along
// with the call: the main window takes them when they are dropped on it.
class KV_PlacePrefabCommand : public KV_Command {
public:
    explicit KV_PlacePrefabCommand(bool aligned)
        : KV_Command("Place Prefab", "Put prefabs where the mouse points on the grid"), m_aligned(aligned) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    // False when there is none there, with the reason told.
    static bool placePrefab(const CString& path, KV_CreateEntityUndo* undo, KV_PrefabRefresh& refresh,
                            const M_Vector3d& place, bool aligned);

    bool m_aligned;
};
