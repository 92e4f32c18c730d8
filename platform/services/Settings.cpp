#include "platform/services/Settings.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Mutex.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <fstream>
#include <sstream>

// The file holds "[section]" lines, each followed by its "name=value" lines. Text stands as it is,
// backslashes included, unless it would read back as something else: then it is quoted, with \n, \r, \" and
// \\ inside.

namespace platform {

namespace {

std::filesystem::path configurationFolder() {
    if (const char* folder = std::getenv("XDG_CONFIG_HOME"); folder && *folder == '/') return folder;
    const char* home = std::getenv("HOME");
    if (!home || !*home)
        if (const passwd* user = ::getpwuid(::getuid())) home = user->pw_dir;
    return std::filesystem::path(home ? home : "/") / ".config";
}

// `special`: what may not stand anywhere in unquoted text of this kind.
std::string written(std::string_view text, std::string_view special) {
    constexpr std::string_view blanks = " \t";
    const bool plain =
        text.find_first_of("\n\r") == std::string_view::npos &&
        text.find_first_of(special) == std::string_view::npos &&
        (text.empty() || (blanks.find(text.front()) == std::string_view::npos &&
                          blanks.find(text.back()) == std::string_view::npos && text.front() != '"'));
    if (plain) return std::string(text);
    std::string quoted = "\"";
    for (char c : text) {
        if (c == '\n')
            quoted += "\\n";
        else if (c == '\r')
            quoted += "\\r";
        else if (c == '"' || c == '\\')
            (quoted += '\\') += c;
        else
            quoted += c;
    }
    return quoted += '"';
}

std::string_view trimmed(std::string_view text) {
    const std::size_t first = std::min(text.find_first_not_of(" \t\r"), text.size());
    return text.substr(first, text.find_last_not_of(" \t\r") + 1 - first);
}

// Takes a text off the front of a line: a quoted one, or all up to `end` (0: the rest of the line).
std::optional<std::string> take(std::string_view& line, char end) {
    line = trimmed(line);
    std::string text;
    if (!line.starts_with('"')) {
        const std::size_t length = end ? line.find(end) : line.size();
        if (length == std::string_view::npos) return {};
        text = trimmed(line.substr(0, length));
        line.remove_prefix(length);
        return text;
    }
    for (std::size_t i = 1; i < line.size(); ++i) {
        char c = line[i];
        if (c == '"') {
            line = trimmed(line.substr(i + 1));
            return text;
        }
        if (c == '\\' && i + 1 < line.size()) {
            static constexpr std::string_view codes = "nr\"\\", meanings = "\n\r\"\\";
            const std::size_t code = codes.find(line[i + 1]);
            if (code != std::string_view::npos) c = meanings[code], ++i;
        }
        text += c;
    }
    return {};
}

} // namespace

bool Settings::IgnoringCase::operator()(std::string_view a, std::string_view b) const {
    return compareIgnoringCase(a, b) < 0;
}

Settings::Settings(std::string_view program)
    : Settings(configurationFolder() / "zorvel-tools" / (std::string(program) + ".ini")) {}

Settings::Settings(std::filesystem::path file) : m_file(std::filesystem::absolute(file)) { load(); }

const std::string* Settings::find(std::string_view section, std::string_view name) const {
    const auto foundSection = m_sections.find(section);
    if (foundSection == m_sections.end()) return nullptr;
    const auto found = foundSection->second.find(name);
    return found == foundSection->second.end() ? nullptr : &found->second;
}

std::optional<std::string> Settings::string(std::string_view section, std::string_view name) const {
    std::lock_guard lock(m_access);
    const std::string* value = find(section, name);
    return value ? std::optional(*value) : std::nullopt;
}

std::optional<int> Settings::integer(std::string_view section, std::string_view name) const {
    const std::optional<std::string> text = string(section, name);
    int value = 0;
    if (!text) return {};
    const char* end = text->data() + text->size();
    const auto result = std::from_chars(text->data(), end, value);
    return result.ec == std::errc() && result.ptr == end ? std::optional(value) : std::nullopt;
}

std::vector<std::string> Settings::names(std::string_view section) const {
    std::lock_guard lock(m_access);
    std::vector<std::string> names;
    if (const auto found = m_sections.find(section); found != m_sections.end())
        for (const auto& [name, value] : found->second) names.push_back(name);
    return names;
}

bool Settings::setString(std::string_view section, std::string_view name, std::string_view value) {
    return change([&] {
        m_sections.try_emplace(std::string(section)).first->second.insert_or_assign(std::string(name), value);
    });
}

bool Settings::setInteger(std::string_view section, std::string_view name, int value) {
    return setString(section, name, std::to_string(value));
}

bool Settings::remove(std::string_view section, std::string_view name) {
    return change([&] {
        const auto foundSection = m_sections.find(section);
        if (foundSection == m_sections.end()) return;
        if (const auto found = foundSection->second.find(name); found != foundSection->second.end())
            foundSection->second.erase(found);
    });
}

bool Settings::removeSection(std::string_view section) {
    return change([&] {
        if (const auto found = m_sections.find(section); found != m_sections.end()) m_sections.erase(found);
    });
}

bool Settings::change(const std::function<void()>& apply) {
    Mutex betweenPrograms("settings " + m_file.string());
    std::lock_guard outer(betweenPrograms);
    std::lock_guard lock(m_access);
    if (m_saved) load();
    apply();
    return m_saved = save();
}

void Settings::load() {
    std::ifstream file(m_file, std::ios::binary);
    if (!file) return;
    m_sections.clear();
    Section* section = nullptr;
    for (std::string text; std::getline(file, text);) {
        std::string_view line = trimmed(text);
        if (line.starts_with('[')) {
            line.remove_prefix(1);
            const std::optional<std::string> name = take(line, ']');
            section = name && line.starts_with(']') ? &m_sections[*name] : nullptr;
        } else if (section) {
            const std::optional<std::string> name = take(line, '=');
            if (!name || !line.starts_with('=')) continue;
            line.remove_prefix(1);
            if (std::optional<std::string> value = take(line, 0)) (*section)[*name] = std::move(*value);
        }
    }
}

bool Settings::save() const {
    std::ostringstream text;
    for (const auto& [section, values] : m_sections) {
        if (values.empty()) continue;
        text << '[' << written(section, "]") << "]\n";
        for (const auto& [name, value] : values)
            text << written(name, "=[") << '=' << written(value, "") << '\n';
        text << '\n';
    }
    const std::string content = text.str();
    if (!createFolders(m_file.parent_path().native())) return false;
    ReplacingFile file;
    return file.open(m_file.native()) && file.write(content.data(), content.size()) && file.commit();
}

Settings& sharedSettings() {
    // Never destroyed, since names are still looked up while the program's last objects go.
    static Settings& settings = *new Settings("shared");
    return settings;
}

} // namespace platform
