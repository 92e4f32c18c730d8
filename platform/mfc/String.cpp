/*
 * Builds CString's operations on the std::string in m_text. Positions and counts from callers are
 * `int` and may be out of range, so they are clamped before std::string sees them, and its "not
 * found" becomes -1. Left, Right, Mid, the Span functions and Tokenize return new texts; the
 * editing functions change m_text and return its new length, a number of changes, or the object
 * itself. GetBuffer hands out the characters for direct writing, and ReleaseBuffer has to follow
 * to set the length.
 */
#include "platform/mfc/String.h"

#include "platform/services/DiskPath.h"

#include <algorithm>
#include <cstdio>

namespace {

int position(std::size_t found) { return found == std::string::npos ? -1 : static_cast<int>(found); }

// Formats at the end of a text. The arguments may point into the text that `out` later replaces.
void appendFormatted(std::string& out, const char* format, va_list arguments) {
    char buffer[512];
    va_list again;
    // The first vsnprintf uses up `arguments`, so a second pass needs its own copy.
    va_copy(again, arguments);
    int length = std::vsnprintf(buffer, sizeof buffer, format, arguments);
    // The returned length leaves out the closing zero: 511 characters still fit, 512 do not.
    if (length >= static_cast<int>(sizeof buffer)) {
        std::string large(length, '\0');
        // The extra 1 is for the closing zero, which lands on the one the string already has. A
        // size without it would lose the last character.
        std::vsnprintf(large.data(), large.size() + 1, format, again);
        out += large;
    } else if (length > 0) {
        out.append(buffer, length);
    }
    va_end(again);
}

} // namespace

char* CString::GetBuffer(int length) {
    // Only grows, so a longer text keeps its length until ReleaseBuffer cuts it.
    if (length > GetLength()) m_text.resize(length);
    return m_text.data();
}

void CString::ReleaseBuffer(int length) {
    // A negative length means up to the first zero; any other can shorten the text but not extend
    // it.
    m_text.resize(length < 0 ? std::char_traits<char>::length(m_text.c_str())
                             : std::min<std::size_t>(length, m_text.size()));
}

void CString::Format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    FormatV(format, arguments);
    va_end(arguments);
}

void CString::FormatV(const char* format, va_list arguments) {
    std::string text;
    // Formatting into a separate text lets the arguments point into m_text, which stays whole
    // until the result is done.
    appendFormatted(text, format, arguments);
    m_text = std::move(text);
}

void CString::AppendFormat(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    appendFormatted(m_text, format, arguments);
    va_end(arguments);
}

CString CString::Left(int count) const { return Mid(0, count); }

// For "hello", a count of 2 starts at 5 - 2 = 3 and gives "lo"; a count of 9 is clamped to 5 and
// gives the whole text.
CString CString::Right(int count) const { return Mid(GetLength() - std::clamp(count, 0, GetLength())); }

CString CString::Mid(int first, int count) const {
    // substr throws for a start beyond the end. A negative start becomes 0 without shortening the
    // count, so Mid(-2, 3) of "hello" is "hel".
    first = std::clamp(first, 0, GetLength());
    return std::string_view(m_text).substr(first, std::max(count, 0));
}

CString CString::SpanIncluding(const char* characters) const {
    // If no other character is found, the count is npos and the whole text is returned.
    return std::string_view(m_text).substr(0, m_text.find_first_not_of(characters));
}

CString CString::SpanExcluding(const char* characters) const {
    return std::string_view(m_text).substr(0, m_text.find_first_of(characters));
}

CString CString::Tokenize(const char* delimiters, int& position) const {
    // Runs of delimiters are skipped, so no empty token comes out between them; an empty result
    // with position at -1 means the end.
    std::size_t first = position < 0 ? std::string::npos : m_text.find_first_not_of(delimiters, position);
    if (first == std::string::npos) {
        position = -1;
        return {};
    }
    std::size_t end = std::min(m_text.find_first_of(delimiters, first), m_text.size());
    // Steps over the delimiter, but not past the end. In "a,b" the position goes from 0 to 2, then
    // 3, and the third call sets -1.
    position = static_cast<int>(std::min(end + 1, m_text.size()));
    return std::string_view(m_text).substr(first, end - first);
}

int CString::Find(char c, int from) const { return position(m_text.find(c, std::max(from, 0))); }

int CString::Find(const char* text, int from) const { return position(m_text.find(text, std::max(from, 0))); }

int CString::ReverseFind(char c) const { return position(m_text.rfind(c)); }

int CString::FindOneOf(const char* characters) const { return position(m_text.find_first_of(characters)); }

int CString::CompareNoCase(const char* other) const {
    return platform::compareIgnoringCase(m_text, other ? other : "");
}

int CString::Replace(char old, char with) {
    int count = 0;
    for (char& c : m_text)
        if (c == old) c = with, ++count;
    return count;
}

int CString::Replace(const char* old, const char* with) {
    const std::string_view wanted = old ? old : "", replacement = with ? with : "";
    // An empty text is found everywhere without moving `done`, and the loop would not end.
    if (wanted.empty()) return 0;
    std::string result;
    std::size_t done = 0;
    int count = 0;
    // The search goes on behind the match in the old text, so replacements are not searched again:
    // "a" to "aa" turns "aaa" into six letters and returns 3.
    for (std::size_t at; (at = m_text.find(wanted, done)) != std::string::npos; done = at + wanted.size()) {
        result.append(m_text, done, at - done) += replacement;
        ++count;
    }
    // m_text changes only now, so `old` and `with` may point into it.
    if (count) m_text = std::move(result.append(m_text, done));
    return count;
}

int CString::Remove(char c) { return static_cast<int>(std::erase(m_text, c)); }

int CString::Insert(int position, char c) {
    m_text.insert(std::clamp(position, 0, GetLength()), 1, c);
    return GetLength();
}

int CString::Insert(int position, const char* text) {
    if (text) m_text.insert(std::clamp(position, 0, GetLength()), text);
    return GetLength();
}

int CString::Delete(int position, int count) {
    m_text.erase(std::clamp(position, 0, GetLength()), std::max(count, 0));
    return GetLength();
}

CString& CString::TrimLeft(char c) {
    // A text of nothing but `c` gives npos, and erasing that many characters empties it.
    m_text.erase(0, m_text.find_first_not_of(c));
    return *this;
}

CString& CString::TrimLeft(const char* characters) {
    m_text.erase(0, m_text.find_first_not_of(characters));
    return *this;
}

CString& CString::TrimRight(char c) {
    // If nothing is to be kept, npos + 1 wraps to 0 and the whole text goes. For "ab" and two
    // spaces it is 1 + 1 = 2, which keeps "ab".
    m_text.erase(m_text.find_last_not_of(c) + 1);
    return *this;
}

CString& CString::TrimRight(const char* characters) {
    m_text.erase(m_text.find_last_not_of(characters) + 1);
    return *this;
}

CString& CString::MakeLower() {
    for (char& c : m_text) c = platform::foldCase(c);
    return *this;
}

// Changes only the letters a to z; any other character, accented ones included, stays as it is.
CString& CString::MakeUpper() {
    for (char& c : m_text)
        if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
    return *this;
}

CString& CString::MakeReverse() {
    std::reverse(m_text.begin(), m_text.end());
    return *this;
}
