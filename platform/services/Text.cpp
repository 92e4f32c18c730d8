#include "platform/services/Text.h"

#include <algorithm>
#include <iterator>

namespace platform {

namespace {

// The characters of the bytes 0x80 to 0x9F; all others equal their byte. Five bytes have no character of
// their own and stand for the control characters of the same number.
constexpr char16_t upperControls[32] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                        0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                        0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                        0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

constexpr char32_t invalid = 0xFFFFFFFF;

// Takes one character off the front of the text; of an invalid sequence one byte.
char32_t next(std::string_view& utf8) {
    const auto byte = [&](std::size_t i) { return static_cast<unsigned char>(utf8[i]); };
    const unsigned char first = byte(0);
    const std::size_t length = first < 0x80   ? 1
                               : first < 0xC2 ? 0
                               : first < 0xE0 ? 2
                               : first < 0xF0 ? 3
                               : first < 0xF5 ? 4
                                              : 0;
    char32_t c = length > 1 ? first & (0x7F >> length) : first;
    bool good = length > 0 && length <= utf8.size();
    for (std::size_t i = 1; good && i < length; ++i) {
        good = (byte(i) & 0xC0) == 0x80;
        c = c << 6 | (byte(i) & 0x3F);
    }
    good = good && !(length == 3 && (c < 0x800 || (c >= 0xD800 && c < 0xE000))) &&
           !(length == 4 && (c < 0x10000 || c > 0x10FFFF));
    utf8.remove_prefix(good ? length : 1);
    return good ? c : invalid;
}

} // namespace

std::string toUtf8(std::string_view text) {
    std::string utf8;
    utf8.reserve(text.size() + text.size() / 8);
    for (char character : text) {
        const auto byte = static_cast<unsigned char>(character);
        const char16_t c = byte >= 0x80 && byte < 0xA0 ? upperControls[byte - 0x80] : byte;
        if (c < 0x80) {
            utf8 += character;
        } else if (c < 0x800) {
            utf8 += {static_cast<char>(0xC0 | c >> 6), static_cast<char>(0x80 | (c & 0x3F))};
        } else {
            utf8 += {static_cast<char>(0xE0 | c >> 12), static_cast<char>(0x80 | (c >> 6 & 0x3F)),
                     static_cast<char>(0x80 | (c & 0x3F))};
        }
    }
    return utf8;
}

std::string fromUtf8(std::string_view utf8) {
    std::string text;
    text.reserve(utf8.size());
    while (!utf8.empty()) text += fromUnicode(next(utf8));
    return text;
}

char fromUnicode(char32_t character) {
    if (character < 0x80 || (character >= 0xA0 && character < 0x100)) return static_cast<char>(character);
    const auto* control = std::find(std::begin(upperControls), std::end(upperControls), character);
    return control == std::end(upperControls) ? '?' : static_cast<char>(0x80 + (control - upperControls));
}

bool isUtf8(std::string_view text) {
    while (!text.empty())
        if (next(text) == invalid) return false;
    return true;
}

std::string storedText(std::string_view utf8) {
    std::string text = fromUtf8(utf8);
    return !isUtf8(text) && toUtf8(text) == utf8 ? text : std::string(utf8);
}

template <class Convert> static std::string convertParts(std::string_view text, Convert&& convert) {
    std::string result;
    for (std::size_t start = 0, end; start <= text.size(); start = end + 1) {
        end = std::min(text.find_first_of("/\\;", start), text.size());
        result += convert(text.substr(start, end - start));
        if (end < text.size()) result += text[end];
    }
    return result;
}

std::string toField(std::string_view text) {
    return convertParts(
        text, [](std::string_view part) { return isUtf8(part) ? std::string(part) : toUtf8(part); });
}

std::string fromField(std::string_view utf8) { return convertParts(utf8, storedText); }

std::string readable(std::string_view text) {
    std::string utf8;
    utf8.reserve(text.size());
    while (!text.empty()) {
        const std::string_view rest = text;
        const char32_t c = next(text);
        const std::string_view character = rest.substr(0, rest.size() - text.size());
        const std::string shown = c == invalid ? toUtf8(character) : std::string(character);
        // The upper control characters steer terminals, and no text has them.
        utf8 += shown >= "\xC2\x80" && shown < "\xC2\xA0" ? "?" : shown;
    }
    return utf8;
}

} // namespace platform
