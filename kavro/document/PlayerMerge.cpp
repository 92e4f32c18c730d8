/*
 * Folds each further player in the level into the one that the document gives as its own. The
 * machine of the other player is merged under new names first, then messages that point to that
 * player are turned to the kept one, and last the player is taken out of the level. The edits to
 * machines and the removal are recorded for undo in the transfer.
 */
#include "kavro/document/PlayerMerge.h"

#include "bedrock/System.h"
#include "kavro/edits/EntityTransfer.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMChangeManager.h"
#include "scenedoc/fsm/FSMFunctors.h"

namespace {

using Name = E_FSM::Name;
using Rename = KV_FSMEditUndo::SRename;

// Machines that do not refer to the merged player are left alone and not copied for undo. In the
// others both the targets and the entities among the arguments change, except in comments.
struct ForEach_FSMReplaceMergedPlayer : ForEach_FSM {
    ForEach_FSMReplaceMergedPlayer(KV_LevelEntity* keptPlayer, KV_LevelEntity* mergedPlayer,
                                   KV_FSMEditUndo& undo)
        : ForEach_FSM([=, &undo](E_FSM& fsm) {
              if (!fsm.referencesTo(mergedPlayer)) return;
              undo.saveCopy(&fsm);
              fsm.forEachMessage([=](E_FSM::Message& message) {
                  if (message.isCommentMessage()) return;
                  if (message.m_pTarget == mergedPlayer) message.m_pTarget = keptPlayer;
                  for (auto& argument : message.m_argumentEntities)
                      if (argument == mergedPlayer) argument = keptPlayer;
              });
          }) {}
};

// New names for what the merged machine has, none of which either machine knows.
class FreeNames {
public:
    // Serves one merged player, whose pointer goes into each rename.
    explicit FreeNames(KV_LevelEntity* mergedPlayer) : m_player(mergedPlayer) {}

    // Tries "merged_idle" for "idle", then "merged_idle_01", "merged_idle_02" and so on. The names
    // chosen so far must be asked too, as neither machine has them yet: if "merged_a" is taken,
    // "a" becomes "merged_a_01", which "a_01" would otherwise get as well. They are kept by kind,
    // so a state and a timer may share a name.
    template <class IsTaken> void add(const Name& name, int kind, IsTaken&& isTaken) {
        Name free = "merged_" + name;
        for (int i = 1; isTaken(free) || m_chosen.count({kind, free}); ++i)
            free = "merged_" + name + R_STR("_%02d", i);
        m_chosen.insert({kind, free});
        m_renames.push_back({m_player, name, free, kind});
    }
    const std::vector<Rename>& get() const { return m_renames; }

private:
    KV_LevelEntity* m_player;
    std::vector<Rename> m_renames;
    std::set<std::pair<int, Name>> m_chosen;
};

// Chooses all names before it changes any, so the lists that the loops walk stay as they are. The
// kept machine then gets the states, events and timers under their new names before mergeFsm()
// joins the two.
void mergeMachines(E_FSM& merged, E_FSM& kept, KV_KavroLevel& level, KV_FSMEditUndo& undo) {
    // Both copies must be saved before the first change, or undo would bring back a half-merged
    // state.
    undo.saveCopy(&merged);
    undo.saveCopy(&kept);
    FreeNames names(merged.getParent());
    // A handler may have outlived what it was for: no item can take its name.
    const auto hasHandler = [&](const char* event, const Name& name) {
        // Builds names such as "FSM_Switch(merged_idle)".
        const Name handler = event + ("(" + name + ")");
        return kept.getMessageHandler(handler) || merged.getMessageHandler(handler);
    };
    for (const Name& state : merged.getStates())
        names.add(state, Rename::State, [&](const Name& name) {
            return kept.hasState(name) || merged.hasState(name) || hasHandler("FSM_Switch", name);
        });
    for (const Name& event : merged.getCustomStrings())
        names.add(event, Rename::CustomEvent, [&](const Name& name) {
            return kept.hasCustomEvent(name) || merged.hasCustomEvent(name) || hasHandler("FSM_Send", name);
        });
    // A timer has two handlers, one for its start and one for its end, and a new name must be free
    // of both.
    for (const auto& [timer, data] : merged.getTimers())
        names.add(timer, Rename::Timer, [&](const Name& name) {
            return kept.hasTimer(name) || merged.hasTimer(name) || hasHandler("OnStartTimer", name) ||
                   hasHandler("OnEndTimer", name);
        });

    // Must run while messages still point to the merged player, which each rename carries. Once
    // mergePlayer() has turned them to the kept player, an "idle" of the one could not be told
    // from an "idle" of the other.
    renameReferences(&level, names.get(), &undo);
    for (const Rename& rename : names.get())
        if (rename.kind == Rename::State) {
            merged.renameState(rename.oldName, rename.newName);
            kept.addState(rename.newName);
        } else if (rename.kind == Rename::CustomEvent) {
            merged.renameCustomEvent(rename.oldName, rename.newName);
            kept.addCustomEvent(rename.newName);
        } else {
            merged.renameTimer(rename.oldName, rename.newName);
            // The timer is looked up by its new name, as the line above has just renamed it.
            const E_FSM::SFSMTimer& timer = *merged.getTimerData(rename.newName);
            kept.addTimer(rename.newName, timer.looping, timer.duration);
        }
    merged.mergeFsm(&kept);
}

} // namespace

static void mergePlayer(KV_LevelEntity* merged, KV_LevelEntity* kept, KV_KavroLevel& level,
                        KV_EntityTransfer& transfer) {
    KV_FSMEditUndo* const machines = KV_FSMEditUndo::create();
    transfer.addRecord(machines);
    if (merged->hasFSM()) {
        kept->createFSM();
        mergeMachines(*merged->accessFSM(), *kept->accessFSM(), level, *machines);
        if (merged->getFSM()->hasMessages())
            KV_OutputWindowController::instance().warning(
                "What the inserted level's player sends is a comment now, in the FSM of this level's player. "
                "Shift+B opens it in the tree.");
    }
    // Needed even when the merged player has no machine, since others may still send messages to
    // it.
    ForEach_FSMReplaceMergedPlayer replace(kept, merged, *machines);
    level.forEachEntity(&replace);
    KV_FSMChangeManager::instance()->setNameHasChanged(); // messages name the other player now

    // What stays of it is the step for undo.
    auto* const removed = R_new<KV_DeleteEntitySelectionUndo>(false);
    transfer.addRecord(removed);
    // Leaves the selection first, which would otherwise go on holding an entity that is no longer
    // in the level.
    level.getDocument()->accessSelection()->remove(merged);
    removed->take(merged);
}

void mergePlayers(KV_KavroLevel& level, KV_EntityTransfer& transfer) {
    KV_LevelEntity* const own = level.getDocument()->accessPlayer(); // whatever designers call it
    std::vector<KV_LevelEntity*> others;
    // The players are gathered before any is merged, because mergePlayer() takes them out of the
    // tree that is being visited.
    level.visitTree([&](KV_LevelEntity* entity) {
        if (entity->getEntityId() == KV_TYPE_PLAYER && entity != own) others.push_back(entity);
    });
    if (!own) return;
    // One after the other, so that each sees the names the last one brought: if two players have a
    // state "idle", the first gives "merged_idle", the second "merged_idle_01".
    for (KV_LevelEntity* other : others) mergePlayer(other, own, level, transfer);
}
