#pragma once

#include "platform/windows/RowControl.h"

inline constexpr DWORD LVS_ICON = 0x0000, LVS_REPORT = 0x0001, LVS_SINGLESEL = 0x0004,
                       LVS_SHOWSELALWAYS = 0x0008, LVS_SORTASCENDING = 0x0010, LVS_EDITLABELS = 0x0200,
                       LVS_OWNERDRAWFIXED = 0x0400, LVS_NOCOLUMNHEADER = 0x4000;
inline constexpr DWORD LVS_EX_GRIDLINES = 0x01, LVS_EX_FULLROWSELECT = 0x20; // rows are always selected whole
inline constexpr int LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2;
inline constexpr UINT LVIS_FOCUSED = 0x0001, LVIS_SELECTED = 0x0002, LVIS_STATEIMAGEMASK = 0xF000;
inline constexpr int LVNI_ALL = 0, LVNI_FOCUSED = 1, LVNI_SELECTED = 2;

inline constexpr UINT LVN_ITEMCHANGED = 0u - 101, LVN_COLUMNCLICK = 0u - 108, LVN_BEGINLABELEDIT = 0u - 105,
                      LVN_ENDLABELEDIT = 0u - 106, LVN_GETDISPINFO = 0u - 150;

// LVN_ITEMCHANGED tells what became selected or not, LVN_COLUMNCLICK a column (iItem is -1), NM_DBLCLK both.
struct NMLISTVIEW {
    NMHDR hdr;
    int iItem, iSubItem;
    UINT uNewState, uOldState; // LVIS_SELECTED
    POINT ptAction;
};

inline constexpr UINT LVIF_TEXT = 1, LVIF_IMAGE = 2, LVIF_PARAM = 4;
struct LVITEM {
    UINT mask; // what is asked for
    int iItem, iSubItem;
    const char* pszText;
    int iImage;
    LPARAM lParam;
};
// LVN_GETDISPINFO asks for a text or a picture. LVN_ENDLABELEDIT brings the new text, or null when the user
// gave up; the answer TRUE takes it over.
struct NMLVDISPINFO {
    NMHDR hdr;
    LVITEM item;
    CString text; // room for a text that the handler puts together, for pszText to point to
};

// A table of texts: rows that can be selected, columns that can be dragged. Without LVS_REPORT it shows the
// pictures of LVSIL_NORMAL with their names; ModifyStyle changes between the two.
class CListCtrl : public CRowControl {
    DECLARE_DYNAMIC(CListCtrl)

public:
    DWORD SetExtendedStyle(DWORD style); // the one before

    int InsertColumn(int column, const char* heading, int format = LVCFMT_LEFT, int width = -1);
    int GetColumnWidth(int column) const;
    BOOL SetColumnWidth(int column, int width);
    void SetMinColumnWidth(int width); // that the user can drag to

    int GetItemCount() const;
    // The row's index, where the order puts it with LVS_SORTASCENDING.
    int InsertItem(int row, const char* text, int image = I_IMAGECALLBACK);
    BOOL DeleteItem(int row);
    BOOL DeleteAllItems();
    CString GetItemText(int row, int column) const;
    BOOL SetItemText(int row, int column, const char* text);
    UINT_PTR GetItemData(int row) const;
    BOOL SetItemData(int row, UINT_PTR data);

    UINT GetItemState(int row, UINT mask) const; // LVIS_
    BOOL SetItemState(int row, UINT state, UINT mask);
    int GetNextItem(int after, int flags) const; // LVNI_; -1 when there is none
    int GetSelectedCount() const;

    // `compare` gets the data of two rows, and `sortData`.
    BOOL SortItems(int (*compare)(LPARAM, LPARAM, LPARAM), LPARAM sortData);

    int GetTopIndex() const;
    int GetCountPerPage() const;
    BOOL EnsureVisible(int row, BOOL partialOK = FALSE);
    BOOL Scroll(CSize pixels);
    int HitTest(CPoint point) const; // -1 beside the rows
    BOOL GetItemRect(int row, RECT* rect) const;
    BOOL GetSubItemRect(int row, int column, RECT* rect) const;

    CEdit* EditLabel(int row);

    // Paints a row of a list with LVS_OWNERDRAWFIXED.
    virtual void DrawItem(DRAWITEMSTRUCT*) {}

protected:
    friend class ListModel;

    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    void attached() override;
    void styleChanged(DWORD old) override;

    Identity identity(int row) const override;
    void drawItself(DRAWITEMSTRUCT& row) override { DrawItem(&row); }
    bool labelEditBegins(int row) override;
    void labelEditEnds(const std::optional<CString>& text) override;
};
