/*
 * Writes and reads values as nested chunks, each a number, the size of its contents and the
 * contents. The writer leaves room for the size and fills it in when the chunk ends, so each
 * BeginChunk needs its EndChunk, the innermost first. The reader keeps a stack of ends, with the
 * end of the data at the bottom, and checks reads against the top one.
 */
#include "platform/max/SceneStream.h"

#include "platform/services/DiskPath.h"

#include <cstring>

namespace max {

void ISave::BeginChunk(WORD id) {
    Write(id);
    m_open.push_back(m_data.size());
    Write(DWORD{0});
}

void ISave::EndChunk() {
    const std::size_t place = m_open.back();
    m_open.pop_back();
    // Counts the contents alone: a chunk with just the string "text" gets 8, 4 for the length and
    // 4 for the letters.
    const DWORD size = DWORD(m_data.size() - place - sizeof(DWORD));
    std::memcpy(&m_data[place], &size, sizeof(size));
}

IOResult ISave::Write(const void* data, unsigned size) {
    m_data.append(static_cast<const char*>(data), size);
    return IO_OK;
}

IOResult ISave::WriteString(std::string_view text) {
    Write(DWORD(text.size()));
    return Write(text.data(), unsigned(text.size()));
}

IOResult ISave::WriteFileName(const std::string& name) {
    // File dialogs spell names with other separators than command lines.
    const auto spelled = [](const std::string& name) {
        return platform::storedName(platform::diskPath(name));
    };
    const std::string folder = spelled(m_folder), file = spelled(name);
    const bool isBelow = !folder.empty() && file.starts_with(folder);
    // Names are compared and shortened in the common spelling, but one outside the folder is kept
    // as it was given.
    return WriteString(isBelow ? file.substr(folder.size()) : name);
}

IOResult ILoad::OpenChunk() {
    if (m_position == m_ends.back()) return IO_END;
    DWORD size;
    // The size is compared with what is left, not added to the position first, so a huge one can't
    // overflow.
    if (Read(m_id) != IO_OK || Read(size) != IO_OK || size > m_ends.back() - m_position) return IO_ERROR;
    m_ends.push_back(m_position + size);
    return IO_OK;
}

IOResult ILoad::CloseChunk() {
    if (m_ends.size() < 2) return IO_ERROR;
    m_position = m_ends.back();
    m_ends.pop_back();
    return IO_OK;
}

IOResult ILoad::Read(void* data, unsigned size) {
    if (size > m_ends.back() - m_position) return IO_ERROR;
    std::memcpy(data, m_data.data() + m_position, size);
    m_position += size;
    return IO_OK;
}

IOResult ILoad::Read(bool& value) {
    BYTE byte;
    const IOResult result = Read(byte);
    if (result == IO_OK) value = byte != 0;
    return result;
}

IOResult ILoad::ReadString(std::string& text) {
    DWORD size;
    if (const IOResult result = Read(size); result != IO_OK) return result;
    // Checked before the resize, so that a damaged length can't ask for gigabytes of memory.
    if (size > m_ends.back() - m_position) return IO_ERROR;
    text.resize(size);
    return Read(text.data(), size);
}

IOResult ILoad::ReadFileName(std::string& name) {
    if (const IOResult result = ReadString(name); result != IO_OK) return result;
    const bool isWhole = name.empty() || name.find_first_of("/\\") == 0 || name.find(':') == 1;
    if (!isWhole && !m_folder.empty()) name = m_folder + platform::shownName(name);
    return IO_OK;
}

} // namespace max
