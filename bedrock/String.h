/*
 * Provides two string types: R_String compares bytes exactly, while R_StringI compares and
 * searches through R_CTrI, which folds both letters first, so that "Ab" equals "aB".
 */
#pragma once

#include "bedrock/Memory.h"
#include "platform/services/DiskPath.h"

#include <string>

// Character traits that ignore ASCII letter case, whatever the locale.
struct R_CTrI : std::char_traits<char> {
    static bool eq(char a, char b) { return platform::foldCase(a) == platform::foldCase(b); }
    static bool lt(char a, char b) {
        // Unsigned, so that bytes from 128 up sort behind ASCII even where char is signed.
        return static_cast<unsigned char>(platform::foldCase(a)) <
               static_cast<unsigned char>(platform::foldCase(b));
    }
    static int compare(const char* a, const char* b, std::size_t count) {
        for (; count; --count, ++a, ++b) {
            if (lt(*a, *b)) return -1;
            if (lt(*b, *a)) return 1;
        }
        return 0;
    }
    static const char* find(const char* text, std::size_t count, const char& wanted) {
        for (; count; --count, ++text)
            if (eq(*text, wanted)) return text;
        return nullptr;
    }
};

using R_String = std::basic_string<char, std::char_traits<char>, R_Allocator<char>>;
using R_StringI = std::basic_string<char, R_CTrI, R_Allocator<char>>;
