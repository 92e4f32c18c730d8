/*
 * Finds, loads and writes files by names with backslashes, looking on the disk before the
 * archives. A name is first made absolute against the current directory; from that comes either a
 * disk name below the root or a look-up in the archives. All R_File objects share one Tree: the
 * first object finds the root and loads the archives, the last one drops them. When archive
 * handling is not 1, absolute names are disk names and no archive is searched.
 */
#include "bedrock/File.h"

#include "bedrock/Archive.h"
#include "bedrock/List.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <memory>
#include <optional>
#include <system_error>
#include <vector>

namespace {

constexpr int FilenameLimit = 42;

// What the process knows of its files. One for all R_File objects.
struct Tree {
    // Living R_File objects; loading and clearing the archives hang on this count.
    int instances = 0;
    // Only 1 means that archives are searched.
    int archiveHandling = 1;
    R_String startupDirectory;
    R_String root;        // the disk folder below which the tree lies, without a backslash at its end
    // Counts from the root while archives are searched and is a full disk path otherwise, so it
    // must be reset when the mode changes.
    R_String path = "\\"; // the current directory, with one
    bool filenameLengthLimited = false;

    // In the order in which they are searched. With archive handling off they wait here unsearched.
    R_DLList<R_ZASArchive> archives;
    // Points into `archives` and must be cleared before that element goes.
    R_ZASArchive* priorityArchive = nullptr; // the first of them, when there is one
    R_String priorityArchivePath;
    R_String secondarySearchPath;

    // Copies of the names, because findNext hands out pointers into them.
    std::vector<R_String, R_Allocator<R_String>> found; // of the enumeration under way
    std::size_t nextFound = 0;
    R_String fullPathName;
};

// The start-up object makes `File` before the statics of this file have their turn, so they wait for it here.
Tree& tree() {
    static Tree instance;
    return instance;
}

bool archivesSearched() { return tree().archiveHandling == 1; }

R_String absolutePath(const char* name) {
    R_String absolute;
    R_File::relativeToAbsolutePath(absolute, name);
    return absolute;
}

R_String diskName(const R_String& absolute) {
    R_String name;
    R_File::absolutePathToDirStructure(name, absolute.c_str());
    return name;
}

bool hasDrive(std::string_view name) { return name.size() > 1 && name[1] == ':'; }

// Goes from an absolute directory along the components of `name`: "." stays, ".." goes one up, but not above
// the first `top` characters.
void follow(R_String& directory, std::size_t top, std::string_view name) {
    // From "\data\maps" the name "..\textures\.\a.tga" leads to "\data\textures\a.tga".
    for (std::size_t start = 0, end; start < name.size(); start = end + 1) {
        end = std::min(name.find('\\', start), name.size());
        const std::string_view component = name.substr(start, end - start);
        if (component.empty() || component == ".") continue;
        if (component == "..") {
            // Without a backslash left, rfind gives npos, which is clipped to the length so that
            // nothing is erased. "c:\data" with a top of 2 becomes "c:", and a further ".." leaves
            // it so.
            directory.erase(std::max(std::min(directory.rfind('\\'), directory.size()), top));
        } else {
            directory += '\\';
            directory += component;
        }
    }
}

// As archives spell it: names in sources and scripts are UTF-8.
R_String withBackslashes(const char* name) { return R_String(platform::storedName(name)); }

// A folder does not count, so it does not hide an archive member of the same name.
std::optional<platform::FileInfo> diskFile(const R_String& absolute) {
    std::optional<platform::FileInfo> info = platform::fileInfo(diskName(absolute));
    return info && !info->directory ? info : std::nullopt;
}

// Both pointers are set or neither, since a member can only be opened through its own archive.
struct R_ZASFind {
    const R_ZASArchive* archive = nullptr;
    const R_ZASArchive::Member* member = nullptr;

    explicit operator bool() const { return archive != nullptr; }
};

// The first archive in the list that has the name wins, and so the priority archive goes before
// the others.
R_ZASFind searchFile(std::string_view absolute) {
    if (!archivesSearched()) return {};
    // The directory keeps its backslash, as archives spell it: "\data\a.txt" is split into
    // "\data\" and "a.txt".
    const std::size_t nameStart = absolute.rfind('\\') + 1;
    for (const R_ZASArchive& archive : tree().archives)
        if (const auto* member =
                archive.findMember(absolute.substr(0, nameStart), absolute.substr(nameStart)))
            return {&archive, member};
    return {};
}

// Taken by value, because the closing backslash that archives use may have to be added.
bool isArchiveDirectory(R_String absolute) {
    if (!archivesSearched()) return false;
    if (!absolute.ends_with('\\')) absolute += '\\';
    const auto& archives = tree().archives;
    return std::any_of(archives.begin(), archives.end(), [&](const R_ZASArchive& archive) {
        return !archive.findDirectories(absolute).empty();
    });
}

bool directoryExists(const R_String& absolute) {
    const auto info = platform::fileInfo(diskName(absolute));
    return (info && info->directory) || isArchiveDirectory(absolute);
}

// Archives may call an entry anything. One that leads back to its own folder or above would keep whoever goes
// through the whole tree there for ever.
bool isPlainName(std::string_view name) {
    return !name.empty() && name != "." && name != ".." && name.find_first_of("/\\") == name.npos;
}

// Returns whether the folder held any.
bool appendArchives(const R_String& folder) {
    bool any = false;
    // The folder must end with a backslash, as the pattern is put right behind it.
    for (const platform::FileInfo& entry : platform::listFolder(folder + "*.ZAS")) {
        if (entry.directory) continue;
        // An archive that cannot be read ends the loading with its exception; those appended
        // before it stay.
        tree().archives.append(folder + R_String(entry.name));
        any = true;
    }
    return any;
}

// Reads anew what lies in the root and on the second search path. The priority archive stays.
bool loadArchives() {
    Tree& t = tree();
    // Also puts the current directory back to "\", even when archive handling was on already.
    R_File::setArchiveHandling(1);
    while (t.archives.count() > (t.priorityArchive ? 1 : 0)) t.archives.remove(t.archives.back());
    // Archives of the root come before those of the second path and so win over them.
    appendArchives(t.root + "\\");
    // Reports on the second path only; false also when none is set.
    return !t.secondarySearchPath.empty() && appendArchives(t.secondarySearchPath);
}

// The folder that the process is in becomes the root.
void takeRoot() {
    tree().root = platform::storedName(platform::currentFolder());
    // The root is put before names that begin with a backslash, so "\" has to become empty or two
    // would meet.
    if (tree().root == "\\") tree().root.clear();
}

// With archives the name counts from the root of the tree, which is not where whoever gave it may think.
class NotFoundBelowRoot : public R_FileException_FileNotFound {
public:
    NotFoundBelowRoot(const char* path, const char* root) : R_FileException_FileNotFound(path) {
        // Replaces the message that the base class has just set; handlers for the base still catch
        // it.
        setError("File %s not found below %s", platform::shownName(path).c_str(),
                 platform::shownName(root).c_str());
    }
};

[[noreturn]] void throwNotFound(const R_String& absolute) {
    // In these cases the absolute name is already the whole disk name, and a root would add
    // nothing.
    if (!archivesSearched() || tree().root.empty()) R_throw<R_FileException_FileNotFound>(absolute.c_str());
    R_throw<NotFoundBelowRoot>(absolute.c_str(), tree().root.c_str());
}

// What a caller asked for, which must be there.
std::uint32_t sizeToLoad(const R_StoredFile& file, unsigned size) {
    // A smaller size than the file's is allowed and loads its beginning.
    if (size == R_File::WholeFile) return file.size;
    if (size > file.size) R_throw<R_FileException_UnableToReadData>(file.disk.name().c_str());
    return size;
}

// The disk name of a file that is about to be written, its folder made when only that is missing.
R_String nameToWrite(const char* name) {
    R_String target = diskName(absolutePath(name));
    platform::createFolder(platform::folderOf(target));
    return target;
}

} // namespace

R_File::R_File() {
    // Further objects share what the first one found and only bring a switch of their own.
    if (tree().instances == 0) {
        // Must be remembered before the next line moves the process to the program's folder.
        tree().startupDirectory = platform::storedName(platform::currentFolder());
        platform::changeFolder(platform::programFolder());
        takeRoot();
        loadArchives();
    }
    // Counted last: when loading throws, the count stays 0 and the next object tries again.
    ++tree().instances;
}

R_File::~R_File() {
    if (--tree().instances) return;
    // Cleared before the list that owns the archive it points to.
    tree().priorityArchive = nullptr;
    tree().archives.clear();
}

// Folders count as well as files, and the disk goes first.
R_File::Location R_File::where(const char* name) {
    const R_String absolute = absolutePath(name);
    if (platform::fileInfo(diskName(absolute))) return OnDisk;
    return searchFile(absolute) || isArchiveDirectory(absolute) ? InArchive : Nowhere;
}

int R_File::isDirectory(const char* name) { return directoryExists(absolutePath(name)); }

// A disk file counts as stored; -1 means that the name was not found.
int R_File::getMethod(const char* name) {
    const R_String absolute = absolutePath(name);
    if (diskFile(absolute)) return zas::Stored;
    const R_ZASFind found = searchFile(absolute);
    return found ? static_cast<int>(found.member->record.method) : -1;
}

unsigned R_File::timeStamp(const char* name) {
    const R_String absolute = absolutePath(name);
    platform::SystemTime time;
    if (const auto info = diskFile(absolute))
        time = platform::toSystemTime(info->written);
    else if (const R_ZASFind found = searchFile(absolute))
        time = found.member->record.written;
    else
        return 0;
    // Seconds with all months counted as 31 days: good for telling older from newer, not for exact
    // spans across months. The first second of 1995 gives 32 days, or 2764800; 0 stands for a file
    // not found.
    return (((((time.year - 1995u) * 12 + time.month) * 31 + time.day) * 24 + time.hour) * 60 + time.minute) *
               60 +
           time.second;
}

unsigned R_File::size(const char* name) {
    const R_String absolute = absolutePath(name);
    if (const auto info = diskFile(absolute)) {
        // No size that fits would be true, and callers allocate what they are told.
        if (info->size >= WholeFile) R_throw<R_FileException_UnableToReadData>(diskName(absolute).c_str());
        return static_cast<unsigned>(info->size);
    }
    const R_ZASFind found = searchFile(absolute);
    if (!found) throwNotFound(absolute);
    return found.member->record.size;
}

R_StoredFile R_File::open(const R_String& absolute) {
    // Opened before anything is looked up, so a disk file takes the place of an archive member
    // with its name.
    R_DiskFile disk(diskName(absolute));
    // A disk file that cannot be opened still hides a member of its name.
    if (disk.isOpen() || diskFile(absolute)) {
        // Read before `disk` is moved into the result.
        const std::uint64_t size = disk.size();
        if (!disk.isOpen() || size >= WholeFile)
            R_throw<R_FileException_UnableToReadData>(disk.name().c_str());
        return {std::move(disk), 0, static_cast<std::uint32_t>(size), static_cast<std::uint32_t>(size)};
    }
    const R_ZASFind found = searchFile(absolute);
    if (!found) throwNotFound(absolute);
    return found.archive->open(*found.member);
}

// The buffer must hold `size` bytes, or the whole file for WholeFile. No zero byte is added.
void R_File::load(char* buffer, const char* name, unsigned size) {
    const R_StoredFile file = open(absolutePath(name));
    file.load({reinterpret_cast<std::uint8_t*>(buffer), sizeToLoad(file, size)});
}

char* R_File::load(const char* name, const char*, unsigned size) {
    const R_StoredFile file = open(absolutePath(name));
    size = sizeToLoad(file, size);
    // An empty file, or a request for 0 bytes, is reported as corrupted instead of giving an empty
    // buffer.
    if (size == 0) R_throw<R_FileException_FileCorrupted>(name);
    // Frees the buffer when loading throws; on success release passes it to the caller, who gives
    // it back through R_File::free.
    std::unique_ptr<char[], void (*)(char*)> buffer(allocate(size), free);
    file.load({reinterpret_cast<std::uint8_t*>(buffer.get()), size});
    return buffer.release();
}

char* R_File::load(const char* name, unsigned size) { return load(name, nullptr, size); }

char* R_File::allocate(std::size_t size) {
    // Not cleared: all of it is about to be filled.
    char* buffer = new (std::nothrow) char[size];
    if (!buffer) R_throw<R_MemoryException_Allocation>();
    // Only after the test, so that a failed allocation is not counted.
    R_Memory::countNew();
    return buffer;
}

void R_File::free(char* buffer) { R_deleteArray(buffer); }

// Gives 0 when a step fails, or when something of that name exists and overriding is off.
int R_File::save(const char* name, const void* data, unsigned size) {
    const R_String target = nameToWrite(name);
    if (!m_override && platform::fileInfo(target)) return 0;
    platform::ReplacingFile file(target);
    // The commit is reached only when all bytes were written.
    return file.isOpen() && file.write(data, size) && file.commit();
}

int R_File::append(const char* name, const void* data, unsigned size) {
    const R_String target = nameToWrite(name);
    // The old size is noted before writing, so that a partial write can be undone.
    const std::optional<platform::FileInfo> old = platform::fileInfo(target);
    std::FILE* file = platform::openFile(target, "ab");
    if (!file) return 0;
    const bool written = std::fwrite(data, 1, size, file) == size;
    // fclose stands first so that it runs even after a failed write. It also flushes, so it may be
    // the call that fails.
    if (std::fclose(file) == 0 && written) return 1;

    std::error_code ignored;
    // A file of 100 bytes that got 30 of 50 new ones is cut back to 100; one that did not exist
    // before is removed. The result is 0 either way.
    if (old)
        std::filesystem::resize_file(platform::diskPath(target), old->size, ignored);
    else
        platform::removeFile(target);
    return 0;
}

// Touches the disk only: a member of that name in an archive stays and can be found afterwards.
int R_File::del(const char* name) { return platform::removeFile(diskName(absolutePath(name))); }

// The buffer must hold 256 characters and the format may take one int. "tmp%d.dat" tries tmp0.dat,
// then tmp1.dat, until the disk has no such name. The file is not created, so the name is not
// reserved.
int R_File::tmpName(char* buffer, const char* format) {
    constexpr std::size_t capacity = 256;
    char first[capacity];
    std::snprintf(first, capacity, format, 0);
    for (int number = 0;; ++number) {
        const int length = std::snprintf(buffer, capacity, format, number);
        // A format without a number has one name to give.
        if (length < 0 || length >= static_cast<int>(capacity) || (number && !std::strcmp(buffer, first))) {
            *buffer = 0;
            return 0;
        }
        if (!platform::fileInfo(diskName(absolutePath(buffer)))) return 1;
    }
}

// The text is shared and lasts until the next call.
const char* R_File::getFullPathName(const char* name) {
    relativeToAbsolutePath(tree().fullPathName, name);
    return tree().fullPathName.c_str();
}

void R_File::getPath(const char* name, R_String& path) {
    const R_String absolute = absolutePath(name);
    const std::size_t slash = absolute.rfind('\\');
    // The backslash is kept. A name without one, such as "c:a.txt" with archives off, is returned
    // whole.
    path = slash == R_String::npos ? absolute : absolute.substr(0, slash + 1);
}

void R_File::getFilename(const char* name, R_String& fileName) {
    const R_String absolute = absolutePath(name);
    // Without a backslash npos + 1 is 0, which yields the whole name.
    fileName = absolute.substr(absolute.rfind('\\') + 1);
}

const char* R_File::getCurrentDirectory() { return tree().path.c_str(); }
const char* R_File::getStartupDirectory() { return tree().startupDirectory.c_str(); }

void R_File::changeDirectory(const char* directory) {
    R_String name = withBackslashes(directory);
    if (name.empty() || name == ".") return;
    // "\" alone keeps its backslash, since an empty name would mean the current directory.
    if (name.size() > 1 && name.ends_with('\\')) name.pop_back();
    R_String absolute = absolutePath(name.c_str());
    // Thrown before anything is changed, so the old directory stays current.
    if (!directoryExists(absolute)) R_throw<R_FileException_DirectoryNotFound>(absolute.c_str());
    if (!absolute.ends_with('\\')) absolute += '\\';
    tree().path = std::move(absolute);
}

// Gathers all names at once: from the disk, then the archives' folders, then their members.
// Duplicates are kept, so a file on the disk and in an archive is given twice. Wildcards work in
// the last component only.
const char* R_File::findFirst(const char* pattern) {
    Tree& t = tree();
    t.found.clear();
    t.nextFound = 0;

    R_String directory = withBackslashes(pattern);
    const std::size_t nameStart = directory.rfind('\\') + 1;
    R_String wanted = directory.substr(nameStart);
    if (wanted == "*.*") wanted = "*"; // as on the disk
    // A pattern without a folder part gives an empty name here, which becomes the current
    // directory.
    directory = absolutePath(directory.substr(0, nameStart).c_str());
    for (platform::FileInfo& entry : platform::listFolder(diskName(directory) + "\\" + wanted))
        t.found.emplace_back(entry.name);

    if (archivesSearched()) {
        if (!directory.ends_with('\\')) directory += '\\';
        const auto addIfWanted = [&](std::string_view name) {
            if (isPlainName(name) && platform::matchesWildcard(wanted, name)) t.found.emplace_back(name);
        };
        for (const R_ZASArchive& archive : t.archives)
            for (const R_ZASArchive::Directory& below : archive.directoriesFrom(directory)) {
                const std::string_view name = below.path.substr(directory.size());
                // Takes only what lies directly below. For "\data\" the path "\data\maps\" leaves
                // "maps\" and is taken; "\data\maps\old\" leaves "maps\old\", whose first
                // backslash is not the last character.
                if (!name.empty() && name.find('\\') == name.size() - 1)
                    addIfWanted(name.substr(0, name.size() - 1));
            }
        for (const R_ZASArchive& archive : t.archives)
            for (const R_ZASArchive::Directory& found : archive.findDirectories(directory))
                for (const R_ZASArchive::Member& member : archive.membersOf(found)) addIfWanted(member.name);
    }
    return findNext();
}

// The pointer lasts until the next findFirst. After the last name, further calls keep giving null.
const char* R_File::findNext() {
    Tree& t = tree();
    return t.nextFound < t.found.size() ? t.found[t.nextFound++].c_str() : nullptr;
}

void R_File::setArchiveHandling(int mode) {
    tree().archiveHandling = mode;
    // The old directory has no meaning in the other mode, so both start at the root: "\" with
    // archives, the root's full disk path without.
    tree().path = archivesSearched() ? R_String("\\") : tree().root + "\\";
}

int R_File::getArchiveHandling() { return tree().archiveHandling; }

void R_File::setFileSystemRoot(const char* directory) {
    // Throws before the tree is touched. Afterwards takeRoot reads the folder back from the
    // process, which makes a relative name absolute.
    if (!platform::changeFolder(directory)) R_throw<R_FileException_DirectoryNotFound>(directory);
    takeRoot();
    loadArchives();
}

bool R_File::setSecondaryArchiveSearchPath(const char* path) {
    R_String& searchPath = tree().secondarySearchPath;
    searchPath = withBackslashes(path);
    // appendArchives needs the closing backslash; an empty path stays empty and means none.
    if (!searchPath.empty() && !searchPath.ends_with('\\')) searchPath += '\\';
    return loadArchives();
}

const char* R_File::getSecondaryArchiveSearchPath() { return tree().secondarySearchPath.c_str(); }

void R_File::enablePriorityArchive(const char* path) {
    // The old one goes first, so that at most one priority archive leads the list. If the new one
    // cannot be opened, none is enabled.
    disablePriorityArchive();
    tree().priorityArchivePath = path;
    tree().priorityArchive = &tree().archives.prepend(path);
}

void R_File::disablePriorityArchive() {
    if (!tree().priorityArchive) return;
    tree().priorityArchive = nullptr;
    // The priority archive is the first element, because the others are only ever appended.
    tree().archives.erase(tree().archives.begin());
}

// Still gives the last path after the archive has been disabled.
const char* R_File::getPriorityArchive() { return tree().priorityArchivePath.c_str(); }
bool R_File::isPriorityArchiveEnabled() { return tree().priorityArchive != nullptr; }

// Checks the priority archive too and throws at the first mismatch; does nothing while archives
// are not searched.
void R_File::verifyArchiverID(int id) {
    if (!archivesSearched()) return;
    for (const R_ZASArchive& archive : tree().archives)
        if (archive.archiverID() != static_cast<std::uint32_t>(id))
            R_throw<R_FileException_IncompatibleArchiverID>(archive.path().c_str());
}

void R_File::enableFilenameLengthLimitation(bool enable) { tree().filenameLengthLimited = enable; }
bool R_File::isFilenameLengthLimitationEnabled() { return tree().filenameLengthLimited; }

void R_File::relativeToAbsolutePath(R_String& absolute, const char* name) {
    const R_String& current = tree().path;
    // Copied first, and `absolute` is written last, so `name` may point into `absolute`.
    R_String path = withBackslashes(name);
    // Only the last component counts: "\data\a.txt" has 5 characters. 42 pass, 43 throw.
    if (tree().filenameLengthLimited && path.size() - (path.rfind('\\') + 1) > FilenameLimit)
        R_throw<R_FileException_FilenameTooLong>(path.c_str(), FilenameLimit);

    const bool fromRoot = path.starts_with('\\');
    // Full disk names are kept nearly as given; ".." is left in them.
    if (!archivesSearched() && (fromRoot || hasDrive(path))) {
        // Erasing two characters turns "\a\.\b" into "\a\b".
        for (std::size_t at; (at = path.find("\\.\\")) != R_String::npos;) path.erase(at, 2);
        // A name from the root belongs to the current drive: with "c:\game\" current, "\x.txt"
        // becomes "c:\x.txt". Network paths have no drive to add.
        if (fromRoot && !path.starts_with("\\\\") && hasDrive(current)) path.insert(0, current, 0, 2);
        absolute = std::move(path);
        return;
    }

    // The drive, or the first of the two backslashes of a network path, is no component.
    const std::size_t top = hasDrive(current) ? 2 : current.starts_with("\\\\") ? 1 : 0;
    R_String result = current.substr(0, top);
    // Following the current directory also drops its closing backslash. From "\data\" the name
    // "..\..\a.txt" ends as "\a.txt", not above the root.
    if (!fromRoot) follow(result, top, std::string_view(current).substr(top));
    follow(result, top, path);
    // With no component left the result is still a directory, "\" or "c:\".
    if (result.size() == top) result += '\\';
    absolute = std::move(result);
}

void R_File::absolutePathToDirStructure(R_String& diskPath, const char* absolute) {
    diskPath = archivesSearched() ? tree().root + absolute : R_String(absolute);
    // The root "c:\game" and "\data\" give "c:\game\data"; a lone "\" is kept.
    if (archivesSearched() && diskPath.size() > 1 && diskPath.ends_with('\\')) diskPath.pop_back();
}

// Non-zero means a match, the reverse of strcmp.
int R_File::xstricmp(const char* pattern, const char* name) {
    return platform::matchesWildcard(pattern, name);
}

void R_FileDirectoryChange::construct(const R_String& directory) {
    // Goes back first if a change is still in force, so the directory remembered is the original
    // one and a relative name counts from there.
    destruct();
    // A copy, since getCurrentDirectory points into the string that the next call replaces.
    R_String remembered = R_File::getCurrentDirectory();
    R_File::changeDirectory(directory.c_str());
    m_remembered = std::move(remembered);
    // Set only after the change worked; when changeDirectory throws there is nothing to restore.
    m_constructed = true;
}

void R_FileDirectoryChange::destruct() {
    // Not by changeDirectory, which throws when the directory is gone.
    if (m_constructed) tree().path = m_remembered;
    // Makes a second call do nothing.
    m_constructed = false;
}
