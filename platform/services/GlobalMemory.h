#pragma once

#include <cstddef>

// Blocks of memory that pass from hand to hand by a handle, as data on the clipboard does.
namespace platform {

using GlobalMemory = struct GlobalBlock*;

GlobalMemory allocateGlobal(std::size_t size); // all zero; null when memory is exhausted
std::size_t globalSize(GlobalMemory memory);
void* lockGlobal(GlobalMemory memory); // the bytes, which stay where they are until the block is freed
void freeGlobal(GlobalMemory memory);

} // namespace platform
