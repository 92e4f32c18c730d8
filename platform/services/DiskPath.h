#pragma once

#include <string>
#include <string_view>

// The one place that turns names as the system stores them into disk paths.
//
// Stored names may use both separators, any letter case and drive letters; they are kept as they are
// wherever they are stored. Every function of this library that takes a `name` passes it through diskPath.
namespace platform {

// The disk path that a stored name stands for. Separators become "/", a drive letter becomes the folder that
// the setting "X:" in section "Drives" names ("/" when there is none), and each component that does not exist
// as written is looked up again ignoring ASCII letter case (of several candidates the first in byte order).
// A component that is not found at all is kept as written, so that new files get the name they were given.
// Disks spell names in UTF-8: a component that is not UTF-8 is taken as Windows-1252, and only when the disk
// does not know it so as the bytes that it is.
std::string diskPath(std::string_view name);

// The same name with backslashes and, where it can be told apart again, in Windows-1252: as files and
// messages of the system hold it.
std::string storedName(std::string_view diskPath);

// The stored name as people here write it, for all that they read: with their separators.
std::string shownName(std::string_view name);

// The two parts of a name, whichever separators it uses. Either is empty when the name lacks it, and a folder
// ends without a separator, unless it is the root.
std::string fileNameOf(std::string_view name);
std::string folderOf(std::string_view name);

// Whether a name that a stranger chose, looked up in some folder, leads to a place below that folder and
// nowhere else. "./" may begin it.
bool staysBelow(std::string_view name);

// To lower case; ASCII only, whatever the locale.
constexpr char foldCase(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }
int compareIgnoringCase(std::string_view a, std::string_view b);

// "*" matches any run of characters, "?" exactly one; letter case is ignored.
bool matchesWildcard(std::string_view pattern, std::string_view name);

} // namespace platform
