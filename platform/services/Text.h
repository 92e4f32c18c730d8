#pragma once

#include <string>
#include <string_view>

// Text inside the system is Windows-1252; disks, desktops and windows speak UTF-8. Between the two:
namespace platform {

// Every byte has a character, so that nothing is lost on the way there and back.
std::string toUtf8(std::string_view text);

// Characters that Windows-1252 lacks, and bytes that are no UTF-8, become "?".
std::string fromUtf8(std::string_view utf8);
char fromUnicode(char32_t character);

bool isUtf8(std::string_view text);

// As files of the system hold a text: in Windows-1252, which others read, or left in UTF-8 where that lacks a
// letter or would look like UTF-8.
std::string storedText(std::string_view utf8);

// For fields in which texts and paths are edited, and back. Each part between slashes and semicolons has a
// spelling of its own, as each folder of a path has.
std::string toField(std::string_view text);
std::string fromField(std::string_view utf8);

// For terminals and reports, in UTF-8. Names that came from a terminal or a disk are spelled so already: they
// stay, also in the middle of other text.
std::string readable(std::string_view text);

} // namespace platform
