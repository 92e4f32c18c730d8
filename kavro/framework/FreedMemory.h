#pragma once

#include <malloc.h>

// Lets the program keep memory that it has freed. Undoing a step frees what the next one needs again, and to
// fetch that anew from the system, page by page, takes a third of an operation on a large mesh.
inline void KV_keepFreedMemory() {
    constexpr int Megabyte = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, 32 * Megabyte);
    mallopt(M_TRIM_THRESHOLD, 256 * Megabyte);
}
