#pragma once

#include <cstddef>
#include <memory>

// Blocks of memory that pass from hand to hand by a handle, as data on the clipboard does.
namespace platform {

using GlobalMemory = struct GlobalBlock*;

GlobalMemory allocateGlobal(std::size_t size); // all zero; null when memory is exhausted
std::size_t globalSize(GlobalMemory memory);
void* lockGlobal(GlobalMemory memory); // the bytes, which stay where they are until the block is freed
void freeGlobal(GlobalMemory memory);

// A block around bytes that are there already, which it keeps alive; null for none.
GlobalMemory wrapGlobal(std::shared_ptr<void> bytes, std::size_t size);
// The bytes for who needs them longer than the block.
std::shared_ptr<void> shareGlobal(GlobalMemory memory);

} // namespace platform
