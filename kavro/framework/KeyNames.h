#pragma once

#include "kavro/framework/CommandItem.h"

#include <string>

// Names of keys for the list of keys in the log: "CTRL-SHIFT-H".
std::string KV_keyName(int virtualKey);
std::string KV_keyText(const KV_KeyBinding& binding);
