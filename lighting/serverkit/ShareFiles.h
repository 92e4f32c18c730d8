#pragma once

#include <chrono>
#include <stdexcept>
#include <string>
#include <string_view>

// The share, which is the folder that servers, clients and editors reach under the same name, and its files.
namespace GI {

// The share cannot be used; the text names it and says why.
class InvalidShareDirException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// Tries out what servers do in the share: makes, writes and removes files and folders. Throws an
// InvalidShareDirException for what does not work.
void checkShareDir(const std::string& shareDirectory);

// The share's own file that a message or a scene names: whatever folders the name leads through, only its
// last part counts. Empty when there is none, or one that no disk takes or no console can show.
std::string nameInShare(std::string_view share, std::string_view name);

// Begins with the prefix and belongs to no file yet. Nobody can foresee it, so nobody has laid a link there.
std::string unusedNameInShare(std::string_view share, std::string_view prefix);

// What an editor calls its copy of a level: "SCENE…__orig_cellar.lv2" is that of "cellar.lv2". It begins with
// an unused name.
std::string levelCopyName(std::string_view unused, std::string_view level);
// The scene that a server has made of a level, and the same one with light.
std::string sceneName(std::string_view levelCopy);
std::string litSceneName(std::string_view scene);
// Where the lit level goes: "cellar.lv2" comes back as "cellar_done.lv2", or "cellar_done2.lv2" when there is
// one. `ending` is "_done" here. A file that was named otherwise is not renamed: its result lies beside it.
std::string resultName(std::string_view share, std::string_view file, std::string_view ending);

// The same name, which belongs to the caller from now on: an empty file keeps it from other servers until the
// level is written over it.
std::string reserveResult(std::string_view share, std::string_view file, std::string_view ending);
// The level was not written. A file that is not empty stays.
void releaseResult(std::string_view name);

// Deletes the copy of a level that an editor has left in the share. Whoever reaches the server can announce
// any other file there, and those stay.
void removeLevelCopy(std::string_view name);

// Whether a level can be read in the share. An empty file only keeps its name.
bool hasArrived(const std::string& levelFile);
// Whether it is there, with room beside it for what a server makes of it.
bool canBeLit(const std::string& levelFile);
// Editors announce a level before they have closed its file. True while it may still come.
bool isAwaited(const std::string& levelFile, std::chrono::steady_clock::time_point announced);

} // namespace GI
