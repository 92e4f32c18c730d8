#pragma once

#include <memory>
#include <string>

// Inside this library: what its functions hand to the system to reach a file.
namespace platform {

// A path on the disk. Below a folder whose links are distrusted it leads through the file's own folder, which
// is held open: no link on the way there counts, also none that somebody puts there meanwhile. Whether the
// last name may be a link is up to the call.
class FilePath {
public:
    explicit FilePath(const std::string& diskPath);

    const char* c_str() const { return m_path.c_str(); } // empty when a link stands in the way
    const std::string& string() const { return m_path; }
    bool distrustsLinks() const { return m_distrustsLinks; }
    const std::shared_ptr<const void>& folder() const {
        return m_folder;
    } // the path holds as long as this does

private:
    std::string m_path;
    bool m_distrustsLinks = false;
    std::shared_ptr<const void> m_folder;
};

} // namespace platform
