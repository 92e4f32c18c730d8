#pragma once

#include "kavro/framework/Command.h"

// "Cut", "Copy" and "Paste" of the menus: hands on to the command for what the user works on, entities,
// lightmaps or materials. That one finds it as the caller.
class KV_CutCopyPasteCommand : public KV_Command {
public:
    enum Kind { Cut, Copy, Paste };

    explicit KV_CutCopyPasteCommand(int kind);
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
    const char* getRefusal() const override; // nothing is copied where rooms and faces are worked on
    bool isCut() const { return m_kind == Cut; }

private:
    unsigned findTarget() const; // 0 when there is none

    int m_kind;
};

class KV_CopyEntitiesCommand : public KV_Command {
public:
    bool canExecute() override;
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// In build mode the copies come to where the mouse is, else to where they were.
class KV_PasteEntitiesCommand : public KV_Command {
public:
    KV_PasteEntitiesCommand() : KV_Command("Paste", "Insert the copied entities") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
