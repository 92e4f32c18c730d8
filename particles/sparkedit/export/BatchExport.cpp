/*
 * Exports effects named on the command line and yields the exit code. PSE_runCommandLine has the
 * arguments parsed and gives an empty result if they ask for neither help nor export. Otherwise
 * BatchExport takes the files one by one, collects what failed and appends a report to the log.
 * Errors of the parser and of the export end up in the same list.
 */
#include "bedrock/File.h"
#include "bedrock/System.h"
#include "particles/sparkedit/export/CommandLine.h"
#include "particles/sparkedit/export/Export.h"
#include "particles/sparkedit/model/Configuration.h"
#include "platform/mfc/Archive.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Settings.h"
#include "platform/services/Text.h"

#include <map>

namespace {

class BatchExport {
public:
    // The arguments are held by reference and must outlive this object. Their errors are copied in
    // first, so a wrong name makes run() return false even when no export fails.
    explicit BatchExport(const CSparkEditorCommandLineInfo& arguments)
        : m_arguments(arguments), m_errors(arguments.errors) {}

    // True when all went well.
    bool run() {
        std::vector<CString> exported;
        for (const CString& file : m_arguments.files) {
            // Each file has its own try, so one that fails does not keep the rest from being
            // exported.
            try {
                exportFile(file);
                exported.push_back(file);
            } catch (CException* error) {
                char reason[8192] = "";
                error->GetErrorMessage(reason, sizeof reason);
                m_errors.push_back(CString(platform::shownName(file)) + ":\n" + reason);
                error->ReportError(MB_ICONWARNING);
            }
        }
        if (m_lastFolder)
            platform::Settings("sparkedit")
                .setString("Settings", "Last runtime data export path", *m_lastFolder);
        const bool complete = m_errors.empty();
        // The report is written in either case, and a log that cannot be written also counts as a
        // failure.
        const bool logged = report(exported, complete);
        return complete && logged;
    }

private:
    void exportFile(const CString& path) {
        CFile file(path, CFile::modeRead);
        CArchive archive(&file, CArchive::load);
        PSE_Configuration effect;
        CString bitmapErrors;
        effect.load(archive, true, &bitmapErrors);
        // Only a warning: the export goes on, and the result of run() is not affected.
        if (!bitmapErrors.IsEmpty()) AfxMessageBox(bitmapErrors, MB_ICONWARNING);

        const CString folder =
            m_arguments.directory.IsEmpty() ? platform::folderOf(path) : m_arguments.directory;
        const CString target = folder + "\\" + PSE_getRuntimeSetName(path);
        checkTarget(path, target);
        // Set after the check and before the export: a refused target does not change the
        // remembered folder, a failed write does.
        m_lastFolder = folder;
        PSE_exportRuntimeSet(effect, path, target);
        m_written.emplace(target, path);
    }

    // Throws if the target must not be replaced. A readonly file needs both -r and -y, since it
    // passes the first test and then meets the second.
    void checkTarget(const CString& source, const CString& target) {
        const std::optional<platform::FileInfo> old = platform::fileInfo(target);
        if (!old) return;
        const auto refuse = [&](const char* reason) { R_throw<CFileExportException>(target, reason); };
        if (old->readOnly && !m_arguments.overrideReadOnly)
            refuse("An existing file of the same name is readonly! Use command line flag to override.");
        if (!m_arguments.overwrite) refuse("The file already exists! Use command line flag to override.");
        // Even -y does not let one effect of this run replace another, as when a\fire.pse and
        // b\fire.pse lead to the same target under -d. The same source given twice is allowed.
        const auto written = m_written.find(target);
        if (written != m_written.end() && written->second != source)
            refuse("It holds another effect that was exported just now.");
    }

    bool report(const std::vector<CString>& exported, bool complete) const {
        std::string text;
        if (!exported.empty()) {
            text = "\n\nFiles succesfully exported";
            if (!m_arguments.directory.IsEmpty())
                text += " (to directory " + platform::shownName(m_arguments.directory) + ")";
            text += ":\n";
        }
        for (const CString& file : exported) text += platform::shownName(file) + "\n";
        for (const CString& error : m_errors) text += error + "\n";
        const CString summary =
            complete ? "All files succesfully exported." : "Some files could not be exported.";
        text = platform::readable(text + summary.GetString() + "\n");

        // Appends, so reports of earlier runs stay. The name is relative and counts from the
        // directory set in PSE_runCommandLine.
        const bool logged = File->append("export-log.txt", text.data(), unsigned(text.size()));
        if (!logged)
            AfxMessageBox("Unable to create export log file!", MB_ICONWARNING);
        else if (!complete)
            AfxMessageBox(summary + "For details see the export-log.txt", MB_ICONWARNING);
        return logged;
    }

    const CSparkEditorCommandLineInfo& m_arguments;
    std::vector<CString> m_errors;        // for the report
    std::map<CString, CString> m_written; // targets, and the effects in them
    std::optional<CString> m_lastFolder;  // that was exported to
};

} // namespace

std::optional<int> PSE_runCommandLine(int argc, char** argv) {
    R_File::setArchiveHandling(0);
    CSparkEditorCommandLineInfo arguments;
    arguments.parse(argc, argv);
    // Help also sets stop, so it must be asked for first to end with 0.
    if (arguments.helpShown) return 0;
    if (!arguments.stop && !arguments.exportRequested) return {};

    Sys->ceaseVerbose(1);
    // What followed a wrong name was not read, so nothing is exported; the report tells why.
    if (arguments.stop) arguments.files.clear();
    // Errors that are not about a file name were only shown in a message box; there is nothing to
    // log for them.
    if (arguments.stop && arguments.errors.empty()) return 1;
    const R_FileDirectoryChange reportLiesHere(R_File::getStartupDirectory());
    return BatchExport(arguments).run() ? 0 : 1;
}
