/*
 * Puts a combo box for the category above the list of materials and ties both to the active
 * document. The controller calls refresh() through onRefresh, which attachDocument() sets and the
 * destructor clears; refresh() then fills the list and the box from what the controller has as
 * current. A choice in the box goes to the controller first and is shown from there. Clicks and
 * menus that the list reports leave through sendEvent() for the command bound to them. Dropped
 * pictures and the insert command meet in KV_addMaterialsFromPictures(), which needs an active
 * document.
 */
#include "kavro/panes/MaterialView.h"

#include "bedrock/MemoryFile.h"
#include "kavro/edits/EntityTransfer.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/framework/EditStep.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/App.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/MessageMap.h"
#include "scenedoc/document/LoadScope.h"
#include "scenedoc/materials/TextureList.h"

#include <algorithm>

enum : UINT { categoriesId = 103, listId };
static constexpr const char *profileSection = "Dockingbars\\Material", *profileThumbnails = "Thumbnails";

BEGIN_MESSAGE_MAP(MFC_MaterialView, CSizingControlBarCF)
ON_WM_CREATE()
ON_WM_SIZE()
ON_WM_DROPFILES()
ON_CBN_SELCHANGE(categoriesId, &MFC_MaterialView::OnChooseCategory)
END_MESSAGE_MAP()

MFC_MaterialView* MFC_MaterialView::getInstance() {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    return frame ? dynamic_cast<MFC_MaterialView*>(frame->getMaterialPane()) : nullptr;
}

MFC_MaterialView::~MFC_MaterialView() {
    // onRefresh holds a pointer to this pane, so it has to go before the pane does.
    if (KV_MaterialController* const controller = getController()) controller->onRefresh = nullptr;
}

int MFC_MaterialView::OnCreate(CREATESTRUCT* create) {
    if (CSizingControlBarCF::OnCreate(create) == -1) return -1;
    if (!m_categories.Create(WS_CHILD | WS_VISIBLE | WS_TABSTOP | CBS_DROPDOWNLIST, {}, this, categoriesId) ||
        !m_list.Create(WS_CHILD | WS_VISIBLE | WS_TABSTOP | LVS_REPORT | LVS_NOCOLUMNHEADER | LVS_EDITLABELS |
                           LVS_SHOWSELALWAYS,
                       {}, this, listId))
        return -1;
    m_categories.SetMinVisibleItems(30);
    // Thumbnails are the mode when the profile has no entry. The list is called directly, because
    // showThumbnails() of the pane would write the entry back.
    m_list.showThumbnails(AfxGetApp() && AfxGetApp()->GetProfileInt(profileSection, profileThumbnails, 1));
    DragAcceptFiles();
    return 0;
}

void MFC_MaterialView::OnSize(UINT type, int width, int height) {
    CSizingControlBarCF::OnSize(type, width, height);
    constexpr int strip = 26;
    // A size can arrive before OnCreate() has made the children. Later the box gets 24 of the
    // strip's 26 pixels; a pane only 10 high leaves the list max(10 - 26, 0) = 0 rather than a
    // negative height.
    if (!m_list.GetSafeHwnd()) return;
    m_categories.MoveWindow(0, 0, width, strip - 2);
    m_list.MoveWindow(0, strip, width, std::max(height - strip, 0));
}

void MFC_MaterialView::showThumbnails(bool thumbnails) {
    m_list.showThumbnails(thumbnails);
    if (CWinApp* const app = AfxGetApp()) app->WriteProfileInt(profileSection, profileThumbnails, thumbnails);
}

// -------------------------------------------------------------------------------------------------- document

void MFC_MaterialView::attachDocument(MFC_KavroDoc* document) {
    // The callback keeps only the pane; refresh() looks up the active document again whenever it
    // runs.
    if (KV_MaterialController* const controller = document->getMaterialController())
        controller->onRefresh = [this] { refresh(); };
}

KV_MaterialController* MFC_MaterialView::getController() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document ? document->getMaterialController() : nullptr;
}

void MFC_MaterialView::refresh() {
    m_list.show(getController());
    showCategories();
}

void MFC_MaterialView::showCategories() {
    KV_MaterialController* const controller = getController();
    std::vector<CString> names, shown;
    if (controller)
        for (const KV_MaterialsCategory& category : MFC_KavroDoc::getActive()->getMaterials()->categories())
            names.push_back(category.name());
    for (int i = 0; i != m_categories.GetCount(); ++i) m_categories.GetLBText(i, shown.emplace_back());
    // Rebuilding only after a change spares a box that may be open. The comparison by position
    // works because the box has no CBS_SORT style, so AddString() keeps the order of the
    // categories. Without a document names is empty and the box is emptied.
    if (names != shown) {
        m_categories.ResetContent();
        for (const CString& name : names) m_categories.AddString(name);
    }
    // SetCurSel() sends no CBN_SELCHANGE, so this does not lead back to OnChooseCategory().
    if (controller)
        m_categories.SetCurSel(m_categories.FindStringExact(-1, controller->getCurrentCategory()->name()));
}

void MFC_MaterialView::OnChooseCategory() {
    KV_MaterialController* const controller = getController();
    CString name;
    // GetCurSel() is -1 when nothing is chosen, and GetLBText() then answers CB_ERR.
    if (!controller || m_categories.GetLBText(m_categories.GetCurSel(), name) == CB_ERR) return;
    controller->setCurrentCategory(MFC_KavroDoc::getActive()->accessMaterials()->find(name));
    refresh();
}

// ---------------------------------------------------------------------------------------------------- events

void MFC_MaterialView::sendEvent(unsigned id, unsigned flags, CPoint screenPoint) {
    KV_CommandParams params(flags, screenPoint.x, screenPoint.y, this);
    KV_ModeMgr::instance().executeCommand(id, &params);
}

void MFC_MaterialView::onFocus(bool hasFocus) {
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance())
        frame->setActiveView(hasFocus ? this : nullptr);
}

static void addMaterialsOfLevel(const CString& path) {
    R_MemoryFile file(path, R_MemoryFile::FileMethod);
    // The scope spans both the reading and the commit, and an exception from either goes up to
    // OnDropFiles().
    const KV_LoadScope scope(KV_LoadScope::PartOfLevel);
    KV_EntityTransfer transfer;
    if (loadMaterialsFromMemoryFile(file, transfer, false)) transfer.commit(nullptr);
}

void MFC_MaterialView::OnDropFiles(HDROP drop) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    KV_runEdit(document, true, [&] {
        std::vector<CString> pictures;
        // The last four characters decide, without regard to case: Hall.LV2 is a level, and
        // anything else is taken for a picture. Pictures are gathered first so that one call, with
        // one undo entry, adds them together.
        for (const CString& file : drop->files)
            if (file.Right(4).CompareNoCase(".lv2") != 0) {
                pictures.push_back(file);
            } else {
                try {
                    addMaterialsOfLevel(file);
                } catch (const R_Exception* error) {
                    AfxMessageBox(error->getErrorMessage()); // the others can be read all the same
                }
            }
        KV_addMaterialsFromPictures(pictures, nullptr);
    });
}

bool KV_addMaterialsFromPictures(const std::vector<CString>& files, KV_Command* label) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_MaterialController& controller = *document.getMaterialController();
    KV_MaterialsCategory* const category = controller.getCurrentCategory();
    std::vector<KV_Material*> added;
    for (const CString& file : files) {
        CString reason;
        if (document.accessTextures()->add(file, false, &reason))
            added.push_back(category->add(document.getPreferences()->getDefaultUVScale(), file));
        else
            KV_OutputWindowController::instance().warning(
                "Couldn't load the picture " + platform::shownName(file) + ": " + reason.GetString());
    }
    // Undo stack and selection stay as they are when no picture could be loaded. Of a, b and c
    // with b unreadable, a and c are added and the result is true.
    if (added.empty()) return false;
    KV_AddMaterialUndo* const undo = createAddMaterialUndo();
    undo->command = label;
    undo->category = category->name();
    undo->materials = added;
    document.getUndoStack()->push(undo);
    controller.clearSelectedMaterials();
    for (KV_Material* material : added) controller.selectMaterial(material);
    return true;
}
