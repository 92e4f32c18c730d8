#pragma once

#include "bedrock/FileStream.h"
#include "bedrock/String.h"
#include "platform/services/DiskPath.h"

#include <cstdint>

struct R_StoredFile;

// Files on disk and in game-data archives behind one tree of names.
//
// With archive handling on (the state at start-up) the tree's root is the folder of the running program and
// archives are searched after the disk. With it off, names are ordinary paths. The one instance is `File`.
class R_File {
public:
    enum Location { Nowhere = 0, InArchive = 1, OnDisk = 2 };
    static constexpr unsigned WholeFile = 0xFFFFFFFF;

    R_File();
    ~R_File();
    R_File(const R_File&) = delete;
    R_File& operator=(const R_File&) = delete;

    // Queries: absence is an answer, not an error.
    static Location where(const char* name);
    static int exists(const char* name) { return where(name) != Nowhere; }
    static int isDirectory(const char* name);
    static int getMethod(const char* name);      // 1 compressed, 2 scrambled too, 3 as it is, -1 nowhere
    static unsigned timeStamp(const char* name); // grows with time; 0 nowhere
    static unsigned size(const char* name);

    // The first `size` bytes, which the file must have; with WholeFile the buffer holds them all.
    static void load(char* buffer, const char* name, unsigned size = WholeFile);
    // The caller releases the result with free().
    static char* load(const char* name, const char* owner, unsigned size);
    static char* load(const char* name, unsigned size = WholeFile);
    static void free(char* buffer);

    // Non-zero on success. A save that fails leaves the old file as it was.
    int save(const char* name, const void* data, unsigned size);
    int append(const char* name, const void* data, unsigned size);
    static int del(const char* name);
    void setOverride(int override) { m_override = override; } // whether save may replace a file

    // The first name that the format gives for 0, 1, 2, ... and no file has. The buffer holds 256 characters.
    static int tmpName(char* buffer, const char* format);

    static const char* getFullPathName(const char* name); // valid until the next call
    static void getPath(const char* name, R_String& path);
    static void getFilename(const char* name, R_String& fileName);
    static const char* getCurrentDirectory();
    static const char* getStartupDirectory(); // the current one when the program was started
    static void changeDirectory(const char* directory);

    // Enumerates one folder, disk first: names without their path, valid until the next call, then null.
    // A name that the disk and archives share comes once for each of them.
    static const char* findFirst(const char* pattern);
    static const char* findNext();

    static void setArchiveHandling(int mode);
    static int getArchiveHandling();
    static void setFileSystemRoot(const char* directory);
    static bool setSecondaryArchiveSearchPath(const char* path);
    static const char* getSecondaryArchiveSearchPath();
    static void enablePriorityArchive(const char* path);
    static void disablePriorityArchive();
    static const char* getPriorityArchive();
    static bool isPriorityArchiveEnabled();
    static void verifyArchiverID(int id);
    static void enableFilenameLengthLimitation(bool enable);
    static bool isFilenameLengthLimitationEnabled();

    static void relativeToAbsolutePath(R_String& absolute, const char* name);
    static void absolutePathToDirStructure(R_String& diskPath, const char* absolute);
    static int xstricmp(const char* pattern, const char* name);

    static unsigned CRC32(const void* data, unsigned length);
    // Blocks that carry their own header; results are released with free(). Owner names are not used.
    static char* compress(const char* owner, const void* data, unsigned size);
    static char* compress(const void* data, unsigned size) { return compress(nullptr, data, size); }
    static char* encrypt(const char* owner, const void* data, unsigned size);
    static char* encrypt(const void* data, unsigned size) { return encrypt(nullptr, data, size); }
    // The block's own sizes are trusted no further than `blockSize`.
    static char* decompress(const char* owner, const char* block, unsigned blockSize = WholeFile);
    static char* decompress(const char* block, unsigned blockSize = WholeFile) {
        return decompress(nullptr, block, blockSize);
    }
    static char* decrypt(const char* owner, const char* block, unsigned blockSize = WholeFile);
    static char* decrypt(const char* block, unsigned blockSize = WholeFile) {
        return decrypt(nullptr, block, blockSize);
    }

private:
    friend class R_FileStream;

    // Disk first, then the archives; throws when there is none. Takes an absolute name.
    static R_StoredFile open(const R_String& absolute);
    static char* allocate(std::size_t size);

    int m_override = 1;
};

extern R_File* File;

// Changes the current directory of the tree and restores it.
class R_FileDirectoryChange {
public:
    R_FileDirectoryChange() = default;
    explicit R_FileDirectoryChange(const R_String& directory) { construct(directory); }
    ~R_FileDirectoryChange() { destruct(); }
    R_FileDirectoryChange(const R_FileDirectoryChange&) = delete;
    R_FileDirectoryChange& operator=(const R_FileDirectoryChange&) = delete;

    void construct(const R_String& directory);
    void destruct();
    bool isConstructed() const { return m_constructed; }

private:
    R_String m_remembered;
    bool m_constructed = false;
};

class R_FileException : public R_Exception {
protected:
    R_FileException() = default;
};

#define R_FILE_EXCEPTION(NAME, FORMAT)                                                                       \
    class R_FileException_##NAME : public R_FileException {                                                  \
    public:                                                                                                  \
        explicit R_FileException_##NAME(const char* path) {                                                  \
            setError(FORMAT, platform::shownName(path).c_str());                                             \
        }                                                                                                    \
    };
R_FILE_EXCEPTION(FileNotFound, "File %s not found")
R_FILE_EXCEPTION(FileCorrupted, "File %s is corrupted")
R_FILE_EXCEPTION(FileNotAStream, "File %s is not a stream")
R_FILE_EXCEPTION(ArchiveNotFound, "Archive %s not found")
R_FILE_EXCEPTION(OverreadingStream, "Overreading stream %s")
R_FILE_EXCEPTION(DirectoryNotFound, "Directory %s not found")
R_FILE_EXCEPTION(ArchiveCorrupted, "Archive \"%s\" is corrupted")
R_FILE_EXCEPTION(IncompatibleArchiverID, "Archive \"%s\" is not compatible with this program")
R_FILE_EXCEPTION(CannotCopyCompressedFileStream, "Cannot copy construct compressed file stream \"%s\"")
R_FILE_EXCEPTION(CannotSeekCompressedFileStream, "Cannot seek compressed file stream \"%s\"")
R_FILE_EXCEPTION(UnableToReadData, "Unable to read data from \"%s\"")
#undef R_FILE_EXCEPTION

class R_FileException_ArchiveVersionConflict : public R_FileException {
public:
    R_FileException_ArchiveVersionConflict(const char* path, float version, float expected) {
        setError("Archive \"%s\" is v%1.2f and BEDROCK-module is v%1.2f - Update your archive",
                 platform::shownName(path).c_str(), version, expected);
    }
};
class R_FileException_FilenameTooLong : public R_FileException {
public:
    R_FileException_FilenameTooLong(const char* path, int limit) {
        setError("File name \"%s\" (excluding path) exceeds %i characters", platform::shownName(path).c_str(),
                 limit);
    }
};
