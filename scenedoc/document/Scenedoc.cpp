/*
 * Provides the single KV_Scenedoc and gathers the groups of enemies and players by sending a
 * visitor through the level.
 */
#include "scenedoc/document/Scenedoc.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityPlayer.h"

namespace {

class GroupGatherer : public KV_AcyclicLevelVisitor, public KV_EnemyACVisitor, public KV_PlayerACVisitor {
public:
    GroupGatherer(std::set<R_StringI>& groups, bool selectedOnly)
        : m_groups(groups), m_bSelectedOnly(selectedOnly) {}

    // Enemies in a subtree excluded from the game are left out, even when selected.
    void visit(KV_LevelEntityEnemy& enemy) override {
        if (!enemy.isInExcludedFromGameSubtree() && (!m_bSelectedOnly || enemy.selected()))
            m_groups.insert(enemy.getGroup());
    }
    // The player's group is added whatever the selection is.
    void visit(KV_LevelEntityPlayer& player) override { m_groups.insert(player.getGroup()); }

private:
    std::set<R_StringI>& m_groups;
    bool m_bSelectedOnly;
};

} // namespace

KV_Scenedoc* KV_Scenedoc::instance() {
    static KV_Scenedoc scenedoc;
    return &scenedoc;
}

// Needs a document. The old groups are dropped first, and the set holds a group shared by several
// enemies once.
void KV_Scenedoc::cacheTargetGroups(const KV_Document* document, bool selectedOnly) {
    m_targetGroups.clear();
    GroupGatherer gatherer(m_targetGroups, selectedOnly);
    for (KV_PreIterator i(document->getLevel()->getChildren()); !i.end(); ++i)
        (*i)->acceptACVisitor(gatherer);
}
