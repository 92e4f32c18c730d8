/*
 * Splits showing and hiding into one fixed procedure in the base class and a choice of entities in
 * the subclasses. The base holds the wanted visibility; a subclass supplies the enabled test and a
 * visit() that reports its entities. The variants for the selection and for children leave the
 * direction open, so their Hide and Unhide commands differ only in what they pass to the
 * constructor.
 */
#pragma once

#include "kavro/framework/Command.h"

#include <functional>

class MFC_KavroDoc;

// What shows and hides entities. Each command says which ones; what was hidden last can be shown again.
class KV_VisibilityCommand : public KV_Command {
public:
    // Needs an active document, which canExecute() has to make sure of beforehand.
    KV_CommandResult execute(KV_CommandParams* params) override;

protected:
    using Visitor = std::function<void(KV_LevelEntity*)>;

    KV_VisibilityCommand(const char* name, const char* shortHelp, bool show)
        : KV_Command(name, shortHelp), m_show(show) {}
    // Calls `change` for each entity to switch and leaves the rest to it: visibility, undo and the
    // list of what was hidden last are handled there.
    virtual void visit(MFC_KavroDoc& document, const Visitor& change) = 0;

    // The wanted state: true shows, false hides. It is compared directly with isVisible().
    bool m_show;
};

// The selected entities.
class KV_SelectionVisibilityCommand : public KV_VisibilityCommand {
public:
    using KV_VisibilityCommand::KV_VisibilityCommand;
    bool canExecute() override;

protected:
    void visit(MFC_KavroDoc& document, const Visitor& change) override;
};
class KV_HideCommand : public KV_SelectionVisibilityCommand {
public:
    KV_HideCommand() : KV_SelectionVisibilityCommand("Hide", "Hide what is selected", false) {}
};
class KV_UnhideCommand : public KV_SelectionVisibilityCommand {
public:
    KV_UnhideCommand() : KV_SelectionVisibilityCommand("Unhide", "Show what is selected", true) {}
};

// Everything below the selected entities. The content of a prefab goes with the prefab.
class KV_ChildrenVisibilityCommand : public KV_VisibilityCommand {
public:
    using KV_VisibilityCommand::KV_VisibilityCommand;
    bool canExecute() override;

protected:
    void visit(MFC_KavroDoc& document, const Visitor& change) override;
};
class KV_HideChildrenCommand : public KV_ChildrenVisibilityCommand {
public:
    KV_HideChildrenCommand()
        : KV_ChildrenVisibilityCommand("Hide Children", "Hide what is below the selected entities", false) {}
};
class KV_UnhideChildrenCommand : public KV_ChildrenVisibilityCommand {
public:
    KV_UnhideChildrenCommand()
        : KV_ChildrenVisibilityCommand("Unhide Children", "Show what is below the selected entities", true) {}
};

class KV_InverseHideCommand : public KV_VisibilityCommand {
public:
    KV_InverseHideCommand() : KV_VisibilityCommand("Inverse Hide ", "Hide all that is not selected", false) {}
    bool canExecute() override;

protected:
    void visit(MFC_KavroDoc& document, const Visitor& change) override;
};

class KV_UnhideAllCommand : public KV_VisibilityCommand {
public:
    KV_UnhideAllCommand() : KV_VisibilityCommand("Unhide All", "Show all that is hidden", true) {}
    // True even if nothing is hidden; the run then leaves no undo step.
    bool canExecute() override;

protected:
    void visit(MFC_KavroDoc& document, const Visitor& change) override;
};

// Works once per hide, since running it empties the list. Entities deleted in the meantime are
// passed over.
class KV_UnhideLastCommand : public KV_VisibilityCommand {
public:
    KV_UnhideLastCommand() : KV_VisibilityCommand("Unhide Last", "Show what was hidden last", true) {}
    bool canExecute() override;

protected:
    void visit(MFC_KavroDoc& document, const Visitor& change) override;
};
