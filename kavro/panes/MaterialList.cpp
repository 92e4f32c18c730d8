/*
 * Fills a list control from the category that the controller has as current, and keeps its
 * selection and names in step with the document. show() puts the materials in order by name in
 * m_materials and makes as many rows as there are materials; the control then asks for a row's
 * text and picture through OnGetDisplayInfo(). The user's selection goes back to the controller
 * through OnItemChanged(), which m_isUpdating silences while show() itself changes rows. Clicks,
 * menus and focus are handed to the pane, and a new label runs through rename() as an edit with an
 * undo step.
 */
#include "kavro/panes/MaterialList.h"

#include "kavro/edits/MaterialController.h"
#include "kavro/edits/MaterialStep.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/framework/EditStep.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/panes/MaterialView.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>
#include <unordered_set>

BEGIN_MESSAGE_MAP(MFC_MaterialList, CListCtrl)
ON_NOTIFY_REFLECT(LVN_GETDISPINFO, &MFC_MaterialList::OnGetDisplayInfo)
ON_NOTIFY_REFLECT(LVN_ITEMCHANGED, &MFC_MaterialList::OnItemChanged)
ON_NOTIFY_REFLECT(LVN_BEGINLABELEDIT, &MFC_MaterialList::OnBeginLabelEdit)
ON_NOTIFY_REFLECT(LVN_ENDLABELEDIT, &MFC_MaterialList::OnEndLabelEdit)
ON_NOTIFY_REFLECT(NM_DBLCLK, &MFC_MaterialList::OnDoubleClick)
ON_WM_RBUTTONDOWN()
ON_WM_CONTEXTMENU()
ON_WM_SETFOCUS()
ON_WM_KILLFOCUS()
END_MESSAGE_MAP()

// --------------------------------------------------------------------------------------------------- showing

static void setPicture(CImageList& list, const G_Image& picture) {
    // The QImage borrows the pixels and does not copy them, so picture has to live for as long as
    // the bitmap is in use here. The first call adds the picture and later ones replace it, which
    // keeps the list at index 0.
    CBitmap bitmap;
    bitmap.image = QImage(reinterpret_cast<const uchar*>(picture.getPixels()), picture.getWidth(),
                          picture.getHeight(), QImage::Format_RGB32);
    if (list.GetImageCount() == 0)
        list.Add(&bitmap);
    else
        list.Replace(0, &bitmap);
}

void MFC_MaterialList::PreSubclassWindow() {
    CListCtrl::PreSubclassWindow();
    m_icon.Create(32, 32);
    m_thumbnail.Create(64, 64);
    SetImageList(&m_icon, LVSIL_SMALL);
    SetImageList(&m_thumbnail, LVSIL_NORMAL);
}

void MFC_MaterialList::showThumbnails(bool thumbnails) {
    ModifyStyle(thumbnails ? LVS_REPORT : 0, thumbnails ? 0 : LVS_REPORT);
    EnsureVisible(GetNextItem(-1, LVNI_SELECTED));
}

// Rows and materials can differ in number while show() is between its assignment and its loops:
// with five rows and three materials, row 4 gives null.
KV_Material* MFC_MaterialList::materialAt(int row) const {
    return row >= 0 && row < static_cast<int>(m_materials.size())
               ? m_materials[static_cast<std::size_t>(row)].get()
               : nullptr;
}

static bool standsBefore(const KV_Material* a, const KV_Material* b) {
    return a->name().CompareNoCase(b->name()) < 0;
}

// Most changes of a level have nothing to do with materials.
bool MFC_MaterialList::isUpToDate(const KV_MaterialsCategory& category) const {
    const auto isHere = [&](const KV_Material* material) {
        return material && material->getParent() == &category;
    };
    // The same number of rows, with a living material of this category in each, means the same
    // set. The order of the tests matters: standsBefore() would read through null if a dead
    // material had not ended the test before it. A new name that keeps the order passes, since its
    // text is asked for again.
    return static_cast<int>(m_materials.size()) == category.numMaterials() &&
           std::ranges::all_of(m_materials, isHere) && std::ranges::is_sorted(m_materials, standsBefore);
}

// Rows ask for texts and pictures when they are seen, so only their number has to be right.
void MFC_MaterialList::show(KV_MaterialController* controller) {
    const KV_MaterialsCategory* const category = controller ? controller->getCurrentCategory() : nullptr;
    m_isUpdating = true;
    if (!category || !isUpToDate(*category)) {
        KV_MaterialList materials = category ? category->accessList() : KV_MaterialList();
        materials.sort(standsBefore);
        // Selection sticks to row numbers, not to materials, so it is cleared before the rows get
        // other ones; -1 stands for all rows.
        SetItemState(-1, 0, LVIS_SELECTED);
        m_materials.assign(materials.begin(), materials.end());
        const int count = static_cast<int>(materials.size());
        while (GetItemCount() > count) DeleteItem(GetItemCount() - 1);
        while (GetItemCount() < count) InsertItem(GetItemCount(), LPSTR_TEXTCALLBACK);
    }
    if (controller) showSelection(*controller);
    m_isUpdating = false;
    Invalidate(FALSE);
}

void MFC_MaterialList::showSelection(KV_MaterialController& controller) {
    std::unordered_set<const KV_Material*> selected;
    for (KV_MatIterator at = controller.getSelectedMaterials(); !at.end(); ++at) selected.insert(*at);
    std::vector<int> wanted, shown;
    for (int row = 0; row != GetItemCount(); ++row)
        if (selected.count(materialAt(row))) wanted.push_back(row);
    for (int row = -1; (row = GetNextItem(row, LVNI_SELECTED)) >= 0;) shown.push_back(row);
    // Both lists run upwards by row, so equal lists mean equal selections. Leaving here keeps the
    // scroll position and the focused row as the user left them.
    if (wanted == shown) return;
    SetItemState(-1, 0, LVIS_SELECTED);
    for (int row : wanted) SetItemState(row, LVIS_SELECTED, LVIS_SELECTED);
    if (wanted.empty()) return;
    SetItemState(wanted.front(), LVIS_FOCUSED, LVIS_FOCUSED);
    EnsureVisible(wanted.front());
}

void MFC_MaterialList::OnGetDisplayInfo(NMHDR* header, LRESULT* result) {
    *result = 0;
    auto& info = *reinterpret_cast<NMLVDISPINFO*>(header);
    const KV_Material* const material = materialAt(info.item.iItem);
    if (!material) return;
    if (info.item.mask & LVIF_TEXT) {
        // pszText is only a pointer, so the text is kept in the notification, which lasts longer
        // than this handler.
        info.text = material->name();
        info.item.pszText = info.text;
    }
    if (info.item.mask & LVIF_IMAGE) {
        if (showsThumbnails())
            setPicture(m_thumbnail, *material->getThumbnail());
        else
            setPicture(m_icon, *material->getIcon());
        info.item.iImage = 0;
    }
}

// ---------------------------------------------------------------------------------------------------- events

void MFC_MaterialList::OnItemChanged(NMHDR* header, LRESULT* result) {
    *result = 0;
    const auto& change = *reinterpret_cast<const NMLISTVIEW*>(header);
    KV_MaterialController* const controller = m_view.getController();
    KV_Material* const material = materialAt(change.iItem);
    if (m_isUpdating || !controller || !material) return;
    if (change.uNewState & LVIS_SELECTED)
        controller->selectMaterial(material);
    else
        controller->deselectMaterial(material);
}

void MFC_MaterialList::OnDoubleClick(NMHDR* header, LRESULT* result) {
    *result = 0;
    CPoint place = reinterpret_cast<const NMLISTVIEW*>(header)->ptAction;
    ClientToScreen(&place);
    m_view.sendEvent(KV_EVENT_MATERIAL_DOUBLE_CLICK, 0, place);
}

void MFC_MaterialList::OnRButtonDown(UINT, CPoint point) {
    SetFocus();
    const int row = HitTest(point);
    // A right click inside the selection keeps it, so that the menu can serve several materials.
    // On another row it leaves only that row, and OnItemChanged() tells the controller before the
    // menu is asked for.
    if (row >= 0 && !GetItemState(row, LVIS_SELECTED)) {
        SetItemState(-1, 0, LVIS_SELECTED);
        SetItemState(row, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    }
}

void MFC_MaterialList::OnContextMenu(CWnd*, CPoint point) {
    m_view.sendEvent(KV_EVENT_MATERIAL_MENU, 0, point);
}

void MFC_MaterialList::OnSetFocus(CWnd* other) {
    CListCtrl::OnSetFocus(other);
    m_view.onFocus(true);
}

void MFC_MaterialList::OnKillFocus(CWnd* other) {
    CListCtrl::OnKillFocus(other);
    m_view.onFocus(false);
}

// -------------------------------------------------------------------------------------------------- renaming

static void rename(KV_Material& material, const CString& name) {
    if (name == material.name()) return;
    // A holder that is the material itself is no clash. getParent() must not be null here, which
    // OnEndLabelEdit() has tested.
    const KV_Material* const holder = material.getParent()->get(name);
    if (name.IsEmpty() || (holder && holder != &material)) {
        AfxMessageBox(name.IsEmpty() ? "Material name cannot be empty"
                                     : "Material name already exists in the category");
        return;
    }
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_runEdit(document, true, [&] {
        KV_MaterialStep step;
        if (!step.begin({&material}, nullptr)) return;
        // The undo step is given the material alone, so it has to be made while the old name is
        // still in place.
        document->getUndoStack()->push(R_new<KV_ChangeMaterialNameUndo>(&material));
        material.editName() = name;
        step.end();
    });
}

// A result other than zero forbids the editing, here for a row whose material has died.
void MFC_MaterialList::OnBeginLabelEdit(NMHDR* header, LRESULT* result) {
    *result = !materialAt(reinterpret_cast<const NMLVDISPINFO*>(header)->item.iItem);
}

// The row goes on asking for its text, so the new one is never taken over here.
void MFC_MaterialList::OnEndLabelEdit(NMHDR* header, LRESULT* result) {
    *result = FALSE;
    const LVITEM& edited = reinterpret_cast<const NMLVDISPINFO*>(header)->item;
    KV_Material* const material = materialAt(edited.iItem);
    if (edited.pszText && material && material->getParent()) rename(*material, CString(edited.pszText));
}
