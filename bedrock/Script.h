#pragma once

#include "bedrock/Exception.h"
#include "bedrock/String.h"

#include <memory>
#include <vector>

// One tag of a script with its assignments or the blocks inside it. Names are lower case.
struct ScriptBlock {
    ScriptBlock() = default;
    ~ScriptBlock();
    ScriptBlock(const ScriptBlock&) = delete;
    ScriptBlock& operator=(const ScriptBlock&) = delete;

    R_String name;
    // Left and right sides; right sides keep their quotes. Plain entries ("smoke01;") have no right side.
    std::vector<std::pair<R_String, R_String>> assignments;
    std::vector<std::unique_ptr<ScriptBlock>> children;
    std::vector<unsigned> childrenByName; // positions in `children`, sorted by name
    ScriptBlock* parent = nullptr;
    int indent = 0; // the root has 0
};

// Reads a configuration script: tagged blocks that hold further blocks or assignments.
//
//   [material] { [layer] texture = "wall.tga"; scale = 50%; }
//
// One block is current; lock() enters a child, unlock() leaves it. Names match whatever their letter case,
// and block names may be asked for with their brackets. ScriptLoader.h describes the text of a script.
class R_Script {
public:
    // How a value is read: a pattern like printf's, and the sizes of what it stores, ended by 0.
    struct Format {
        const char* pattern;
        const unsigned* sizes;
    };
    static constexpr unsigned m_argsizes_char[] = {1, 0}, m_argsizes_unsigned[] = {4, 0},
                              m_argsizes_int[] = {4, 0}, m_argsizes_hex[] = {4, 0},
                              m_argsizes_float[] = {4, 0}, m_argsizes_float3[] = {4, 4, 4, 0},
                              m_argsizes_string[] = {1, 0};
    static const Format t_char, t_unsigned, t_int, t_hex, t_float, t_float3, t_string;

    // A row of the table given to parse(); the table ends with a row without a name.
    struct Variables {
        const char* name;
        void* target;
        const char* defaultValue; // null: the script must assign one
        const Format* format;
        unsigned capacity = 256; // bytes behind the target of a t_string, with its closing zero
    };

    // A row of the table given to blockCheck(); the table ends with a row without a name.
    struct Blocks {
        const char* name;
        unsigned minimum, maximum;
    };

    explicit R_Script(const char* fileName);
    ~R_Script();
    R_Script(const R_Script&) = delete;
    R_Script& operator=(const R_Script&) = delete;

    const char* getScriptName() const;
    const char* getBlockName() const;
    const char* getBlockName(unsigned index) const;
    // The names from the current block up to the root, "[layer]/[material]/..."; valid until the next call.
    const char* staticNesting() const;
    int getIndent() const;

    unsigned count() const;
    unsigned count(const char* name) const;
    bool isParent() const;
    bool isData() const;
    bool isParent(unsigned index) const;
    bool isData(unsigned index) const;
    bool isParent(const char* name, unsigned index) const;
    bool isData(const char* name, unsigned index) const;

    unsigned countLvalues() const;
    unsigned countLvalues(const char* name) const;
    const char* getLvalue(unsigned index) const;
    const char* getAssignment(unsigned index) const; // null for a plain entry
    // The n-th assignment to a name from the last one backwards; null when there is none.
    const char* getAssignment(const char* name, unsigned n) const;

    void lock(unsigned index);
    void lock(const char* name, unsigned index);
    bool unlock(); // false at the root
    unsigned getBlockIndex(const char* name, unsigned index) const;

    void blockCheck(const Blocks* table, bool allowUnknown) const;
    void blockCheck(const Blocks* table, unsigned index, bool allowUnknown);
    void blockCheck(const Blocks* table, const char* name, unsigned index, bool allowUnknown);

    void parse(const Variables* table, bool applyDefaults) const;
    void parse(const Variables* table, unsigned index, bool applyDefaults);
    void parse(const Variables* table, const char* name, unsigned index, bool applyDefaults);

    static void setIgnoreUnknownVariables(bool ignore) { sm_bIgnoreUnknownVariables = ignore; }
    static bool getIgnoreUnknownVariables() { return sm_bIgnoreUnknownVariables; }

private:
    static bool sm_bIgnoreUnknownVariables;

    std::unique_ptr<ScriptBlock> m_root;
    ScriptBlock* m_current;
};

// Enters a block for as long as it lives.
class R_ScriptLock {
public:
    R_ScriptLock(R_Script& script, unsigned index) : m_script(script) { m_script.lock(index); }
    R_ScriptLock(R_Script& script, const char* name, unsigned index) : m_script(script) {
        m_script.lock(name, index);
    }
    ~R_ScriptLock() { m_script.unlock(); }
    R_ScriptLock(const R_ScriptLock&) = delete;
    R_ScriptLock& operator=(const R_ScriptLock&) = delete;

private:
    R_Script& m_script;
};

class R_ScriptException : public R_Exception {
protected:
    R_ScriptException() = default;
};

#define R_SCRIPT_EXCEPTION(NAME, FORMAT, PARAMETERS, ...)                                                    \
    class R_ScriptException_##NAME : public R_ScriptException {                                              \
    public:                                                                                                  \
        explicit R_ScriptException_##NAME PARAMETERS { setError(FORMAT, __VA_ARGS__); }                      \
    };
R_SCRIPT_EXCEPTION(UnknownVariable, "R_Script: Unknown variable \"%s\"\nin %s!",
                   (const char* variable, const char* nesting), variable, nesting)
R_SCRIPT_EXCEPTION(DoubleVariable, "R_Script: Double variables named \"%s\"\nin %s!",
                   (const char* variable, const char* nesting), variable, nesting)
R_SCRIPT_EXCEPTION(NoDefault,
                   "R_Script: Variables \"%s\" doesn't have a default value\nin %s!\n"
                   "You have to assign a value to it.",
                   (const char* variable, const char* nesting), variable, nesting)
R_SCRIPT_EXCEPTION(Parsing,
                   "R_Script: Can't parse assignment to variable \"%s\"\nin %s!\n"
                   "Assignment: \"%s\"  Format:\"%s\"",
                   (const char* variable, const char* nesting, const char* value, const char* pattern),
                   variable, nesting, value, pattern)
R_SCRIPT_EXCEPTION(UnknownBlock, "R_Script: A block \"%s\" should not exist\nin %s!",
                   (const char* name, const char* nesting), name, nesting)
R_SCRIPT_EXCEPTION(TooFewBlocks, "R_Script: Block \"%s\" has to appear at least\n%u times in %s!",
                   (const char* name, unsigned minimum, const char* nesting), name, minimum, nesting)
R_SCRIPT_EXCEPTION(TooManyBlocks, "R_Script: Block \"%s\" has to appear at maximum\n%u times in %s!",
                   (const char* name, unsigned maximum, const char* nesting), name, maximum, nesting)
R_SCRIPT_EXCEPTION(BlockNotFound, "R_Script: There is no block number %u\nin %s!",
                   (unsigned index, const char* nesting), index, nesting)
R_SCRIPT_EXCEPTION(NamedBlockNotFound, "R_Script: There is no block number %u named \"%s\"\nin %s!",
                   (unsigned index, const char* name, const char* nesting), index, name, nesting)
#undef R_SCRIPT_EXCEPTION
