/*
 * Keeps track of the mode the designer is in and runs commands through it. There is one main mode,
 * and above it a stack of sub modes, each with the interrupted mode as its parent; ids are looked
 * up from the top of that stack downwards. start() enters the default mode, so modes are added
 * before it. executeCommand() is the way from an id to a result: it finds the command, asks
 * whether it can run, executes it and closes the step in the document.
 */
#include "kavro/framework/ModeMgr.h"

#include "bedrock/System.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/EscapeManager.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/MainModes.h"
#include "kavro/framework/SceneView.h"

#include <algorithm>

KV_ModeMgr& KV_ModeMgr::instance() {
    static KV_ModeMgr manager;
    return manager;
}

KV_ModeMgr::KV_ModeMgr() : m_nullItem(R_new<KV_CommandItem>(R_new<KV_NullCommand>())) {
    m_nullItem->addReference();
    KV_EscapeManager::instance(); // modes sign off there when they go
}

KV_ModeMgr::~KV_ModeMgr() {
    for (KV_Mode* mode : m_owned) R_delete(mode);
    m_nullItem->removeReference();
}

// With `own` the destructor deletes the mode, so it may be handed over that way only once. Of
// several defaults the last one counts, and only when start() is called.
void KV_ModeMgr::addMode(KV_Mode* mode, bool setDefault, bool own) {
    if (!mode) return;
    if (own) m_owned.push_back(mode);
    if (setDefault) m_default = mode;
}

void KV_ModeMgr::start() { setMainMode(m_default); }

void KV_ModeMgr::addObserver(KV_ModeObserver* observer) {
    if (observer) m_observers.push_back(observer);
}

void KV_ModeMgr::removeObserver(KV_ModeObserver* observer) { std::erase(m_observers, observer); }

void KV_ModeMgr::notifyObservers(int reason) {
    // Goes through a copy, so an observer may add or remove observers while it is told. One
    // removed meanwhile is still called in this round and must live until its end.
    for (KV_ModeObserver* observer : std::vector(m_observers)) observer->modeChanged(reason);
}

void KV_ModeMgr::setMainMode(KV_Mode* mode) {
    if (!mode) return;
    while (isSubModeActive()) exitSubMode();
    // By now the sub modes have been left, the innermost first. The new mode is made current
    // before its enter(), and observers hear of it after that. Choosing the main mode that is
    // already active leaves and enters it again.
    if (m_current) m_current->leave();
    m_current = m_main = mode;
    mode->enter();
    notifyObservers(0);
}

// The interrupted mode gets no leave(), and no enter() when it comes back. From main mode A
// through B to C the stack holds A and B, and C asks B first for what it does not bind.
void KV_ModeMgr::enterSubMode(KV_Mode* mode) {
    m_interrupted.push_back(m_current);
    mode->setParent(m_current);
    m_current = mode;
    mode->enter();
}

void KV_ModeMgr::exitSubMode() {
    if (!isSubModeActive()) return;
    KV_Mode* const left = m_current;
    // The change comes before leave(), so whatever the mode does while leaving finds the earlier
    // one as the current.
    m_current = m_interrupted.back();
    m_interrupted.pop_back();
    left->leave();
    // Null when the mode that is current again does not handle the mouse.
    m_mouseHandler = dynamic_cast<KV_MouseHandler*>(m_current);
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    // An autosave that came due during the tool is made up for. It is posted, not called, so that
    // it runs from the message loop and not in the middle of leaving.
    if (frame && frame->isAutosaveDeferred()) frame->PostMessage(WM_TIMER, MFC_MainFrame::AutosaveTimer);
}

const KV_MainMode* KV_ModeMgr::mainMode(const KV_Mode* mode) const {
    return dynamic_cast<const KV_MainMode*>(mode);
}

// Defines two tests for each kind. In a sub mode that is no main mode itself, started from Polygon
// Mode, isMainPolygonMode() is true and isCurrentPolygonMode() is false.
#define TESTS(KIND)                                                                                          \
    bool KV_ModeMgr::isCurrent##KIND##Mode() const {                                                         \
        const KV_MainMode* const mode = mainMode(m_current);                                                 \
        return mode && mode->getKind() == KV_MainMode::KIND;                                                 \
    }                                                                                                        \
    bool KV_ModeMgr::isMain##KIND##Mode() const {                                                            \
        const KV_MainMode* const mode = mainMode(m_main);                                                    \
        return mode && mode->getKind() == KV_MainMode::KIND;                                                 \
    }
TESTS(Build)
TESTS(Object)
TESTS(Polygon)
TESTS(Texture)
TESTS(Portal)
TESTS(Grid)
#undef TESTS

KV_CommandItem* KV_ModeMgr::findItem(unsigned id) const {
    return m_current ? m_current->findItem(id, false) : nullptr;
}

// An id that nobody binds yields the null item's command, so callers need no separate path for it.
// Null comes back when there is no mode yet.
KV_Command* KV_ModeMgr::findCommand(unsigned id, bool restricted) const {
    if (!m_current) return nullptr;
    KV_CommandItem* const item = m_current->findItem(id, restricted);
    return (item ? item : m_nullItem)->getCommand();
}

static void redrawSceneViews(MFC_KavroDoc& document) {
    for (POSITION position = document.GetFirstViewPosition(); position;)
        if (auto* const view = dynamic_cast<MFC_SceneView*>(document.GetNextView(position)))
            view->InvalidateRect(nullptr, FALSE);
}

KV_CommandResult KV_ModeMgr::executeCommand(unsigned id, KV_CommandParams* params, bool restricted) {
    // A change of the level forgets what was picked, but the mouse may still be over something.
    MFC_KavroDoc* const edited = MFC_KavroDoc::getActive();
    if (edited && !edited->getActivePick().isAlive()) edited->clearActive(false);
    if (edited && !edited->getActiveEntity()) edited->pickActiveElement();
    KV_Command* const command = findCommand(id, restricted);
    if (!command) return KV_NOT_EXECUTED;
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (!command->canExecute()) {
        // An empty reason leaves the status bar as it is, so a command may also refuse without a
        // word.
        if (const char* const reason = command->getRefusal(); frame && *reason) frame->showRefusal(reason);
        return KV_NOT_EXECUTED;
    }
    if (frame) frame->showRefusal("");

    // Stands in for missing parameters, so that execute() gets a valid pointer in any case.
    KV_CommandParams none;
    KV_CommandResult result;
    // It may close the document, or end the tool that it belongs to.
    command->addReference();
    // Gives the reference back on every way out, an exception included. The command is still asked
    // for its name and its wishes after execute().
    const std::unique_ptr<KV_Command, void (*)(KV_Command*)> kept(
        command, [](KV_Command* c) { c->removeReference(); });
    KV_UndoStack* const undoStack = edited ? edited->getUndoStack() : nullptr;
    // Compared with the number after the command, it shows whether an undo step was recorded,
    // whatever the result says: 41 before and 42 after means a change.
    const std::uint64_t newestStep = undoStack ? undoStack->getLastNumber() : 0;
    try {
        result = command->execute(params ? params : &none);
    } catch (...) {
        // The command may have closed the document before it threw, so the old pointer is only
        // compared until it proves to be the active one. What was changed up to then is marked and
        // its step ended before the exception goes on.
        if (edited && edited == MFC_KavroDoc::getActive()) {
            if (undoStack->getLastNumber() != newestStep) edited->markChanged();
            edited->endStep(true);
        }
        throw;
    }
    Sys->verbose("Executed %s(%d) nID=%d\n", static_cast<const char*>(command->getName()),
                 static_cast<int>(command->getId()), static_cast<int>(id));

    // Fetched again, since the command may have opened or closed a document.
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) {
        if (result == KV_DOCUMENT_CHANGED) document->markChanged();
        const bool isLevelChanged =
            result == KV_DOCUMENT_CHANGED || document->getUndoStack()->getLastNumber() != newestStep;
        // True only after a change by a command that does not ask to keep the pick.
        document->endStep(isLevelChanged && !command->keepsPick());
        redrawSceneViews(*document);
        if (!command->keepsUndoHistory()) document->getUndoStack()->clear();
    }
    return result;
}

KV_CommandResult KV_ModeMgr::executeCommand(const char* className, KV_CommandParams* params) {
    // An id of 0 means that the name is not bound.
    const unsigned id = KV_CommandsMgr::instance().findIdByName(className);
    if (id) return executeCommand(id, params, false);
    Sys->verbose("Command table: nobody has bound \"%s\"\n", className);
    return KV_NOT_EXECUTED;
}
