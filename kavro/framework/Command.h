#pragma once

#include "kavro/framework/RCObject.h"
#include "outside/maths/Vector3.h"
#include "platform/mfc/String.h"

#include <string>
#include <typeinfo>
#include <vector>

class CWnd;
class KV_LevelEntity;
class KV_MeshAnimation;
class R_MemoryFile;
struct ArgumentReplacementMap;

// What a command gets to know of its call. Menus and keys of the main frame leave all of it empty.
struct KV_CommandParams {
    static constexpr unsigned KeyReleased = 0x8000; // in the flags of a key event

    KV_CommandParams() = default;
    KV_CommandParams(unsigned flags, int x, int y, CWnd* view) : flags(flags), x(x), y(y), view(view) {}

    unsigned flags = 0;   // mouse buttons and modifiers (MK_*), or the flags of a key
    int x = 0, y = 0;     // where on the screen; of a key its code and how often it repeats
    CWnd* view = nullptr; // where it came from

    // What one command hands to another.
    class KV_Command* caller = nullptr;
    R_MemoryFile* stream = nullptr;
    KV_LevelEntity* parent = nullptr;
    KV_MeshAnimation* animation = nullptr; // of the entity in `parent`
    const std::vector<CString>* files = nullptr;
    ArgumentReplacementMap* replacements = nullptr;
    const M_Vector3d* position = nullptr; // in the world
    bool isLoading = false;               // runs because a level has just been opened
};

enum KV_CommandResult : int { KV_NOT_EXECUTED = 0, KV_DONE = 1, KV_DOCUMENT_CHANGED = 3 };

// Everything that a menu entry, a key or a mouse event can set off. Commands are made once, at the start, and
// run through KV_ModeMgr::executeCommand.
class KV_Command : public KV_RCObject {
public:
    // May the command run now? Its menu entries are grey otherwise.
    virtual bool canExecute() = 0;
    virtual const CString& getShortHelp() { return m_shortHelp; } // what the status bar says of it
    virtual const CString& getName() const { return m_name; }
    virtual KV_CommandResult execute(KV_CommandParams* params) = 0;
    // Why it cannot run now, where that is not plain. The status bar says it to who presses its key.
    virtual const char* getRefusal() const { return ""; }
    // A command that cannot be undone answers false: what came before it cannot be undone either.
    virtual bool keepsUndoHistory() const { return true; }
    // One that moves what was picked answers true, so that the next press of its key goes on with that,
    // wherever it is now. The panes hear nothing of it: it must not change what they show.
    virtual bool keepsPick() const { return false; }

    unsigned getId(); // given on the first call
    void setId(unsigned id) { m_id = id; }

protected:
    explicit KV_Command(const char* name = "", const char* shortHelp = "")
        : m_name(name), m_shortHelp(shortHelp) {}

    CString m_name, m_shortHelp;

private:
    static constexpr unsigned Unassigned = ~0u;

    unsigned m_id = Unassigned;
};

// Stands for an id to which nothing is bound.
class KV_NullCommand : public KV_Command {
public:
    KV_NullCommand() : KV_Command("Null") {}
    bool canExecute() override { return false; }
    KV_CommandResult execute(KV_CommandParams* params) override; // beeps
};

// A menu entry for something that is not there, or that the frame does itself. Always grey.
class KV_DummyCommand : public KV_Command {
public:
    bool canExecute() override { return false; }
    KV_CommandResult execute(KV_CommandParams*) override { return KV_NOT_EXECUTED; }
};

// The name of a class as the source has it: "KV_DeleteCommand".
std::string KV_className(const std::type_info& type);
