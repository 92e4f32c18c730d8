#pragma once

#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The settings that a program keeps between runs: integers and strings under a section and a name. Sections
// may contain backslashes; both ignore letter case and keep the spelling in which they were first written.
// Stored as a text file that a person can read and edit, written at once on every change. Programs that run
// at the same time may share a file: a change takes the others' changes along.
class Settings {
public:
    // "NAME.ini" below the user's configuration directory ($XDG_CONFIG_HOME or ~/.config) in "zorvel-tools".
    explicit Settings(std::string_view program);
    explicit Settings(const char* program) : Settings(std::string_view(program)) {}
    explicit Settings(std::filesystem::path file);

    std::optional<std::string> string(std::string_view section, std::string_view name) const;
    std::optional<int> integer(std::string_view section, std::string_view name) const;
    std::vector<std::string> names(std::string_view section) const;

    // False when the file could not be written; the value holds for this run all the same.
    bool setString(std::string_view section, std::string_view name, std::string_view value);
    bool setInteger(std::string_view section, std::string_view name, int value);
    bool remove(std::string_view section, std::string_view name);
    bool removeSection(std::string_view section);

    const std::filesystem::path& file() const { return m_file; }

private:
    struct IgnoringCase {
        using is_transparent = void;
        bool operator()(std::string_view a, std::string_view b) const;
    };
    using Section = std::map<std::string, std::string, IgnoringCase>;

    void load(); // keeps what it has when there is no file
    bool change(const std::function<void()>& apply);
    bool save() const;
    const std::string* find(std::string_view section, std::string_view name) const;

    std::filesystem::path m_file;
    mutable std::mutex m_access;
    std::map<std::string, Section, IgnoringCase> m_sections;
    bool m_saved = true; // what the last change left is in the file
};

// What all programs share, such as the folders behind drive letters.
Settings& sharedSettings();

} // namespace platform
