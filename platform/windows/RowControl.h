#pragma once

#include "platform/windows/DrawItem.h"
#include "platform/windows/Edit.h"

#include <optional>

class CImageList;
class RowView;

// Custom drawing. The parent (or the control itself, with ON_NOTIFY_REFLECT) gets NM_CUSTOMDRAW before a list
// or tree paints, and once for each visible row when it answers CDRF_NOTIFYITEMDRAW. There it may change the
// colours. A selected row keeps those of the selection unless CDIS_SELECTED is taken out of its state.
inline constexpr UINT NM_DBLCLK = 0u - 3, NM_SETFOCUS = 0u - 7, NM_CUSTOMDRAW = 0u - 12;
inline constexpr UINT CDDS_PREPAINT = 0x00001, CDDS_ITEMPREPAINT = 0x10001;
inline constexpr LRESULT CDRF_DODEFAULT = 0x00, CDRF_NOTIFYITEMDRAW = 0x20;
inline constexpr UINT CDIS_SELECTED = 0x0001, CDIS_FOCUS = 0x0010;
struct NMCUSTOMDRAW {
    NMHDR hdr;
    UINT dwDrawStage; // CDDS_
    RECT rc;
    UINT_PTR dwItemSpec; // the row of a list, the HTREEITEM of a tree
    UINT uItemState;     // CDIS_
    LPARAM lItemlParam;  // the item's data
};
struct NMLVCUSTOMDRAW {
    NMCUSTOMDRAW nmcd;
    COLORREF clrText, clrTextBk;
};
using NMTVCUSTOMDRAW = NMLVCUSTOMDRAW;

// Stands for a text or picture that is asked for when its row is seen.
inline const char* const LPSTR_TEXTCALLBACK = reinterpret_cast<const char*>(-1);
inline constexpr int I_IMAGECALLBACK = -1;

inline constexpr int LVSIL_NORMAL = 0, LVSIL_SMALL = 1, LVSIL_STATE = 2, TVSIL_NORMAL = 0, TVSIL_STATE = 2;
// State images are counted from 1; 0 is none.
constexpr UINT INDEXTOSTATEIMAGEMASK(UINT index) { return index << 12; }

// WM_VSCROLL with one of these scrolls by a row.
inline constexpr UINT SB_LINEUP = 0, SB_LINEDOWN = 1;

// What lists and trees have in common. Only the rows that can be seen are asked for their texts, so that
// 100,000 of them are no burden.
class CRowControl : public CControl {
    DECLARE_DYNAMIC(CRowControl)

public:
    // The pictures must live as long as the control. Returns those from before.
    CImageList* SetImageList(CImageList* images, int which);

    void SetBkColor(COLORREF color);
    void SetTextColor(COLORREF color);
    COLORREF GetTextColor() const;

    // The field in which a label is being edited, or null.
    CEdit* GetEditControl() { return m_labelEdit.GetSafeHwnd() ? &m_labelEdit : nullptr; }

protected:
    friend class RowView;
    friend class RowDelegate;

    // Of a row, for custom drawing.
    struct Identity {
        UINT_PTR item;
        LPARAM data;
    };
    virtual Identity identity(int row) const = 0;
    virtual void drawItself(DRAWITEMSTRUCT&) {}

    LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;
    std::optional<CPoint> menuPlace() override; // at the row with the keyboard, which comes into sight

    // A label is about to be edited, in m_labelEdit; FALSE refuses it. Its end comes with the new text, or
    // without one when the user gave up.
    virtual bool labelEditBegins(int row) = 0;
    virtual void labelEditEnds(const std::optional<CString>& text) = 0;
    bool editLabel(int row);
    void stopLabelEdit(); // without a word: the row goes

    RowView* view() const;

    CEdit m_labelEdit;
};
