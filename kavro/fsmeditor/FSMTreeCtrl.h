#pragma once

#include "kavro/fsmeditor/FSMMessageEditor.h"
#include "platform/windows/TreeCtrl.h"

#include <array>
#include <list>

// The handlers of a state machine by their kinds, with the commands that add, change and remove them.
class MFC_FSMTreeCtrl : public CTreeCtrl {
    DECLARE_MESSAGE_MAP()

public:
    enum Command : UINT {
        AddState = 32801,
        AddCustomEvent = 32802,
        AddTimer = 32803,
        SetDefaultState = 32804,
        ToggleTimerType = 32805,
        ChangeTimerLength = 32806
    };

    MFC_FSMTreeCtrl(KV_FSMEditSession& session, MFC_FSMMessageEditor& editor)
        : m_session(session), m_editor(editor) {}
    BOOL Create(CWnd* parent, UINT id); // filled
    E_FSM::Name getSelectedHandler() const;
    void selectHandler(const E_FSM::Name& handler);

protected:
    BOOL PreTranslateMessage(MSG* message) override;
    void OnGetDispInfo(NMHDR* header, LRESULT* result);
    void OnBeginLabelEdit(NMHDR* header, LRESULT* result);
    void OnEndLabelEdit(NMHDR* header, LRESULT* result);
    void OnTreeKeyDown(NMHDR* header, LRESULT* result);
    void OnContextMenu(CWnd* window, CPoint point);
    void OnAdd(UINT command);
    void OnSetDefaultState();
    void OnToggleTimerType();
    void OnChangeTimerLength();

private:
    enum Group {
        CustomEvents,
        States,
        Timers,
        DynamicObjects,
        Characters,
        Triggers,
        Generic,
        Animations,
        GroupCount
    };
    struct Entry {
        Group group;
        E_FSM::Name name;    // of the state, custom event, timer or what else the handler is for
        E_FSM::Name handler; // empty for a timer, which has two below it
    };

    HTREEITEM add(const E_FSM::Name& handler);
    HTREEITEM insert(const Entry& entry, HTREEITEM parent);
    const Entry* entryOf(HTREEITEM item) const; // null for groups
    // The selected state, custom event or timer; null when it is none.
    const Entry* selectedItem() const;
    const Entry* selectedTimer() const;
    void changed(); // of the machine: bold items, texts and the editor follow
    void removeSelected();

    KV_FSMEditSession& m_session;
    MFC_FSMMessageEditor& m_editor;
    std::list<Entry> m_entries; // items point to them
    std::array<HTREEITEM, GroupCount> m_groups{};
};
