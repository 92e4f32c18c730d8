#pragma once

#include "platform/mfc/String.h"

#include <vector>

// What the arguments of the editor ask for. Names count from the folder in which the program was started.
class CSparkEditorCommandLineInfo {
public:
    enum PendingFlag { NONE, FILE_NAMES, DIRECTORY };

    void parse(int argc, char** argv);
    // One argument; a flag comes without its "-" or "/". Shows help and whatever is wrong.
    void ParseParam(const CString& text, bool isFlag, bool isLast);

    int pendingFlag = NONE; // what the next arguments are
    bool exportRequested = false;
    bool stop = false;           // nothing is left to be done: help was shown, or something was wrong
    std::vector<CString> files;  // to export, with their full paths
    std::vector<CString> errors; // for the report
    bool overwrite = false, overrideReadOnly = false;
    CString directory; // to export to; empty for that of each effect
    static const char usage[];
    bool helpShown = false;

private:
    void parseFlag(CString flag, bool isLast);
    void checkPending();
    void addFiles(const CString& name);
    void setDirectory(const CString& name);
    void refuse(const CString& text);
    void refuseName(const CString& name, const CString& reason);

    CString errorText; // not yet shown
};
