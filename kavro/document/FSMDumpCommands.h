#pragma once

#include "kavro/framework/Command.h"

#include <iosfwd>

class KV_Document;
class KV_Selection;

// Both write the state machines of what is selected, or of the level when nothing is, to a file beside the
// program, or among the data of a user who may not write there, and open it.

// What entities send while their animations play.
class KV_DumpFSMDataCommand : public KV_Command {
public:
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Everything that contains a text, as XML and as the page that a browser shows.
class KV_DumpFSMsCommand : public KV_Command {
public:
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

void writeAnimationMessages(std::ostream& os, const KV_Document& document);
void writeMachinesAsXML(std::ostream& os, const KV_Document& document, const char* levelPath,
                        const char* searched);
