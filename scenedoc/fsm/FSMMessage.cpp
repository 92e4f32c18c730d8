#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/fsm/FSM.h"

#include <algorithm>

namespace {

using Name = E_FSM::Name;

// The messages that name an item of their target, and by which argument.
constexpr struct {
    E_FSM::Item item;
    const char* message;
    std::size_t argument;
} namingMessages[] = {
    {E_FSM::Item::State, "FSM_Switch", 0},      {E_FSM::Item::CustomEvent, "FSM_Send", 0},
    {E_FSM::Item::Timer, "FSM_StartTimer", 0},  {E_FSM::Item::Timer, "FSM_PauseTimer", 0},
    {E_FSM::Item::Timer, "FSM_ResumeTimer", 0}, {E_FSM::Item::Animation, "DO_Animate", 0},
    {E_FSM::Item::Exit, "EnableExit", 1},       {E_FSM::Item::Exit, "EnableExitAIActivation", 1},
};

// Where the text's receiver starts and ends.
std::pair<std::size_t, std::size_t> locateReceiver(const Name& text) {
    const std::size_t start = std::min(text.find_first_not_of(" \t"), text.size());
    return {start, std::max(start, std::min(text.find("->"), text.size()))};
}

// Which argument names the owner's item; null when none does.
const Name* findItem(const E_FSM::Message& message, E_FSM::Item item, const KV_LevelEntity* owner,
                     const Name& name) {
    if (!owner || message.m_pTarget != owner || message.isCommentMessage()) return nullptr;
    for (const auto& naming : namingMessages) {
        if (naming.item != item || message.m_name != naming.message ||
            naming.argument >= message.m_arguments.size())
            continue;
        const Name& argument = message.m_arguments[naming.argument];
        if (item != E_FSM::Item::Exit) return argument == name ? &argument : nullptr;
        // An exit may stand there by its path in the level.
        const std::size_t separator = argument.rfind("::");
        const std::size_t start = separator == Name::npos ? 0 : separator + 2;
        return name.empty() || argument.compare(start, Name::npos, name) == 0 ? &argument : nullptr;
    }
    return nullptr;
}

constexpr const char* digits = "0123456789";

bool isWord(const Name& text) {
    return text.find_first_of("abcdefghijklmnopqrstuvwxyz0123456789") == 0 &&
           text.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_+-") == Name::npos &&
           text != "this" && text != "parent"; // which stand for entities
}

bool isNumber(const Name& text) {
    const std::size_t start = text.find_first_of("+-") == 0;
    const std::size_t end = std::min(text.find_first_not_of(digits, start), text.size());
    return end > start && (end == text.size() ||
                           (text[end] == '.' && text.find_first_not_of(digits, end + 1) == Name::npos));
}

// From the level down to an entity: "::Hall::Door".
bool isPath(const Name& text) {
    std::size_t at = 0;
    while (text.compare(at, 2, "::") == 0) {
        const std::size_t end = std::min(text.find("::", at + 2), text.size());
        if (!isWord(text.substr(at + 2, end - at - 2))) return false;
        if (end == text.size()) return true;
        at = end;
    }
    return false;
}

} // namespace

bool E_FSM::Message::isCommentMessage() const {
    const std::size_t first = m_text.find_first_not_of(" \t");
    return first != Name::npos && m_text[first] == '#';
}

E_FSM::Name E_FSM::Message::getReceiver() const {
    const auto [start, end] = locateReceiver(m_text);
    return m_text.substr(start, end - start);
}

bool E_FSM::Message::refersTo(const KV_LevelEntity* entity) const {
    return entity && !isCommentMessage() &&
           (m_pTarget == entity || std::ranges::any_of(m_argumentEntities, [=](const auto& argument) {
                return argument == entity;
            }));
}

bool E_FSM::Message::refersTo(Item item, const KV_LevelEntity* owner, const Name& name) const {
    return findItem(*this, item, owner, name) != nullptr;
}

void E_FSM::Message::renameItem(Item item, const KV_LevelEntity* owner, const Name& from, const Name& to) {
    if (!owner || m_pTarget != owner || isCommentMessage()) return;
    auto* argument = const_cast<Name*>(findItem(*this, item, owner, from));
    // An AI character can be told to send the event later.
    if (!argument && item == Item::CustomEvent && (m_name == "AI_AddCommand" || m_name == "AI_PushCommand") &&
        m_arguments.size() > 2 && m_arguments[0] == "FSMSEND" && m_arguments[2] == from)
        argument = &m_arguments[2];
    if (!argument || (from.empty() && !argument->empty())) return; // an exit without a name is not every exit

    argument->replace(argument->size() - from.size(), from.size(), to);
    const std::size_t bracket = m_text.find('(');
    if (item == Item::CustomEvent) {
        updateArguments(false);
    } else if (item != Item::Exit && bracket != Name::npos) {
        std::size_t start = m_text.find(from, bracket + 1);
        if (start == Name::npos) return;
        std::size_t end = start + from.size();
        if (m_text[start - 1] == '"' && end < m_text.size() && m_text[end] == '"') --start, ++end;
        m_text.replace(start, end - start, written(to));
    }
}

E_FSM::Name E_FSM::Message::written(const Name& argument) {
    const bool isPlain = isWord(argument) || isNumber(argument) || isPath(argument);
    // What holds a quote is no argument that could be written, and stays what it is.
    return isPlain || argument.find('"') != Name::npos ? argument : '"' + argument + '"';
}

bool E_FSM::Message::nameArguments() {
    bool any = false;
    for (std::size_t i = 0; i < m_argumentEntities.size() && i < m_arguments.size(); ++i) {
        if (!m_argumentEntities[i]) continue;
        // One that was taken out of the level keeps the name that it had there.
        m_arguments[i] = m_argumentEntities[i]->getQualifiedName();
        any = true;
    }
    return any;
}

void E_FSM::Message::updateArguments(bool spaced) {
    const char* const blank = spaced && !m_arguments.empty() ? " " : "";
    m_text = m_text.substr(0, m_text.find('(')) + "(";
    for (const Name& each : m_arguments)
        m_text += (&each == &m_arguments[0] ? "" : ",") + (blank + written(each));
    m_text = m_text + blank + ");";
}

void E_FSM::Message::updateTargetName(const E_FSM* fsm) {
    if (!m_pTarget || isCommentMessage()) return;
    m_targetName = m_pTarget->getQualifiedName();
    const auto [start, end] = locateReceiver(m_text);
    const Name receiver = getReceiver();
    const KV_LevelEntity* owner = fsm->getParent();
    if (end == m_text.size() || receiver == "player") return;
    // A prefab may be placed anywhere, so what stands in it does not go by the level's names.
    const KV_LevelEntity* const prefab = KV_HierarchyUtils::findParentPrefab(owner);
    const bool isInside = prefab && prefab != owner && (m_pTarget == prefab || m_pTarget->isParent(prefab));
    const bool isFull = receiver.starts_with("::");
    m_bNamedInFull = m_bNamedInFull || isFull;
    if (m_bNamedInFull && !isInside)
        m_text.replace(start, end - start, m_targetName);
    else if (isFull || owner->mapNameToObject(receiver) != m_pTarget)
        m_text.replace(start, end - start, nameRelative(owner));
}

E_FSM::Name E_FSM::Message::nameRelative(const KV_LevelEntity* owner) const {
    if (m_pTarget == owner) return "this";
    // Up from the owner until the target lies below, then down to it.
    Name up, down;
    const KV_LevelEntity* common = owner;
    for (; common && common != m_pTarget && !m_pTarget->isParent(common); common = common->getParent())
        up += up.empty() ? "parent" : "::parent";
    if (!common) return m_pTarget->getQualifiedName(); // it hangs in another tree
    for (const KV_LevelEntity* entity = m_pTarget; entity != common; entity = entity->getParent())
        down = "::" + Name(entity->getName()) + down;
    return up.empty() ? down.substr(2) : up + down;
}
