/*
 * Cuts a line into tokens. For each kind a small function measures how far a token reaches from
 * the start of a text, and measure() picks the function by type. nextToken() tries the kinds in
 * turn, takes the longest match and gathers text that fits none into an error token;
 * matchesToken() uses the same measures to test a whole text against one kind. The begin and end
 * of a token point into m_input, so they hold only until the next setInput().
 */
#include "kavro/fsmeditor/Scanner.h"

#include "bedrock/String.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace {

bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isHexDigit(char c) { return isDigit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }
bool isLetterOrDigit(char c) { return isDigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool isNameCharacter(char c) { return isLetterOrDigit(c) || c == '_' || c == '+' || c == '-'; }
bool isBlank(char c) { return c == ' ' || c == '\t'; }

// How far a token of a kind reaches from the start of a text.
using Length = int;
// Below 0, because the end of the text is a token of length 0.
constexpr Length None = -1;

// The start must not lie beyond the end of the text; the callers make sure of that first.
template <class Test> Length skip(std::string_view text, Length from, Test test) {
    return static_cast<Length>(std::find_if_not(text.begin() + from, text.end(), test) - text.begin());
}

Length word(std::string_view text, std::string_view expected) {
    return text.starts_with(expected) ? static_cast<Length>(expected.size()) : None;
}

// In `door->Open` the run of name characters is `door-`, 5 long, and the `>` behind it brings that
// back to 4. A name may begin with a digit, but not with a sign or an underscore.
Length identifier(std::string_view text) {
    if (text.empty() || !isLetterOrDigit(text[0])) return None;
    Length end = skip(text, 1, isNameCharacter);
    if (end < static_cast<Length>(text.size()) && text[end] == '>') --end; // the "-" belongs to the arrow
    return end > 0 ? end : None;
}

Length integer(std::string_view text) {
    const Length start = !text.empty() && (text[0] == '+' || text[0] == '-') ? 1 : 0;
    const Length end = skip(text, start, isDigit);
    // A sign without digits is no number.
    return end > start ? end : None;
}

Length floatingPoint(std::string_view text) {
    const Length whole = integer(text);
    // Digits must stand before the point but need not follow it: `1.` has length 2, while `.5` is
    // no float.
    if (whole == None || whole == static_cast<Length>(text.size()) || text[whole] != '.') return None;
    return skip(text, whole + 1, isDigit);
}

Length hexadecimal(std::string_view text) {
    if (!text.starts_with("0x") && !text.starts_with("0X")) return None;
    const Length end = skip(text, 2, isHexDigit);
    return end > 2 ? end : None;
}

Length string(std::string_view text) {
    // The length includes both quotes. There are no escapes: the next quote ends the string, and
    // without one there is no string.
    const std::size_t end = text.starts_with('"') ? text.find('"', 1) : text.npos;
    return end == text.npos ? None : static_cast<Length>(end + 1);
}

Length measure(int type, std::string_view text) {
    switch (type) {
    case TOKEN_IDENTIFIER:
        return identifier(text);
    case TOKEN_SCOPE_OPERATOR:
        return word(text, "::");
    case TOKEN_DEREF_OPERATOR:
        return word(text, "->");
    case TOKEN_WHITE_SPACE:
        // No blanks must give None, as a length of 0 would match at any place.
        return skip(text, 0, isBlank) ? skip(text, 0, isBlank) : None;
    case TOKEN_OPEN_PAREN:
        return word(text, "(");
    case TOKEN_CLOSE_PAREN:
        return word(text, ")");
    case TOKEN_COMMA:
        return word(text, ",");
    case TOKEN_SEMICOLON:
        return word(text, ";");
    case TOKEN_STRING:
        return string(text);
    case TOKEN_INTEGER:
        return integer(text);
    case TOKEN_FLOAT:
        return floatingPoint(text);
    case TOKEN_HEXNUM:
        return hexadecimal(text);
    case TOKEN_EOL:
        return word(text, "\n");
    case TOKEN_EOT:
        return text.empty() ? 0 : None;
    case TOKEN_COMMENT:
        return text.starts_with('#') ? static_cast<Length>(text.size()) : None;
    }
    return None;
}

int keywordType(const std::string& name) {
    // The whole token is compared, so `parents` and `this_door` stay identifiers.
    const R_StringI word = name.c_str();
    return word == "this" ? TOKEN_KEYWORD_THIS : word == "parent" ? TOKEN_KEYWORD_PARENT : TOKEN_IDENTIFIER;
}

} // namespace

void Scanner::setInput(const char* text) {
    m_input = text;
    m_at = m_input.c_str();
}

Token Scanner::nextToken() {
    const char* const end = m_input.c_str() + m_input.size();
    const char* start = m_at;
    int type = TOKEN_ERROR;
    Length length = None;
    for (;; ++start) { // the end of the text always is a token
        const std::string_view rest(start, static_cast<std::size_t>(end - start));
        // The longest match wins and, on a tie, the kind tried first. `1.5` is a float, with 3
        // against 1 for an identifier. `12` fits identifier and integer alike and comes out as an
        // identifier, while `-12` is an integer.
        for (int candidate = TOKEN_IDENTIFIER; candidate <= TOKEN_COMMENT; ++candidate)
            if (const Length found = measure(candidate, rest); found > length) {
                type = candidate;
                length = found;
            }
        if (length != None) break;
    }
    // m_at still marks where the search began. If start has moved on, the stray text and the token
    // behind it become one error token, so `?(` is a single one of length 2. At the end of the
    // text m_at stays put, and further calls give TOKEN_EOT again.
    const char* const begin = std::exchange(m_at, start + length);
    Token token{start == begin ? type : TOKEN_ERROR, std::string(begin, m_at), begin, m_at};
    if (token.type == TOKEN_IDENTIFIER) token.type = keywordType(token.text);
    return token;
}

bool Scanner::matchesToken(int type, const char* text) {
    const std::string_view whole = text;
    // Only one kind is tried, so `12` matches TOKEN_INTEGER here although nextToken() calls it an
    // identifier. An empty text matches TOKEN_EOT alone.
    return measure(type, whole) == static_cast<Length>(whole.size());
}

const char* Scanner::getTokenName(int type) {
    // The order must follow the values of the token types, with empty names to fill the gaps. The
    // type is not checked and must lie between 0 and 20.
    static constexpr const char* names[] = {"TOKEN_IDENTIFIER",
                                            "TOKEN_SCOPE_OPERATOR",
                                            "TOKEN_DEREF_OPERATOR",
                                            "TOKEN_WHITE_SPACE",
                                            "TOKEN_OPEN_PAREN",
                                            "TOKEN_CLOSE_PAREN",
                                            "TOKEN_COMMA",
                                            "TOKEN_SEMICOLON",
                                            "TOKEN_STRING",
                                            "TOKEN_INTEGER",
                                            "TOKEN_FLOAT",
                                            "TOKEN_HEXNUM",
                                            "TOKEN_EOL",
                                            "TOKEN_EOT",
                                            "TOKEN_COMMENT",
                                            "",
                                            "TOKEN_ERROR",
                                            "TOKEN_INCOMPLETE_TOKEN",
                                            "",
                                            "TOKEN_KEYWORD_THIS",
                                            "TOKEN_KEYWORD_PARENT"};
    return names[type];
}
