/*
 * Gives tests a document that can be filled with entities, and messages made from plain lines of
 * text. Entities are added first, since messages refer to them as targets and arguments.
 */
#pragma once

#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/fsm/FSM.h"

#include <string>
#include <vector>

// A document with a player, to which the tests add what they need.
struct Level : KV_Document {
    // add() puts entities under the level by default, so the level has to exist first.
    Level() { createKavroLevelEntities(); }

    template <class Entity = KV_LevelEntityFSM>
    Entity* add(const char* name, KV_LevelEntity* parent = nullptr) {
        auto* entity = new Entity();
        entity->setDocument(this);
        entity->setName(name, true);
        (parent ? parent : accessLevel())->add(entity, false);
        return entity;
    }
};

// A message as the editor makes it of a line. The argument entities may be fewer than the arguments.
inline E_FSM::Message makeMessage(const char* text, KV_LevelEntity* target = nullptr,
                                  std::vector<KV_Reference<KV_LevelEntity>> argumentEntities = {}) {
    E_FSM::Message message;
    message.m_text = text;
    message.m_pTarget = target;
    // A message without a target counts as global.
    message.m_bGlobal = !target;
    if (target) message.m_targetName = target->getQualifiedName();
    const std::string line = text;
    // For "this->FSM_Switch( shut );" the arrow is at 4 and the bracket at 16, so the name is what
    // lies from 6 to 15. The last closing bracket counts, so brackets within arguments stay.
    const std::size_t arrow = line.find("->"), open = line.find('('), close = line.rfind(')');
    if (message.isCommentMessage() || open == line.npos) return message;
    const std::size_t start = arrow == line.npos ? 0 : arrow + 2;
    message.m_name = line.substr(start, open - start).c_str();
    int position = 0;
    const CString arguments = line.substr(open + 1, close - open - 1);
    // Tokenize sets the position to -1 when nothing is left. Trim changes the argument itself,
    // taking off blanks and quotes.
    for (CString argument; argument = arguments.Tokenize(",", position), position >= 0;)
        if (!argument.Trim(" \"").IsEmpty()) message.m_arguments.emplace_back(argument);
    // Arguments without an entity get empty references, so both lists have the same length.
    argumentEntities.resize(message.m_arguments.size());
    message.m_argumentEntities = std::move(argumentEntities);
    return message;
}
