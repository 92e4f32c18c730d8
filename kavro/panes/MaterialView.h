#pragma once

#include "kavro/framework/KavroView.h"
#include "kavro/panes/MaterialList.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/Rect.h"
#include "platform/windows/SizingControlBar.h"

class KV_Command;

// The pane with the materials of a level: one category, and a field to choose it. Pictures that are dropped
// on it become materials, and a level gives its own.
class MFC_MaterialView : public CSizingControlBarCF, public KV_KavroView {
    DECLARE_MESSAGE_MAP()

public:
    MFC_MaterialView() : m_list(*this) {}
    ~MFC_MaterialView() override;
    static MFC_MaterialView* getInstance(); // of the main frame, or null

    int getViewKind() const override { return KV_MATERIAL_VIEW; }
    void executeViewCommand(unsigned id) override { sendEvent(id, 0, {}); }
    void attachDocument(MFC_KavroDoc* document) override;

    MFC_MaterialList& accessList() { return m_list; }
    CComboBox& accessCategories() { return m_categories; }
    KV_MaterialController* getController() const; // null without a document
    void refresh();
    void showThumbnails(bool thumbnails); // for the next start too

    void sendEvent(unsigned id, unsigned flags, CPoint screenPoint); // runs what the mode binds to it
    void onFocus(bool hasFocus);

protected:
    int OnCreate(CREATESTRUCT* create);
    void OnSize(UINT type, int width, int height);
    void OnChooseCategory();
    void OnDropFiles(HDROP files);

private:
    void showCategories();

    CComboBox m_categories;
    MFC_MaterialList m_list;
};

// Makes a material of each picture, in the category that the pane shows. What cannot be loaded is left out,
// and the user is told. False when there is nothing new.
bool KV_addMaterialsFromPictures(const std::vector<CString>& files, KV_Command* label);
