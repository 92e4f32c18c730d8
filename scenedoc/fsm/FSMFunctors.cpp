/*
 * Holds the bodies of the questions and changes that run over the messages of a level. A question
 * wraps a test in FSMPred, which turns comments away before the test sees them; a change hands
 * ForEach_FSM a step that runs on each entity with a state machine. The steps go through the
 * messages themselves and so have to skip comments on their own. Entities are captured as plain
 * pointers and must outlive the object that asks about them.
 */
#include "scenedoc/fsm/FSMFunctors.h"

#include "bedrock/System.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/LevelEntity.h"

#include <algorithm>

namespace {

// The root itself counts as inside, and so does null: neither a missing target nor an argument
// without an entity makes a message nonlocal.
bool isLocal(const E_FSM::Message& message, const KV_LevelEntity* root) {
    const auto inside = [root](const KV_LevelEntity* entity) {
        return !entity || entity == root || entity->isParent(root);
    };
    return inside(message.m_pTarget) && std::ranges::all_of(message.m_argumentEntities, inside);
}

// A global call has no target.
bool lacksTarget(const E_FSM::Message& message) {
    return !message.m_pTarget && !message.m_bGlobal && !message.isCommentMessage();
}

} // namespace

FSMPred_IsLocal::FSMPred_IsLocal(const KV_LevelEntity* entity)
    : FSMPred([=](const auto& message) { return isLocal(message, entity); }) {}

// The box is a side effect of asking and does not decide the answer. A message without a target is
// still judged by its arguments.
FSMPred_NonlocalNameReference::FSMPred_NonlocalNameReference(const KV_LevelEntity* entity)
    : FSMPred([=](const auto& message) {
          if (lacksTarget(message))
              AfxMessageBox(
                  R_STR("Couldn't find valid target reference from message '%s'!", message.m_text.c_str()));
          return !isLocal(message, entity);
      }) {}

FSMPred_PrefabReferenced::FSMPred_PrefabReferenced(std::set<const KV_LevelEntity*>* prefabs)
    : FSMPred([=](const auto& message) {
          const auto isPrefab = [](const KV_LevelEntity* entity) {
              return entity && entity->getEntityId() == KV_TYPE_PREFAB;
          };
          // There is no early return, because the target and all arguments have to reach the set,
          // not just the first prefab.
          bool any = isPrefab(message.m_pTarget);
          if (any) prefabs->insert(message.m_pTarget);
          for (const KV_LevelEntity* argument : message.m_argumentEntities) {
              if (!isPrefab(argument)) continue;
              prefabs->insert(argument);
              any = true;
          }
          return any;
      }) {}

void ForEach_FSMQuestion::operator()(KV_LevelEntity* entity) {
    // After the first match no further entity is asked, so a question with side effects does not
    // see the rest of the level.
    found = found || (entity->hasFSM() && entity->getFSM()->anyMessage(m_question));
}

void ForEach_FSMIsLocal::operator()(const KV_LevelEntity* entity) {
    local = local && !(entity->hasFSM() && entity->getFSM()->anyMessage(FSMPred([this](const auto& message) {
                return !isLocal(message, m_pEntity);
            })));
}

void GatherReferencedPrefabs::operator()(const KV_LevelEntity* entity) {
    if (entity->hasFSM()) entity->getFSM()->forEachMessage(FSMPred_PrefabReferenced(m_pPrefabs));
}

void ForEach_FSM::operator()(KV_LevelEntity* entity) {
    if (entity->hasFSM()) m_step(*entity->accessFSM());
}

// Both names are captured as copies, so the caller's strings may go away before the walk. The
// filter runs last, on messages of the right name, and still sees the old one.
ForEach_FSMRenameMessage::ForEach_FSMRenameMessage(const E_FSM::Name& from, const E_FSM::Name& to,
                                                   Filter filter)
    : ForEach_FSM([=](E_FSM& fsm) {
          fsm.forEachMessage([&](E_FSM::Message& message) {
              if (message.isCommentMessage() || message.m_name != from || (filter && !filter(message)))
                  return;
              message.m_name = to;
              const std::size_t arrow = message.m_text.find("->");
              // "Door->Open(1);" is cut to 6 characters, "Door->", and gets the new name; without
              // an arrow nothing is kept. updateArguments then adds the brackets from m_arguments,
              // so the name has to be in place first.
              message.m_text.resize(arrow == E_FSM::Name::npos ? 0 : arrow + 2);
              message.m_text += to;
              message.updateArguments();
          });
      }) {}

ForEach_FSMDeleteMessages::ForEach_FSMDeleteMessages(FSMPred question)
    : ForEach_FSM([question](E_FSM& fsm) {
          // Each list gets a fresh copy of the question, since asking changes its found flag and
          // the captured one is constant. Handlers that run empty stay.
          for (auto& [event, handler] : fsm.accessHandlers())
              handler.forEachList(
                  [&](E_FSM::Messages& messages) { std::erase_if(messages, FSMPred(question)); });
      }) {}

ForEach_FSMUpdateTargetPointers::ForEach_FSMUpdateTargetPointers()
    : ForEach_FSM([](E_FSM& fsm) {
          fsm.forEachMessage([&](E_FSM::Message& message) {
              if (message.isCommentMessage()) return;
              // A global call has no receiver to find, so only its arguments are handled.
              if (message.m_bGlobal) return fsm.pushObjectArguments(message);
              message.m_pTarget = fsm.findReceiver(message.getReceiver());
              // The text stays as it is. When the lookup fails, m_pTarget is null and m_targetName
              // keeps its old value.
              if (message.m_pTarget)
                  message.m_targetName = message.m_pTarget->getQualifiedName();
              else
                  AfxMessageBox(R_STR("Invalid FSM message target '%s'!", message.m_text.c_str()));
          });
      }) {}

ForEach_FSMProcessInvalidSends::ForEach_FSMProcessInvalidSends(Function function, std::string* text)
    : ForEach_FSM([=](E_FSM& fsm) {
          if (function != List) return;
          for (const auto& [event, handler] : fsm.getHandlers())
              handler.forEachMessage([&, &name = event](const E_FSM::Message& message) {
                  if (!lacksTarget(message)) return;
                  // Gives lines such as "::Hall::Door, OnUse: Ghost->Open();", appended to what
                  // the text holds already.
                  for (const E_FSM::Name& part :
                       {fsm.getParent()->getQualifiedName(), ", " + name, ": " + message.m_text})
                      text->append(part.data(), part.size());
                  *text += '\n';
              });
      }) {}
