/*
 * Holds the commands of the material pane, whose execute() counts on a canExecute() that has said
 * yes: the view modes need the pane, and inserting pictures needs an active document.
 */
#pragma once

#include "kavro/framework/Command.h"

class KV_MaterialViewModeListCommand : public KV_Command {
public:
    KV_MaterialViewModeListCommand() : KV_Command("View As List") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_MaterialViewModeThumbnailCommand : public KV_Command {
public:
    KV_MaterialViewModeThumbnailCommand() : KV_Command("View As Thumbnails") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Makes a material of each picture that the user chooses.
class KV_InsertBitmapsCommand : public KV_Command {
public:
    KV_InsertBitmapsCommand() : KV_Command("Insert Bitmaps") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
