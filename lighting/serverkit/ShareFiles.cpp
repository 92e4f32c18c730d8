/*
 * Names, reserves, checks and deletes the files that pass through the share. A level's copy
 * carries a mark before its original name, scene names add endings to the copy's name, and
 * resultName() cuts both off again to find the level's own name. What lies in the share is what
 * these functions go by: reserveResult() leaves an empty file there as its claim, and
 * releaseResult() takes it back if nothing was written.
 */
#include "lighting/serverkit/ShareFiles.h"

#include "gi/stream/FileBinStream.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <cstdio>
#include <random>

namespace GI {

namespace {

// Stands in the name of each copy that an editor leaves in the share, before the level's own name.
constexpr std::string_view Mark = "__orig_";
constexpr std::string_view SceneEnding = ".scene", LitEnding = "_l";
constexpr std::size_t LongestFileName = 255;

std::string in(std::string_view folder, std::string_view name) {
    return std::string(folder) + "\\" + std::string(name);
}

} // namespace

void checkShareDir(const std::string& shareDirectory) {
    const auto require = [&](bool done, const char* reason) {
        if (!done) throw InvalidShareDirException(platform::shownName(shareDirectory) + ": " + reason);
    };
    // One name serves for a file, then a folder, then a file again, so each step relies on the
    // removal before it.
    const std::string name = unusedNameInShare(shareDirectory, "WT");
    require(!shareDirectory.empty() && OutFileBinStream(name).close(),
            "Cant't create temp file, probably no write access!");
    require(platform::removeFile(name), "Can't delete temp file!");
    require(platform::createFolder(name), "Can't create temp directory!");
    require(platform::removeFolder(name), "Can't remove temp directory!");
    OutFileBinStream file(name);
    require(file.good(), "Can't open file for writing!");
    file << std::string_view("test");
    require(file.close(), "Can't write into file!");
    platform::removeFile(name);
}

std::string nameInShare(std::string_view share, std::string_view name) {
    const std::string last = platform::fileNameOf(name);
    // As unsigned char, bytes from 128 up pass as letters do; only those below the space are
    // refused.
    const bool printable = std::ranges::all_of(last, [](unsigned char c) { return c >= ' '; });
    if (last.empty() || !platform::staysBelow(last) || last.size() > LongestFileName || !printable) return {};
    return in(share, last);
}

std::string unusedNameInShare(std::string_view share, std::string_view prefix) {
    // By chance: other programs and machines make names in the same folder.
    static std::random_device random;
    for (;;) {
        char number[17];
        // Two 32-bit numbers make 16 hex digits, and the 17th byte ends the string.
        std::snprintf(number, sizeof number, "%08X%08X", random(), random());
        std::string name = in(share, std::string(prefix) + number);
        if (!platform::fileInfo(name)) return name;
    }
}

std::string levelCopyName(std::string_view unused, std::string_view level) {
    return std::string(unused) + std::string(Mark) + platform::fileNameOf(level);
}

std::string sceneName(std::string_view levelCopy) {
    return std::string(levelCopy) + std::string(SceneEnding);
}

std::string litSceneName(std::string_view scene) { return std::string(scene) + std::string(LitEnding); }

std::string resultName(std::string_view share, std::string_view file, std::string_view ending) {
    const std::string name = platform::fileNameOf(file);
    // The last mark counts, so "a__orig_b__orig_c.lv2" is a copy of "c.lv2".
    const std::size_t mark = name.rfind(Mark);
    if (mark == name.npos) return std::string(file) + "_finished.lv2";

    const std::string original = name.substr(mark + Mark.size());
    std::size_t extension = original.npos;
    for (const char* spelling : {".lv2", ".LV2", ".Lv2", ".lV2"})
        if (extension == original.npos) extension = original.rfind(spelling);
    if (extension == original.npos) return std::string(file) + "_done.lv2";

    // Whatever follows the extension is dropped: "cellar.lv2.scene_l" with "_done" gives
    // "cellar_done.lv2" in the share.
    const std::string stem = in(share, original.substr(0, extension)) + std::string(ending);
    std::string result = stem + ".lv2";
    for (int number = 2; platform::fileInfo(result); ++number)
        result = stem + std::to_string(number) + ".lv2";
    return result;
}

std::string reserveResult(std::string_view share, std::string_view file, std::string_view ending) {
    for (std::string last;;) {
        std::string name = resultName(share, file, ending);
        // The x mode fails if the file exists, so of two servers that picked the same name only
        // one creates it; the other goes round and gets the next number.
        std::FILE* const reserved = platform::openFile(name, "wbx");
        if (reserved) std::fclose(reserved);
        // A file that was not renamed has one result, which is written anew.
        if (reserved || name == last) return name;
        // The same name twice in a row ends the loop, also when the folder refuses the file.
        last = std::move(name);
    }
}

void releaseResult(std::string_view name) {
    const std::optional<platform::FileInfo> file = platform::fileInfo(name);
    if (file && file->size == 0) platform::removeFile(name);
}

void removeLevelCopy(std::string_view name) {
    const std::string file = platform::fileNameOf(name);
    // The scenes that a server makes of a copy begin with its name.
    for (const std::string& scene : {sceneName("*"), litSceneName(sceneName("*"))})
        if (platform::matchesWildcard(scene, file)) return;
    // Both kinds of scene contain the mark too, so they must be sorted out before this test.
    if (file.find(Mark) != file.npos) platform::removeFile(name);
}

bool hasArrived(const std::string& levelFile) {
    const std::optional<platform::FileInfo> file = platform::fileInfo(levelFile);
    return file && file->size != 0;
}

// Free space must be at least twice the level's size, so 10 MB need 20 MB. If it cannot be told,
// the largest number stands for it and the level passes.
bool canBeLit(const std::string& levelFile) {
    const std::optional<platform::FileInfo> file = platform::fileInfo(levelFile);
    if (!file || file->size == 0) return false;
    // Neither a level's scene nor the lit level is much larger than the level.
    return platform::freeDiskSpace(platform::folderOf(levelFile)).value_or(~std::uint64_t(0)) / 2 >=
           file->size;
}

bool isAwaited(const std::string& levelFile, std::chrono::steady_clock::time_point announced) {
    // After 30 seconds the answer is false whether the file came or not, and the disk is not
    // asked.
    return std::chrono::steady_clock::now() - announced < std::chrono::seconds(30) && !hasArrived(levelFile);
}

} // namespace GI
