/*
 * Lends one message reader to the editing, reading and checking of state machines. Editing and
 * checking a level reset it first, so that they start from definitions loaded anew, and later
 * questions about a wrong argument use the same ones. The dialog works on the session's machine,
 * and the one passed in stays as it is.
 */
#include "kavro/fsmeditor/FSMMsgEditorController.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/fsmeditor/FSMEditSession.h"
#include "kavro/fsmeditor/FSMEditorDlg.h"
#include "scenedoc/entities/LevelEntity.h"

KV_FSMMsgEditorController& KV_FSMMsgEditorController::instance() {
    static KV_FSMMsgEditorController controller;
    return controller;
}

E_FSM* KV_FSMMsgEditorController::editFSM(const E_FSM* fsm, std::vector<KV_FSMEditUndo::SRename>& renames) {
    if (!fsm) return nullptr;
    if (MFC_KavroApp* const app = MFC_KavroApp::getInstance()) app->updateSharedDatabase();
    m_reader.reset();
    KV_FSMEditSession session(*fsm, m_reader);
    // IDOK comes only after the last text has been stored. Otherwise `renames` is left untouched.
    if (MFC_FSMEditorDlg(session).DoModal() != IDOK) return nullptr;
    renames = session.getRenames();
    // From here on the caller has to delete the machine.
    return session.takeFSM().release();
}

bool KV_FSMMsgEditorController::lacksRecord(const E_FSM::Message& message, int badArgument) const {
    const auto& messages = m_reader.getMessages();
    const auto info = messages.find(message.m_name);
    // A negative index means that no single argument is to blame, and an unknown message has no
    // argument types to look up.
    if (badArgument < 0 || info == messages.end()) return false;
    const unsigned type =
        KV_getArgumentType(info->second, static_cast<std::size_t>(badArgument), message.m_arguments);
    return type == KV_ARG_TEXT || KV_findDatabaseType(type);
}

void KV_FSMMsgEditorController::validateFSMs(const KV_LevelEntity* root, ArgumentReplacementMap* invalidNames,
                                             CString& report) {
    // One reset serves the whole level. `root` must not be null.
    m_reader.reset();
    root->visitTree([&](const KV_LevelEntity* entity) {
        if (!entity->hasFSM()) return;
        const E_FSM& fsm = *entity->getFSM();
        for (const auto& [name, handler] : fsm.getHandlers())
            handler.forEachMessage([&, &handlerName = name](const E_FSM::Message& message) {
                int badArgument = -1;
                // With null for the message the reader fills nothing in, so checking leaves the
                // level alone.
                if (m_reader.read(fsm, handlerName, message.m_text.c_str(), nullptr, &badArgument)) return;
                const auto& messages = m_reader.getMessages();
                const auto info = messages.find(message.m_name);
                // The index operator adds the name with an empty replacement when it is new, and
                // keeps a replacement that is there already.
                if (SArgumentName wrong;
                    invalidNames && badArgument >= 0 && info != messages.end() &&
                    KV_getDatabaseName(info->second, static_cast<std::size_t>(badArgument),
                                       message.m_arguments, wrong))
                    (*invalidNames)[wrong];
                report.AppendFormat("INVALID MSG in %s, handler %s: %s\r\n",
                                    entity->generateQualifiedName().c_str(), handlerName.c_str(),
                                    message.m_text.c_str());
            });
    });
}
