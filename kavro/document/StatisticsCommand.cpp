/*
 * Has KV_LevelStatistics write its report and passes the text to the stream in the parameters or,
 * without one, to the document for display. There must be an active document, as canExecute()
 * checks.
 */
#include "kavro/document/StatisticsCommand.h"

#include "bedrock/MemoryFile.h"
#include "kavro/document/LevelStatistics.h"
#include "kavro/framework/KavroDoc.h"
#include "platform/services/Text.h"

bool KV_DocumentStatisticsCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_DocumentStatisticsCommand::execute(KV_CommandParams* params) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    R_MemoryFile* const file = params ? params->stream : nullptr;
    // A stream overrules the selection: with three entities selected, the whole level still goes
    // into the file.
    const bool selectionOnly = !file && document.accessSelection()->getCount() > 0;
    const CString text = KV_LevelStatistics(*document.getDocument(), selectionOnly).write();
    if (file) {
        const std::string readable = platform::readable(text);
        file->write(readable.data(), static_cast<unsigned>(readable.size()));
    } else {
        document.reportInvalidFSMs(text);
    }
    return KV_DONE;
}
