#include "lighting/bouncehub/ShareDirectory.h"

#include "gi/stream/FileBinStream.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Files.h"

namespace GI {

void checkShareDir(const std::string& shareDirectory) {
    const auto require = [](bool done, const char* reason) {
        if (!done) throw InvalidShareDirException(reason);
    };
    const std::string name = unusedNameInShare(shareDirectory, "WT"), folder = shareDirectory + "\\testdir";
    require(!shareDirectory.empty() && OutFileBinStream(name).close(),
            "Cant't create temp file, probably no write access!");
    require(platform::removeFile(name), "Can't delete temp file!");
    require(platform::createFolder(folder), "Can't create temp directory!");
    require(platform::removeFolder(folder), "Can't remove temp directory!");
    OutFileBinStream file(name);
    require(file.good(), "Can't open file for writing!");
    file << std::string_view("test");
    require(file.close(), "Can't write into file!");
    platform::removeFile(name);
}

} // namespace GI
