#pragma once

#include <malloc.h>

namespace platform {

// Lets the program keep memory that it has freed, for those who need as much again at once. To fetch it anew
// from the system, page by page, can take longer than all that is done with it.
inline void keepFreedMemory() {
    constexpr int Megabyte = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, 32 * Megabyte);
    mallopt(M_TRIM_THRESHOLD, 256 * Megabyte);
}

} // namespace platform
