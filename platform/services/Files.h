#pragma once

#include "platform/services/Time.h"

#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Files and folders. Every `name` is a stored name and goes through diskPath.
// Functions that return bool report failure with false and leave the reason in lastError().
namespace platform {

struct FileInfo {
    std::string name; // without its folder, in the disk's letter case
    bool directory = false;
    bool readOnly = false;
    std::uint64_t size = 0;
    FileTime written = 0;
};

std::optional<FileInfo> fileInfo(std::string_view name);

// Tells whether somebody has changed a file since. Its time does not: version control writes files anew.
struct FileStamp {
    std::uint64_t size = 0;
    std::size_t content = 0;
    bool operator==(const FileStamp&) const = default;
};
FileStamp fileStamp(std::string_view name); // reads the file; empty when there is none

// The entries of one folder that match the pattern's last component ("*.zas"; "*.*" matches all), "." and
// ".." left out, sorted ignoring case and then by bytes, so that every machine lists alike. Two entries have
// the same name when the disk spells it in UTF-8 and in Windows-1252: the name leads to the first of them.
std::vector<FileInfo> listFolder(std::string_view pattern);

bool createFolder(std::string_view name);  // one level; true when it exists already
bool createFolders(std::string_view name); // all levels
bool removeFolder(std::string_view name);  // only an empty one
bool removeFile(std::string_view name);    // fails on one that nobody may write
// Replaces the target and keeps the time. With `waits` the disk itself holds the copy before that.
bool copyFile(std::string_view from, std::string_view to, bool waits = false);
bool moveFile(std::string_view from, std::string_view to); // never replaces
// Waits until the disk itself holds a file. The system takes half a minute to write what it was given, and a
// power cut within it must not find the only other copy deleted.
bool waitForDisk(std::string_view name);
bool setReadOnly(std::string_view name, bool readOnly);
bool setFileTime(std::string_view name, FileTime written);

// Where strangers may write as well, their links could lead to any file of this user. So the functions here
// follow none below this folder from now on, nor do programs that this one starts: a link there is no file
// that can be read, and what is written takes its place. Elsewhere links are followed. No other thread may be
// at work meanwhile.
void distrustLinksBelow(std::string_view folder);

std::string currentFolder();
bool changeFolder(std::string_view name);
std::string temporaryFolder();
// A new one in it that belongs to this user alone: what is opened from there can be nobody else's. Empty text
// on failure.
std::string privateTemporaryFolder(std::string_view prefix);
// Creates an empty file with a name that nobody has, in this folder or the one above. Returns the name, which
// begins with the folder as it was given; empty text on failure.
std::string temporaryFile(std::string_view prefix, std::string_view folder = {});
// The bytes that this user may still write into a folder; nothing where the disk does not tell.
std::optional<std::uint64_t> freeDiskSpace(std::string_view folder);

std::string programPath();   // the running program, with symbolic links resolved
std::string programFolder(); // where it lies, and what belongs to it
// A folder for what programs write on their own account, made if it is missing: `name` beside the program,
// where its users look first, or below their own data, in a folder called after the program, when they may
// not write there. Empty text when both fail.
std::string writableFolder(std::string_view name = {});

// fopen for a stored name. The file is closed on exec.
std::FILE* openFile(std::string_view name, const char* mode);
std::optional<std::string> fileContent(std::string_view name); // the whole file; nothing on failure

// What the last failed call of this library in this thread ran into, for messages.
std::string lastError();

// Writes a file beside its target and puts it in the target's place only when every write, the flush and the
// close succeeded. Whatever fails before that leaves the old file as it was. The new one has no name until it
// is complete, so that a killed program leaves nothing behind; only where the disk cannot do that it has one.
class ReplacingFile {
public:
    ReplacingFile() = default;
    explicit ReplacingFile(std::string_view name) { open(name); }
    ~ReplacingFile() { discard(); }
    ReplacingFile(const ReplacingFile&) = delete;
    ReplacingFile& operator=(const ReplacingFile&) = delete;

    // Keeps the permissions of an existing target; fails on a target that is read-only.
    bool open(std::string_view name);
    // The same for a path on the disk, taken as it is: no file of another letter case is looked for.
    bool openPath(const std::string& diskPath);
    bool isOpen() const { return m_file != nullptr; }

    // Failures stick: a later write fails too, and so does commit.
    bool write(const void* data, std::size_t size);
    bool seek(std::uint64_t position);
    // Before the commit, for what people have made: a power cut then leaves the old file or the new one. Not
    // every disk sees to that by itself.
    bool waitForDisk();

    bool commit();
    void discard();

private:
    std::FILE* m_file = nullptr;
    std::string m_target;
    std::shared_ptr<const void> m_folder; // keeps the target's path valid
    std::string m_beside;                 // the new file's name, empty while it has none
    int m_error = 0;                      // of the first failure
};

} // namespace platform
