/*
 * Turns the errors and warnings gathered during an export into text and delivers it. listErrors
 * builds its list afresh from the level on each call, and an empty list is what marks a level as
 * sound. reportErrors then picks the way out: the log file, the registered dialog, an editor or
 * printed lines. Lines carry no endings until join adds CR LF, which printReport needs to split
 * them again. reportFailure serves a level that could not be opened, so it works from the options
 * alone.
 */
#include "zoneforge/export/ErrorReport.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Process.h"
#include "platform/services/Text.h"
#include "zoneforge/export/LevelExport.h"
#include "zoneforge/export/Verbose.h"
#include "zoneforge/export/Zoneforge.h"
#include "zoneforge/gameplay/AINetwork.h"

#include <ctime>
#include <new>
#include <system_error>

namespace zoneforge {

// Until a program sets one, reportErrors prints its text instead.
static ErrorDialogCallback errorDialogCallback;
void setErrorDialogCallback(ErrorDialogCallback callback) { errorDialogCallback = callback; }

static const char* const LogName = "LDBErrors.txt";
static const std::string Separator = std::string(70, '=') + "\r\n";

static void list(std::vector<std::string>& lines, const char* title,
                 const std::vector<std::string>& entries) {
    // An empty section adds not even its title; otherwise a sound level would give a list that
    // isn't empty and count as faulty.
    if (entries.empty()) return;
    lines.insert(lines.end(), {title, ""});
    lines.insert(lines.end(), entries.begin(), entries.end());
    lines.insert(lines.end(), {"", ""});
}

static std::vector<std::string> listErrors(const LevelExport& level) {
    std::vector<std::string> lines;
    list(lines, "FATAL ERRORS", level.errors.fatal);
    list(lines, "MISCELLANEOUS ERRORS", level.errors.miscellaneous);
    // Works on a copy: the explaining lines belong to the report, and in the level's own list they
    // would pile up with every call.
    if (std::vector<std::string> geometry = level.errors.brokenGeometry; !geometry.empty()) {
        geometry.insert(geometry.begin(), {"Some of the objects didn't fit into vertex buffer.",
                                           "Outputted geometry is broken.", ""});
        geometry.insert(geometry.end(), {"", "Report this error to programmers!"});
        list(lines, "GEOMETRY ERRORS", geometry);
    }
    level.objects.listRoomContainmentErrors(lines);
    level.collision.listErrors(level, lines);
    listAINodePlacementErrors(level, lines);
    return lines;
}

static std::string join(const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) text += line + "\r\n";
    return text;
}

static std::string currentTime() {
    char text[100];
    const std::time_t now = std::time(nullptr);
    std::strftime(text, sizeof text, "%A, %B %d, %Y, %H:%M:%S", std::localtime(&now));
    return text;
}

static void appendToLog(const std::string& title, const std::vector<std::string>& lines, bool hasErrors) {
    std::string entry = "\r\n" + Separator + currentTime() + "\r\n" + platform::shownName(title) + "\r\n" +
                        Separator + join(lines);
    entry = platform::readable(entry);
    R_MemoryFile log(entry.data(), unsigned(entry.size()), false);
    const char* const what = hasErrors ? "Errors occured during exporting." : "There are warnings.";
    if (log.append(LogName))
        printVerbose("%s  List of %s is appended to %s", what, hasErrors ? "errors" : "warnings", LogName);
    else
        printVerbose("%s Couldn't write %s: %s", what, LogName, platform::lastError().c_str());
}

static void openInEditor(const std::string& report) {
    const std::string text = platform::readable(report);
    const std::string folder = platform::privateTemporaryFolder("zoneforge");
    const std::string name = folder + "/" + LogName;
    R_MemoryFile file(text.data(), unsigned(text.size()), false);
    // The folder is tested first, because with an empty one the name would be "/LDBErrors.txt", in
    // the root of the disk.
    if (folder.empty() || !file.save(name.c_str()))
        return printVerbose("Couldn't write %s: %s", name.c_str(), platform::lastError().c_str());
    printVerbose("Error log saved to %s", name.c_str());
    if (!platform::openWithDesktop(name)) printVerbose("Couldn't open it: %s", platform::lastError().c_str());
}

// Longer than a line may be: printed as it is.
static void printReport(const std::string& text) {
    for (std::size_t at = 0; at < text.size();) {
        // Needs CR LF after the last line too, which join provides.
        const std::size_t end = text.find("\r\n", at);
        // A line of 2500 characters comes out as 1023, 1023 and 454; one of exactly 1023 stays
        // whole.
        for (; end - at > 1023; at += 1023) printVerbose("%s", text.substr(at, 1023).c_str());
        printVerbose("%s", text.substr(at, end - at).c_str());
        at = end + 2;
    }
}

// Warnings don't count here. The lists are built anew, so the answer covers what has been recorded
// up to this call.
bool hasErrors(const LevelExport& level) { return !listErrors(level).empty(); }

void reportErrors(const LevelExport& level, bool isWritten) {
    std::vector<std::string> lines = listErrors(level);
    // Taken before the warnings join the list, so that a level with warnings alone is logged as
    // "There are warnings." and not as one with errors.
    const bool isSound = lines.empty();
    if (level.options.appendErrorsToLog) {
        list(lines, "WARNINGS", level.errors.warnings);
        if (!lines.empty()) appendToLog(level.errorLogTitle, lines, !isSound);
        return;
    }
    if (isSound) return;
    const std::string text = std::string(isWritten ? "Level has been exported but may be unstable"
                                                   : "Level has NOT been exported") +
                             " due to following errors:\r\n\r\n" + join(lines);
    // A callback that returns false asks for the text in an editor; after true nothing more
    // happens.
    if (!errorDialogCallback)
        printReport(text);
    else if (!errorDialogCallback(text))
        openInEditor(text);
}

void reportFailure(const ExportOptions& options, const std::string& levelPath, const std::string& reason) {
    std::vector<std::string> lines;
    list(lines, "FATAL ERRORS", {reason});
    // Without the log option this does nothing; exportLevelFile passes the exception on to its
    // caller in either case.
    if (options.appendErrorsToLog) appendToLog(levelPath, lines, true);
}

std::string describeException() {
    try {
        // Throws the current exception again to sort it by type, so this may only be called while
        // one is being handled; otherwise the program terminates. The caller can still rethrow it
        // afterwards. An exception of a type not listed below leaves this function.
        throw;
    } catch (const R_Exception* error) {
        return error->getErrorMessage();
    } catch (const std::bad_alloc&) {
        return "There is not enough memory.";
    } catch (const std::system_error& error) {
        // This is the code with which std::thread reports that no further thread could be started.
        // The handler must stand before that for std::exception, the base class, which would
        // otherwise take it.
        return error.code() == std::errc::resource_unavailable_try_again
                   ? "This user may not start as many threads as it takes."
                   : error.what();
    } catch (const std::exception& error) {
        return error.what();
    }
}

} // namespace zoneforge
