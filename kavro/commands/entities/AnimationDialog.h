#pragma once

#include "kavro/commands/entities/MeshListDialog.h"
#include "scenedoc/fsm/FSM.h"

class KV_ChangeAnimationsUndo;
class KV_MeshAnimation;

// The animations of a dynamic mesh. Its state machine has a handler for each of them, and the messages of the
// whole level follow when one is renamed or deleted.
class MFC_AnimationDlg : public MFC_MeshListDlg {
    DECLARE_MESSAGE_MAP()

public:
    // Before the first change it makes the undo record, which is the caller's.
    MFC_AnimationDlg(KV_LevelEntity* entity, KV_ChangeAnimationsUndo*& undo, CWnd* parent = nullptr);
    static void addTemplate(); // for the start of the program

    // What the user has closed it for, and the animation that is meant.
    enum Next { Nothing, Play, EditPosition, EditRotation };
    Next getNext() const { return m_next; }
    KV_MeshAnimation* getChosen() const;

protected:
    BOOL OnInitDialog() override;
    void fillList() override;

    void onAdd();
    void onDelete();
    void onRename();
    void onKeyframes();
    void onLength();
    void onMessages() {} // they are edited with the rest of the state machine
    void onPositionGraph() { closeFor(EditPosition); }
    void onRotationGraph() { closeFor(EditRotation); }
    void onDoubleClick(NMHDR*, LRESULT*) { closeFor(Play); }

private:
    void ensureUndo();
    E_FSM::Name getSelected() const; // empty without one
    void createHandler(const E_FSM::Name& animation) const;
    void closeFor(Next next);

    static inline Place s_lastPlace;
    KV_ChangeAnimationsUndo*& m_undo;
    Next m_next = Nothing;
    E_FSM::Name m_chosen;
};
