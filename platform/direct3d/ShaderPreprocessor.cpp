/*
 * Turns shader source into plain assembly in two passes: comments are blanked over the whole text
 * first, then the lines are walked once, with directives obeyed and other lines written out with
 * their names replaced. The table of definitions and the stack of conditions live for one call,
 * and a definition counts from its line downwards. Each line of the source leaves one line break
 * in the result, so that numbers in later errors still fit the source.
 */
#include "platform/direct3d/ShaderCode.h"
#include "platform/direct3d/Utilities.h"

#include <map>
#include <vector>

namespace direct3d {

namespace {

bool isWord(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
}

// Takes the next word off the front of text and leaves the trimmed rest there; empty when no word
// character comes first.
std::string_view takeWord(std::string_view& text) {
    text = trim(text);
    std::size_t length = 0;
    while (length < text.size() && isWord(text[length])) ++length;
    std::string_view word = text.substr(0, length);
    text = trim(text.substr(length));
    return word;
}

using Defines = std::map<std::string, std::string, std::less<>>;

// A name that stands for itself again is left alone, so that definitions cannot run in circles.
void expand(std::string_view text, const Defines& defines, std::vector<std::string_view>& open,
            std::string& out) {
    while (!text.empty()) {
        std::size_t length = 0;
        while (length < text.size() && isWord(text[length])) ++length;
        // What is no word character is copied singly. Digits belong to words, so a definition of c
        // leaves c0 alone.
        if (length == 0) {
            out += text.front();
            text.remove_prefix(1);
            continue;
        }
        std::string_view word = text.substr(0, length);
        text.remove_prefix(length);
        auto found = defines.find(word);
        bool isOpen = false;
        for (std::string_view name : open) isOpen |= name == word;
        // Nested definitions can double the text at each step, so past a million characters names
        // are copied without being replaced.
        if (found == defines.end() || isOpen || out.size() > 1'000'000) {
            out += word;
        } else {
            open.push_back(found->first);
            expand(found->second, defines, open, out);
            open.pop_back();
        }
    }
}

// Comments become blanks: "/* */", "//" and ";" to the end of the line.
std::string withoutComments(std::string_view source) {
    std::string result(source);
    for (std::size_t i = 0; i < result.size(); ++i) {
        if (result.compare(i, 2, "/*") == 0) {
            std::size_t end = result.find("*/", i + 2);
            end = end == std::string::npos ? result.size() : end + 2;
            for (; i < end; ++i) {
                if (result[i] != '\n') result[i] = ' ';
            }
            // The outer loop steps on by itself, so i goes back to the last character of the
            // comment; otherwise the one after it would be skipped.
            --i;
        } else if (result[i] == ';' || result.compare(i, 2, "//") == 0) {
            for (; i < result.size() && result[i] != '\n'; ++i) result[i] = ' ';
        }
    }
    return result;
}

} // namespace

std::string preprocessShader(std::string_view source, const D3DXMACRO* defines, std::string& errors) {
    Defines known;
    for (; defines && defines->Name; ++defines) {
        // A null Name ends the list, a null Definition means empty text, and the later of two
        // equal names wins.
        known[defines->Name] = defines->Definition ? defines->Definition : "";
    }
    struct Condition {
        bool outer, holds; // whether the lines around it and its own branch are used
    };
    std::vector<Condition> conditions;
    const std::string text = withoutComments(source);
    std::string_view rest = text;
    std::string result;
    bool isUsed = true;
    for (int number = 1; !rest.empty(); ++number) {
        std::size_t length = std::min(rest.find('\n'), rest.size());
        std::string_view line = trim(rest.substr(0, length));
        rest.remove_prefix(std::min(length + 1, rest.size()));
        auto complain = [&](std::string_view what) {
            errors.append("(").append(std::to_string(number)).append("): ").append(what).append("\n");
        };
        if (line.starts_with('#')) {
            line.remove_prefix(1);
            std::string_view directive = takeWord(line);
            if (directive == "ifdef" || directive == "ifndef") {
                bool holds = known.contains(takeWord(line)) == (directive == "ifdef");
                // Conditions in an unused part are stacked as well, so that their #endif does not
                // close the outer one.
                conditions.push_back({isUsed, holds});
            } else if ((directive == "else" || directive == "endif") && conditions.empty()) {
                complain("#" + std::string(directive) + " without #ifdef");
            } else if (directive == "else") {
                conditions.back().holds = !conditions.back().holds;
            } else if (directive == "endif") {
                isUsed = conditions.back().outer;
                conditions.pop_back();
                result += '\n';
                continue;
            } else if (isUsed && directive == "define") {
                std::string name(takeWord(line));
                // The rest of the line is kept as it stands; names in it are replaced on use, with
                // the definitions known by then.
                known[name] = line;
            } else if (isUsed && directive == "undef") {
                known.erase(std::string(takeWord(line)));
            } else if (isUsed) {
                complain("unknown directive #" + std::string(directive));
            }
            if (!conditions.empty()) isUsed = conditions.back().outer && conditions.back().holds;
        } else if (isUsed) {
            std::vector<std::string_view> open;
            expand(line, known, open, result);
        }
        result += '\n';
    }
    if (!conditions.empty()) errors += "(end): #endif is missing\n";
    return result;
}

} // namespace direct3d
