#include "kavro/commands/lighting/RenderLightingCommand.h"

#include "bedrock/MemoryFile.h"
#include "kavro/commands/lighting/DispatchService.h"
#include "kavro/commands/lighting/ServerSelectionDlg.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "lighting/serverkit/ShareFiles.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/windows/App.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>
#include <filesystem>

using KV_HierarchyUtils::isRoom;

namespace {

void tell(const char* format, const std::string& name) {
    CString text;
    text.Format(format, platform::shownName(name).c_str());
    AfxMessageBox(text);
}

// For the length of a scope.
class AllRoomsSelected {
public:
    explicit AllRoomsSelected(MFC_KavroDoc& document)
        : m_selection(*document.accessSelection()), m_before(m_selection) {
        m_selection.clear();
        for (KV_LevelEntity* entity : document.accessLevel()->getTopLevelChildren())
            if (isRoom(entity)) m_selection.add(entity);
    }
    ~AllRoomsSelected() { m_selection = m_before; }
    AllRoomsSelected(const AllRoomsSelected&) = delete;
    AllRoomsSelected& operator=(const AllRoomsSelected&) = delete;

private:
    KV_Selection& m_selection;
    const KV_Selection m_before;
};

// Whoever answers at the server's port names a folder on this machine: the designer looks at it once.
// Each server of a machine has a share of its own.
bool isShareConfirmed(const std::string& server, unsigned port, const std::string& share) {
    CWinApp& app = *AfxGetApp();
    constexpr const char* section = "BNC Server Shares";
    const std::string name = server + ":" + std::to_string(port);
    if (app.GetProfileString(section, name.c_str()) == share.c_str()) return true;
    CString text;
    text.Format("Server '%s' takes levels from the folder '%s'. Is that its share?", server.c_str(),
                platform::shownName(share).c_str());
    if (AfxMessageBox(text, MB_YESNO | MB_ICONQUESTION) != IDYES) return false;
    app.WriteProfileString(section, name.c_str(), share.c_str());
    return true;
}

// The file is complete when this returns. The servers find the level's own name in that of the copy. Empty
// when there is none.
std::string writeCopy(MFC_KavroDoc& document, const std::string& share, bool allRooms) {
    // Others who send levels may leave links in the share, but not under a name that nobody can foresee.
    const std::string copy =
        GI::levelCopyName(GI::unusedNameInShare(share, "SCENE"), document.GetPathName().GetString());
    try {
        R_MemoryFile file(0x80000, copy.c_str());
        std::optional<AllRoomsSelected> selected;
        if (allRooms) selected.emplace(document);
        document.getDocument()->save(file);
        file.destruct();
        // The server is another user, also for those who keep their own files to themselves.
        using std::filesystem::perms;
        std::error_code ignored;
        std::filesystem::permissions(
            platform::diskPath(copy), perms::group_read | perms::others_read,
            std::filesystem::perm_options::add | std::filesystem::perm_options::nofollow, ignored);
        return copy;
    } catch (const R_MemoryFileException_UnableToOpenFileForWrite*) {
        tell("Couldn't create temp file for transfer in server share '%s'\n", share);
    } catch (const R_Exception* error) {
        AfxMessageBox(error->getErrorMessage());
    }
    return {};
}

} // namespace

bool sendLevelToLightingServer(MFC_KavroDoc& document, const std::string& server, unsigned port,
                               bool allRooms) {
    const CWaitCursor wait;
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    output.print(("Trying to connect to " + server + "..").c_str());
    KV_DispatchService service(server, port);
    if (!service.connectToServer()) return false;
    const std::string share = service.askForShare();
    if (share.empty() || !isShareConfirmed(server, port, share)) return false;
    if (!document.getDocument()->getNewerParts().empty())
        output.warning(
            "A newer editor has saved this level. The lit one will lack what that has added to it.");
    const std::string copy = writeCopy(document, share, allRooms);
    if (copy.empty()) return false;
    const std::string result = GI::resultName(share, copy, "_done"); // a small level may soon be there
    if (!service.announce(copy, document.GetTitle().GetString())) {
        platform::removeFile(copy);
        return false;
    }
    // Others may take the name until then, as a level does that was sent before.
    output.print("Level sent successfully. The lit level will be " + platform::shownName(result) +
                 ", or the next free number behind it.");
    if (const std::string page = service.getPageAddress(); !page.empty())
        output.print("How far it is: " + page);
    return true;
}

bool KV_RenderLightingCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return false;
    return m_mode == Level || m_mode == LevelToVolumeServer ||
           std::ranges::any_of(document->accessSelection()->getEntities(), isRoom);
}

KV_CommandResult KV_RenderLightingCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    if (document.GetPathName().IsEmpty()) {
        AfxMessageBox("Cannot send an unsaved document!");
        return KV_NOT_EXECUTED;
    }
    const bool allRooms = m_mode == Level || m_mode == LevelToVolumeServer;
    std::string obstacle;
    if (!KV_HierarchyUtils::canExportLevelOrSelection(document.getDocument(), !allRooms, obstacle)) {
        for (const std::string& line :
             KV_HierarchyUtils::describeEntitiesWithoutRoom(document.getDocument(), !allRooms))
            KV_OutputWindowController::instance().warning(line.c_str());
        AfxMessageBox(obstacle.c_str());
        return KV_NOT_EXECUTED;
    }
    const std::string server = MFC_ServerSelectionDlg::selectServer();
    if (server.empty()) return KV_NOT_EXECUTED;
    const bool toVolumeServer = m_mode == LevelToVolumeServer || m_mode == SelectionToVolumeServer;
    return sendLevelToLightingServer(document, server, toVolumeServer ? 10001 : 10000, allRooms)
               ? KV_DONE
               : KV_NOT_EXECUTED;
}
