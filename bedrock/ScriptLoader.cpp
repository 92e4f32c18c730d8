/*
 * Turns a script file and its includes into a tree of ScriptBlocks, in two stages. load() works on
 * the last entry of m_files, the innermost open file, and takes one token at a time: directives
 * open further files or fill m_defines, other tokens pass through replace() and append() into the
 * single text m_text. append() matches brackets as they come, so generateBlock() and
 * generateContent(), which cut up the finished text afterwards, can count on each having its
 * partner. Errors are thrown, so the caller receives a whole tree or none.
 */
#include "bedrock/ScriptLoader.h"

#include "bedrock/File.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Text.h"

#include <algorithm>

namespace {

constexpr std::string_view blanks = " \t\n\r\v";
// These end a word. '#', '%', '.' and '/' are not among them, so "#include", "50%" and "wall.tga"
// each stay one word, and a define named "wall" leaves "wall.tga" alone.
constexpr std::string_view separators = " \t\n\r\v{}[]<>()=;,\"";
// Both lists keep the same order, since append() uses the position of an opening bracket to look
// up its closing one: '[' at 1 gives ']'.
constexpr std::string_view openingBrackets = "{[<", closingBrackets = "}]>";

// As people read it, since messages about the script name it.
R_String fullName(const char* fileName) {
    return R_String(platform::shownName(R_File::getFullPathName(fileName)));
}

bool isBlank(char c) { return blanks.find(c) != std::string_view::npos; }
bool isSeparator(char c) { return separators.find(c) != std::string_view::npos; }
bool startsComment(std::string_view text) { return text.starts_with("//") || text.starts_with("/*"); }

std::string_view trimStart(std::string_view text) {
    // Text of blanks alone gives npos, which min() turns into the size, because substr() throws
    // for a start beyond the end.
    return text.substr(std::min(text.find_first_not_of(blanks), text.size()));
}
std::string_view trim(std::string_view text) {
    text = trimStart(text);
    // With nothing but blanks npos + 1 wraps to 0, and the result is empty.
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// The closing quote of the string that starts at `quote`; npos when its line ends first.
std::size_t findStringEnd(std::string_view text, std::size_t quote) {
    // Starting behind the opening quote keeps it from closing itself and makes text[at - 1] valid.
    // In "a\"b" the quote at 3 follows a backslash and is passed over; the one at 5 ends the
    // string.
    for (std::size_t at = quote + 1; at < text.size() && text[at] != '\n'; ++at)
        if (text[at] == '"' && text[at - 1] != '\\') return at;
    return std::string_view::npos;
}

// Positions in order of the names, so that looking for the n-th block of a name needs no scan.
void sortChildren(ScriptBlock& block) {
    block.childrenByName.resize(block.children.size());
    for (unsigned i = 0; i < block.childrenByName.size(); ++i) block.childrenByName[i] = i;
    // Stable, so blocks of one name keep their order in the script: children b, a, b give 1, 0, 2.
    std::ranges::stable_sort(block.childrenByName, {},
                             [&](unsigned i) -> const R_String& { return block.children[i]->name; });
}

} // namespace

std::size_t R_ScriptLoader::findOutsideStrings(std::string_view text, std::string_view characters) {
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (characters.find(text[at]) != std::string_view::npos) return at;
        if (text[at] == '"') at = findStringEnd(text, at);
        // Without this the ++at of the loop would wrap npos to 0 and search the text again from
        // its start.
        if (at == std::string_view::npos) break;
    }
    return std::string_view::npos;
}

R_String R_ScriptLoader::unquote(std::string_view text) {
    R_String unquoted;
    for (std::size_t at = 0; at < text.size(); ++at) {
        // Steps over the backslash so that the quote behind it is added below, while bare quotes
        // are dropped: "a\"b" becomes a"b. Other backslashes stay.
        if (text.substr(at).starts_with("\\\""))
            ++at;
        else if (text[at] == '"')
            continue;
        unquoted += text[at];
    }
    return R_String(platform::storedText(unquoted)); // as levels and models spell the names in UTF-8 scripts
}

std::unique_ptr<ScriptBlock> R_ScriptLoader::load(const char* fileName) {
    auto root = std::make_unique<ScriptBlock>();
    root->name = fullName(fileName);
    openFile(root->name);
    while (!m_files.empty()) {
        // Fetched anew each round, because readInclude() adds to m_files and may move its
        // elements.
        const SourceFile& file = m_files.back();
        if (file.position == file.text.size()) {
            // Checked for each file, not just the last, so a bracket cannot open in one file and
            // close in another.
            if (!m_brackets.empty())
                R_throw<R_ScriptLoaderException_NoClosingBracket>(file.name.c_str(), m_brackets.back().line);
            m_files.pop_back();
            continue;
        }
        const std::string_view token = readToken();
        if (token == "#include")
            readInclude();
        else if (token == "#define")
            readDefine();
        else if (token.starts_with('#'))
            R_throw<R_ScriptLoaderException_UnknownDirective>(file.line, file.name.c_str());
        else
            append(replace(token));
    }
    generateBlock(*root, m_text);
    return root;
}

void R_ScriptLoader::openFile(const R_String& name) {
    const unsigned size = R_File::size(name.c_str());
    // Counted before loading, so a file beyond the limit throws unread. At 4096 bytes or more
    // apiece, one script can open at most 16 MiB / 4096 = 4096 files.
    countText(std::max(size, 4096u)); // opening a file costs time however short it is
    const std::unique_ptr<char, void (*)(char*)> text(
        R_File::load(name.c_str(), "BEDROCK ScriptLoader", size), &R_File::free);
    m_files.push_back({name, R_String(text.get(), size)});
    // Some editors put a mark before UTF-8 that nobody sees.
    if (m_files.back().text.starts_with("\xEF\xBB\xBF")) m_files.back().position = 3;
}

void R_ScriptLoader::countText(std::size_t size) {
    // The sum only grows: closing a file gives nothing back, so including a file again counts it
    // again. Exactly the limit still passes.
    m_textSize += size;
    if (m_textSize > SCRIPT_BLOCK_MEMORYFRAME_SIZE)
        R_throw<R_ScriptLoaderException_OutOfBlockMemory>(SCRIPT_BLOCK_MEMORYFRAME_SIZE);
}

// One string, one word in lower case or one separator; a comment gives a space.
std::string_view R_ScriptLoader::readToken() {
    // At least one character must be left, which load() and atLineEnd() check beforehand. Except
    // for the space of a comment, the result is a view into the text of this file.
    SourceFile& file = m_files.back();
    const std::string_view text = std::string_view(file.text).substr(file.position);
    std::size_t length = 1;
    if (text.starts_with("//")) {
        // The line break stays unread, so that it is counted as a token of its own and atLineEnd()
        // still sees it after a comment behind a #define.
        file.position += std::min(text.find('\n'), text.size());
        return " ";
    }
    if (text.starts_with("/*")) {
        const std::size_t end = text.find("*/", 2);
        if (end == std::string_view::npos)
            R_throw<R_ScriptLoaderException_BlockComment>(file.line, file.name.c_str());
        file.line += static_cast<unsigned>(std::count(text.begin(), text.begin() + end, '\n'));
        file.position += end + 2;
        return " ";
    }
    if (text.front() == '"') {
        const std::size_t end = findStringEnd(text, 0);
        if (end == std::string_view::npos)
            R_throw<R_ScriptLoaderException_EndlessString>(file.line, file.name.c_str());
        length = end + 1;
    } else if (text.front() == '\n') {
        ++file.line;
    } else if (!isSeparator(text.front())) {
        while (length < text.size() && !isSeparator(text[length]) && !startsComment(text.substr(length)))
            ++length;
        // Folds the word within file.text; the view `text` shows the same characters and so
        // returns them folded. Strings take the branch above and keep their letter case.
        const auto word = file.text.begin() + static_cast<std::ptrdiff_t>(file.position);
        std::transform(word, word + static_cast<std::ptrdiff_t>(length), word, platform::foldCase);
    }
    file.position += length;
    return text.substr(0, length);
}

// What a #define put in place of a word, or the word itself.
std::string_view R_ScriptLoader::replace(std::string_view word) {
    const auto define = m_defines.find(word);
    if (define == m_defines.end()) return word;
    countText(define->second.size());
    return define->second;
}

void R_ScriptLoader::readInclude() {
    SourceFile& file = m_files.back();
    if (!m_brackets.empty())
        R_throw<R_ScriptLoaderException_BracketedInclude>(file.line, file.name.c_str(),
                                                          m_brackets.back().line);

    // Read from the raw text instead of by readToken(), which would fold the letters of a name in
    // <> and split it at separators.
    const std::string_view text = file.text;
    const std::size_t lineEnd = std::min(text.find('\n', file.position), text.size());
    const std::string_view rest = trimStart(text.substr(file.position, lineEnd - file.position));
    const std::size_t nameEnd = rest.find(rest.starts_with('<') ? '>' : '"', 1);
    if (!(rest.starts_with('<') || rest.starts_with('"')) || nameEnd == std::string_view::npos ||
        nameEnd == 1)
        R_throw<R_ScriptLoaderException_IncludeSyntax>(file.line, file.name.c_str());
    const R_String name(rest.substr(1, nameEnd - 1));
    // `rest` reaches to lineEnd, so lineEnd - rest.size() is where it begins. For #include "a.txt"
    // that is 16 - 7 = 9, and with nameEnd 6 reading resumes at 16. It must be set before
    // openFile(), which may move `file`.
    file.position = lineEnd - rest.size() + nameEnd + 1;

    R_String path = fullName(name.c_str());
    if (!R_File::exists(path.c_str())) {
        R_String neighbour;
        R_File::getPath(file.name.c_str(), neighbour);
        neighbour += name;
        if (R_File::exists(neighbour.c_str())) path = fullName(neighbour.c_str());
    }
    // Only files still open are compared. A file that leads back to itself is refused, but one
    // already finished may be included again.
    for (const SourceFile& open : m_files)
        if (platform::compareIgnoringCase(open.name, path) == 0)
            R_throw<R_ScriptLoaderException_MultipleInclusion>(path.c_str(), file.line, file.name.c_str());
    openFile(path);
}

void R_ScriptLoader::readDefine() {
    constexpr int longest = 127;

    const SourceFile& file = m_files.back();
    // Kept for the messages, since a block comment in the replacement may span lines and move
    // file.line on.
    const unsigned line = file.line;
    if (!m_brackets.empty())
        R_throw<R_ScriptLoaderException_BracketedDefine>(line, file.name.c_str(), m_brackets.back().line);

    R_String name, rest;
    while (!file.atLineEnd()) {
        const std::string_view token = readToken();
        // For "#define size 512" the blank before the name is dropped, "size" becomes the name,
        // and `rest` collects " 512" with its leading blank.
        if (!name.empty())
            rest += replace(token);
        else if (!isBlank(token.front()))
            name = token;
    }
    const R_String replacement(trim(rest));
    // The order matters: a replacement that isn't empty proves that `name` and `rest` have a first
    // character. The last test demands a blank after the name, so "#define size(2)" is refused.
    if (replacement.empty() || isSeparator(name.front()) || !isBlank(rest.front()))
        R_throw<R_ScriptLoaderException_DefineSyntax>(line, file.name.c_str());
    if (replacement.size() > longest)
        R_throw<R_ScriptLoaderException_DefineTooLong>(line, file.name.c_str(), longest);
    const auto [define, isNew] = m_defines.emplace(name, replacement);
    // emplace() keeps the earlier entry. Repeating the same definition is allowed, which lets a
    // file with defines be included twice.
    if (!isNew && define->second != replacement)
        R_throw<R_ScriptLoaderException_ReDefinition>(name.c_str(), define->second.c_str(),
                                                      replacement.c_str(), line, file.name.c_str());
}

// Brackets are matched here, behind the defines, so that the blocks can rely on every one of them.
void R_ScriptLoader::append(std::string_view text) {
    m_text += text;
    const SourceFile& file = m_files.back();
    // A loop, because a replacement may hold several brackets, such as "[layer]". They get the
    // line where the word is used, not that of its #define.
    for (std::size_t at; (at = findOutsideStrings(text, "{}[]<>")) != std::string_view::npos;) {
        const char bracket = text[at];
        text.remove_prefix(at + 1);
        const std::size_t kind = openingBrackets.find(bracket);
        if (kind != std::string_view::npos) {
            m_brackets.push_back({closingBrackets[kind], file.line});
            continue;
        }
        if (m_brackets.empty())
            R_throw<R_ScriptLoaderException_NoOpeningBracket>(bracket, file.line, file.name.c_str());
        const BRACKETS open = m_brackets.back();
        if (bracket != open.closing)
            R_throw<R_ScriptLoaderException_BracketIncompatible>(bracket, file.line, file.name.c_str(),
                                                                 open.line, open.closing);
        m_brackets.pop_back();
    }
}

// Cuts text into tagged blocks. It walks along the tree instead of calling itself: nesting is not limited.
void R_ScriptLoader::generateBlock(ScriptBlock& root, std::string_view text) {
    ScriptBlock* block = &root;
    while (!(text = trimStart(text)).empty()) {
        if (text.front() == '}') {
            text.remove_prefix(1);
            // Only at its closing bracket are all children of a block known. The parent exists,
            // since append() let no '}' pass without the '{' that led into this block.
            sortChildren(*block);
            block = block->parent;
            continue;
        }
        if (text.front() == '{') R_throw<R_ScriptLoaderException_NestingWithoutTag>(block->name.c_str());
        if (text.front() != '[') R_throw<R_ScriptLoaderException_DataWithoutTag>(block->name.c_str());
        text.remove_prefix(1);
        // Something is found, as the tag's own ']' must follow. Meeting another bracket first, as
        // in "[a [b]]", is an error.
        const std::size_t tagEnd = findOutsideStrings(text, "[]{}");
        if (text[tagEnd] != ']') R_throw<R_ScriptLoaderException_NestingWithoutTag>(block->name.c_str());
        const std::string_view tag = trim(text.substr(0, tagEnd));
        if (tag.empty()) R_throw<R_ScriptLoaderException_EmptyTag>(block->name.c_str());
        text = trimStart(text.substr(tagEnd + 1));
        if (text.empty() || text.front() == '}' || text.front() == '[')
            R_throw<R_ScriptLoaderException_TagWithoutContent>(block->name.c_str());

        // Children are held by pointer, so `block` and the parent links stay valid when the vector
        // grows.
        ScriptBlock& child = *block->children.emplace_back(std::make_unique<ScriptBlock>());
        child.parent = block;
        child.name = unquote(tag);
        child.indent = block->indent + 1;
        if (text.front() == '{') {
            text.remove_prefix(1);
            block = &child;
        } else {
            // Data runs to the next tag or brace; at the end of the text npos takes all that
            // remains.
            const std::string_view data = text.substr(0, findOutsideStrings(text, "[{}"));
            text.remove_prefix(data.size());
            generateContent(child, data);
        }
    }
    sortChildren(root);
}

// Reads the assignments of a block. A statement without "=" is an entry of a plain list.
void R_ScriptLoader::generateContent(ScriptBlock& block, std::string_view text) {
    const char* name = block.name.c_str();
    while (!(text = trimStart(text)).empty()) {
        const std::size_t end = findOutsideStrings(text, ";");
        if (end == std::string_view::npos) R_throw<R_ScriptLoaderException_NoSemicolon>(name);
        const std::string_view statement = trim(text.substr(0, end));
        text.remove_prefix(end + 1);
        if (statement.empty()) continue;

        const std::size_t equals = findOutsideStrings(statement, "=");
        // Without "=" `equals` is npos, and the whole statement becomes the left side of a plain
        // entry.
        const R_String left(trim(statement.substr(0, equals)));
        if (left.empty()) R_throw<R_ScriptLoaderException_NoLValue>(name);
        if (findOutsideStrings(left, blanks) != std::string_view::npos)
            R_throw<R_ScriptLoaderException_LValueSpaces>(left.c_str(), name);
        R_String right;
        if (equals != std::string_view::npos) {
            right = trim(statement.substr(equals + 1));
            // Also catches a forgotten semicolon: "a = 1 b = 2;" arrives here as one statement.
            if (findOutsideStrings(right, "=") != std::string_view::npos)
                R_throw<R_ScriptLoaderException_MultipleAssignment>(left.c_str(), name);
            if (right.empty()) R_throw<R_ScriptLoaderException_NoRValue>(left.c_str(), name);
            if (findOutsideStrings(right, blanks) != std::string_view::npos)
                R_throw<R_ScriptLoaderException_RValueSpaces>(left.c_str(), name);
        }
        // Quotes are removed only now, because the checks for blanks above need them to let "my
        // name" through. A name assigned twice gets two entries, in script order.
        block.assignments.emplace_back(unquote(left), std::move(right));
    }
}
