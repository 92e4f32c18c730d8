#pragma once

#include <memory>
#include <string>

class R_MemoryFile;

// The texts and short lists of a level file, which its records name by their place. Each level keeps its own;
// these functions serve the one that was read last, for the game, which walks the message lists with them.
// Beyond the pool there are empty texts and zeros.
namespace X_LevelStringPool {

void construct(R_MemoryFile& file);
void destruct();
bool isConstructed();
const char* getString(int offset);

void setReadID(int offset);
const char* readString();
int readShort();

// For levels, so that their texts outlive the next level's reading.
std::shared_ptr<const std::string> share();
void use(std::shared_ptr<const std::string> texts); // in place of those that were read last

} // namespace X_LevelStringPool
