#pragma once

#include <fstream>
#include <optional>
#include <string>
#include <string_view>

namespace GI {

// A server's "config.txt": lines of the form KEY=VALUE, each in its place. What stands elsewhere is not
// found.
class ConfigFile {
public:
    explicit ConfigFile(std::string_view name);

    // Whether the file is there and could be read so far.
    bool good() const { return m_file.is_open() && !m_file.bad(); }

    // Each reads the next line. Without a value when it does not begin with the key or holds none.
    std::optional<std::string> readText(std::string_view key); // up to the first blank
    std::optional<int> readInteger(std::string_view key);
    std::optional<int> readInteger(std::string_view key, int standard); // which is meant at the file's end
    std::optional<float> readFloat(std::string_view key);
    // A folder's full name as messages hold it, so that other programs find it too.
    std::optional<std::string> readFolder(std::string_view key);

    const std::string& getLine() const { return m_line; } // the last one that was read
    // What was missing first, the file or a line: "config.txt, line 3: Port=… was expected". Empty when
    // nothing was.
    const std::string& getComplaint() const { return m_complaint; }

private:
    std::string_view readValue(std::string_view key);
    // What the next line holds for the key; nothing when the conversion makes nothing of it.
    template <class Convert> auto read(std::string_view key, Convert convert);

    const std::string m_name;
    std::ifstream m_file;
    std::string m_line;
    int m_lineNumber = 0;
    std::string m_complaint;
};

} // namespace GI
