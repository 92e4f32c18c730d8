#pragma once

#include "kavro/commands/prefabs/PrefabList.h"
#include "platform/windows/Dialog.h"
#include "platform/windows/ListCtrl.h"

#include <string>
#include <vector>

// Lists the prefab files of the level with what they cost. The user chooses some of them, adds others, and
// can mark or delete all instances of one.
class MFC_PrefabManagerDlg : public CDialog {
    DECLARE_MESSAGE_MAP()

public:
    using PrefabInfo = KV_PrefabInfo;

    explicit MFC_PrefabManagerDlg(bool multiSelect, const std::string* preselectedPath = nullptr,
                                  CWnd* parent = nullptr);

    // What was chosen with OK.
    int getSelectedCount() const { return static_cast<int>(m_selectedPaths.size()); }
    void getSelectedPath(int index, std::string& path) const {
        path = m_selectedPaths.at(std::size_t(index));
    }

protected:
    void DoDataExchange(CDataExchange* exchange) override;
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnAdd();
    void OnDelete();
    void OnLocate();
    void OnColumnClick(NMHDR* header, LRESULT* result);
    void OnSize(UINT type, int width, int height);
    void OnDestroy();

private:
    const PrefabInfo& infoOf(int row) const;
    CString textOf(const PrefabInfo& info, int column) const;
    int addRow(const PrefabInfo& info);
    int rowOf(const PrefabInfo& info) const; // which is in the list
    void fillList();
    void selectRow(int row);
    void sort();
    void showFirst(int flags); // LVNI_
    void collectSelectedPaths();
    void deleteInstances();

    static int s_sortKey;                            // a column, counted from 1; below 0 downwards
    static std::vector<std::string> s_lastSelection; // confirmed with OK

    CListCtrl m_list;
    bool m_multiSelect;
    std::string m_preselectPath; // empty for none
    std::vector<std::string> m_selectedPaths;
    KV_PrefabList m_prefabs;
};

void KV_addPrefabManagerDialog(); // its template, for the start of the program
