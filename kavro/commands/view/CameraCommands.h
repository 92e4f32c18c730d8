/*
 * Declares the commands that act on the active document's camera, each with a canExecute that asks
 * for what its execute then uses untested.
 */
#pragma once

#include "kavro/framework/Command.h"

class KV_AlterCameraSpeedCommand : public KV_Command {
public:
    explicit KV_AlterCameraSpeedCommand(bool increase);
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    // Fixed by the constructor, which also picks the matching name and help text, so one class
    // serves both directions.
    bool m_increase;
};

class KV_ResetCameraCommand : public KV_Command {
public:
    KV_ResetCameraCommand() : KV_Command("Reset Camera", "Put the camera back to where new levels have it") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Brings the first selected entity into view.
class KV_GotoNodeCommand : public KV_Command {
public:
    KV_GotoNodeCommand() : KV_Command("Goto Node", "Bring the selected entity into view") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
