#pragma once

#include "platform/max/Animatable.h"

#include <string>
#include <string_view>
#include <vector>

// How the objects of a scene keep their values: in chunks, one after another or one inside another, each with
// a number of 16 bits.
namespace max {

class ISave {
public:
    ISave() = default;
    // Names of pictures below the folder are kept without it, so that both can move. It ends in a separator.
    explicit ISave(std::string folder) : m_folder(std::move(folder)) {}

    void BeginChunk(WORD id);
    void EndChunk();
    IOResult Write(const void* data, unsigned size);
    template <class T> IOResult Write(const T& value) { return Write(&value, sizeof(value)); }
    IOResult WriteString(std::string_view text);
    IOResult WriteFileName(const std::string& name);

    const std::string& data() const { return m_data; }

private:
    std::string m_folder, m_data;
    std::vector<std::size_t> m_open; // where the sizes of open chunks stand
};

class ILoad {
public:
    explicit ILoad(std::string_view data, std::string folder = {})
        : m_folder(std::move(folder)), m_data(data), m_ends{data.size()} {}

    IOResult OpenChunk(); // IO_END when no other chunk follows here
    WORD CurChunkID() const { return m_id; }
    IOResult CloseChunk(); // whatever is left in it
    // IO_ERROR, and nothing is changed, when the chunk has not that much left.
    IOResult Read(void* data, unsigned size);
    template <class T> IOResult Read(T& value) { return Read(&value, sizeof(value)); }
    IOResult Read(bool& value); // a byte, of which files may hold any
    IOResult ReadString(std::string& text);
    IOResult ReadFileName(std::string& name); // with the folder, if it was kept without one

private:
    std::string m_folder;
    std::string_view m_data;
    std::size_t m_position = 0;
    std::vector<std::size_t> m_ends; // of the data and of the chunks that are open
    WORD m_id = 0;
};

// Writes a chunk that holds these values, one after another.
template <class... Values> void writeChunk(ISave& file, WORD id, const Values&... values) {
    file.BeginChunk(id);
    (file.Write(values), ...);
    file.EndChunk();
}

// Reads values in turn up to the first that fails.
template <class... Values> IOResult readAll(ILoad& file, Values&... values) {
    IOResult result = IO_OK;
    (void)((result = file.Read(values), result == IO_OK) && ...);
    return result;
}

} // namespace max
