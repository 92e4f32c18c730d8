/*
 * Writes the state machine of one entity as XML, whole or cut down to what a search asks for.
 * dumpXML first settles how much is wanted, then collects the handlers in a string through toXML
 * and element, and touches the stream once it knows that there is something to write. Texts from
 * the level pass through escape on their way out. The other helpers name the kind of entity, give
 * timer handlers their sort key and tell which handlers are not worth listing when empty.
 */
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/fsm/FSM.h"

#include <algorithm>
#include <ostream>
#include <string>

namespace {

using Name = E_FSM::Name;

// Each source character is looked at once, so the ampersand of an inserted entity is not escaped
// again. Apostrophes stay as they are, so attributes filled from here need double quotes around
// them.
std::string escape(const Name& text) {
    std::string escaped;
    for (const char c : text) {
        // Without the cast, bytes from 128 up would be negative where char is signed, and would
        // turn into question marks. Line breaks do turn into them.
        const bool impossible = static_cast<unsigned char>(c) < ' ' && c != '\t'; // in XML
        escaped += c == '&'   ? "&amp;"
                   : c == '<' ? "&lt;"
                   : c == '>' ? "&gt;"
                   : c == '"' ? "&quot;"
                              : std::string(1, impossible ? '?' : c);
    }
    return escaped;
}

std::string element(const char* name, const Name& text) {
    return std::string("<") + name + ">" + escape(text) + "</" + name + ">\n";
}

const char* getParentType(KV_EntityTypeId kind) {
    switch (kind) {
    case KV_TYPE_MESH:
    case KV_TYPE_TRI_MESH:
        return "Dynamic mesh";
    case KV_TYPE_PREFAB:
        return "Prefab Parent Node";
    case KV_TYPE_FSM:
        return "Floating FSM";
    case KV_TYPE_TRIGGER:
        return "Trigger";
    case KV_TYPE_WAYPOINT:
        return "Waypoint";
    case KV_TYPE_JUMPPOINT:
        return "Jumppoint";
    case KV_TYPE_ITEM:
        return "Level item";
    case KV_TYPE_ENEMY:
        return "Character";
    case KV_TYPE_DYN_POINTLIGHT:
        return "Pointlight";
    case KV_TYPE_PLAYER:
        return "Player";
    case KV_TYPE_AI_NODE:
        return "AI Node";
    case KV_TYPE_LEVEL:
    case KV_TYPE_POLYGON_GROUP:
    case KV_TYPE_RADIOSITY_LIGHT:
    case KV_TYPE_PORTAL:
    case KV_TYPE_PREFAB_CONTENT:
    case KV_TYPE_FLARE:
    case KV_TYPE_VOL_LIGHTING_BOX:
        break;
    }
    return "INVALID";
}

// The start and end of a timer are sorted by the timer's name.
Name getSortKey(const Name& handler) {
    // "OnEndTimer(blink)" has 17 characters and its prefix 11, so the 5 before the closing
    // bracket, "blink", are the key. Other handlers get an empty one.
    for (const Name prefix : {"OnEndTimer(", "OnStartTimer("})
        if (handler.compare(0, prefix.size(), prefix) == 0)
            return handler.substr(prefix.size(), handler.size() - prefix.size() - 1);
    return {};
}

// Handlers that every machine of some kind has, used or not.
bool isHardCoded(const Name& handler) {
    static constexpr const char* names[] = {"Startup",
                                            "T_Activate",
                                            "OnActivate",
                                            "OnDeath",
                                            "OnLowHealth",
                                            "OnPlayerAttack",
                                            "OnUse",
                                            "DO_BulletCollides",
                                            "DO_OnDeath",
                                            "DO_MovedToInvalidPosition",
                                            "DO_MovedToInvalidPositionEnds"};
    return std::ranges::any_of(names, [&](const char* name) { return handler == name; });
}

std::string toXML(const E_FSM::Message& message) {
    const Name& text = message.m_text;
    if (message.isCommentMessage()) return element("comment", text);

    // The target goes out as the text has it, not as m_targetName, and stays empty without an
    // arrow. A global call takes its name from the text too: "Game->Start(1)" gives the target
    // "Game" and the name "Start".
    const std::size_t arrow = text.find("->");
    Name name = message.m_name;
    if (message.m_bGlobal) {
        name = arrow == Name::npos ? text : text.substr(arrow + 2);
        name = name.substr(0, name.find('('));
    }
    std::string xml = "<message>\n" + element("target", arrow == Name::npos ? "" : text.substr(0, arrow)) +
                      element("message_name", name);
    for (const Name& argument : message.m_arguments) xml += element("argument", argument);
    return xml + element("global", message.m_bGlobal ? "1" : "0") + "</message>\n";
}

} // namespace

std::string E_FSM::escapeXML(const Name& text) { return escape(text); }

bool E_FSM::dumpXML(std::ostream& os, const Name& filter,
                    const std::set<const KV_LevelEntity*>* entities) const {
    const auto contains = [&filter](const Name& text, std::size_t from) {
        return text.find(filter, from) != Name::npos;
    };
    // An empty filter is found in any name, so without entities it yields the whole machine. With
    // entities, neither the machine nor a handler is taken whole, and each message has to match by
    // itself.
    const bool whole = !entities && contains(Name(m_pParent->getName()), 0);

    std::string handlers;
    for (const auto& [name, handler] : m_handlers) {
        // The search starts at the bracket: "blink" finds "OnStartTimer(blink)", but "Timer" does
        // not. A name without a bracket never matches here, because the search then starts at
        // npos.
        const bool wholeHandler = whole || (!entities && contains(name, name.find('(')));
        const auto matches = [&](const Message& message) {
            const auto isWanted = [&](const KV_LevelEntity* entity) { return entities->count(entity) != 0; };
            return wholeHandler || (contains(message.m_text, 0) &&
                                    (!entities || isWanted(message.m_pTarget) ||
                                     std::ranges::any_of(message.m_argumentEntities, isWanted)));
        };
        std::string lists;
        const auto add = [&](const Messages& messages, const std::string& start, const char* end) {
            std::string matching;
            for (const Message& message : messages)
                if (matches(message)) matching += toXML(message);
            if (!matching.empty()) lists += start + matching + end;
        };
        add(handler.sendBefore, "<sendbefore>\n", "</sendbefore>\n");
        add(handler.sendAfter, "<sendafter>\n", "</sendafter>\n");
        for (const auto& [state, messages] : handler.sendOnState)
            add(messages, "<sendonstate state=\"" + escape(state) + "\">\n", "</sendonstate>\n");

        // A handler without matching messages stays if it is wanted whole and somebody had to add
        // it, such as that of a timer.
        if (lists.empty() && (!wholeHandler || isHardCoded(name))) continue;
        handlers += "<handler name=\"" + escape(name) + "\" sortkey=\"" + escape(getSortKey(name)) + "\">\n" +
                    lists + "</handler>\n";
    }
    // A machine wanted whole is written even without handlers; otherwise the caller learns that
    // the stream is unchanged.
    if (!whole && handlers.empty()) return false;

    os << "<FSM name=\"" << escape(m_pParent->getQualifiedName()) << "\" parent_type=\""
       << getParentType(m_pParent->getEntityId()) << "\">\n";
    if (whole) {
        os << element("default_state", m_defaultState);
        for (const Name& state : m_states) os << element("state", state);
        for (const Name& event : m_customStrings) os << element("custom_string", event);
    }
    os << handlers << "</FSM>\n";
    return true;
}
