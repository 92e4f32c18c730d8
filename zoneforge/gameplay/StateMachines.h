#pragma once

#include "outside/maths/Matrix4x3.h"
#include "scenedoc/fsm/FSM.h"

#include <map>
#include <vector>

class KV_LevelEntity;

namespace zoneforge {

struct LevelExport;

// Where the section of state machines holds an entity's.
using StateMachineIndices = std::map<const KV_LevelEntity*, int>;

void findStateMachines(LevelExport& level);
void writeStateMachines(LevelExport& level); // that were found

// For the sections that refer to them: the place of a list of messages in the pool; null for an empty one.
int writePoolMessageList(LevelExport& level, const std::vector<E_FSM::Message>* messages);
// How an entity lies in the moving object that carries it, whose machine has the index, or in the level: -1.
M_Matrix4x3d calculateObjectToParent(LevelExport& level, const KV_LevelEntity* entity, int& parentIndex);

} // namespace zoneforge
