/*
 * Tries two parents in order, makes the folder below each and returns the first that is then a
 * directory and not read-only.
 */
#include "kavro/framework/WritableFolder.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <cstdlib>
#include <optional>
#include <string>

CString KV_writableFolder(const char* name) {
    const std::string program = platform::programPath();
    const char* const data = std::getenv("XDG_DATA_HOME");
    const char* const home = std::getenv("HOME");
    const std::string own =
        data && *data ? std::string(data) : std::string(home ? home : "") + "/.local/share";
    for (const std::string& parent : {program.substr(0, program.rfind('/')), own + "/Kavro"}) {
        // An empty name asks for the parent itself.
        const std::string folder = *name ? parent + "/" + name : parent;
        platform::createFolders(folder);
        // What is on the disk now decides, so a failure to create shows here.
        const std::optional<platform::FileInfo> info = platform::fileInfo(folder);
        if (info && info->directory && !info->readOnly) return platform::storedName(folder).c_str();
    }
    return "";
}
