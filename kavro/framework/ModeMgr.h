#pragma once

#include "kavro/framework/Mode.h"
#include "kavro/framework/MouseHandler.h"

#include <vector>

class KV_ModeObserver {
public:
    virtual ~KV_ModeObserver() = default;
    virtual void modeChanged(int reason) = 0; // the main mode: tools come and go unheard
};

// Holds the current mode and runs every command through it.
class KV_ModeMgr {
public:
    static KV_ModeMgr& instance();
    KV_ModeMgr(const KV_ModeMgr&) = delete;
    KV_ModeMgr& operator=(const KV_ModeMgr&) = delete;
    virtual ~KV_ModeMgr();

    void addMode(KV_Mode* mode, bool setDefault, bool own);
    void start(); // enters the default main mode
    void addObserver(KV_ModeObserver* observer);
    void removeObserver(KV_ModeObserver* observer);
    void notifyObservers(int reason);

    // Leaves all sub modes first.
    virtual void setMainMode(KV_Mode* mode);
    void enterSubMode(KV_Mode* mode);
    // An autosave that waited for the end of the tool runs from the event loop, never inside of the tool.
    void exitSubMode();
    bool isSubModeActive() const { return !m_interrupted.empty(); }
    int getSubModeCount() const { return static_cast<int>(m_interrupted.size()); }

    KV_Mode* getCurrentMode() const { return m_current; }
    KV_Mode* getMainMode() const { return m_main; }
    bool isFlying() const { return m_current && m_current->isFlight(); }
    KV_MouseHandler* getMouseHandler() const { return m_mouseHandler; }
    void setMouseHandler(KV_MouseHandler* handler) { m_mouseHandler = handler; }

    bool isCurrentBuildMode() const;
    bool isCurrentObjectMode() const;
    bool isCurrentPolygonMode() const;
    bool isCurrentTextureMode() const;
    bool isCurrentPortalMode() const;
    bool isCurrentGridMode() const;
    bool isMainBuildMode() const;
    bool isMainObjectMode() const;
    bool isMainPolygonMode() const;
    bool isMainTextureMode() const;
    bool isMainPortalMode() const;
    bool isMainGridMode() const;

    KV_CommandItem* findItem(unsigned id) const;
    KV_Command* findCommand(unsigned id,
                            bool restricted = false) const; // the null command when nothing is bound

    // Runs what the id stands for now. At its end, also by an error, the document is marked as changed and
    // drawn anew, and the panes hear of it. So a command that hands on to another calls that one's `execute`.
    KV_CommandResult executeCommand(unsigned id, KV_CommandParams* params, bool restricted = false);
    // The same by the name of the command's class, for those who cannot include it.
    KV_CommandResult executeCommand(const char* className, KV_CommandParams* params = nullptr);

private:
    KV_ModeMgr();

    const class KV_MainMode* mainMode(const KV_Mode* mode) const;

    KV_Mode *m_default = nullptr, *m_current = nullptr, *m_main = nullptr;
    std::vector<KV_Mode*> m_interrupted; // by sub modes, the last one behind
    std::vector<KV_Mode*> m_owned;
    KV_MouseHandler* m_mouseHandler = nullptr; // of the current sub mode
    KV_CommandItem* m_nullItem;
    std::vector<KV_ModeObserver*> m_observers;
};
