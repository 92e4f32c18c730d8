#pragma once

#include "bedrock/String.h"
#include "scenedoc/entities/Reference.h"

#include <cstdint>
#include <initializer_list>
#include <iosfwd>
#include <map>
#include <set>
#include <string>
#include <vector>

class KV_Document;
class KV_LevelEntity;
class R_MemoryFile;

// The state machine that an entity of the level can carry: states, custom events, timers and, for each event
// that the game raises, a handler with the messages that it then sends. It is data only; it runs nothing.
//
// Names ignore letter case. FSM.cpp holds the model, FSMRecord.cpp its stored form, FSMMessage.cpp the
// message, FSMExport.cpp game script, FSMDump.cpp XML.
class E_FSM {
public:
    using Name = R_StringI;
    using Names = std::set<Name>;

    // What a message can name of its target by one of its arguments.
    enum class Item { State, CustomEvent, Timer, Animation, Exit };

    // One line of a handler: a call on an object, such as `guard1->AI_SetTarget( player );`. A text that
    // starts with "#" is a comment: it refers to nothing and nothing changes it.
    class Message {
    public:
        bool isCommentMessage() const;
        Name getReceiver() const; // the text before the "->", all of it when there is none

        bool refersTo(const KV_LevelEntity* entity) const; // as target or argument
        bool refersTo(Item item, const KV_LevelEntity* owner, const Name& name) const;
        void renameItem(Item item, const KV_LevelEntity* owner, const Name& from, const Name& to);

        // Rebuilds the stored target name, and the target in the text, from the target entity.
        void updateTargetName(const E_FSM* fsm);
        // The target as the text may name it from the owner: a path relative to it.
        Name nameRelative(const KV_LevelEntity* owner) const;
        // Calls the entities among the arguments by their paths in the level, as the game does. False when
        // there are none.
        bool nameArguments();
        void updateArguments(bool spaced = true); // in the text, from the argument strings
        // An argument as it stands in a line: in quotes, unless it can be read without them.
        static Name written(const Name& argument);

        // One line of game script.
        void exportScript(std::string& out) const;
        bool isToBeExported(bool selectionOnly) const;

        Name m_text;       // as the designer wrote it
        Name m_name;       // "FSM_Switch", "AI_SetTarget", ...
        Name m_targetName; // as game script addresses the target
        Name m_memo;       // in memory only
        KV_Reference<KV_LevelEntity> m_pTarget;
        std::vector<KV_Reference<KV_LevelEntity>> m_argumentEntities; // null where the argument names none
        std::vector<Name> m_arguments;
        bool m_bGlobal = false; // a call on no level object
        // In memory only: by its path in the level, which it takes again when it leaves a prefab.
        bool m_bNamedInFull = false;

        // Between the reading of a file and KV_FSMChangeManager::deserializeFSMs: the numbers of the
        // entities, 0 for none.
        std::uint32_t m_targetKey = 0;
        std::vector<std::uint32_t> m_argumentKeys;
    };
    using Messages = std::vector<Message>;

    struct MessageHandler {
        Messages sendBefore;
        std::map<Name, Messages> sendOnState; // sent only in that state
        Messages sendAfter;

        int getNumMessageLines() const;
        bool empty() const { return getNumMessageLines() == 0; }
        // Every message: before, after, then state by state.
        template <class Function> void forEachMessage(Function&& function) {
            for (Message& message : sendBefore) function(message);
            for (Message& message : sendAfter) function(message);
            for (auto& [state, messages] : sendOnState)
                for (Message& message : messages) function(message);
        }
        template <class Function> void forEachMessage(Function&& function) const {
            const_cast<MessageHandler*>(this)->forEachMessage(
                [&](const Message& message) { function(message); });
        }
        // Every list of messages, in the same order.
        template <class Function> void forEachList(Function&& function) {
            function(sendBefore);
            function(sendAfter);
            for (auto& [state, messages] : sendOnState) function(messages);
        }
    };
    using Handlers = std::map<Name, MessageHandler>;

    struct SFSMTimer {
        bool looping = false;
        float duration = 0; // seconds
    };
    using Timers = std::map<Name, SFSMTimer>;

    E_FSM(KV_LevelEntity* parent, bool userCanAddStates, bool userCanAddCustomStrings);

    KV_LevelEntity* getParent() const { return m_pParent; }
    void reParentTo(KV_LevelEntity* parent) { m_pParent = parent; }
    bool userCanAddStates() const { return m_bUserCanAddStates; }
    bool userCanAddCustomStrings() const { return m_bUserCanAddCustomStrings; }
    bool isLocal() const { return true; }

    // Whether messages can name a state, custom event, timer or animation so. Their quotes end at the first
    // one inside, and what begins like a path leads to an entity.
    static bool canBeNamed(const Name& name) {
        return name.find('"') == Name::npos && !name.starts_with("::");
    }

    // Renaming returns false, and changes nothing, when there is no such entry, when another one has the new
    // name, and when no message could use it. Names in the messages of this machine follow; those of other
    // machines are the business of the functors in FSMFunctors.h.
    void addState(const Name& name);
    void deleteState(Name name);
    bool renameState(Name from, Name to);
    bool hasState(const Name& name) const { return m_states.count(name) != 0; }
    const Names& getStates() const { return m_states; }
    const Name& getDefaultState() const { return m_defaultState; }
    void setDefaultState(const Name& name) { m_defaultState = name; }
    // The first one, where there is none: the game would begin in no state.
    void ensureDefaultState();

    void addCustomEvent(const Name& name);
    void deleteCustomEvent(Name name);
    bool renameCustomEvent(Name from, Name to);
    bool hasCustomEvent(const Name& name) const { return m_customStrings.count(name) != 0; }
    const Names& getCustomStrings() const { return m_customStrings; }

    void addTimer(const Name& name, bool looping, float duration);
    void deleteTimer(Name name);
    bool renameTimer(Name from, Name to);
    bool hasTimer(const Name& name) const { return m_timers.count(name) != 0; }
    SFSMTimer* getTimerData(const Name& name);
    const Timers& getTimers() const { return m_timers; }
    Timers& accessTimers() { return m_timers; }

    MessageHandler* createMessageHandler(const Name& name); // the existing one, if there is one
    MessageHandler* accessMessageHandler(const Name& name);
    const MessageHandler* getMessageHandler(const Name& name) const;
    void deleteMessageHandler(const Name& name) { m_handlers.erase(name); }
    bool renameMessageHandler(Name from, Name to);
    int getMessageHandlerCount() const { return static_cast<int>(m_handlers.size()); }
    const Name* getHandlerForMessage(const Message& message) const;
    // In name order; this is how machines are walked.
    Handlers& accessHandlers() { return m_handlers; }
    const Handlers& getHandlers() const { return m_handlers; }
    template <class Function> void forEachMessage(Function&& function) {
        for (auto& [name, handler] : m_handlers) handler.forEachMessage(function);
    }
    template <class Function> void forEachMessage(Function&& function) const {
        for (const auto& [name, handler] : m_handlers) handler.forEachMessage(function);
    }
    template <class Question> bool anyMessage(Question&& question) const { // asks until one answers true
        bool found = false;
        forEachMessage([&](const Message& message) { found = found || question(message); });
        return found;
    }

    bool hasMessages() const;
    bool isEmpty() const { return !hasMessages(); }
    bool referencesTo(const KV_LevelEntity* entity) const;
    bool referencesToState(const KV_LevelEntity* entity, const Name& state) const;
    bool referencesToCustom(const KV_LevelEntity* entity, const Name& event) const;
    bool referencesToTimer(const KV_LevelEntity* entity, const Name& timer) const;
    bool sendsTo(const KV_LevelEntity* entity, const Name& message, const std::vector<Name>& arguments) const;
    bool isReferenced(const KV_Document* document) const;
    // Finding entities by the paths and names that stand in a message; null when there is none.
    KV_LevelEntity* findReceiver(const Name& name) const;
    KV_LevelEntity* findArgument(const Name& name) const;
    void pushObjectArguments(Message& message) const; // finds them all
    void mergeFsm(E_FSM* target) const;               // as comments, into the handlers that the target has

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

    // Writes an XML fragment: the whole machine, or only what matches. False when nothing did.
    bool dumpXML(std::ostream& os, const Name& filter,
                 const std::set<const KV_LevelEntity*>* entities = nullptr) const;
    static std::string escapeXML(const Name& text);

private:
    template <class Entries> bool renameEntry(Entries& entries, std::initializer_list<const char*> events,
                                              Item item, const Name& from, const Name& to);
    void updateOldHandlers();

    Names m_states;
    Name m_defaultState;
    Names m_customStrings;
    Handlers m_handlers;
    Timers m_timers;
    KV_LevelEntity* m_pParent;
    bool m_bUserCanAddStates, m_bUserCanAddCustomStrings;
};
