#pragma once

#include "bedrock/Exception.h"

#include <atomic>
#include <cstddef>
#include <limits>
#include <new>
#include <utility>

// Counted allocations. The counters are diagnostics: the profiler and the statistics overlay show them.
class R_Memory {
public:
    enum MemoryDumpDetail { DumpSummary, DumpAll };

    R_Memory() = delete;

    static std::atomic<int> sm_iNewCount, sm_iDeleteCount;

    // From the global heap, not counted; null when memory is exhausted.
    static void* allocateBytes(std::size_t size) { return ::operator new(size, std::nothrow); }
    static void freeBytes(void* block) { ::operator delete(block); }

    static void countNew() { sm_iNewCount.fetch_add(1, std::memory_order_relaxed); }
    static void countDelete() { sm_iDeleteCount.fetch_add(1, std::memory_order_relaxed); }
    static int getNewCount() { return sm_iNewCount; }
    static int getDeleteCount() { return sm_iDeleteCount; }
    static void resetNewDeleteCounts() { sm_iNewCount = sm_iDeleteCount = 0; }

    static void dump(MemoryDumpDetail detail, bool, bool);

    static void* set(void* destination, char value, std::size_t count);
    static void* copy(void* destination, const void* source, std::size_t count);
    // -1, 0 or 1. Whole 4-byte words are compared as little-endian numbers, the remaining bytes one by one.
    static int compare(const void* a, const void* b, std::size_t count);
};

// Names the allocations of a library while it lives. Nothing is recorded; the scopes mark the places.
class R_MemoryScope {
public:
    explicit R_MemoryScope(const char*) {}
    ~R_MemoryScope() {}
    R_MemoryScope(const R_MemoryScope&) = delete;
    R_MemoryScope& operator=(const R_MemoryScope&) = delete;
};

// Moves a block to one of the new size and keeps what fits. The old block is released; null is allowed.
void* R_REALLOCATE_implementation(void* old, std::size_t oldSize, std::size_t newSize);
void R_REALLOCATE_DELETE_implementation(void* block);

// The counted forms of new and delete. They throw R_MemoryException_Allocation when memory runs out.
template <class T, class... Arguments> T* R_new(Arguments&&... arguments) {
    T* object = nullptr;
    try {
        object = new T(std::forward<Arguments>(arguments)...);
    } catch (const std::bad_alloc&) {
        R_throw<R_MemoryException_Allocation>();
    }
    R_Memory::countNew();
    return object;
}

template <class T> T* R_newArray(std::size_t count) {
    T* objects = nullptr;
    try {
        objects = new T[count]();
    } catch (const std::bad_alloc&) {
        R_throw<R_MemoryException_Allocation>();
    }
    R_Memory::countNew();
    return objects;
}

template <class T> void R_delete(T* object) {
    if (!object) return;
    delete object;
    R_Memory::countDelete();
}

template <class T> void R_deleteArray(T* objects) {
    if (!objects) return;
    delete[] objects;
    R_Memory::countDelete();
}

// The allocator of the system's standard containers.
template <class T> class R_Allocator {
public:
    using value_type = T;
    using is_always_equal = std::true_type;

    R_Allocator() = default;
    template <class U> R_Allocator(const R_Allocator<U>&) {}

    T* allocate(std::size_t count) {
        void* block = count <= std::numeric_limits<std::size_t>::max() / sizeof(T)
                          ? R_Memory::allocateBytes(count * sizeof(T))
                          : nullptr;
        if (!block) R_throw<R_MemoryException_Allocation>();
        R_Memory::countNew();
        return static_cast<T*>(block);
    }

    void deallocate(T* block, std::size_t) {
        if (!block) return;
        R_Memory::freeBytes(block);
        R_Memory::countDelete();
    }

    template <class U> bool operator==(const R_Allocator<U>&) const { return true; }
};
