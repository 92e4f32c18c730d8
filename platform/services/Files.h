#pragma once

#include "platform/services/Time.h"

#include <cstdint>
#include <cstdio>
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

// The entries of one folder that match the pattern's last component ("*.zas"; "*.*" matches all), "." and
// ".." left out, sorted ignoring case and then by bytes, so that every machine lists alike.
std::vector<FileInfo> listFolder(std::string_view pattern);

bool createFolder(std::string_view name);                  // one level; true when it exists already
bool createFolders(std::string_view name);                 // all levels
bool removeFolder(std::string_view name);                  // only an empty one
bool removeFile(std::string_view name);                    // fails on a read-only one
bool copyFile(std::string_view from, std::string_view to); // replaces the target; keeps the time
bool moveFile(std::string_view from, std::string_view to); // never replaces
// Waits until the disk itself holds a file. The system takes half a minute to write what it was given, and a
// power cut within it must not find the only other copy deleted.
bool waitForDisk(std::string_view name);
bool setReadOnly(std::string_view name, bool readOnly);
bool setFileTime(std::string_view name, FileTime written);

std::string currentFolder();
bool changeFolder(std::string_view name);
std::string temporaryFolder();
std::string temporaryFile(std::string_view prefix); // creates it, empty; empty text on failure

std::string programPath(); // the running program, with symbolic links resolved

// fopen for a stored name. The file is closed on exec.
std::FILE* openFile(std::string_view name, const char* mode);

// What the last failed call of this library in this thread ran into, for messages.
std::string lastError();

// Writes a file beside its target and puts it in the target's place only when every write, the flush and the
// close succeeded. Whatever fails before that leaves the old file as it was.
class ReplacingFile {
public:
    ReplacingFile() = default;
    explicit ReplacingFile(std::string_view name) { open(name); }
    ~ReplacingFile() { discard(); }
    ReplacingFile(const ReplacingFile&) = delete;
    ReplacingFile& operator=(const ReplacingFile&) = delete;

    // Keeps the permissions of an existing target; fails on a target that is read-only.
    bool open(std::string_view name);
    bool isOpen() const { return m_file != nullptr; }

    // Failures stick: a later write fails too, and so does commit.
    bool write(const void* data, std::size_t size);
    bool seek(std::uint64_t position);

    bool commit();
    void discard();

private:
    std::FILE* m_file = nullptr;
    std::string m_target, m_beside;
    int m_error = 0; // of the first failure
};

} // namespace platform
