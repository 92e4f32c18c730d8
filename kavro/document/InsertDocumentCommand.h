#pragma once

#include "kavro/framework/Command.h"

// Merges another level into the open one, or its materials alone.
class KV_InsertDocumentCommand : public KV_Command {
public:
    explicit KV_InsertDocumentCommand(bool materialsOnly)
        : KV_Command(materialsOnly ? "Insert Materials from File" : "Insert Document"),
          m_materialsOnly(materialsOnly) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_materialsOnly;
};

// One step for undo. The open level is as it was after an exception, when a part of the other one cannot be
// made (KV_NOT_EXECUTED), and when it has no new materials and nothing else was wanted (KV_DONE).
KV_CommandResult insertDocument(const char* path, bool materialsOnly, KV_Command* command);
