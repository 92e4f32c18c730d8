#pragma once

#include "scenedoc/entities/ForEach.h"
#include "scenedoc/fsm/FSM.h"

#include <functional>
#include <set>
#include <string>
#include <utility>
#include <vector>

// What is asked of single messages, and what is asked of or done to all state machines of a level. The
// ForEach_ classes are run with KV_LevelEntity::forEachEntity; each is one step for one of the walks below.

// --- questions about a message

class FSMPred {
public:
    using Question = std::function<bool(const E_FSM::Message&)>;
    explicit FSMPred(Question question) : m_question(std::move(question)) {}

    bool operator()(const E_FSM::Message& message) { // a comment never matches
        const bool matches = !message.isCommentMessage() && m_question(message);
        found = found || matches;
        return matches;
    }
    bool found = false; // whether any message has matched so far

private:
    Question m_question;
};

template <E_FSM::Item item> struct FSMPred_RefersItem : FSMPred {
    FSMPred_RefersItem(const KV_LevelEntity* owner, const E_FSM::Name& name)
        : FSMPred([=](const auto& message) { return message.refersTo(item, owner, name); }) {}
};
using FSMPred_RefersAnimation = FSMPred_RefersItem<E_FSM::Item::Animation>;

struct FSMPred_ObjectReferenced : FSMPred {
    explicit FSMPred_ObjectReferenced(const KV_LevelEntity* entity)
        : FSMPred([=](const auto& message) { return message.refersTo(entity); }) {}
};
struct FSMPred_SendsTo : FSMPred {
    FSMPred_SendsTo(const KV_LevelEntity* target, const E_FSM::Name& name,
                    const std::vector<E_FSM::Name>& arguments)
        : FSMPred([=](const auto& message) {
              return message.m_pTarget == target && message.m_name == name &&
                     message.m_arguments == arguments;
          }) {}
};
// Target and arguments lie in the entity's subtree.
struct FSMPred_IsLocal : FSMPred {
    explicit FSMPred_IsLocal(const KV_LevelEntity* entity);
};
// They do not. Tells the user when the target is missing.
struct FSMPred_NonlocalNameReference : FSMPred {
    explicit FSMPred_NonlocalNameReference(const KV_LevelEntity* entity);
};
// Adds the prefabs that the message refers to to the set.
struct FSMPred_PrefabReferenced : FSMPred {
    explicit FSMPred_PrefabReferenced(std::set<const KV_LevelEntity*>* prefabs);
};

// --- the same about a level: whether any message matches

class ForEach_FSMQuestion : public KV_ForEach {
public:
    explicit ForEach_FSMQuestion(FSMPred question) : m_question(std::move(question)) {}
    void operator()(KV_LevelEntity* entity) override;
    bool found = false;

private:
    FSMPred m_question;
};

template <E_FSM::Item item> struct ForEach_FSMItemReferred : ForEach_FSMQuestion {
    ForEach_FSMItemReferred(const KV_LevelEntity* owner, const E_FSM::Name& name)
        : ForEach_FSMQuestion(FSMPred_RefersItem<item>(owner, name)) {}
};
using ForEach_FSMStateReferred = ForEach_FSMItemReferred<E_FSM::Item::State>;
using ForEach_FSMCustomReferred = ForEach_FSMItemReferred<E_FSM::Item::CustomEvent>;
using ForEach_FSMTimerReferred = ForEach_FSMItemReferred<E_FSM::Item::Timer>;
using ForEach_FSMAnimationReferred = ForEach_FSMItemReferred<E_FSM::Item::Animation>;

struct ForEach_FSMObjectReferenced : ForEach_FSMQuestion {
    explicit ForEach_FSMObjectReferenced(const KV_LevelEntity* entity)
        : ForEach_FSMQuestion(FSMPred_ObjectReferenced(entity)) {}
};
using ForEach_FSMReferencesWaypoint = ForEach_FSMObjectReferenced;

struct ForEach_FSMNonlocalNameReference : ForEach_FSMQuestion {
    explicit ForEach_FSMNonlocalNameReference(const KV_LevelEntity* entity)
        : ForEach_FSMQuestion(FSMPred_NonlocalNameReference(entity)) {}
};

class ForEach_FSMIsLocal : public KV_ForEachConst {
public:
    explicit ForEach_FSMIsLocal(const KV_LevelEntity* entity) : m_pEntity(entity) {}
    void operator()(const KV_LevelEntity* entity) override;
    bool local = true; // no message leaves the subtree

private:
    const KV_LevelEntity* m_pEntity;
};

class GatherReferencedPrefabs : public KV_ForEachConst {
public:
    explicit GatherReferencedPrefabs(std::set<const KV_LevelEntity*>* prefabs) : m_pPrefabs(prefabs) {
        reset();
    }
    void reset() { m_pPrefabs->clear(); }
    void operator()(const KV_LevelEntity* entity) override;

private:
    std::set<const KV_LevelEntity*>* m_pPrefabs;
};

// --- changes

class ForEach_FSM : public KV_ForEach {
public:
    using Step = std::function<void(E_FSM&)>;
    explicit ForEach_FSM(Step step) : m_step(std::move(step)) {}
    void operator()(KV_LevelEntity* entity) override;
    void operator()(E_FSM& fsm) const { m_step(fsm); }

private:
    Step m_step;
};

// What an entity has gets another name in the messages that are sent to it. Its states and timers follow.
template <E_FSM::Item item> struct ForEach_FSMRenameItem : ForEach_FSM {
    ForEach_FSMRenameItem(const KV_LevelEntity* owner, const E_FSM::Name& from, const E_FSM::Name& to)
        : ForEach_FSM([=](E_FSM& fsm) {
              if (item == E_FSM::Item::State && fsm.getParent() == owner)
                  fsm.renameState(from, to);
              else if (item == E_FSM::Item::Timer && fsm.getParent() == owner)
                  fsm.renameTimer(from, to);
              else
                  fsm.forEachMessage(
                      [&](E_FSM::Message& message) { message.renameItem(item, owner, from, to); });
          }) {}
};
using ForEach_FSMRenameStates = ForEach_FSMRenameItem<E_FSM::Item::State>;
using ForEach_FSMRenameTimer = ForEach_FSMRenameItem<E_FSM::Item::Timer>;
using ForEach_FSMRenameCustomSends = ForEach_FSMRenameItem<E_FSM::Item::CustomEvent>;
using ForEach_FSMRenameAnimations = ForEach_FSMRenameItem<E_FSM::Item::Animation>;
using ForEach_FSMRenameExits = ForEach_FSMRenameItem<E_FSM::Item::Exit>;

// Messages of one name get another, unless the filter declines; the filter may adapt their arguments.
struct ForEach_FSMRenameMessage : ForEach_FSM {
    using Filter = std::function<bool(E_FSM::Message&)>;
    ForEach_FSMRenameMessage(const E_FSM::Name& from, const E_FSM::Name& to, Filter filter = nullptr);
};

struct ForEach_FSMDeleteMessages : ForEach_FSM {
    explicit ForEach_FSMDeleteMessages(FSMPred question);
};
template <E_FSM::Item item> struct ForEach_FSMDeleteSends : ForEach_FSMDeleteMessages {
    ForEach_FSMDeleteSends(const KV_LevelEntity* owner, const E_FSM::Name& name)
        : ForEach_FSMDeleteMessages(FSMPred_RefersItem<item>(owner, name)) {}
};
using ForEach_FSMDeleteCustomSends = ForEach_FSMDeleteSends<E_FSM::Item::CustomEvent>;
using ForEach_FSMDeleteAnimationSends = ForEach_FSMDeleteSends<E_FSM::Item::Animation>;
using ForEach_FSMDeleteExitSends = ForEach_FSMDeleteSends<E_FSM::Item::Exit>; // "" stands for every exit
struct ForEach_FSMDeleteObject : ForEach_FSMDeleteMessages {
    explicit ForEach_FSMDeleteObject(const KV_LevelEntity* entity)
        : ForEach_FSMDeleteMessages(FSMPred_ObjectReferenced(entity)) {}
};

// Finds the targets anew from the texts. Tells the user of each that is missing.
struct ForEach_FSMUpdateTargetPointers : ForEach_FSM {
    ForEach_FSMUpdateTargetPointers();
};

// Lists the messages whose target is missing, a line each.
struct ForEach_FSMProcessInvalidSends : ForEach_FSM {
    enum Function { Visit = 0, List = 1 }; // visiting changes nothing
    ForEach_FSMProcessInvalidSends(Function function, std::string* text);
};
