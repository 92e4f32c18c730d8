#pragma once

#include "kavro/framework/Command.h"

#include <string>
#include <vector>

class KV_Document;

// Writes the level, or what is selected of it, as the game reads it.
class KV_ExportLDBCommand : public KV_Command {
public:
    KV_ExportLDBCommand(bool selectionOnly, bool gameplayCritical);
    bool canExecute() override; // the short help tells why not
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    std::string chooseFile() const; // empty when the user gave up
    std::vector<std::string> makeArguments(const KV_Document& document, const std::string& file) const;

    bool m_selectionOnly, m_gameplayCritical;
};

class KV_ExportLevelAsLDBCommand : public KV_ExportLDBCommand {
public:
    KV_ExportLevelAsLDBCommand() : KV_ExportLDBCommand(false, false) {}
};
class KV_ExportSelectionAsLDBCommand : public KV_ExportLDBCommand {
public:
    KV_ExportSelectionAsLDBCommand() : KV_ExportLDBCommand(true, false) {}
};
class KV_ExportSelectionGPCriticalCommand : public KV_ExportLDBCommand {
public:
    KV_ExportSelectionGPCriticalCommand() : KV_ExportLDBCommand(true, true) {}
};
