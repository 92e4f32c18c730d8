#pragma once

#include "platform/services/Files.h"

// Levels and prefabs are files that several people change. Before the editor writes over one that it has read
// or written as `known`, it asks when that is another file by now: it may be somebody else's work.
bool KV_mayReplace(const char* path, const platform::FileStamp& known);
