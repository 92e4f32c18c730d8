#pragma once

#include "platform/windows/Dialog.h"
#include "platform/windows/ListCtrl.h"

class KV_AnimationInterface;
class KV_LevelEntity;

// What one dynamic mesh has, in a list by name with buttons beside it. The window opens where it was closed
// last.
class MFC_MeshListDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

protected:
    struct Place {
        int x = -1, y = -1;
    };
    MFC_MeshListDlg(UINT id, int listId, KV_LevelEntity* entity, Place& lastPlace, CWnd* parent);

    BOOL OnInitDialog() override; // fills the list
    void OnDestroy();

    virtual void fillList() = 0;
    CListCtrl& list() const;
    int getSelectedRow() const; // -1 when there is none
    void selectRow(int row);
    void refill(const char* selected); // and selects the row of that name
    static void redrawViews();

    KV_LevelEntity* const m_entity;
    KV_AnimationInterface& m_animated; // the same

private:
    int m_listId;
    Place& m_lastPlace;
};
