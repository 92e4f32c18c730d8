/*
 * Decides which FSM messages go to the game and turns them into lines of game script.
 * isToBeExported has to be asked before exportScript, which relies on its answer and leaves the
 * script empty when an exit cannot be found. Both use getObject, concernsExit and findExit, so
 * that they agree on the form a message takes. A message becomes either its own text, a call about
 * an exit, or a call on the receiver.
 */
#include "bedrock/System.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/Mesh.h"

#include <algorithm>

namespace {

using Name = E_FSM::Name;

std::string plain(const Name& name) { return {name.data(), name.size()}; }

// The first argument is told by its address, not its value, so equal arguments still get a
// separator between them.
std::string join(const std::vector<Name>& arguments, const char* separator) {
    std::string joined;
    for (const Name& argument : arguments)
        joined += (&argument == &arguments[0] ? "" : separator) + plain(argument);
    return joined;
}

// The game knows the player as "player" alone, wherever it stands and whatever designers call it.
bool isPlayer(const KV_LevelEntity* entity) { return entity && entity->getEntityId() == KV_TYPE_PLAYER; }

// How game script calls the receiver; empty for a global call, whose text is game script already.
Name getObject(const E_FSM::Message& message) {
    // The player and the activator are recognised even in a global call, which is then written as
    // a call on that object. Other receivers go by m_targetName, since the text may hold a
    // relative name such as "parent::Door".
    const Name receiver = message.getReceiver();
    if (receiver == "player" || receiver == "::player" || isPlayer(message.m_pTarget)) return "player";
    if (receiver == "activator") return "activator";
    return message.m_bGlobal ? "" : message.m_targetName;
}

// An index past the last argument gives false, so callers need not check the count.
bool isTargetGroup(const E_FSM::Message& message, std::size_t argument) {
    return argument < message.m_arguments.size() &&
           KV_Scenedoc::instance()->getTargetGroups().count(message.m_arguments[argument]) != 0;
}

bool concernsExit(const E_FSM::Message& message) {
    return message.m_name == "EnableExit" || message.m_name == "EnableExitAIActivation";
}

// Null when the target is no mesh or the second argument is missing. The mesh is known already, so
// of "::Hall::East" just "East" is looked up.
const KV_Polygon* findExit(const E_FSM::Message& message) {
    const auto* mesh = dynamic_cast<const KV_Mesh*>(message.m_pTarget.get());
    if (!mesh || message.m_arguments.size() < 2) return nullptr;
    const Name& path = message.m_arguments[1]; // or the name alone
    const std::size_t separator = path.rfind("::");
    return mesh->findExit(separator == Name::npos ? path : path.substr(separator + 2));
}

// As the game calls them.
std::vector<Name> getArguments(const E_FSM::Message& message) {
    std::vector<Name> arguments = message.m_arguments;
    for (std::size_t i = 0; i < std::min(arguments.size(), message.m_argumentEntities.size()); ++i)
        if (isPlayer(message.m_argumentEntities[i])) arguments[i] = "player";
    return arguments;
}

// Beside other arguments, the game could not tell where a text with a comma ends.
std::string joinArguments(std::vector<Name> arguments) {
    // The arguments "a,b" and "c" become "a,b" in quotes, then c. A single argument stays bare,
    // and one that holds a quote already is left alone.
    if (arguments.size() > 1)
        for (Name& argument : arguments)
            if (argument.find(',') != Name::npos && argument.find('"') == Name::npos)
                argument = '"' + argument + '"';
    return join(arguments, ", ");
}

} // namespace

void E_FSM::Message::exportScript(std::string& out) const {
    const Name object = getObject(*this);
    if (object.empty() && m_bGlobal) {
        // Works on a copy, so the level keeps the designers' names. The text is rebuilt only if
        // the player was renamed, because updateArguments replaces everything from the first
        // bracket on.
        Message call = *this;
        call.m_arguments = getArguments(*this);
        if (call.m_arguments != m_arguments) call.updateArguments();
        out = plain(call.m_text);
        return;
    }

    if (concernsExit(*this)) {
        out.clear();
        const KV_Polygon* exit = findExit(*this);
        if (!exit) return; // isToBeExported has said so
        std::string name = plain(exit->getExitName());
        // An exit without a name goes by its index: number 3 in the room "::Hall" becomes
        // "::Hall::Exit::3".
        if (name.empty()) name = "Exit::" + std::to_string(exit->m_index);
        // The order turns round: the message has the value first and the exit second, the game
        // wants the exit first. findExit has made sure that both arguments exist.
        out = std::string("Vantor_GameMode->") +
              (m_name == "EnableExit" ? "GM_EnableExit" : "GM_EnableExitAIActivation") + "( " +
              plain(exit->getParent()->getQualifiedName()) + "::" + name + ", " + plain(m_arguments[0]) +
              " );";
        return;
    }

    // Patrol commands become general ones with the waypoints in one text: the arguments a and b
    // give PATROL, NOTHING, "a&b".
    const bool add = m_name == "AI_AddPatrolCommand", push = m_name == "AI_PushPatrolCommand";
    std::string arguments;
    if (add || push) {
        arguments = "PATROL, NOTHING, \"" + join(m_arguments, "&") + '"';
    } else if (m_name == "AI_SetTargetGroups" && m_arguments.size() == 2 &&
               isTargetGroup(*this, 0) != isTargetGroup(*this, 1)) {
        // Just one of the two groups is known, which isToBeExported lets through for a selection.
        // It is passed twice, so "red" with an unknown "blue" gives "red, red".
        const Name& known = m_arguments[isTargetGroup(*this, 0) ? 0 : 1];
        arguments = join({known, known}, ", ");
    } else {
        arguments = joinArguments(getArguments(*this));
    }
    out = plain(object) + (m_name.compare(0, 3, "AI_") == 0 ? ".AI" : "") + "->" +
          (add    ? "AI_AddCommand"
           : push ? "AI_PushCommand"
                  : plain(m_name)) +
          "(" + arguments + ");";
}

bool E_FSM::Message::isToBeExported(bool selectionOnly) const {
    if (m_text.empty() || isCommentMessage()) return false;

    // The new target has to be an entity, a target group, "enemies" or "player"; any other text
    // drops the message.
    if (m_name == "AI_SetTarget" && (m_argumentEntities.empty() || !m_argumentEntities[0]) &&
        !isTargetGroup(*this, 0) &&
        (m_arguments.empty() || (m_arguments[0] != "enemies" && m_arguments[0] != "player")))
        return false;
    // When only a part of the level is exported, one of the groups may lie outside.
    if (m_name == "AI_SetTargetGroups" &&
        isTargetGroup(*this, 0) + isTargetGroup(*this, 1) < (selectionOnly ? 1 : 2))
        return false;

    if (m_bGlobal) {
        if (m_name == "REM") return false;
    } else {
        if (!m_pTarget || m_pTarget->isInExcludedFromGameSubtree()) return false;
        // The player counts as exported even when not selected.
        if (selectionOnly && !isPlayer(m_pTarget) && !m_pTarget->selected()) return false;
    }

    const auto isExported = [selectionOnly](const KV_LevelEntity* entity) {
        return entity && !entity->isInExcludedFromGameSubtree() &&
               (!selectionOnly || isPlayer(entity) || entity->selected());
    };
    // The game has no exits into rooms that stay out.
    const auto isExit = [&](const KV_Polygon* polygon) {
        return polygon && polygon->isExitPolygon() && isExported(polygon->getExitDestinationMesh());
    };
    // Null stands for an argument that is no entity. One entity that stays out is enough to drop
    // the whole message.
    for (const KV_LevelEntity* argument : m_argumentEntities) {
        if (!argument) continue;
        if (!isExported(argument)) return false;
        if (argument->getEntityId() == KV_TYPE_PORTAL &&
            !isExit(static_cast<const KV_LevelEntityPortal*>(argument)->getPortalPolygon()))
            return false;
    }

    // Spares the global calls that exportScript passes on as text, since it looks up no exit for
    // them.
    if (concernsExit(*this) && !(m_bGlobal && getObject(*this).empty()) && !isExit(findExit(*this))) {
        Sys->verbose("Not exported, because the game has no such exit: %s\n", m_text.c_str());
        return false;
    }
    return true;
}
