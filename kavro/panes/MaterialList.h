#pragma once

#include "platform/windows/ImageList.h"
#include "platform/windows/ListCtrl.h"
#include "scenedoc/materials/Material.h"

#include <vector>

class KV_MaterialController;
class KV_MaterialsCategory;
class MFC_MaterialView;

// The materials of one category with their pictures, as a list or as thumbnails. What is selected here is
// what the document's controller has as selected.
class MFC_MaterialList : public CListCtrl {
    DECLARE_MESSAGE_MAP()

public:
    explicit MFC_MaterialList(MFC_MaterialView& view) : m_view(view) {}

    void showThumbnails(bool thumbnails);
    bool showsThumbnails() const { return !(GetStyle() & LVS_REPORT); }
    void show(KV_MaterialController* controller); // null: nothing
    KV_Material* materialAt(int row) const;       // null when it has died

protected:
    void PreSubclassWindow() override;
    void OnGetDisplayInfo(NMHDR* header, LRESULT* result);
    void OnItemChanged(NMHDR* header, LRESULT* result);
    void OnBeginLabelEdit(NMHDR* header, LRESULT* result);
    void OnEndLabelEdit(NMHDR* header, LRESULT* result);
    void OnDoubleClick(NMHDR* header, LRESULT* result);
    void OnRButtonDown(UINT flags, CPoint point);
    void OnContextMenu(CWnd* window, CPoint point);
    void OnSetFocus(CWnd* other);
    void OnKillFocus(CWnd* other);

private:
    bool isUpToDate(const KV_MaterialsCategory& category) const;
    void showSelection(KV_MaterialController& controller);

    MFC_MaterialView& m_view;
    std::vector<KV_Reference<KV_Material>> m_materials; // by row
    CImageList m_icon, m_thumbnail; // each holds one picture, that of the row which is being painted
    bool m_isUpdating = false;
};
