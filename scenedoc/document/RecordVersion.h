#pragma once

#include "bedrock/MemoryFile.h"

// A newer editor writes records of higher versions, which hold more than is read here. What is not known is
// skipped, and would be missing in all that is saved afterwards. Such records are counted, so that whoever
// reads several of them can tell which they were.

// Takes the next record, of which `newest` is the highest version that its reader knows.
R_MemoryFile::Chunk KV_takeRecord(R_MemoryFile& file, int newest);
// For one that is taken in another way.
void KV_noteVersion(const R_MemoryFile::Chunk& record, int newest);
int KV_countNewerRecords(); // since the program was started
