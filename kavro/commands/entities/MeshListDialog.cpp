/*
 * Keeps a list control filled from one mesh for the dialogs derived from it, which supply the rows
 * through fillList() and a Place that outlives the window. Opening fills the list and selects row
 * 0; after a change refill() builds it anew and finds the row by its text.
 */
#include "kavro/commands/entities/MeshListDialog.h"

#include "kavro/framework/KavroDoc.h"
#include "platform/windows/MessageMap.h"
#include "scenedoc/animation/AnimationInterface.h"
#include "scenedoc/entities/LevelEntity.h"

#include <cstring>

BEGIN_MESSAGE_MAP(MFC_MeshListDlg, CDialog)
ON_WM_DESTROY()
END_MESSAGE_MAP()

MFC_MeshListDlg::MFC_MeshListDlg(UINT id, int listId, KV_LevelEntity* entity, Place& lastPlace, CWnd* parent)
    : CDialog(id, parent), m_entity(entity), m_animated(dynamic_cast<KV_AnimationInterface&>(*entity)),
      m_listId(listId), m_lastPlace(lastPlace) {}

BOOL MFC_MeshListDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    list().SetExtendedStyle(LVS_EX_FULLROWSELECT | LVS_EX_GRIDLINES);
    fillList();
    // Both start at -1, which means that no place is remembered yet; the window then stays where
    // it was created.
    if (m_lastPlace.x >= 0 && m_lastPlace.y >= 0)
        SetWindowPos(nullptr, m_lastPlace.x, m_lastPlace.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    if (!list().GetItemCount()) return TRUE;
    selectRow(0);
    // FALSE tells Windows that the focus is already set, so it stays on the list that selectRow()
    // gave it to.
    return FALSE;
}

void MFC_MeshListDlg::OnDestroy() {
    CRect place;
    GetWindowRect(place);
    m_lastPlace = {place.left, place.top};
    CDialog::OnDestroy();
}

CListCtrl& MFC_MeshListDlg::list() const { return dynamic_cast<CListCtrl&>(*GetDlgItem(m_listId)); }

int MFC_MeshListDlg::getSelectedRow() const { return list().GetNextItem(-1, LVNI_SELECTED); }

void MFC_MeshListDlg::selectRow(int row) {
    list().SetFocus();
    list().SetItemState(row, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    list().EnsureVisible(row);
}

void MFC_MeshListDlg::refill(const char* selected) {
    list().DeleteAllItems();
    fillList();
    for (int row = 0; row < list().GetItemCount(); ++row)
        if (std::strcmp(list().GetItemText(row, 0), selected) == 0) return selectRow(row);
}

void MFC_MeshListDlg::redrawViews() { MFC_KavroDoc::getActive()->UpdateAllViews(nullptr); }
