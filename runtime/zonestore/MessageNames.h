#pragma once

#include "bedrock/String.h"

#include <vector>

// Messages of state machines bear the name of the object that they go to. The editor writes its kind behind
// it, ".TRIGGER" or ".DO", which the game does not use.
using X_LevelDBMessageNames = std::vector<R_String>;

void removeObjectKinds(X_LevelDBMessageNames& messages);
