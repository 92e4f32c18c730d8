#pragma once

#include <cstdint>
#include <span>
#include <string>

namespace zoneforge {

// The texts and short lists that records name by their place. Each is stored where it is written; nothing is
// looked up.
class DataPool {
public:
    int getPosition() const { return int(m_bytes.size()); }
    const std::string& getBytes() const { return m_bytes; }

    int writeString(const char* text);
    int writeLowerCaseString(const char* text);
    void writeShort(unsigned value); // for lists of several parts
    int writeShortArray(std::span<const std::uint16_t> values);

private:
    std::string m_bytes;
};

} // namespace zoneforge
