/*
 * Writes two reports about state machines: a text with the messages sent when animations begin and
 * end, and an XML dump of what contains a searched string, with a web page made from it. Both
 * cover the selection, or the whole level when nothing is selected. The public functions only fill
 * a stream; the commands choose the paths, write the files and open the result. Failures are told
 * to the user where they happen.
 */
#include "kavro/document/FSMDumpCommands.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/TextDialogs.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Process.h"
#include "platform/webpages/WebPage.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/fsm/FSM.h"

#include <set>
#include <sstream>

using Entities = std::vector<const KV_LevelEntity*>;

// Keeps only entities that have a state machine, so callers may follow getFSM without asking
// again.
static Entities entitiesWithMachines(const KV_Document& document, bool selected) {
    Entities entities;
    const auto add = [&](const KV_LevelEntity* entity) {
        if (entity->hasFSM()) entities.push_back(entity);
    };
    if (selected)
        for (const KV_LevelEntity* entity : document.getSelection()->getEntities()) add(entity);
    else
        document.getLevel()->visitTree(add);
    return entities;
}

// --- messages of animations

static void writeAnimation(std::ostream& os, const E_FSM::Name& name, const E_FSM::MessageHandler& handler) {
    // The fixed list sets the order in the report. Events without messages are left out.
    for (const char* event : {"Enter1st", "Enter2nd", "Leave1st"}) {
        const auto found = handler.sendOnState.find(event);
        if (found == handler.sendOnState.end() || found->second.empty()) continue;
        // A stream does not treat percent signs as printf does, so both of them reach the file.
        os << "%%  " << event << ": Animation(" << name.c_str() << ")\n";
        for (const E_FSM::Message& message : found->second) os << "\t%%  " << message.m_text.c_str() << "\n";
    }
}

void writeAnimationMessages(std::ostream& os, const KV_Document& document) {
    for (const KV_LevelEntity* entity :
         entitiesWithMachines(document, document.getSelection()->getCount() > 0)) {
        // The map sorts the animations by name, whatever order the handlers have.
        std::map<E_FSM::Name, const E_FSM::MessageHandler*> animations;
        for (const auto& [name, handler] : entity->getFSM()->getHandlers()) {
            if (name.find("Animation(") == E_FSM::Name::npos) continue;
            const std::size_t start = name.find('(') + 1, end = name.rfind(')');
            // The name runs from the first opening bracket to the last closing one, so
            // "Animation(Walk(2))" gives "Walk(2)". Without a closing bracket it is empty.
            animations[end == E_FSM::Name::npos ? "" : name.substr(start, end - start)] = &handler;
        }
        if (animations.empty()) continue;
        os << "=============== FSM ===============\n"
           << KV_HierarchyUtils::getFullyQualifiedName(entity) << "\n";
        for (const auto& [name, handler] : animations) writeAnimation(os, name, *handler);
    }
}

// --- XML

void writeMachinesAsXML(std::ostream& os, const KV_Document& document, const char* levelPath,
                        const char* searched) {
    // The stylesheet is named without a folder, so it must lie beside the XML under just this
    // name; KV_DumpFSMsCommand puts it there. The path is escaped because a quote or an ampersand
    // in it would break the attribute.
    os << "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\n"
          "<?xml-stylesheet type=\"text/xsl\" href=\"fsm_stylesheet.xsl\"?>\n"
          "<level filename=\""
       << E_FSM::escapeXML(levelPath) << "\">\n";
    const KV_Selection& selection = *document.getSelection();
    const bool selectedOnly = selection.getCount() > 0;
    for (const KV_LevelEntity* entity : entitiesWithMachines(document, selectedOnly))
        entity->getFSM()->dumpXML(os, searched);
    // With a selection there is a second pass over the whole level. The others hand the selected
    // set to dumpXML, and those already written are skipped, so no machine appears twice.
    if (selectedOnly) { // what others send about them
        const std::set<const KV_LevelEntity*> selected(selection.getEntities().begin(),
                                                       selection.getEntities().end());
        for (const KV_LevelEntity* entity : entitiesWithMachines(document, false))
            if (!selected.count(entity)) entity->getFSM()->dumpXML(os, searched, &selected);
    }
    os << "</level>\n";
}

// --- the commands

// Beside the program, or among their own data for users who may not write there.
static std::string reportPath(const char* fileName) { return platform::writableFolder() + "/" + fileName; }

// Something nearly always is, and what is missing in a report looks as if it were not in the level.
static void tellOfSelection(const KV_Document& document) {
    if (document.getSelection()->getCount() > 0)
        KV_OutputWindowController::instance().print(
            "The report is about what is selected alone. Escape in the tree clears the selection.");
}

static bool write(const std::string& path, const std::string& text) {
    platform::ReplacingFile file;
    // Each step runs only if the one before succeeded, so a text that was written in part is never
    // committed.
    const bool written = file.openPath(path) && file.write(text.data(), text.size()) && file.commit();
    if (!written) AfxMessageBox(("Couldn't write " + path + ": " + platform::lastError()).c_str());
    return written;
}

static void writeAndOpen(const std::string& path, const std::string& text) {
    // Opens only what was written; after a failed write the user has been told already and gets no
    // second message.
    if (write(path, text) && !platform::openWithDesktop(path))
        AfxMessageBox(("Couldn't open " + path + ": " + platform::lastError()).c_str());
}

// Without an active document the command is off, and execute relies on that.
bool KV_DumpFSMDataCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_DumpFSMDataCommand::execute(KV_CommandParams*) {
    std::ostringstream text;
    tellOfSelection(*MFC_KavroDoc::getActiveLevelDocument());
    writeAnimationMessages(text, *MFC_KavroDoc::getActiveLevelDocument());
    // Without this an empty file would open, and nobody could tell whether the report had failed.
    if (text.str().empty())
        text << "Here would stand what the state machines of the level, or of what is selected, send when\n"
                "animations begin and end: at Enter1st, Enter2nd and Leave1st. They send nothing then.\n";
    writeAndOpen(reportPath("fsm_data.txt"), text.str());
    return KV_DONE;
}

bool KV_DumpFSMsCommand::canExecute() { return MFC_KavroDoc::getActive(); }

KV_CommandResult KV_DumpFSMsCommand::execute(KV_CommandParams*) {
    MFC_TextInputDlg dialog("Dump FSMs Containing String", "Search String");
    // Giving up here ends the command before any file is touched.
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    std::ostringstream text;
    tellOfSelection(*document.getDocument());
    writeMachinesAsXML(text, *document.getDocument(), platform::shownName(document.GetPathName()).c_str(),
                       dialog.getText());
    const std::string xml = reportPath("fsm_dump.xml"), stylesheet = reportPath("fsm_stylesheet.xsl");
    // The message has come from write, and without the XML neither stylesheet nor page is made.
    if (!write(xml, text.str())) return KV_DONE;
    // The stylesheet lies beside the program; browsers look for it beside the text.
    const std::string folder = platform::programFolder();
    // If the program's folder can be written to, both paths are the same and there is nothing to
    // copy.
    if (const std::string own = folder + "/fsm_stylesheet.xsl"; own != stylesheet)
        platform::copyFile(own, stylesheet);
    // The page is made from the text in memory and the program's folder, not from the files just
    // written. If that fails, the XML remains and the message says where it is.
    if (const std::optional<std::string> page = platform::makeWebPage(text.str(), folder))
        writeAndOpen(reportPath("fsm_dump.html"), *page);
    else
        AfxMessageBox(("Couldn't make a page of " + xml + " with " + stylesheet).c_str());
    return KV_DONE;
}
