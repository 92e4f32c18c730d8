/*
 * Chooses the entities whose state machines the game runs, numbers them and writes a record for
 * each. findStateMachines must come first: it fills the table of numbers from which
 * writeStateMachines takes its order and calculateObjectToParent the parents. The body receives
 * the records, while handlers and message lists go into the pool and are mostly referred to by
 * their position there. Message lists and the search for a moving parent also serve the moving
 * meshes.
 */
#include "zoneforge/gameplay/StateMachines.h"

#include "platform/services/DiskPath.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Placement.h"

#include <algorithm>

namespace zoneforge {
namespace {

using Name = E_FSM::Name;

bool startsWith(const Name& name, const char* prefix) {
    const Name start(prefix);
    return name.compare(0, start.size(), start) == 0;
}

// --- which machines the game runs

bool isExported(const KV_LevelEntity* entity, const std::set<const KV_LevelEntity*>& referencedPrefabs) {
    if (!entity->hasFSM()) return false;
    // These count even with an empty machine.
    if (dynamic_cast<const KV_LevelEntityFSM*>(entity) ||
        dynamic_cast<const KV_LevelEntityTrigger*>(entity) ||
        dynamic_cast<const KV_LevelEntityEnemy*>(entity))
        return true;
    // An empty prefab is still needed when something refers to it, for then it must have a number.
    if (dynamic_cast<const KV_LevelEntityPrefab*>(entity))
        return !entity->getFSM()->isEmpty() || referencedPrefabs.count(entity);
    // A mesh that neither moves nor triggers anything is left out, even if it has a machine. Those
    // that move must stay in, as the writer of moving meshes looks up their numbers.
    if (const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity))
        return mesh->isDynamic() || mesh->isTrigger();
    const auto* const mesh = dynamic_cast<const KV_LevelEntityTriMesh*>(entity);
    return mesh && mesh->isDynamic();
}

// --- tables in the pool

// The pool counts in 16 bits.
unsigned countOf(std::size_t count) { return unsigned(std::min<std::size_t>(count, 0xffff)); }

// Returns where the table begins. It holds the messages sent before, those sent after, and then a
// count with a state's number and a list for each state. Without a handler all of them are empty,
// so that the position can be written in any case.
int writeHandler(LevelExport& level, const E_FSM& machine, const E_FSM::MessageHandler* handler) {
    const int at = level.pool.getPosition();
    writePoolMessageList(level, handler ? &handler->sendBefore : nullptr);
    writePoolMessageList(level, handler ? &handler->sendAfter : nullptr);
    // Collected first, because the count stands in front of the entries.
    std::vector<std::pair<unsigned, const E_FSM::Messages*>> onState;
    const E_FSM::Names& states = machine.getStates();
    // A state goes by its place in getStates: with Closed and Open, messages for Open get 1.
    // Entries for states the machine does not have, or without messages, are dropped before they
    // are counted.
    if (handler)
        for (const auto& [state, messages] : handler->sendOnState)
            if (const auto found = states.find(state); found != states.end() && !messages.empty())
                onState.emplace_back(unsigned(std::distance(states.begin(), found)), &messages);
    level.pool.writeShort(countOf(onState.size()));
    for (const auto& [state, messages] : onState) {
        level.pool.writeShort(state);
        writePoolMessageList(level, messages);
    }
    return at;
}

using NamedHandlers = std::vector<std::pair<std::string, const E_FSM::MessageHandler*>>;

int writeHandlers(LevelExport& level, const E_FSM& machine, const NamedHandlers& handlers) {
    const int at = level.pool.getPosition();
    level.pool.writeShort(countOf(handlers.size()));
    for (const auto& [name, handler] : handlers) {
        level.pool.writeLowerCaseString(name.c_str());
        // The position is not needed here, since each table directly follows its name.
        writeHandler(level, machine, handler);
    }
    return at;
}

// Of "FSM_Send(OpenGate)" and its like, under what stands in the brackets.
int writeHandlerGroup(LevelExport& level, const E_FSM& machine, const char* prefix) {
    NamedHandlers group;
    for (const auto& [name, handler] : machine.getHandlers()) {
        if (!startsWith(name, prefix)) continue;
        const std::string text(name.c_str());
        // For "FSM_Send(Open(1))" the text starts at 9 and the last bracket is at 16, which leaves
        // the 7 characters "Open(1)".
        const std::size_t open = text.find('(') + 1; // 0 without one: then the whole name
        group.emplace_back(text.substr(open, text.rfind(')') - open), &handler); // names may have brackets
    }
    return writeHandlers(level, machine, group);
}

int writeOtherHandlers(LevelExport& level, const E_FSM& machine) {
    NamedHandlers others;
    for (const auto& [name, handler] : machine.getHandlers()) {
        const auto belongs = [&name = name](const char* prefix) { return startsWith(name, prefix); };
        // Each of these is written by another function: the first two as groups, Startup by
        // writeMachine, those of animations with the moving meshes, those of timers by
        // writeTimers. A prefix added here needs such a place too, or its messages are lost.
        const auto elsewhere = {"FSM_Switch", "FSM_Send",      "Startup",
                                "Animation(", "OnStartTimer(", "OnEndTimer("};
        if (std::none_of(elsewhere.begin(), elsewhere.end(), belongs))
            others.emplace_back(name.c_str(), &handler);
    }
    return writeHandlers(level, machine, others);
}

void writeTimers(LevelExport& level, const E_FSM& machine) {
    struct Timer {
        const Name* name;
        const E_FSM::SFSMTimer* data;
        const E_FSM::MessageHandler *start, *end;
    };
    std::vector<Timer> timers;
    for (const auto& [name, data] : machine.getTimers()) {
        const auto* const start = machine.getMessageHandler("OnStartTimer(" + name + ")");
        const auto* const end = machine.getMessageHandler("OnEndTimer(" + name + ")");
        // A timer is only written when it has both handlers, so the count below may be smaller
        // than the machine's number of timers.
        if (start && end) timers.push_back({&name, &data, start, end});
    }
    level.body << int(timers.size());
    for (const Timer& timer : timers) {
        level.body << level.pool.writeLowerCaseString(timer.name->c_str()) << timer.data->looping
                   << timer.data->duration;
        level.body << writeHandler(level, machine, timer.start);
        level.body << writeHandler(level, machine, timer.end);
    }
}

// --- the record

std::string nameOf(const LevelExport& level, const KV_LevelEntity* entity) {
    if (entity == level.document.getPlayer()) return "FSMPlayer";
    // An enemy with the path "Hall/Guard" becomes "FSMHall/Guard"; others keep their path as it
    // is.
    return (entity->getEntityId() == KV_TYPE_ENEMY ? "FSM" : "") + getEntityPath(entity);
}

void writeMachine(LevelExport& level, const KV_LevelEntity* entity) {
    // Stands in for the player's machine when he has none. The others were numbered only because
    // they have one.
    static const E_FSM none(nullptr, false, false);
    const E_FSM& machine = entity->hasFSM() ? *entity->getFSM() : none;
    const bool isPlayer = entity == level.document.getPlayer();
    int parent = -1;
    // Also sets the parent's number, so it has to come before the record is written. The player is
    // not looked up and keeps -1.
    const M_Matrix4x3d parentPlace =
        isPlayer ? M_Matrix4x3d() : calculateObjectToParent(level, entity, parent);

    R_MemoryFile& body = level.body;
    body << level.pool.writeString(nameOf(level, entity).c_str());
    // The place in the level comes first; the second matrix, after the parent's number, is
    // relative to that parent, or to the level when there is none.
    body << M_Matrix4x3(isPlayer ? M_Matrix4x3d() : getPlacement(entity)) << parent
         << M_Matrix4x3(getPlacementInParent(entity) * parentPlace)
         << (isPlayer ? 0 : level.objects.roomIndexOf(entity));
    body << level.pool.writeString(machine.getDefaultState().c_str());
    std::vector<std::string> states;
    // Names change to lower case but keep their order, on which the state numbers in the handlers'
    // tables depend.
    for (const Name& state : machine.getStates()) {
        std::string& name = states.emplace_back(state.c_str());
        std::ranges::transform(name, name.begin(), platform::foldCase);
    }
    body << states;
    // From here on the order is fixed: Startup, what is sent, what is switched, all others, then
    // the timers. A missing Startup gives an empty table, not a gap.
    body << writeHandler(level, machine, machine.getMessageHandler("Startup"));
    body << writeHandlerGroup(level, machine, "FSM_Send");
    body << writeHandlerGroup(level, machine, "FSM_Switch");
    body << writeOtherHandlers(level, machine);
    writeTimers(level, machine);
}

} // namespace

void findStateMachines(LevelExport& level) {
    std::set<const KV_LevelEntity*> prefabs;
    KV_HierarchyUtils::gatherReferencedPrefabs(&level.document, prefabs);
    StateMachineIndices& indices = level.stateMachines;
    // The player comes first and gets 0, with or without a machine. In a level without him the
    // first entity found gets 0.
    if (level.document.getPlayer()) indices.emplace(level.document.getPlayer(), 0);
    level.objects.visit([&](const KV_LevelEntity* entity) {
        // The size before the insertion is the next free number. An entity that is already in the
        // table keeps its number and uses up none, so the numbers have no gaps.
        if (isExported(entity, prefabs) && indices.emplace(entity, int(indices.size())).second)
            level.objects.findRoomOf(entity); // without one it goes into the report
    });
}

void writeStateMachines(LevelExport& level) {
    // Turns the table round, from owner to number into number to owner. As the numbers run from 0
    // without gaps, each slot is filled, and a record's place in the file is its number.
    std::vector<const KV_LevelEntity*> owners(level.stateMachines.size());
    for (const auto& [owner, index] : level.stateMachines) owners[std::size_t(index)] = owner;
    level.body << int(owners.size());
    for (const KV_LevelEntity* owner : owners) writeMachine(level, owner);
}

// Returns the list's position. Null gives a list with a count of 0, so callers need not check for
// it.
int writePoolMessageList(LevelExport& level, const std::vector<E_FSM::Message>* messages) {
    const int at = level.pool.getPosition();
    std::vector<const E_FSM::Message*> exported;
    // What is left out may depend on whether only a part of the level is exported, so the count is
    // taken after the choice.
    if (messages)
        for (const E_FSM::Message& message : *messages)
            if (message.isToBeExported(level.options.partial)) exported.push_back(&message);
    level.pool.writeShort(countOf(exported.size()));
    for (const E_FSM::Message* message : exported) {
        std::string script;
        message->exportScript(script);
        level.pool.writeString(script.c_str());
    }
    return at;
}

// Finds the nearest moving mesh above the entity and returns the way from the space of the
// entity's direct parent into that mesh's space. The entity's own matrix is not included; callers
// multiply it in from the left.
M_Matrix4x3d calculateObjectToParent(LevelExport& level, const KV_LevelEntity* entity, int& parentIndex) {
    parentIndex = -1;
    const KV_LevelEntity* const room = level.objects.findRoomByHierarchy(entity);
    // The search ends at the room, whose own parents no longer matter.
    for (const KV_LevelEntity* parent = entity->getParent(); parent && parent != room;
         parent = parent->getParent()) {
        // Prefabs and meshes that stand still are passed over, but their placement is part of the
        // matrix. For a lamp in a prefab in a moving lift, it is that of the prefab in the lift.
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(parent);
        if (const auto machine = level.stateMachines.find(parent);
            mesh && mesh->isDynamic() && machine != level.stateMachines.end()) {
            parentIndex = machine->second;
            return getPlacementIn(entity->getParent(), parent);
        }
    }
    // Nothing above it moves: the number stays -1 and the matrix leads into the level.
    return getPlacement(entity->getParent());
}

} // namespace zoneforge
