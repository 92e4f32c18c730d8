/*
 * Edits a copy of a state machine and keeps a record of the names that changed, so that the rest
 * of the level can follow later. States, custom events and timers share the same code, which
 * reaches the machine through a table of member pointers. Names born in the session are kept apart
 * in m_added, as nobody outside can refer to them; for older ones m_renames leads from the name
 * the level knows to the present one. Once takeFSM() has handed the copy over, the other methods
 * have no machine to work on.
 */
#include "kavro/fsmeditor/FSMEditSession.h"

#include "bedrock/System.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <unordered_map>

using Rename = KV_FSMEditUndo::SRename;

// What differs between the kinds, so that adding, removing and renaming are written once. The test
// made by refersTo finds messages that mention one of the names.
struct KV_FSMEditSession::ItemKind {
    const char* baseName;
    bool (E_FSM::*has)(const Name&) const;
    void (E_FSM::*remove)(Name);
    bool (E_FSM::*rename)(Name, Name);
    KV_MessageTest (*refersTo)(const KV_LevelEntity*, const E_FSM::Names&);
    const char* question;
};

// Knows states, custom events and timers. Whatever is neither of the first two is taken for a
// timer, so Rename::Animation must not be passed.
const KV_FSMEditSession::ItemKind& KV_FSMEditSession::kindOf(int kind) {
    static const ItemKind state{
        "state_",
        &E_FSM::hasState,
        &E_FSM::deleteState,
        &E_FSM::renameState,
        FSMPred_EntityStateReferenced,
        "This state (%s) is being referred to by other FSMs! Do you really want to delete it?"};
    static const ItemKind customEvent{
        "custom_event_",
        &E_FSM::hasCustomEvent,
        &E_FSM::deleteCustomEvent,
        &E_FSM::renameCustomEvent,
        FSMPred_EntityCustomEventReferenced,
        "This custom event (%s) is being referred to by other FSMs! Do you really want to delete it?"};
    static const ItemKind timer{
        "timer_",
        &E_FSM::hasTimer,
        &E_FSM::deleteTimer,
        &E_FSM::renameTimer,
        FSMPred_EntityTimerReferenced,
        "This timer (%s) is being referred to by other FSMs! Do you really want to delete it?"};
    return kind == Rename::State ? state : kind == Rename::CustomEvent ? customEvent : timer;
}

KV_FSMEditSession::KV_FSMEditSession(const E_FSM& fsm, KV_MessageReader& reader)
    : m_fsm(std::make_unique<E_FSM>(fsm)), m_reader(reader) {
    // An animation that the editor has not made may lack its handler.
    const auto* const mesh = dynamic_cast<const KV_AnimationInterface*>(fsm.getParent());
    // The handlers are created in the copy, and the machine that was passed in stays as it is.
    if (!mesh || !mesh->getAnimations()) return;
    for (const auto& [name, animation] : *mesh->getAnimations())
        m_fsm->createMessageHandler("Animation(" + name + ")");
}

// --- items

bool KV_FSMEditSession::mayUserAdd(int kind) const {
    return kind == Rename::State         ? m_fsm->userCanAddStates()
           : kind == Rename::CustomEvent ? m_fsm->userCanAddCustomStrings()
                                         : true;
}

// What the prefab file brings with it is changed there, while the prefab is open.
bool KV_FSMEditSession::isOfPrefab(const Name& name) const {
    const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(m_fsm->getParent());
    return prefab && !prefab->isEditable() && name.starts_with("pre_");
}

// Other machines still use the name from before the session, so the caller has to pass the old
// name of a renamed item. The owner is left out, because remove() deletes its messages itself.
bool KV_FSMEditSession::isReferredElsewhere(int kind, const Name& name) const {
    const KV_LevelEntity* const owner = m_fsm->getParent();
    if (!owner->getDocument()) return false;
    const E_FSM::Names names{name};
    const KV_MessageTest refers = kindOf(kind).refersTo(owner, names);
    for (KV_ConstPreIterator i = owner->getDocument()->getLevel()->createConstIterator(); !i.end(); ++i)
        if (*i != owner && (*i)->hasFSM() && (*i)->getFSM()->anyMessage(refers)) return true;
    return false;
}

// Searches by the present name. Deleted items have an empty one and are therefore not found again.
Rename* KV_FSMEditSession::findRename(int kind, const Name& newName) {
    for (Rename& rename : m_renames)
        if (rename.kind == kind && rename.newName == newName) return &rename;
    return nullptr;
}

KV_FSMEditSession::Name KV_FSMEditSession::add(int kind) {
    if (!mayUserAdd(kind)) return {};
    Name name;
    int number = 0;
    // Counts up from 0 to the first free name: with state_0 and state_1 taken, the new one is
    // state_2.
    do name = kindOf(kind).baseName + Name(std::to_string(number++).c_str());
    while ((m_fsm.get()->*kindOf(kind).has)(name));
    if (kind == Rename::State) m_fsm->addState(name);
    if (kind == Rename::CustomEvent) m_fsm->addCustomEvent(name);
    if (kind == Rename::Timer) m_fsm->addTimer(name, false, 3);
    m_added.emplace(kind, name);
    return name;
}

bool KV_FSMEditSession::remove(int kind, const Name& name) {
    const ItemKind& item = kindOf(kind);
    if (isOfPrefab(name) || !(m_fsm.get()->*item.has)(name)) return false;
    // An item from this session goes without question or record. For an older one the question
    // comes before the first change, so that No leaves everything as it was. If A had become B,
    // the search is for A, and the entry from A to B then says that A was deleted.
    if (!m_added.count({kind, name})) {
        Rename* const renamed = findRename(kind, name);
        if (isReferredElsewhere(kind, renamed ? renamed->oldName : name) &&
            AfxMessageBox(R_STR(item.question, name.c_str()), MB_YESNO | MB_ICONQUESTION) != IDYES)
            return false;
        if (renamed)
            renamed->newName.clear();
        else
            m_renames.push_back({m_fsm->getParent(), name, {}, kind});
    }
    m_added.erase({kind, name});
    // A copy of its own, which stays valid for the search below even if name refers to a string in
    // the machine that the removal destroys.
    const E_FSM::Names names{name};
    (m_fsm.get()->*item.remove)(*names.begin());
    m_fsm->ensureDefaultState();
    // References from the machine's own messages are not asked about; those messages go together
    // with the item.
    deleteMatchingMessages(*m_fsm, item.refersTo(m_fsm->getParent(), names), nullptr);
    return true;
}

bool KV_FSMEditSession::rename(int kind, const Name& from, const Name& to) {
    if (to.empty() || !mayUserAdd(kind) || isOfPrefab(from)) return false;
    const bool belongsToPrefab = dynamic_cast<const KV_LevelEntityPrefab*>(m_fsm->getParent());
    // Inside a prefab the prefix marks what its file brings along, and isOfPrefab() relies on it,
    // so such a name may change only behind the prefix.
    if (belongsToPrefab && from.starts_with("pre_") && !to.starts_with("pre_")) return false;
    if (!(m_fsm.get()->*kindOf(kind).rename)(from, to)) return false;
    // The record is touched only after the machine has accepted the name. A new item just changes
    // its name in m_added. An older one keeps a single entry from first to last: A to B and then B
    // to C leaves A to C.
    if (m_added.erase({kind, from}))
        m_added.emplace(kind, to);
    else if (Rename* const renamed = findRename(kind, from))
        renamed->newName = to;
    else
        m_renames.push_back({m_fsm->getParent(), from, to, kind});
    return true;
}

// --- text

bool KV_FSMEditSession::storeText(const Name& name, const KV_HandlerText& shown, const CString& text) {
    // Works in two passes: first all lines are read into new lists, then the lists are put into
    // the handler. A line that cannot be read ends the first pass, with the handler still
    // unchanged.
    E_FSM::MessageHandler* const handler = m_fsm->accessMessageHandler(name);
    std::vector<std::vector<CString>> lines;
    if (!handler || !shown.read(text, lines)) return false;
    std::vector<E_FSM::Messages> lists;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        // Points at the messages still in the handler, which is another reason not to replace its
        // lists before the copies are made. Of several messages with the same text the last one is
        // found.
        std::unordered_map<std::string, const E_FSM::Message*> before;
        if (const E_FSM::Messages* const list = KV_HandlerText::findList(*handler, shown.getSections()[i]))
            for (const E_FSM::Message& message : *list) before[message.m_text.c_str()] = &message;
        E_FSM::Messages& list = lists.emplace_back();
        for (const CString& line : lines[i]) {
            E_FSM::Message message;
            if (!m_reader.read(*m_fsm, name, line, &message)) return false;
            // A line that nobody has touched keeps all that its message knows.
            const auto same = before.find(line.GetString());
            // Equal text is not enough, since the same line may now be read with another target.
            // Then the freshly read message is taken.
            const bool isSame = same != before.end() && same->second->m_pTarget == message.m_pTarget;
            list.push_back(isSame ? *same->second : std::move(message));
        }
    }
    for (std::size_t i = 0; i < lists.size(); ++i)
        KV_HandlerText::setList(*handler, shown.getSections()[i], std::move(lists[i]));
    return true;
}
