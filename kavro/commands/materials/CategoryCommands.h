/*
 * Declares commands that work on material categories or carry materials from one category to
 * another. Each class hands a fixed name to the base class and overrides the same pair: canExecute
 * answers whether the command is available, and execute runs it and reports the outcome as a
 * KV_CommandResult. The classes add no data members, so none of them remembers anything of its own
 * between the two calls.
 */
#pragma once

#include "kavro/framework/Command.h"

class KV_AddMaterialCategoryCommand : public KV_Command {
public:
    KV_AddMaterialCategoryCommand() : KV_Command("Add Material Category") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_RemoveCategoryCommand : public KV_Command { // an empty one
public:
    KV_RemoveCategoryCommand() : KV_Command("Remove Category") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_MergeCategoryIntoCommand : public KV_Command {
public:
    KV_MergeCategoryIntoCommand() : KV_Command("Merge Category") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_MoveToAnotherCategoryCommand : public KV_Command {
public:
    KV_MoveToAnotherCategoryCommand() : KV_Command("Move to Another Category") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

class KV_InsertCopyToAnotherCategoryCommand : public KV_Command {
public:
    KV_InsertCopyToAnotherCategoryCommand() : KV_Command("Copy to Another Category") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
