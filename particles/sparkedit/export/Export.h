#pragma once

#include "bedrock/Exception.h"
#include "platform/mfc/String.h"
#include "platform/services/DiskPath.h"

#include <optional>

class PSE_Configuration;

// From effects to the sets that the game plays, in the editor and on machines without a display.

// Does what the arguments ask for when that needs no window, and answers with what the program ends: 0, or 1
// when something went wrong. Nothing when the editor is to be started. Call it before the application is
// made: until then messages are printed.
std::optional<int> PSE_runCommandLine(int argc, char** argv);

// The name of an effect's set, without a folder. An effect that was never saved has an empty path.
CString PSE_getRuntimeSetName(const CString& documentPath);

// Writes the set, in place of a read-only one too. When it throws R_Exception, an old file at the target is
// as it was.
void PSE_exportRuntimeSet(const PSE_Configuration& effect, const CString& documentPath,
                          const CString& target);

class CFileExportException : public R_Exception {
public:
    CFileExportException(const char* target, const char* reason) {
        setError("File %s\nnot exported!\n%s", platform::shownName(target).c_str(), reason);
    }
};
