/*
 * Tests the active level and hands the findings to the document as one text, or prints a line when
 * there are none. The isLoading flag of the parameters chooses the quick way, which skips the
 * database update and the room test but gathers names that the database lacks. Those go to a
 * second command, which runs after the report.
 */
#include "kavro/document/IntegrityTestCommand.h"

#include "kavro/document/LevelFindings.h"
#include "kavro/framework/BusyCursor.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"

bool KV_LevelIntegrityTestCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_LevelIntegrityTestCommand::execute(KV_CommandParams* params) {
    // Relies on canExecute(): the active document is used without a test for null.
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    const bool quick = params && params->isLoading;
    if (MFC_KavroApp* const app = MFC_KavroApp::getInstance(); app && !quick) app->updateSharedDatabase();
    ArgumentReplacementMap unknownNames;
    CString report;
    {
        // This block ends the life of the busy cursor before the report and the second command.
        const KV_BusyCursor busy;
        KV_LevelFindings found;
        testLevel(*document.getDocument(), quick, quick ? &unknownNames : nullptr, found);
        if (!quick && !testPlacesInRooms(*document.accessLevel(), found))
            output.warning("Couldn't check entities that are inside several rooms because of an error on BSP "
                           "creation.");
        report = found.write();
    }
    if (report.IsEmpty())
        output.print("Level integrity test done without warnings.");
    else
        document.reportInvalidFSMs(report);

    if (!unknownNames.empty()) {
        KV_CommandParams replacement;
        replacement.replacements = &unknownNames;
        KV_ModeMgr::instance().executeCommand("KV_ReplaceDBNameInFSMsCommand", &replacement);
    }
    return KV_DONE;
}
