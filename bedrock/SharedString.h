#pragma once

#include "bedrock/String.h"

#include <cstdint>
#include <vector>

// The number of a text in an R_SharedStringPool: two bytes where records repeat the same names. -1 means
// none.
class R_SharedString {
public:
    R_SharedString(short id) : m_id(id) {}
    R_SharedString(const R_SharedString&) = default;
    R_SharedString& operator=(const R_SharedString&) = default;
    ~R_SharedString() { m_id = -1; }

    short getID() const { return m_id; }

private:
    std::int16_t m_id;
};

// Gives each distinct text a number that stays the same as long as the pool lives.
class R_SharedStringPool {
public:
    explicit R_SharedStringPool(int size);

    // Throws R_SharedStringException_PoolFull for more than 32768 texts.
    R_SharedString getSharedString(const R_String& text);
    // Both texts stay valid until the next one is added. A number that no text has gives the empty text.
    const char* getString(const R_SharedString& string) const { return getStringByID(string.getID()); }
    const char* getStringByID(short id) const;

private:
    std::vector<R_String, R_Allocator<R_String>> m_strings;
    std::vector<std::int16_t, R_Allocator<std::int16_t>> m_index; // sorted by the texts
};

class R_SharedStringException_PoolFull : public R_Exception {
public:
    R_SharedStringException_PoolFull() { setError("A string pool cannot hold more than 32768 texts"); }
};
