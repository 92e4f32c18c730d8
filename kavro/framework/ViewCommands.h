#pragma once

#include "kavro/framework/Command.h"

class KV_Mode;

// Takes back the last step.
class KV_UndoCommand : public KV_Command {
public:
    KV_UndoCommand() : KV_Command("Undo") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    CString getMenuText() const; // names the step
};

// Shows the context menu of a view (KV_ViewKind) where the mouse is.
class KV_ShowPopupCommand : public KV_Command {
public:
    explicit KV_ShowPopupCommand(int viewKind) : KV_Command("Show Popup"), m_viewKind(viewKind) {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    int m_viewKind;
};

class KV_EscapeCommand : public KV_Command {
public:
    KV_EscapeCommand() : KV_Command("Escape") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_MainModeSwitchCmd : public KV_Command {
public:
    explicit KV_MainModeSwitchCmd(KV_Mode* mode);
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    KV_Mode* m_mode;
};

// The same from within a tool, which ends first.
class KV_ExitSubModeAndSwitchMainModeCmd : public KV_MainModeSwitchCmd {
public:
    using KV_MainModeSwitchCmd::KV_MainModeSwitchCmd;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
