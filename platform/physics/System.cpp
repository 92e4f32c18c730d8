/*
 * Holds what the whole library shares: the error handler, and the counters behind the memory
 * statistics. hkSystem::start() routes Bullet's allocations through allocate() and release(),
 * which keep the counters, and refuse() passes errors to the handler or to the standard error
 * stream.
 */
#include "platform/physics/System.h"

#include "platform/physics/Bullet.h"

#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <new>
#include <string>

namespace {

hkErrorHandler* errorHandler = nullptr;

std::atomic<long> blocks, bytes, allocations;

void* allocate(std::size_t size) {
    void* block = std::malloc(size);
    if (!block) throw std::bad_alloc(); // who asks never looks
    ++blocks;
    ++allocations;
    bytes += malloc_usable_size(block);
    return block;
}

void release(void* block) {
    if (!block) return;
    --blocks;
    // The size must be asked before the block is freed. It is the usable size, as in allocate(),
    // so both sides balance.
    bytes -= malloc_usable_size(block);
    std::free(block);
}

} // namespace

bool refuse(const char* message, const char* detail, std::source_location where) {
    const std::string file = where.file_name();
    // Without a slash rfind gives npos, and adding 1 wraps to 0: the whole name is kept.
    const char* name = file.c_str() + file.rfind('/') + 1;
    const int line = static_cast<int>(where.line());
    if (errorHandler)
        errorHandler->error(message, detail, name, line);
    else
        std::fprintf(stderr, "%s, line %d: %s: %s\n", name, line, message, detail);
    // Always false, so a caller can refuse and return in one statement.
    return false;
}

void hkSystem::start() {
    // Both take and give back plain blocks of the C library, so what was allocated before can still be
    // released.
    static std::once_flag installed;
    std::call_once(installed, [] { btAlignedAllocSetCustom(allocate, release); });
}

void hkSystem::stop() { errorHandler = nullptr; }

void hkSystem::setErrorHandler(hkErrorHandler* handler) { errorHandler = handler; }
hkErrorHandler* hkSystem::getErrorHandler() { return errorHandler; }

void hkSystem::writeMemoryStatistics(hkStreamBuffer& stream) {
    char text[200];
    const int length =
        std::snprintf(text, sizeof text, "Blocks in use: %ld\nBytes in use: %ld\nAllocations so far: %ld\n",
                      blocks.load(), bytes.load(), allocations.load());
    stream.write(text, length);
}
