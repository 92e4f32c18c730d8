/*
 * Shows the handlers of a state machine as a tree of groups and lets the user add, rename and
 * remove states, custom events and timers. Each item below a group points to an Entry that holds
 * the handler's name; the visible text is made from the machine whenever the control asks for it.
 * Commands go through the edit session, and where they alter names or states, the message editor
 * must first store its text and is shown again afterwards. The tree is then brought in line item
 * by item, and changed() renews bold type and texts.
 */
#include "kavro/fsmeditor/FSMTreeCtrl.h"

#include "kavro/framework/TextDialogs.h"
#include "kavro/fsmeditor/TimerLengthValidator.h"
#include "platform/windows/Accelerators.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Menu.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Messages.h"
#include "platform/windows/Sound.h"

#include <algorithm>

using Name = E_FSM::Name;
using Rename = KV_FSMEditUndo::SRename;

// The notifications are reflected: the tree sends them to its parent, which hands them back, so
// the control handles its own labels and keys.
BEGIN_MESSAGE_MAP(MFC_FSMTreeCtrl, CTreeCtrl)
ON_NOTIFY_REFLECT(TVN_GETDISPINFO, &MFC_FSMTreeCtrl::OnGetDispInfo)
ON_NOTIFY_REFLECT(TVN_BEGINLABELEDIT, &MFC_FSMTreeCtrl::OnBeginLabelEdit)
ON_NOTIFY_REFLECT(TVN_ENDLABELEDIT, &MFC_FSMTreeCtrl::OnEndLabelEdit)
ON_NOTIFY_REFLECT(TVN_KEYDOWN, &MFC_FSMTreeCtrl::OnTreeKeyDown)
ON_WM_CONTEXTMENU()
ON_COMMAND_RANGE(MFC_FSMTreeCtrl::AddState, MFC_FSMTreeCtrl::AddTimer, &MFC_FSMTreeCtrl::OnAdd)
ON_COMMAND(MFC_FSMTreeCtrl::SetDefaultState, &MFC_FSMTreeCtrl::OnSetDefaultState)
ON_COMMAND(MFC_FSMTreeCtrl::ToggleTimerType, &MFC_FSMTreeCtrl::OnToggleTimerType)
ON_COMMAND(MFC_FSMTreeCtrl::ChangeTimerLength, &MFC_FSMTreeCtrl::OnChangeTimerLength)
END_MESSAGE_MAP()

static constexpr UINT treeKeys = 2043;

// The first handler of a state, custom event or timer.
static Name handlerOf(int kind, const Name& item) {
    const char* const event = kind == Rename::State         ? "FSM_Switch("
                              : kind == Rename::CustomEvent ? "FSM_Send("
                                                            : "OnStartTimer(";
    return event + item + ")";
}

// Builds the root, the groups and then one entry per handler of the machine. The groups must exist
// before add() is called, since it hangs items below them.
BOOL MFC_FSMTreeCtrl::Create(CWnd* parent, UINT id) {
    if (!CTreeCtrl::Create(WS_CHILD | WS_VISIBLE | WS_TABSTOP | WS_BORDER | TVS_HASBUTTONS | TVS_HASLINES |
                               TVS_LINESATROOT | TVS_EDITLABELS | TVS_SHOWSELALWAYS | TVS_FULLROWSELECT |
                               TVS_DISABLEDRAGDROP,
                           {}, parent, id))
        return FALSE;
    const HTREEITEM root = InsertItem("FSM Name");
    // In the order of the Group enum, which is the index both here and in m_groups; a new group
    // needs its title at the same place.
    static constexpr const char* titles[GroupCount] = {"Custom Events (FSM_Send)",
                                                       "States (FSM_Switch)",
                                                       "Timers",
                                                       "DO",
                                                       "AI",
                                                       "Trigger",
                                                       "Generic",
                                                       "Animation"};
    for (int group = 0; group < GroupCount; ++group) m_groups[group] = InsertItem(titles[group], root);
    for (const auto& [name, handler] : m_session.accessFSM().getHandlers()) add(name);
    changed();
    Expand(root, TVE_EXPAND);
    return TRUE;
}

// --- items

HTREEITEM MFC_FSMTreeCtrl::insert(const Entry& entry, HTREEITEM parent) {
    // The text is left to the callback, so message counts and timer lengths need no update here.
    // The entry lives in a list because the item keeps its address, and a list does not move its
    // elements when it grows.
    const HTREEITEM item = InsertItem(LPSTR_TEXTCALLBACK, parent);
    SetItemData(item, reinterpret_cast<UINT_PTR>(&m_entries.emplace_back(entry)));
    return item;
}

// Splits the handler's name and files it under its group. "OnStartTimer(Fuse)" has its bracket at
// 12 and 18 characters, so the event is "OnStartTimer" and the parameter the 18 - 12 - 2 = 4
// characters from 13 on, "Fuse". A name without a bracket serves whole as the parameter. For a
// timer the result is the item of the timer itself, not that of the handler below it.
HTREEITEM MFC_FSMTreeCtrl::add(const Name& handler) {
    // Without a bracket find() gives npos, which is cut to the length so that the next lines can
    // compare with it.
    const std::size_t bracket = std::min(handler.find('('), handler.size());
    const Name event = handler.substr(0, bracket);
    const Name parameter =
        bracket == handler.size() ? handler : handler.substr(bracket + 1, handler.size() - bracket - 2);
    const auto begins = [&](std::initializer_list<const char*> starts) {
        return std::ranges::any_of(starts, [&](const char* start) { return handler.starts_with(start); });
    };
    const Group group = begins({"DO_"})                          ? DynamicObjects
                        : begins({"FSM_Switch"})                 ? States
                        : begins({"FSM_Send"})                   ? CustomEvents
                        : begins({"OnStartTimer", "OnEndTimer"}) ? Timers
                        : begins({"Animation"})                  ? Animations
                        : begins({"T_"})                         ? Triggers
                        : begins({"OnDeath", "OnActivate", "OnLowHealth", "OnPlayerAttack", "OnUse"})
                            ? Characters
                            : Generic;
    // Outside the timers one handler is one item directly below its group.
    if (group != Timers) return insert({group, parameter, handler}, m_groups[group]);

    // Both handlers of a timer share one parent item. Whichever comes first creates it, with an
    // empty handler, and the other finds it by the timer's name.
    HTREEITEM timer = GetChildItem(m_groups[Timers]);
    while (timer && entryOf(timer)->name != parameter) timer = GetNextSiblingItem(timer);
    if (!timer) timer = insert({Timers, parameter, {}}, m_groups[Timers]);
    insert({Timers, event, handler}, timer);
    return timer;
}

// Groups and the root were inserted without item data, which reads as null here; callers use that
// to tell them from handlers.
const MFC_FSMTreeCtrl::Entry* MFC_FSMTreeCtrl::entryOf(HTREEITEM item) const {
    return reinterpret_cast<const Entry*>(GetItemData(item));
}

// Goes by the parent: only direct children of the three groups count. The two handlers below a
// timer have the timer as parent and so are not items that can be renamed or removed.
const MFC_FSMTreeCtrl::Entry* MFC_FSMTreeCtrl::selectedItem() const {
    const HTREEITEM parent = GetParentItem(GetSelectedItem());
    const bool isItem = parent && (parent == m_groups[States] || parent == m_groups[CustomEvents] ||
                                   parent == m_groups[Timers]);
    return isItem ? entryOf(GetSelectedItem()) : nullptr;
}

const MFC_FSMTreeCtrl::Entry* MFC_FSMTreeCtrl::selectedTimer() const {
    const Entry* const item = selectedItem();
    return item && item->group == Timers ? item : nullptr;
}

Name MFC_FSMTreeCtrl::getSelectedHandler() const {
    const Entry* const entry = entryOf(GetSelectedItem());
    return entry ? entry->handler : Name();
}

// Searches depth first and stops at the first match. If the handler is not in the tree, the
// selection stays as it was.
void MFC_FSMTreeCtrl::selectHandler(const Name& handler) {
    const auto search = [&](auto&& self, HTREEITEM parent) -> bool {
        for (HTREEITEM item = GetChildItem(parent); item; item = GetNextSiblingItem(item)) {
            const Entry* const entry = entryOf(item);
            // Timers have an empty handler and are passed over, so that an empty name does not
            // select one of them.
            if (entry && !entry->handler.empty() && entry->handler == handler) return SelectItem(item), true;
            if (self(self, item)) return true;
        }
        return false;
    };
    search(search, TVI_ROOT);
}

// To be called after each change of the machine that the tree shows. Bold marks the default state
// and the timers that loop; the bit is also cleared on the others, so the old default state loses
// it.
void MFC_FSMTreeCtrl::changed() {
    E_FSM& fsm = m_session.accessFSM();
    const auto embolden = [&](Group group, auto&& isBold) {
        for (HTREEITEM item = GetChildItem(m_groups[group]); item; item = GetNextSiblingItem(item))
            SetItemState(item, isBold(entryOf(item)->name) ? TVIS_BOLD : 0, TVIS_BOLD);
    };
    embolden(States, [&](const Name& state) { return state == fsm.getDefaultState(); });
    embolden(Timers, [&](const Name& timer) {
        const E_FSM::SFSMTimer* const data = fsm.getTimerData(timer);
        return data && data->looping;
    });
    // Painting asks for the callback texts again, which brings in new counts and lengths.
    Invalidate();
}

// A timer shows its length, as in "Fuse - 2.5s", and a handler its number of message lines, as in
// "Idle (3)". The empty handler of an entry is what tells a timer from the handlers below it.
void MFC_FSMTreeCtrl::OnGetDispInfo(NMHDR* header, LRESULT*) {
    auto& info = *reinterpret_cast<NMTVDISPINFO*>(header);
    const Entry* const entry = entryOf(info.item.hItem);
    // The control may also ask for things other than the text; those are left alone.
    if (!entry || !(info.item.mask & TVIF_TEXT)) return;
    E_FSM& fsm = m_session.accessFSM();
    if (const E_FSM::SFSMTimer* const timer =
            entry->handler.empty() ? fsm.getTimerData(entry->name) : nullptr)
        info.text.Format("%s - %.1fs", entry->name.c_str(), timer->duration);
    else if (const E_FSM::MessageHandler* const handler = fsm.getMessageHandler(entry->handler))
        info.text.Format("%s (%d)", entry->name.c_str(), handler->getNumMessageLines());
    info.item.pszText = info.text;
}

// --- names

void MFC_FSMTreeCtrl::OnBeginLabelEdit(NMHDR* header, LRESULT* result) {
    // A result other than zero forbids the edit. Only the selected item may be edited, so code
    // that starts an edit has to select the item first.
    const auto& info = *reinterpret_cast<const NMTVDISPINFO*>(header);
    *result = !selectedItem() || info.item.hItem != GetSelectedItem();
    // The label reads "Idle (3)", but only the name is to be edited, so the edit field gets the
    // bare name.
    if (!*result && GetEditControl()) GetEditControl()->SetWindowText(selectedItem()->name.c_str());
}

// Renames in the machine first and touches the tree only if that succeeded. After it the entry,
// its handlers and the editor have to take the new name, because they find their handlers in the
// machine by it.
void MFC_FSMTreeCtrl::OnEndLabelEdit(NMHDR* header, LRESULT* result) {
    const auto& info = *reinterpret_cast<const NMTVDISPINFO*>(header);
    *result = FALSE; // the text follows from the machine
    auto* const entry = const_cast<Entry*>(entryOf(info.item.hItem));
    // A null text means that the edit was cancelled. An unchanged name ends here too, without a
    // beep.
    if (!entry || !info.item.pszText || entry->name.c_str() == CString(info.item.pszText)) return;
    // The old name has to be a copy: the entry is overwritten below while its length is still
    // needed.
    const Name from = entry->name, to = CString(info.item.pszText).Trim().GetString();
    const int kind = entry->group == States         ? Rename::State
                     : entry->group == CustomEvents ? Rename::CustomEvent
                                                    : Rename::Timer;
    // The editor's text goes into the machine first, while its handler and headlines still have
    // the old names.
    if (!m_editor.storeText() || !m_session.rename(kind, from, to)) return MessageBeep();

    const Name shown = m_editor.getHandler();
    // Replaces the parameter only: in "OnStartTimer(Fuse)" the 4 characters from 13 on, so the
    // event and the closing bracket stay. If the editor was showing this handler, it moves on to
    // the new name.
    const auto follow = [&](Entry& each) {
        const Name old = each.handler;
        each.handler.replace(each.handler.find('(') + 1, from.size(), to);
        if (shown == old) m_editor.showHandler(each.handler);
    };
    entry->name = to;
    // A timer has no handler of its own; its two children carry the name in theirs.
    if (!entry->handler.empty()) follow(*entry);
    for (HTREEITEM child = GetChildItem(info.item.hItem); child; child = GetNextSiblingItem(child))
        follow(*const_cast<Entry*>(entryOf(child)));
    // The editor shows some other handler, but a renamed state may be one of its headlines, so its
    // text is made anew.
    if (m_editor.getHandler() == shown) m_editor.showAgain();
    changed();
}

// Works on the selected state, custom event or timer and does nothing for other items.
void MFC_FSMTreeCtrl::removeSelected() {
    const Entry* const entry = selectedItem();
    if (!entry) return;
    const HTREEITEM item = GetSelectedItem();
    const int kind = entry->group == States         ? Rename::State
                     : entry->group == CustomEvents ? Rename::CustomEvent
                                                    : Rename::Timer;
    // A timer's own handler is empty, so its two handlers are compared by their full names.
    const bool isShown = m_editor.getHandler() == entry->handler ||
                         m_editor.getHandler() == "OnStartTimer(" + entry->name + ")" ||
                         m_editor.getHandler() == "OnEndTimer(" + entry->name + ")";
    // Text of a handler that is about to go need not be stored, and mistakes in it must not
    // prevent the removal. Any other text is stored first, and if that fails nothing is removed.
    if ((!isShown && !m_editor.storeText()) || !m_session.remove(kind, entry->name)) return MessageBeep();
    m_editor.showAgain(); // with one state less, or not at all
    // The selection goes to the group before the item is deleted; otherwise the control would
    // choose a neighbour itself.
    SelectItem(GetParentItem(item));
    DeleteItem(item);
    changed();
}

void MFC_FSMTreeCtrl::OnTreeKeyDown(NMHDR* header, LRESULT*) {
    if (reinterpret_cast<const NMTVKEYDOWN*>(header)->wVKey == VK_DELETE) removeSelected();
}

// --- commands

BOOL MFC_FSMTreeCtrl::PreTranslateMessage(MSG* message) {
    return TranslateAccelerator(this, LoadAccelerators(treeKeys), message) ||
           CTreeCtrl::PreTranslateMessage(message);
}

// The point is in screen coordinates, as the menu needs it; only the hit test wants it relative to
// the window. A right click does not select by itself, so the item below the pointer is selected
// first and the commands apply to it.
void MFC_FSMTreeCtrl::OnContextMenu(CWnd*, CPoint point) {
    CPoint inside = point;
    ScreenToClient(&inside);
    if (const HTREEITEM item = HitTest(inside)) SelectItem(item);
    const HTREEITEM selected = GetSelectedItem();
    // True for the group itself and its direct children. On one of the two handlers below a timer,
    // adding a timer is therefore greyed.
    const auto isIn = [&](Group group) {
        return selected && (selected == m_groups[group] || GetParentItem(selected) == m_groups[group]);
    };
    const bool isState = selectedItem() && selectedItem()->group == States;
    const struct {
        const char* text;
        Command command;
        bool isEnabled;
    } lines[] = {
        {"Add Custom Event Handler", AddCustomEvent, isIn(CustomEvents)},
        {"Add State Specific Handler", AddState, isIn(States)},
        {"Set as Default State", SetDefaultState, isState},
        {"Add FSM Timer", AddTimer, isIn(Timers)},
        {"Toggle Timer Type (once / again and again(BOLD))\tT", ToggleTimerType, selectedTimer() != nullptr},
        {"Change Timer Length\tL", ChangeTimerLength, selectedTimer() != nullptr}};
    CMenu menu;
    menu.CreatePopupMenu();
    for (const auto& line : lines)
        menu.AppendMenu(MF_STRING | (line.isEnabled ? MF_ENABLED : MF_GRAYED), line.command, line.text);
    menu.TrackPopupMenu(TPM_RIGHTBUTTON, point.x, point.y, this);
}

// Stores the editor's text, lets the session add the item, then shows it and opens its label for a
// name. An empty name from the session means that nothing was added.
void MFC_FSMTreeCtrl::OnAdd(UINT command) {
    const int kind = command == AddState         ? Rename::State
                     : command == AddCustomEvent ? Rename::CustomEvent
                                                 : Rename::Timer;
    const Name name = m_editor.storeText() ? m_session.add(kind) : Name();
    if (name.empty()) return MessageBeep();
    const HTREEITEM item = add(handlerOf(kind, name));
    // This lands below the timer that the line before has created, so the item kept for the edit
    // stays the right one.
    if (kind == Rename::Timer) add("OnEndTimer(" + name + ")");
    m_editor.showAgain(); // with the new state
    changed();
    EnsureVisible(item);
    // Has to precede EditLabel, because OnBeginLabelEdit turns down an item that is not selected.
    SelectItem(item);
    EditLabel(item);
}

void MFC_FSMTreeCtrl::OnSetDefaultState() {
    if (const Entry* const state = selectedItem(); state && state->group == States)
        m_session.accessFSM().setDefaultState(state->name);
    changed();
}

// Flips the flag directly in the machine's timer data; changed() then shows it as bold or plain.
void MFC_FSMTreeCtrl::OnToggleTimerType() {
    if (const Entry* const timer = selectedTimer()) {
        bool& loops = m_session.accessFSM().getTimerData(timer->name)->looping;
        loops = !loops;
    }
    changed();
}

void MFC_FSMTreeCtrl::OnChangeTimerLength() {
    const Entry* const timer = selectedTimer();
    if (!timer) return;
    // A reference into the machine's data: it supplies the number shown in the dialog and takes
    // the new one on OK. On cancel the length stays as it was.
    float& duration = m_session.accessFSM().getTimerData(timer->name)->duration;
    MFC_TimerLengthValidator validator;
    MFC_TextInputDlg dialog("Add timer", "Enter timer length in seconds", numberText(duration), &validator,
                            this);
    if (dialog.DoModal() == IDOK) duration = static_cast<float>(typedNumber(dialog.getText()));
    changed();
}
