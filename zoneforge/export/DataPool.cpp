/*
 * Appends texts and 16-bit values to one growing byte string and returns the position where a text
 * or list begins, which then stands for it in a record.
 */
#include "zoneforge/export/DataPool.h"

#include "platform/services/DiskPath.h"

namespace zoneforge {

int DataPool::writeString(const char* text) {
    const int at = getPosition();
    m_bytes += text;
    // The zero ends the text, as its length is stored nowhere.
    m_bytes += '\0';
    return at;
}

int DataPool::writeLowerCaseString(const char* text) {
    const int at = writeString(text);
    for (std::size_t i = std::size_t(at); i < m_bytes.size(); ++i)
        m_bytes[i] = platform::foldCase(m_bytes[i]);
    return at;
}

void DataPool::writeShort(unsigned value) {
    m_bytes += char(value & 0xff);
    m_bytes += char(value >> 8 & 0xff);
}

int DataPool::writeShortArray(std::span<const std::uint16_t> values) {
    const int at = getPosition();
    // The count goes first, each value low byte first: {5, 6} becomes 02 00 05 00 06 00.
    writeShort(unsigned(values.size()));
    for (const std::uint16_t value : values) writeShort(value);
    return at;
}

} // namespace zoneforge
