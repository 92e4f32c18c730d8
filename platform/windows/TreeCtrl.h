#pragma once

#include "platform/windows/RowControl.h"

#include <list>

// Buttons and lines are those of the desktop.
inline constexpr DWORD TVS_HASBUTTONS = 0x0001, TVS_HASLINES = 0x0002, TVS_LINESATROOT = 0x0004,
                       TVS_EDITLABELS = 0x0008, TVS_DISABLEDRAGDROP = 0x0010, TVS_SHOWSELALWAYS = 0x0020,
                       TVS_FULLROWSELECT = 0x1000;
inline constexpr UINT TVIS_SELECTED = 0x0002, TVIS_DROPHILITED = 0x0008, TVIS_BOLD = 0x0010,
                      TVIS_EXPANDED = 0x0020, TVIS_STATEIMAGEMASK = 0xF000;
inline constexpr UINT TVE_COLLAPSE = 1, TVE_EXPAND = 2, TVE_TOGGLE = 3;
inline constexpr UINT TVHT_NOWHERE = 0x01, TVHT_ONITEMICON = 0x02, TVHT_ONITEMLABEL = 0x04,
                      TVHT_ONITEMINDENT = 0x08, TVHT_ONITEMBUTTON = 0x10, TVHT_ONITEMRIGHT = 0x20,
                      TVHT_ONITEMSTATEICON = 0x40,
                      TVHT_ONITEM = TVHT_ONITEMICON | TVHT_ONITEMLABEL | TVHT_ONITEMSTATEICON;

// An item, for as long as it is not deleted.
using HTREEITEM = struct TreeItem*;
inline const HTREEITEM TVI_ROOT = nullptr;
inline const HTREEITEM TVI_FIRST = reinterpret_cast<HTREEITEM>(-2),
                       TVI_LAST = reinterpret_cast<HTREEITEM>(-1);

inline constexpr UINT TVN_SELCHANGED = 0u - 402, TVN_GETDISPINFO = 0u - 403, TVN_ITEMEXPANDING = 0u - 405,
                      TVN_ITEMEXPANDED = 0u - 406, TVN_BEGINLABELEDIT = 0u - 410, TVN_ENDLABELEDIT = 0u - 411,
                      TVN_KEYDOWN = 0u - 412;

inline constexpr UINT TVIF_TEXT = 0x01, TVIF_IMAGE = 0x02, TVIF_SELECTEDIMAGE = 0x20;
struct TVITEM {
    UINT mask; // what is asked for
    HTREEITEM hItem;
    const char* pszText;
    int iImage, iSelectedImage;
    LPARAM lParam;
};
// TVN_SELCHANGED tells both items, TVN_ITEMEXPANDING and TVN_ITEMEXPANDED the new one and in `action` a TVE_
// value. The answer TRUE to TVN_ITEMEXPANDING keeps the item as it is.
struct NMTREEVIEW {
    NMHDR hdr;
    UINT action;
    TVITEM itemOld, itemNew;
};
// TVN_GETDISPINFO asks for a text or a picture. TVN_ENDLABELEDIT brings the new text, or null when the user
// gave up; the answer TRUE takes it over.
struct NMTVDISPINFO {
    NMHDR hdr;
    TVITEM item;
    CString text; // room for a text that the handler puts together, for pszText to point to
};
struct NMTVKEYDOWN {
    NMHDR hdr;
    WORD wVKey;
};

// A tree of items, of which one is selected: the caret.
class CTreeCtrl : public CRowControl {
    DECLARE_DYNAMIC(CTreeCtrl)

public:
    HTREEITEM InsertItem(const char* text, HTREEITEM parent = TVI_ROOT, HTREEITEM after = TVI_LAST);
    HTREEITEM InsertItem(const char* text, int image, int selectedImage, HTREEITEM parent = TVI_ROOT,
                         HTREEITEM after = TVI_LAST);
    BOOL DeleteItem(HTREEITEM item); // with all below it
    BOOL DeleteAllItems();
    int GetCount() const;

    // Null where there is none. The visible ones are those that a scroll bar reaches, none being folded away.
    HTREEITEM GetRootItem() const { return GetChildItem(TVI_ROOT); }
    HTREEITEM GetParentItem(HTREEITEM item) const;
    HTREEITEM GetChildItem(HTREEITEM item) const;
    HTREEITEM GetNextSiblingItem(HTREEITEM item) const;
    HTREEITEM GetPrevSiblingItem(HTREEITEM item) const;
    HTREEITEM GetFirstVisibleItem() const; // at the top of the window
    HTREEITEM GetNextVisibleItem(HTREEITEM item) const;
    HTREEITEM GetPrevVisibleItem(HTREEITEM item) const;
    int GetVisibleCount() const; // how many the window has room for
    BOOL ItemHasChildren(HTREEITEM item) const { return GetChildItem(item) != nullptr; }

    CString GetItemText(HTREEITEM item) const;
    BOOL SetItemText(HTREEITEM item, const char* text);
    BOOL SetItemImage(HTREEITEM item, int image, int selectedImage);
    UINT_PTR GetItemData(HTREEITEM item) const;
    BOOL SetItemData(HTREEITEM item, UINT_PTR data);
    UINT GetItemState(HTREEITEM item, UINT mask) const; // TVIS_
    BOOL SetItemState(HTREEITEM item, UINT state, UINT mask);

    HTREEITEM GetSelectedItem() const;
    BOOL SelectItem(HTREEITEM item);       // null: none
    BOOL SelectDropTarget(HTREEITEM item); // the one that is marked while something is dragged over it
    HTREEITEM GetDropHilightItem() const;

    BOOL Expand(HTREEITEM item, UINT action); // TVE_; without the notifications that the user's clicks bring
    BOOL EnsureVisible(HTREEITEM item);       // unfolds what it is in
    HTREEITEM HitTest(CPoint point, UINT* flags = nullptr) const;
    BOOL GetItemRect(HTREEITEM item, RECT* rect, BOOL textOnly) const;

    CEdit* EditLabel(HTREEITEM item);

    BOOL SortChildren(HTREEITEM item); // by text, whatever the letter case
    // `compare` gets the data of two items, and `sortData`.
    BOOL SortChildrenCB(HTREEITEM item, int (*compare)(LPARAM, LPARAM, LPARAM), LPARAM sortData);

protected:
    friend class TreeModel;
    friend class TreeView;

    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    void attached() override;
    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

    Identity identity(int row) const override;
    bool labelEditBegins(int row) override;
    void labelEditEnds(const std::optional<CString>& text) override;

private:
    void expandByUser(HTREEITEM item, bool expand);
    void selectionMoved(HTREEITEM from, HTREEITEM to);
    template <class Less> BOOL sort(HTREEITEM item, Less less);
};
