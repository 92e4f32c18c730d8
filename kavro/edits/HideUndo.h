#pragma once

#include "kavro/framework/UndoStack.h"

#include <vector>

class KV_LevelEntity;

// Shows or hides an entity by itself, not what hangs below it.
void changeVisibility(KV_LevelEntity* entity, bool visible);

// Entities that a command has hidden or shown; undo does the opposite to all of them.
class KV_HideUndo : public KV_UndoOperation {
public:
    explicit KV_HideUndo(bool visibleBefore) : m_visibleBefore(visibleBefore) { isWork = false; }
    void addEntity(KV_LevelEntity* entity) { m_entities.push_back(entity); }
    bool hasEntities() const { return !m_entities.empty(); }
    void undo() override;

private:
    bool m_visibleBefore;
    std::vector<KV_LevelEntity*> m_entities;
};

KV_HideUndo* createHideUndo(bool visibleBefore);
