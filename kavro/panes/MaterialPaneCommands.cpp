/*
 * Switches the material pane between list and thumbnails, and turns chosen picture files into
 * materials. The view commands offer themselves only when the pane exists and shows the other
 * mode, and their execute() relies on canExecute() having found the pane, as it uses the pointer
 * without a test.
 */
#include "kavro/panes/MaterialPaneCommands.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/panes/MaterialView.h"
#include "kavro/properties/MaterialTextures.h"
#include "platform/windows/Dialog.h"
#include "platform/windows/FileDialog.h"

bool KV_MaterialViewModeListCommand::canExecute() {
    MFC_MaterialView* const view = MFC_MaterialView::getInstance();
    return view && view->accessList().showsThumbnails();
}

KV_CommandResult KV_MaterialViewModeListCommand::execute(KV_CommandParams*) {
    MFC_MaterialView::getInstance()->showThumbnails(false);
    return KV_DONE;
}

bool KV_MaterialViewModeThumbnailCommand::canExecute() {
    MFC_MaterialView* const view = MFC_MaterialView::getInstance();
    return view && !view->accessList().showsThumbnails();
}

KV_CommandResult KV_MaterialViewModeThumbnailCommand::execute(KV_CommandParams*) {
    MFC_MaterialView::getInstance()->showThumbnails(true);
    return KV_DONE;
}

bool KV_InsertBitmapsCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_InsertBitmapsCommand::execute(KV_CommandParams*) {
    CFileDialog dialog(TRUE, nullptr, nullptr,
                       OFN_HIDEREADONLY | OFN_FILEMUSTEXIST | OFN_EXPLORER | OFN_ENABLESIZING |
                           OFN_ALLOWMULTISELECT,
                       KV_pictureFilter, MFC_MainFrame::getInstance());
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    dialog.m_ofn.lpstrInitialDir = preferences.getTextureDirectory();
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    // Kept before the pictures are loaded, so the next dialog starts in this folder even if none
    // of them becomes a material.
    preferences.setTextureDirectory(getDirectoryFromPath(dialog.GetPathName()));
    // The command goes along as the label of the undo step; with nothing added there is no step
    // and the document counts as unchanged.
    if (!KV_addMaterialsFromPictures(dialog.GetPathNames(), this)) return KV_NOT_EXECUTED;
    return KV_DOCUMENT_CHANGED;
}
