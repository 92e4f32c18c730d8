#include "bedrock/Script.h"

#include "bedrock/File.h"
#include "bedrock/ScriptLoader.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>
#include <cstring>
#include <limits>
#include <span>

const R_Script::Format R_Script::t_char = {"%c", m_argsizes_char};
const R_Script::Format R_Script::t_unsigned = {"%u", m_argsizes_unsigned};
const R_Script::Format R_Script::t_int = {"%d", m_argsizes_int};
const R_Script::Format R_Script::t_hex = {"%x", m_argsizes_hex};
const R_Script::Format R_Script::t_float = {"%f", m_argsizes_float};
const R_Script::Format R_Script::t_float3 = {"(%f,%f,%f)", m_argsizes_float3};
const R_Script::Format R_Script::t_string = {"%s", m_argsizes_string};

bool R_Script::sm_bIgnoreUnknownVariables = false;

namespace {

// Names are stored in lower case and without brackets.
R_String storedForm(std::string_view name) {
    if (name.size() >= 2 && name.starts_with('[') && name.ends_with(']'))
        name = name.substr(1, name.size() - 2);
    R_String stored(name);
    std::ranges::transform(stored, stored.begin(), platform::foldCase);
    return stored;
}

template <class Row> bool hasRow(const Row* table, const R_String& name) {
    while (table->name && storedForm(table->name) != name) ++table;
    return table->name;
}

// The positions of the children of that name, in order.
std::span<const unsigned> childrenNamed(const ScriptBlock& block, const char* name) {
    const auto named =
        std::ranges::equal_range(block.childrenByName, storedForm(name), {},
                                 [&](unsigned i) -> const R_String& { return block.children[i]->name; });
    return {named.begin(), named.end()};
}

const ScriptBlock* childAt(const ScriptBlock& block, std::size_t index) {
    return index < block.children.size() ? block.children[index].get() : nullptr;
}

const ScriptBlock* childAt(const ScriptBlock& block, const char* name, std::size_t index) {
    const auto named = childrenNamed(block, name);
    return index < named.size() ? block.children[named[index]].get() : nullptr;
}

bool holdsBlocks(const ScriptBlock* block) { return block && !block->children.empty(); }
bool holdsData(const ScriptBlock* block) { return block && !block->assignments.empty(); }

// The characters at the start of a value that belong to one number or word.
template <class Belongs> std::string_view takeRun(std::string_view& value, Belongs belongs) {
    const auto end = std::ranges::find_if_not(value, belongs);
    const std::string_view run(value.begin(), end);
    value.remove_prefix(run.size());
    return run;
}

bool isDigit(char c) { return c >= '0' && c <= '9'; }
bool isLetter(char c) { return platform::foldCase(c) >= 'a' && platform::foldCase(c) <= 'z'; }

// Reads the whole text, whatever the locale.
template <class Number, class... Base> bool readNumber(std::string_view text, Number& number, Base... base) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    const char* end = text.data() + text.size();
    const auto [readTo, error] = std::from_chars(text.data(), end, number, base...);
    return error == std::errc() && readTo == end;
}

bool readInteger(std::string_view text, std::int64_t maximum, std::uint32_t& number) {
    static constexpr std::array<std::string_view, 3> yes = {"true", "yes", "on"}, no = {"false", "no", "off"};
    const auto isText = [&](std::string_view word) { return platform::compareIgnoringCase(word, text) == 0; };

    // An unsigned value may be written as a negative number: -1 is the largest one.
    std::int64_t value;
    if (!readNumber(text, value)) {
        value = std::ranges::any_of(yes, isText);
        if (!value && std::ranges::none_of(no, isText)) return false;
    }
    number = static_cast<std::uint32_t>(value);
    return value >= std::numeric_limits<std::int32_t>::min() && value <= maximum;
}

template <class Value> void store(char* target, Value value) { std::memcpy(target, &value, sizeof value); }

// Takes the share of the conversion that `pattern` names from the front of the value.
bool convert(const char* pattern, std::string_view& value, char* target, std::ptrdiff_t capacity) {
    switch (*pattern) {
    case 'c':
        if (value.empty()) return false;
        store(target, value.front());
        value.remove_prefix(1);
        return true;
    case 'd':
    case 'i':
    case 'u': {
        const auto run =
            takeRun(value, [](char c) { return c == '+' || c == '-' || isDigit(c) || isLetter(c); });
        std::uint32_t number;
        if (!readInteger(run, *pattern == 'u' ? UINT32_MAX : INT32_MAX, number)) return false;
        store(target, number);
        return true;
    }
    case 'x': {
        const auto run = takeRun(value, [](char c) { return isDigit(c) || (c >= 'a' && c <= 'f'); });
        std::uint32_t number;
        if (!readNumber(run, number, 16)) return false;
        store(target, number);
        return true;
    }
    case 'f': {
        const auto run =
            takeRun(value, [](char c) { return isDigit(c) || std::string_view("+-.eE").find(c) < 5; });
        float number;
        if (!readNumber(run, number)) return false;
        if (value.starts_with('%')) {
            value.remove_prefix(1);
            number /= 100;
        }
        store(target, number);
        return true;
    }
    case 's': {
        const std::string_view stop(pattern + 1, pattern[1] ? 1 : 0);
        const std::string_view text = value.substr(0, R_ScriptLoader::findOutsideStrings(value, stop));
        const R_String unquoted = R_ScriptLoader::unquote(text);
        if (std::ssize(unquoted) >= capacity) return false;
        std::memcpy(target, unquoted.c_str(), unquoted.size() + 1);
        value.remove_prefix(text.size());
        return true;
    }
    default:
        return false;
    }
}

bool parseValue(std::string_view value, const R_Script::Variables& row) {
    std::ptrdiff_t stored = 0;
    const unsigned* size = row.format->sizes;
    for (const char* pattern = row.format->pattern; *pattern; ++pattern) {
        if (*pattern != '%') {
            if (!value.starts_with(*pattern)) return false;
            value.remove_prefix(1);
            continue;
        }
        ++pattern;
        char* target = static_cast<char*>(row.target) + stored;
        if (!convert(pattern, value, target, row.capacity - stored)) return false;
        if (*size) stored += *size++;
    }
    return value.empty();
}

} // namespace

// Takes the tree apart from its leaves, so that deep nesting does not exhaust the stack.
ScriptBlock::~ScriptBlock() {
    for (ScriptBlock* block = this;;) {
        if (!block->children.empty()) {
            block = block->children.back().get();
        } else if (block != this) {
            block = block->parent;
            block->children.pop_back();
        } else {
            break;
        }
    }
}

R_Script::R_Script(const char* fileName) {
    const R_String path = R_File::getFullPathName(fileName);
    R_String directory;
    R_File::getPath(path.c_str(), directory);
    const R_FileDirectoryChange includesAreNamedFromHere(directory);
    m_root = R_ScriptLoader().load(path.c_str());
    m_current = m_root.get();
}

R_Script::~R_Script() = default;

const char* R_Script::getScriptName() const { return m_root->name.c_str(); }
const char* R_Script::getBlockName() const { return m_current->name.c_str(); }
const char* R_Script::getBlockName(unsigned index) const {
    const ScriptBlock* child = childAt(*m_current, index);
    return child ? child->name.c_str() : nullptr;
}

const char* R_Script::staticNesting() const {
    static R_String nesting;
    nesting.clear();
    for (const ScriptBlock* block = m_current; block; block = block->parent) {
        if (block != m_current) nesting += '/';
        nesting.append("[").append(block->name).append("]");
    }
    return nesting.c_str();
}

int R_Script::getIndent() const { return m_current->indent; }

unsigned R_Script::count() const { return static_cast<unsigned>(m_current->children.size()); }
unsigned R_Script::count(const char* name) const {
    return static_cast<unsigned>(childrenNamed(*m_current, name).size());
}
bool R_Script::isParent() const { return holdsBlocks(m_current); }
bool R_Script::isData() const { return holdsData(m_current); }
bool R_Script::isParent(unsigned index) const { return holdsBlocks(childAt(*m_current, index)); }
bool R_Script::isData(unsigned index) const { return holdsData(childAt(*m_current, index)); }
bool R_Script::isParent(const char* name, unsigned index) const {
    return holdsBlocks(childAt(*m_current, name, index));
}
bool R_Script::isData(const char* name, unsigned index) const {
    return holdsData(childAt(*m_current, name, index));
}

unsigned R_Script::countLvalues() const { return static_cast<unsigned>(m_current->assignments.size()); }
unsigned R_Script::countLvalues(const char* name) const {
    const R_String stored = storedForm(name);
    return static_cast<unsigned>(
        std::ranges::count(m_current->assignments, stored,
                           [](const auto& assignment) -> const R_String& { return assignment.first; }));
}

const char* R_Script::getLvalue(unsigned index) const {
    return index < countLvalues() ? m_current->assignments[index].first.c_str() : nullptr;
}

const char* R_Script::getAssignment(unsigned index) const {
    if (index >= countLvalues()) return nullptr;
    const R_String& right = m_current->assignments[index].second;
    return right.empty() ? nullptr : right.c_str();
}

const char* R_Script::getAssignment(const char* name, unsigned n) const {
    const R_String stored = storedForm(name);
    for (unsigned index = countLvalues(); index-- > 0;)
        if (m_current->assignments[index].first == stored && n-- == 0) return getAssignment(index);
    return nullptr;
}

void R_Script::lock(unsigned index) {
    if (index >= count()) R_throw<R_ScriptException_BlockNotFound>(index, staticNesting());
    m_current = m_current->children[index].get();
}

void R_Script::lock(const char* name, unsigned index) { lock(getBlockIndex(name, index)); }

bool R_Script::unlock() {
    if (!m_current->parent) return false;
    m_current = m_current->parent;
    return true;
}

unsigned R_Script::getBlockIndex(const char* name, unsigned index) const {
    const auto named = childrenNamed(*m_current, name);
    if (index >= named.size()) R_throw<R_ScriptException_NamedBlockNotFound>(index, name, staticNesting());
    return named[index];
}

void R_Script::blockCheck(const Blocks* table, bool allowUnknown) const {
    for (const auto& child : m_current->children)
        if (!allowUnknown && !hasRow(table, child->name))
            R_throw<R_ScriptException_UnknownBlock>(child->name.c_str(), staticNesting());
    for (const Blocks* row = table; row->name; ++row) {
        const unsigned found = count(row->name);
        if (found < row->minimum)
            R_throw<R_ScriptException_TooFewBlocks>(row->name, row->minimum, staticNesting());
        if (found > row->maximum)
            R_throw<R_ScriptException_TooManyBlocks>(row->name, row->maximum, staticNesting());
    }
}

void R_Script::blockCheck(const Blocks* table, unsigned index, bool allowUnknown) {
    const R_ScriptLock block(*this, index);
    blockCheck(table, allowUnknown);
}

void R_Script::blockCheck(const Blocks* table, const char* name, unsigned index, bool allowUnknown) {
    const R_ScriptLock block(*this, name, index);
    blockCheck(table, allowUnknown);
}

void R_Script::parse(const Variables* table, bool applyDefaults) const {
    for (const auto& [left, right] : m_current->assignments)
        if (!sm_bIgnoreUnknownVariables && !hasRow(table, left))
            R_throw<R_ScriptException_UnknownVariable>(left.c_str(), staticNesting());
    for (const Variables* row = table; row->name; ++row)
        if (countLvalues(row->name) > 1)
            R_throw<R_ScriptException_DoubleVariable>(row->name, staticNesting());

    for (const Variables* row = table; row->name; ++row) {
        const bool assigned = countLvalues(row->name) != 0;
        if (!assigned && !row->defaultValue) R_throw<R_ScriptException_NoDefault>(row->name, staticNesting());
        if (!assigned && !applyDefaults) continue;
        const char* value = assigned ? getAssignment(row->name, 0) : row->defaultValue;
        if (!value || !parseValue(value, *row))
            R_throw<R_ScriptException_Parsing>(row->name, staticNesting(), value ? value : "",
                                               row->format->pattern);
    }
}

void R_Script::parse(const Variables* table, unsigned index, bool applyDefaults) {
    const R_ScriptLock block(*this, index);
    parse(table, applyDefaults);
}

void R_Script::parse(const Variables* table, const char* name, unsigned index, bool applyDefaults) {
    const R_ScriptLock block(*this, name, index);
    parse(table, applyDefaults);
}
