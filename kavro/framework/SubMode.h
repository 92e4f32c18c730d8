#pragma once

#include "kavro/framework/Command.h"
#include "kavro/framework/EscapeManager.h"
#include "kavro/framework/Mode.h"
#include "kavro/framework/MouseHandler.h"

// A tool that takes the mouse for a while and lies over the mode from which it was entered. It is bound like
// a command.
class KV_SubMode : public KV_Mode, public KV_Command, public KV_MouseHandler, public KV_EscapeObserver {
public:
    KV_SubMode(HCURSOR cursor, const char* name);
    ~KV_SubMode() override;

    void enter() override; // takes the mouse, keeps the pointer inside of the view
    void leave() override;
    bool canExecute() override { return true; }
    void onEscape() override;

    const CString& getName() const override { return KV_Command::getName(); }

    // For tools bound to a key that is held: pressing enters, releasing leaves.
    KV_CommandResult enterOrLeaveOnEvent(const KV_CommandParams* params);

protected:
    void gatherKeyBindings(std::vector<KV_KeyBinding>& bindings) const override;
    virtual bool mayInterruptSubModes() const { return false; }

private:
    bool m_clipped = false;
    CRect m_clipBefore; // of the tool that this one interrupts
};
