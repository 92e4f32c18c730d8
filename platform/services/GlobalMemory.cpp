/*
 * A handle points to a record that shares ownership of its bytes, so freeing it releases them only
 * when no pointer from shareGlobal is left.
 */
#include "platform/services/GlobalMemory.h"

#include <cstdlib>
#include <utility>

namespace platform {

struct GlobalBlock {
    std::shared_ptr<void> bytes;
    std::size_t size;
};

GlobalMemory wrapGlobal(std::shared_ptr<void> bytes, std::size_t size) {
    return bytes ? new GlobalBlock{std::move(bytes), size} : nullptr;
}

GlobalMemory allocateGlobal(std::size_t size) {
    // calloc may return null for 0 bytes, which would look like exhausted memory.
    return wrapGlobal({std::calloc(size ? size : 1, 1), std::free}, size);
}

std::size_t globalSize(GlobalMemory memory) { return memory ? memory->size : 0; }
void* lockGlobal(GlobalMemory memory) { return memory ? memory->bytes.get() : nullptr; }
std::shared_ptr<void> shareGlobal(GlobalMemory memory) { return memory ? memory->bytes : nullptr; }

void freeGlobal(GlobalMemory memory) { delete memory; }

} // namespace platform
