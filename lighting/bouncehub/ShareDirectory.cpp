/*
 * Probes whether a share directory can be worked in, and repeats steps there that fail.
 * checkShareDir throws at the first thing that doesn't work, while insist keeps trying until its
 * limit.
 */
#include "lighting/bouncehub/ShareDirectory.h"

#include "gi/stream/Console.h"
#include "gi/stream/FileBinStream.h"
#include "lighting/serverkit/MainLoop.h"
#include "lighting/serverkit/Patience.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/services/Files.h"

#include <thread>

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
    // An empty file can often be made even on a full disk, so some content is written too, and
    // close() tells whether that worked.
    OutFileBinStream file(name);
    require(file.good(), "Can't open file for writing!");
    file << std::string_view("test");
    require(file.close(), "Can't write into file!");
    platform::removeFile(name);
}

// `take` runs at least once, even if the server is about to stop, and must be repeatable from its
// beginning.
bool insist(const std::string& step, std::chrono::milliseconds limit, const std::function<bool()>& take) {
    Patience patience(limit);
    while (!take()) {
        // Asked before bearsFailure counts this failure, so that the message appears once and not
        // at each attempt.
        const bool first = !patience.isStrained();
        if (!patience.bearsFailure() || isToStop()) return false;
        if (first)
            consolePrintf("Couldn't %s: the share is away or full. Trying again; Ctrl+C ends that..\n",
                          step.c_str());
        while (!patience.isDue() && !isToStop()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    if (patience.isStrained()) consolePrintf("..the share works again.\n");
    return true;
}

} // namespace GI
