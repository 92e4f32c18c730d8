/*
 * Implements the raw memory operations and the counted reallocation behind them. Reallocation
 * builds on the other helpers: it allocates, counts, copies and releases in that order, and each
 * successful allocation or release moves one of the two shared counters.
 */
#include "bedrock/Memory.h"

#include "bedrock/System.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

std::atomic<int> R_Memory::sm_iNewCount = 0;
std::atomic<int> R_Memory::sm_iDeleteCount = 0;

void R_Memory::dump(MemoryDumpDetail, bool, bool) {
    Sys->verbose("Memory dump only available in debug builds\n\n");
}

// Callers may pass null for an empty range, which the C functions do not allow.
void* R_Memory::set(void* destination, char value, std::size_t count) {
    return count ? std::memset(destination, value, count) : destination;
}

void* R_Memory::copy(void* destination, const void* source, std::size_t count) {
    return count ? std::memcpy(destination, source, count) : destination;
}

int R_Memory::compare(const void* a, const void* b, std::size_t count) {
    const char* left = static_cast<const char*>(a);
    const char* right = static_cast<const char*>(b);
    // The first differing word decides by its value, not by its first differing byte: 01 00 00 02
    // against 02 00 00 01 gives 1, where memcmp would give a negative result.
    for (; count >= 4; count -= 4, left += 4, right += 4) {
        std::uint32_t leftWord, rightWord;
        std::memcpy(&leftWord, left, 4);
        std::memcpy(&rightWord, right, 4);
        if (leftWord != rightWord) return leftWord < rightWord ? -1 : 1;
    }
    const int order = count ? std::memcmp(left, right, count) : 0;
    return order < 0 ? -1 : order > 0;
}

void* R_REALLOCATE_implementation(void* old, std::size_t oldSize, std::size_t newSize) {
    void* block = R_Memory::allocateBytes(newSize);
    if (!block) R_throw<R_MemoryException_Allocation>();
    R_Memory::countNew();
    if (old) {
        // The old block is released only after the copy, and a failed allocation throws before
        // this point, so the caller still owns it then.
        R_Memory::copy(block, old, std::min(oldSize, newSize));
        R_REALLOCATE_DELETE_implementation(old);
    }
    return block;
}

void R_REALLOCATE_DELETE_implementation(void* block) {
    if (!block) return;
    R_Memory::freeBytes(block);
    R_Memory::countDelete();
}
