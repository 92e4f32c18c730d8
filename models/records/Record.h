#pragma once

#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Stream.h"

#include <span>

// What the records of model files are made of. Each record is one chunk: `file << record` writes it in the
// current version, `file >> record` reads every version and moves behind the chunk.

namespace QM2 {

template <class T> using Vector = std::vector<T, R_Allocator<T>>;

// A part that a record may lack. Cleared, it keeps its memory for the next record.
template <class T> class OptionalPart {
public:
    explicit operator bool() const { return m_present; }
    const T& operator*() const { return m_value; }
    const T* operator->() const { return &m_value; }
    // Makes the part present.
    T& fill() {
        m_present = true;
        return m_value;
    }
    void clear() {
        m_present = false;
        m_value.clear();
    }

private:
    bool m_present = false;
    T m_value;
};

// The elements of a longer list that belong to one group: a mesh has a group for each of its materials.
struct GroupRun {
    unsigned first = 0, count = 0;

    bool operator==(const GroupRun&) const = default;
    template <class T> std::span<const T> of(const Vector<T>& list) const {
        return {list.data() + first, count};
    }
};
using GroupRuns = Vector<GroupRun>;

// Adds the run that follows the last one.
inline void appendRun(GroupRuns& runs, unsigned count) {
    runs.push_back({runs.empty() ? 0 : runs.back().first + runs.back().count, count});
}

} // namespace QM2
