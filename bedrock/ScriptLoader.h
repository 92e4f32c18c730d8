#pragma once

#include "bedrock/Script.h"

#include <map>
#include <string_view>

// What a script, its includes and the text of its defines may hold together, in bytes. Honest scripts stay
// far below; it ends those whose includes or defines multiply.
constexpr int SCRIPT_BLOCK_MEMORYFRAME_SIZE = 16 * 1024 * 1024;

// Turns the text of a script into blocks.
//
// Text outside strings is read in lower case. "//" and "/* */" are comments. A string ends on its line; \" is
// a quote inside it. Between blocks may stand
//
//   #include "common.txt"     relative to the first script's folder, then to that of the including file
//   #define SIZE 512          the rest of the line replaces SIZE wherever it stands as a word of its own
//
// Names in a replacement are replaced when it is defined, never again later, so that no definition can grow
// without end.
class R_ScriptLoader {
public:
    // The root block bears the file's full name. The loader serves one script.
    std::unique_ptr<ScriptBlock> load(const char* fileName);

    // The first of some characters that is not part of a string.
    static std::size_t findOutsideStrings(std::string_view text, std::string_view characters);
    static R_String unquote(std::string_view text);

private:
    struct SourceFile {
        R_String name, text;
        std::size_t position = 0;
        unsigned line = 1;

        bool atLineEnd() const { return position == text.size() || text[position] == '\n'; }
    };
    struct BRACKETS {
        char closing;
        unsigned line;
    };

    void openFile(const R_String& name);
    std::string_view readToken();
    std::string_view replace(std::string_view word);
    void readInclude();
    void readDefine();
    void append(std::string_view text);
    void countText(std::size_t size);

    static void generateBlock(ScriptBlock& root, std::string_view text);
    static void generateContent(ScriptBlock& block, std::string_view text);

    std::vector<SourceFile> m_files; // each included by the one before it
    std::vector<BRACKETS> m_brackets;
    std::map<R_String, R_String, std::less<>> m_defines;
    R_String m_text;
    std::size_t m_textSize = 0;
};

class R_ScriptLoaderException : public R_ScriptException {
protected:
    R_ScriptLoaderException() = default;
};

#define R_LOADER_EXCEPTION(NAME, FORMAT, PARAMETERS, ...)                                                    \
    class R_ScriptLoaderException_##NAME : public R_ScriptLoaderException {                                  \
    public:                                                                                                  \
        explicit R_ScriptLoaderException_##NAME PARAMETERS { setError(FORMAT, __VA_ARGS__); }                \
    };

R_LOADER_EXCEPTION(BlockComment,
                   "R_ScriptLoader: Block comment /*...*/ starting\nin line %u of \"%s\" doesn't end!",
                   (unsigned line, const char* file), line, file)
R_LOADER_EXCEPTION(
    NoOpeningBracket,
    "R_ScriptLoader: Closing bracket \"%c\" in line %u\nof \"%s\" found without opening bracket!",
    (char bracket, unsigned line, const char* file), bracket, line, file)
R_LOADER_EXCEPTION(BracketIncompatible,
                   "R_ScriptLoader: Closing bracket \"%c\" in line %u of\n"
                   "\"%s\" doesn't fit bracket in line %u (expected: \"%c\")!",
                   (char bracket, unsigned line, const char* file, unsigned openingLine, char expected),
                   bracket, line, file, openingLine, expected)
R_LOADER_EXCEPTION(EndlessString,
                   "R_ScriptLoader: String marking \"...\" starting\nin line %u of \"%s\" doesn't end!",
                   (unsigned line, const char* file), line, file)
R_LOADER_EXCEPTION(BracketedInclude,
                   "R_ScriptLoader: #include directive in line %u of \"%s\"\n"
                   "can't be used inside a bracketed block (starts in line %u)!",
                   (unsigned line, const char* file, unsigned openingLine), line, file, openingLine)
R_LOADER_EXCEPTION(IncludeSyntax, "R_ScriptLoader: Syntax error in #include\ndirective in line %u of \"%s\"!",
                   (unsigned line, const char* file), line, file)
R_LOADER_EXCEPTION(MultipleInclusion,
                   "R_ScriptLoader: Attempt to include file \"%s\" again in\n"
                   "line%u of \"%s\" (recursion problem)!",
                   (const char* included, unsigned line, const char* file), included, line, file)
R_LOADER_EXCEPTION(BracketedDefine,
                   "R_ScriptLoader: #define directive in line %u of \"%s\"\n"
                   "can't be used inside a bracketed block (starts in line %u)!",
                   (unsigned line, const char* file, unsigned openingLine), line, file, openingLine)
R_LOADER_EXCEPTION(DefineTooLong,
                   "R_ScriptLoader: #define directive in line %u of \"%s\"\n"
                   "can't assign #define's longer than %d characters!",
                   (unsigned line, const char* file, int limit), line, file, limit)
R_LOADER_EXCEPTION(DefineSyntax, "R_ScriptLoader: Syntax error in #define\ndirective in line %u of \"%s\"!",
                   (unsigned line, const char* file), line, file)
R_LOADER_EXCEPTION(ReDefinition,
                   "R_ScriptLoader: Attempt to re-#define \"%s\"\n(originally \"%s\")\n"
                   "as \"%s\" in line %u of \"%s\"!",
                   (const char* name, const char* first, const char* second, unsigned line, const char* file),
                   name, first, second, line, file)
R_LOADER_EXCEPTION(UnknownDirective, "R_ScriptLoader: Unknown preprocessor directive\nin line %u of \"%s\"!",
                   (unsigned line, const char* file), line, file)
R_LOADER_EXCEPTION(NoClosingBracket, "R_ScriptLoader: File \"%s\" ends with\nopened bracket from line %u!",
                   (const char* file, unsigned openingLine), file, openingLine)
R_LOADER_EXCEPTION(EmptyTag, "R_ScriptLoader: Tag brackets [ ] cannot\nbe empty: block [%s]!",
                   (const char* block), block)
R_LOADER_EXCEPTION(TagWithoutContent,
                   "R_ScriptLoader: Either { } nesting or data must\nfollow each tag in block [%s]!",
                   (const char* block), block)
R_LOADER_EXCEPTION(NestingWithoutTag,
                   "R_ScriptLoader: There can't be a nested block\nwithout tag inside block [%s]!",
                   (const char* block), block)
R_LOADER_EXCEPTION(DataWithoutTag, "R_ScriptLoader: There can't be data\nwithout tag inside block [%s]!",
                   (const char* block), block)
R_LOADER_EXCEPTION(NoSemicolon, "R_ScriptLoader: Statements separating semicolon\nmissing inside block [%s]!",
                   (const char* block), block)
R_LOADER_EXCEPTION(NoLValue,
                   "R_ScriptLoader: Left side of an assignment\noperator = is missing in block [%s]!",
                   (const char* block), block)
R_LOADER_EXCEPTION(MultipleAssignment,
                   "R_ScriptLoader: Only single assignments are supported!\n"
                   "Check \"%s=...\" in block [%s].\n(Semicolon missing?)",
                   (const char* left, const char* block), left, block)
R_LOADER_EXCEPTION(NoRValue,
                   "R_ScriptLoader: Right side of assignment \"%s=\"\nin block [%s] cannot be empty!",
                   (const char* left, const char* block), left, block)
R_LOADER_EXCEPTION(LValueSpaces,
                   "R_ScriptLoader: Left side of an assignment can't\n"
                   "contain spaces! Check \"%s=...\" in block [%s].",
                   (const char* left, const char* block), left, block)
R_LOADER_EXCEPTION(RValueSpaces,
                   "R_ScriptLoader: Right side of an assignment can't\n"
                   "contain spaces! Check \"%s=...\" in block [%s].",
                   (const char* left, const char* block), left, block)
R_LOADER_EXCEPTION(
    OutOfBlockMemory,
    "R_ScriptLoader: The frame memory allocator used by generateBlock() and generateContent() is "
    "out of memory. Increase SCRIPT_BLOCK_MEMORYFRAME_SIZE(=%d) in R_Scrip!",
    (int size), size)
#undef R_LOADER_EXCEPTION
