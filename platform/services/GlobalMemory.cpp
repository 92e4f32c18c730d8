#include "platform/services/GlobalMemory.h"

#include <cstdlib>

namespace platform {

struct GlobalBlock {
    void* bytes;
    std::size_t size;
};

GlobalMemory allocateGlobal(std::size_t size) {
    void* bytes = std::calloc(size ? size : 1, 1);
    return bytes ? new GlobalBlock{bytes, size} : nullptr;
}

std::size_t globalSize(GlobalMemory memory) { return memory ? memory->size : 0; }
void* lockGlobal(GlobalMemory memory) { return memory ? memory->bytes : nullptr; }

void freeGlobal(GlobalMemory memory) {
    if (!memory) return;
    std::free(memory->bytes);
    delete memory;
}

} // namespace platform
