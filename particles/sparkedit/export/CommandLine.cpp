/*
 * Turns the command line into switches, a list of files and a target directory. parse() tells
 * flags from names, and ParseParam hands a name to whatever the latest flag waits for, kept in
 * pendingFlag. The first error, or a request for help, sets stop, and all later arguments are
 * skipped. errorText lives just until its message box, while errors stays for the log of the
 * export.
 */
#include "particles/sparkedit/export/CommandLine.h"

#include "bedrock/File.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <optional>
#include <system_error>

const char CSparkEditorCommandLineInfo::usage[] =
    "sparkedit, the particle effect editor\n"
    "Usage:\n"
    "sparkedit [-h] [-y] [-r] [-e filename(s) ] [-d directory ]\n"
    "-h\tDisplay this help.\n"
    "-y\tAllow overwrite of existing files.\n"
    "-r\tOverride readonly flag of existing files.\n"
    "-e\tExport files (.pse -> .rps)\n"
    "filename\tA valid filename, can contain wildcards. Is not recursive!\n"
    "directory\tAn existing directory. The files will be exported to this directory.\n"
    "\tNote! To replace existing readonly files, use the combination -y -r .\n";

static bool isWildcard(const CString& name) { return name.FindOneOf("*?") >= 0; }

static CString describe(std::errc error) { return std::make_error_code(error).message(); }

void CSparkEditorCommandLineInfo::parse(int argc, char** argv) {
    const R_FileDirectoryChange namesCountFromHere(R_File::getStartupDirectory());
    for (int i = 1; i < argc; ++i) {
        const CString text = argv[i];
        // "/e" is a flag, "/home" and "/home/me" are names.
        const bool isFlag =
            text[0] == '-' || (text[0] == '/' && text.Find('/', 1) < 0 && !platform::fileInfo(text));
        // Only one character is cut off, so "--help" arrives as "-help", the form parseFlag
        // compares with.
        ParseParam(isFlag ? text.Mid(1) : CString(platform::storedName(argv[i])), isFlag, i + 1 == argc);
    }
}

// A name is ignored when no flag waits for one, for example a second name after -d.
void CSparkEditorCommandLineInfo::ParseParam(const CString& text, bool isFlag, bool isLast) {
    if (stop) return;
    if (isFlag)
        parseFlag(text, isLast);
    else if (pendingFlag == FILE_NAMES)
        addFiles(text);
    else if (pendingFlag == DIRECTORY)
        setDirectory(text);
    if (errorText.IsEmpty()) return;
    AfxMessageBox(errorText, MB_ICONWARNING);
    // Emptied so that the next argument does not show the same message again.
    errorText.Empty();
}

void CSparkEditorCommandLineInfo::parseFlag(CString flag, bool isLast) {
    flag.MakeLower();
    if (flag == "h" || flag == "?" || flag == "-help") {
        stop = helpShown = true;
        AfxMessageBox(usage, MB_ICONINFORMATION);
        return;
    }
    if (flag == "e") exportRequested = true;
    if (flag == "y") overwrite = true;
    if (flag == "r") overrideReadOnly = true;

    // Must come before pendingFlag changes. With "-e -y" the missing file name is noticed here,
    // when -y is read.
    checkPending(); // the flag before this one has got all its names
    pendingFlag = flag == "e" ? FILE_NAMES : flag == "d" ? DIRECTORY : NONE;
    // No name can follow the last argument, so its own need is checked at once, unless an error is
    // already waiting to be shown.
    if (isLast && !stop) checkPending();
}

void CSparkEditorCommandLineInfo::checkPending() {
    if (pendingFlag == FILE_NAMES && files.empty()) refuse("The flag '-e' requires a file name to be given!");
    if (pendingFlag == DIRECTORY && directory.IsEmpty())
        refuse("The flag '-d' requires a directory name to be given!");
}

// Leaves pendingFlag alone, so all names up to the next flag are taken as files.
void CSparkEditorCommandLineInfo::addFiles(const CString& name) {
    const CString path = R_File::getFullPathName(name);
    if (!isWildcard(name)) {
        const std::optional<platform::FileInfo> info = platform::fileInfo(path);
        if (!info) return refuseName(name, platform::lastError());
        if (info->directory) return refuseName(name, describe(std::errc::is_a_directory));
        files.push_back(path);
        return;
    }
    // Compared below to see whether this pattern found anything, whatever earlier names have
    // added. A pattern that matches only folders is an error too.
    const std::size_t before = files.size();
    const CString folder = platform::folderOf(path);
    for (const platform::FileInfo& found : platform::listFolder(path))
        if (!found.directory) files.push_back(folder + "\\" + found.name.c_str());
    if (files.size() == before) refuseName(name, describe(std::errc::no_such_file_or_directory));
}

void CSparkEditorCommandLineInfo::setDirectory(const CString& name) {
    // A directory is a single name, so -d is settled after the first one, whether it proves right
    // or wrong.
    pendingFlag = NONE;
    if (isWildcard(name)) return refuse("Wildcards not allowed in a directory name!");
    const CString path = R_File::getFullPathName(name);
    const std::optional<platform::FileInfo> info = platform::fileInfo(path);
    if (!info) return refuseName(name, platform::lastError());
    if (!info->directory)
        return refuse("Was expecting a directory name! The name:\n" + CString(platform::shownName(name)) +
                      "\ndoes not specify a directory!");
    directory = path;
}

// Only notes the error; ParseParam shows it once the argument is dealt with.
void CSparkEditorCommandLineInfo::refuse(const CString& text) {
    errorText = text;
    stop = true;
}

void CSparkEditorCommandLineInfo::refuseName(const CString& name, const CString& reason) {
    refuse("Filename error, file : \n" + CString(platform::shownName(name)) + "\n" + reason);
    // Copies the text that refuse() has just composed, so it has to follow that call. Only errors
    // noted here reach the log.
    errors.push_back(errorText);
}
