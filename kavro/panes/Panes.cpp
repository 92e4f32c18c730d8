/*
 * Gives the program factories for the two docked panes and adds the commands that work on them.
 */
#include "kavro/panes/Panes.h"

#include "kavro/framework/Contributions.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/panes/HierarchyView.h"
#include "kavro/panes/MaterialPaneCommands.h"
#include "kavro/panes/MaterialView.h"
#include "kavro/panes/RenameEntityCommand.h"

void KV_addPanes(KV_Contributions& contributions) {
    contributions.makeHierarchyPane = [](MFC_MainFrame* frame) -> CSizingControlBar* {
        auto pane = std::make_unique<MFC_HierarchyView>();
        constexpr UINT id = 107;
        // release() comes only after Create() has succeeded, so a pane whose window could not be
        // made is deleted here and the caller gets null; otherwise nothing here owns the pane any
        // longer.
        return pane->Create("Hierarchy", frame, {260, 400}, TRUE, id) ? pane.release() : nullptr;
    };
    contributions.makeMaterialPane = [](MFC_MainFrame* frame) -> CSizingControlBar* {
        auto pane = std::make_unique<MFC_MaterialView>();
        constexpr UINT id = 109;
        return pane->Create("Materials", frame, {260, 400}, TRUE, id) ? pane.release() : nullptr;
    };
    contributions.addCommand<KV_RenameEntityCommand>();
    contributions.addCommand<KV_MaterialViewModeListCommand>();
    contributions.addCommand<KV_MaterialViewModeThumbnailCommand>();
    contributions.addCommand<KV_InsertBitmapsCommand>();
}
