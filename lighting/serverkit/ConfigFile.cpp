/*
 * Reads settings line by line in a fixed order, so the calls must follow the order of the file.
 * The public readers go through read, which has readValue take a line and converts the text behind
 * the equals sign. A failed conversion gives no value and leaves a complaint, of which only the
 * first is kept.
 */
#include "lighting/serverkit/ConfigFile.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <charconv>

namespace GI {

namespace {

constexpr std::string_view Blanks = " \t\r";

std::optional<std::string> toText(std::string_view text) {
    if (text.empty()) return {};
    return std::string(text);
}

// from_chars stops at the first character that does not fit: "2.5" read as an int gives 2. Text
// without a number, or one out of range, gives nothing.
template <class Number> std::optional<Number> toNumber(std::string_view text) {
    Number number;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc()) return {};
    return number;
}

} // namespace

ConfigFile::ConfigFile(std::string_view name) : m_name(name), m_file(platform::diskPath(name)) {
    if (!m_file.is_open()) m_complaint = "There is no " + m_name + " in " + platform::currentFolder();
}

template <class Convert> auto ConfigFile::read(std::string_view key, Convert convert) {
    auto value = convert(readValue(key));
    if (!value && m_complaint.empty())
        m_complaint =
            m_name + ", line " + std::to_string(m_lineNumber) + ": " + std::string(key) + "=… was expected";
    return value;
}

std::optional<std::string> ConfigFile::readText(std::string_view key) { return read(key, toText); }

std::optional<int> ConfigFile::readInteger(std::string_view key) { return read(key, toNumber<int>); }

// Skipping white space first lets trailing empty lines count as the file's end. A file that did
// not open is not at its end, so it yields no standard value.
std::optional<int> ConfigFile::readInteger(std::string_view key, int standard) {
    if ((m_file >> std::ws).eof()) return standard;
    return readInteger(key);
}

std::optional<float> ConfigFile::readFloat(std::string_view key) { return read(key, toNumber<float>); }

std::optional<std::string> ConfigFile::readFolder(std::string_view key) {
    std::optional<std::string> name = readText(key);
    // The added blank keeps index 1 valid for a name of one character; toText has already ruled
    // out empty ones.
    const bool full = name && ((*name)[0] == '/' || (*name)[0] == '\\' || (*name + ' ')[1] == ':');
    if (name) name = platform::storedName(full ? *name : platform::currentFolder() + "/" + *name);
    return name;
}

// The result points into m_line and holds only until the next read. For the key "Port", the line
// "Port= 80 x" gives "80".
std::string_view ConfigFile::readValue(std::string_view key) {
    ++m_lineNumber;
    m_line.clear(); // behind the last line nothing is read into it
    std::getline(m_file, m_line);
    while (m_line.ends_with('\r')) m_line.pop_back();
    std::string_view value = m_line;
    if (!value.starts_with(key)) return {};
    value.remove_prefix(key.size());
    if (!value.starts_with('=')) return {};
    value.remove_prefix(std::min(value.find_first_not_of(Blanks, 1), value.size()));
    return value.substr(0, value.find_first_of(Blanks));
}

} // namespace GI
