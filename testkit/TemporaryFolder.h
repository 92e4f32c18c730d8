/*
 * Gives a test a new folder under the system's temporary one, fills it with files and deletes it
 * with all its content when the object goes. Paths are made from names relative to that folder,
 * and a helper reads any file back whole.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>

namespace testkit {

// A folder of its own for one test, gone with the object.
class TemporaryFolder {
public:
    TemporaryFolder() {
        // mkdtemp writes the final name over the six X, so it needs a string that can be changed.
        std::string name = (std::filesystem::temp_directory_path() / "zorvel-test-XXXXXX").string();
        m_path = ::mkdtemp(name.data());
    }
    ~TemporaryFolder() {
        // With an error code remove_all reports failure instead of throwing, which a destructor
        // must not do.
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }
    // A copy would delete the folder while the other object still uses it.
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::filesystem::path& path() const { return m_path; }
    std::string operator/(std::string_view name) const { return (m_path / name).string(); }

    // Creates the folders above the file too; returns its path.
    std::string write(std::string_view name, std::string_view content) const {
        std::filesystem::path file = m_path / name;
        std::filesystem::create_directories(file.parent_path());
        // The stream ends with this statement, so the content is written out before the caller
        // gets the path.
        std::ofstream(file, std::ios::binary) << content;
        return file.string();
    }

private:
    std::filesystem::path m_path;
};

inline std::string readFile(const std::filesystem::path& file) {
    std::ostringstream text;
    // A file that is empty or cannot be opened gives an empty string.
    text << std::ifstream(file, std::ios::binary).rdbuf();
    return text.str();
}

} // namespace testkit
