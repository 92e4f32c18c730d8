/*
 * Keeps the states, custom events and timers of a machine in step with the handlers named after
 * them. Adding an item creates its handlers, deleting it removes them, and renaming goes through
 * one shared routine that looks for clashes before it changes anything. The handlers share one
 * map, keyed by names such as `FSM_Switch(idle)`; queries about messages and merging walk that
 * map. Names in messages are resolved to entities starting from the owner of the machine.
 */
#include "scenedoc/fsm/FSM.h"

#include "scenedoc/document/Document.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSMFunctors.h"

#include <algorithm>

namespace {

// The handler of a state, a custom event or a timer bears its name in brackets.
E_FSM::Name handlerOf(const char* event, const E_FSM::Name& item) { return event + ("(" + item + ")"); }

// The new name may differ from the old one by letter case only.
template <class Entries>
bool isTaken(const Entries& entries, const E_FSM::Name& from, const E_FSM::Name& to) {
    // Names compare without letter case, so going from `idle` to `Idle` counts as equal here and
    // the entry does not block itself.
    return from != to && entries.count(to) != 0;
}

// Moves the node of the entry instead of copying it, so what it holds is kept and pointers to the
// mapped value stay valid.
template <class Entries> bool rename(Entries& entries, const E_FSM::Name& from, const E_FSM::Name& to) {
    if (isTaken(entries, from, to)) return false;
    auto entry = entries.extract(from);
    if (entry.empty()) return false;
    // The node of a map has a key to change, that of a set only a value.
    if constexpr (requires { entry.key(); })
        entry.key() = to;
    else
        entry.value() = to;
    entries.insert(std::move(entry));
    return true;
}

// The count is taken first and the elements are reached by index, because push_back can lengthen
// and reallocate the very list being read. Only the text is carried over; target and arguments
// stay empty. A line that is a comment already gets the prefix as well.
void appendAsComments(E_FSM::Messages& to, const E_FSM::Messages& from) {
    for (std::size_t i = 0, count = from.size(); i < count; ++i) { // `to` may be the same list
        E_FSM::Message comment;
        comment.m_text = "# merged: " + from[i].m_text;
        to.push_back(std::move(comment));
    }
}

} // namespace

int E_FSM::MessageHandler::getNumMessageLines() const {
    std::size_t lines = sendBefore.size() + sendAfter.size();
    for (const auto& [state, messages] : sendOnState) lines += messages.size();
    return static_cast<int>(lines);
}

// A new machine has the `Startup` handler from the beginning, since no item brings it along.
E_FSM::E_FSM(KV_LevelEntity* parent, bool userCanAddStates, bool userCanAddCustomStrings)
    : m_pParent(parent), m_bUserCanAddStates(userCanAddStates),
      m_bUserCanAddCustomStrings(userCanAddCustomStrings) {
    createMessageHandler("Startup");
}

// What all items have in common: the entry, its handlers, and the messages to the owner that name it.
template <class Entries> bool E_FSM::renameEntry(Entries& entries, std::initializer_list<const char*> events,
                                                 Item item, const Name& from, const Name& to) {
    // All refusals come before the first change, so a failed rename leaves the machine as it was.
    // With a timer going from `a` to `b`, an existing `OnEndTimer(b)` is enough to refuse, even
    // when no timer `b` exists.
    if (!canBeNamed(to)) return false;
    for (const char* event : events)
        if (isTaken(m_handlers, handlerOf(event, from), handlerOf(event, to))) return false;
    if (!rename(entries, from, to)) return false;
    // The result is ignored: an item may lack one of its handlers, and then there is nothing to
    // move.
    for (const char* event : events) rename(m_handlers, handlerOf(event, from), handlerOf(event, to));
    forEachMessage([&](Message& message) { message.renameItem(item, m_pParent, from, to); });
    return true;
}

void E_FSM::addState(const Name& name) {
    m_states.insert(name);
    // The first state becomes the default. Later ones leave the default alone, even if it is
    // empty.
    if (m_states.size() == 1) m_defaultState = *m_states.begin();
    createMessageHandler(handlerOf("FSM_Switch", name));
}

// The name is taken by value, as the caller may pass a reference to the very element that is
// erased. Messages sent only in this state go with it, in all handlers. The default may end up
// empty; ensureDefaultState fills it again.
void E_FSM::deleteState(Name name) {
    m_states.erase(name);
    if (m_defaultState == name) m_defaultState.clear();
    for (auto& [event, handler] : m_handlers) handler.sendOnState.erase(name);
    deleteMessageHandler(handlerOf("FSM_Switch", name));
}

void E_FSM::ensureDefaultState() {
    if (m_defaultState.empty() && !m_states.empty()) m_defaultState = *m_states.begin();
}

bool E_FSM::renameState(Name from, Name to) {
    if (!renameEntry(m_states, {"FSM_Switch"}, Item::State, from, to)) return false;
    // Still compares with the old name, which is why `from` must be a copy and not a reference to
    // m_defaultState.
    if (m_defaultState == from) m_defaultState = to;
    for (auto& [event, handler] : m_handlers) {
        auto list = handler.sendOnState.extract(from);
        if (list.empty()) continue;
        // Joins the two lists, the renamed one first: [a] under the old name and [b] under the new
        // one give [a, b]. For a change of letter case the old key is already gone, so the list
        // returns under the new spelling.
        Messages& messages = handler.sendOnState[to]; // a state that is long gone may have left some there
        messages.insert(messages.begin(), list.mapped().begin(), list.mapped().end());
    }
    return true;
}

void E_FSM::addCustomEvent(const Name& name) {
    m_customStrings.insert(name);
    createMessageHandler(handlerOf("FSM_Send", name));
}

void E_FSM::deleteCustomEvent(Name name) {
    // The handler goes only if the event was listed; one without a listed event stays.
    if (m_customStrings.erase(name)) deleteMessageHandler(handlerOf("FSM_Send", name));
}

bool E_FSM::renameCustomEvent(Name from, Name to) {
    return renameEntry(m_customStrings, {"FSM_Send"}, Item::CustomEvent, from, to);
}

void E_FSM::addTimer(const Name& name, bool looping, float duration) {
    // A timer that exists keeps its looping and duration, since insert does not overwrite.
    m_timers.insert({name, {looping, duration}});
    createMessageHandler(handlerOf("OnStartTimer", name));
    createMessageHandler(handlerOf("OnEndTimer", name));
}

void E_FSM::deleteTimer(Name name) {
    m_timers.erase(name);
    deleteMessageHandler(handlerOf("OnStartTimer", name));
    deleteMessageHandler(handlerOf("OnEndTimer", name));
}

bool E_FSM::renameTimer(Name from, Name to) {
    return renameEntry(m_timers, {"OnStartTimer", "OnEndTimer"}, Item::Timer, from, to);
}

// The pointer holds until the timer is deleted; adding or renaming timers does not move it.
E_FSM::SFSMTimer* E_FSM::getTimerData(const Name& name) {
    const auto found = m_timers.find(name);
    return found == m_timers.end() ? nullptr : &found->second;
}

E_FSM::MessageHandler* E_FSM::createMessageHandler(const Name& name) { return &m_handlers[name]; }

E_FSM::MessageHandler* E_FSM::accessMessageHandler(const Name& name) {
    const auto found = m_handlers.find(name);
    return found == m_handlers.end() ? nullptr : &found->second;
}

const E_FSM::MessageHandler* E_FSM::getMessageHandler(const Name& name) const {
    return const_cast<E_FSM*>(this)->accessMessageHandler(name);
}

// Changes the key of the handler only. States, events, timers and messages keep their names, so
// renaming an item needs the routine for that item.
bool E_FSM::renameMessageHandler(Name from, Name to) { return rename(m_handlers, from, to); }

// Compares addresses, not contents: the message must be the one held in a list, and a copy of it
// gives null. The name returned is the key in the map, so it lasts no longer than the handler.
const E_FSM::Name* E_FSM::getHandlerForMessage(const Message& message) const {
    for (const auto& [name, handler] : m_handlers) {
        bool found = false;
        handler.forEachMessage([&](const Message& held) { found = found || &held == &message; });
        if (found) return &name;
    }
    return nullptr;
}

bool E_FSM::hasMessages() const {
    // Comment lines count too, so a machine holding only these is not empty.
    return std::ranges::any_of(m_handlers, [](const auto& entry) { return !entry.second.empty(); });
}

bool E_FSM::referencesTo(const KV_LevelEntity* entity) const {
    return anyMessage([&](const Message& message) { return message.refersTo(entity); });
}

bool E_FSM::referencesToState(const KV_LevelEntity* entity, const Name& state) const {
    return anyMessage([&](const Message& message) { return message.refersTo(Item::State, entity, state); });
}

bool E_FSM::referencesToCustom(const KV_LevelEntity* entity, const Name& event) const {
    return anyMessage(
        [&](const Message& message) { return message.refersTo(Item::CustomEvent, entity, event); });
}

bool E_FSM::referencesToTimer(const KV_LevelEntity* entity, const Name& timer) const {
    return anyMessage([&](const Message& message) { return message.refersTo(Item::Timer, entity, timer); });
}

bool E_FSM::sendsTo(const KV_LevelEntity* entity, const Name& name,
                    const std::vector<Name>& arguments) const {
    return anyMessage(FSMPred_SendsTo(entity, name, arguments));
}

// Asks the whole level, the owner's own machine included. The document must have a level.
bool E_FSM::isReferenced(const KV_Document* document) const {
    for (auto i = document->getLevel()->createConstIterator(); !i.end(); ++i)
        if ((*i)->hasFSM() && (*i)->getFSM()->referencesTo(m_pParent)) return true;
    return false;
}

KV_LevelEntity* E_FSM::findReceiver(const Name& name) const {
    // `player` in any letter case means the player of the document, and a null from there is
    // final. Without a document it is looked up like other names.
    if (name == "player" && m_pParent->getDocument()) return m_pParent->getDocument()->accessPlayer();
    return findArgument(name);
}

KV_LevelEntity* E_FSM::findArgument(const Name& name) const {
    return name.empty() ? nullptr : KV_HierarchyUtils::mapNameToObject(name, nullptr, m_pParent);
}

void E_FSM::pushObjectArguments(Message& message) const {
    // Rebuilt with one entry per argument, null included, so that both lists share their indices.
    message.m_argumentEntities.clear();
    for (const Name& argument : message.m_arguments)
        message.m_argumentEntities.push_back(findArgument(argument));
}

void E_FSM::mergeFsm(E_FSM* target) const {
    for (const auto& [name, handler] : m_handlers) {
        MessageHandler* other = target->accessMessageHandler(name);
        // Messages under a handler that the target lacks are left out. For the others, `a->B();`
        // arrives as `# merged: a->B();`, which refers to nothing.
        if (!other) continue;
        appendAsComments(other->sendBefore, handler.sendBefore);
        appendAsComments(other->sendAfter, handler.sendAfter);
        for (const auto& [state, messages] : handler.sendOnState)
            appendAsComments(other->sendOnState[state], messages);
    }
}
