/*
 * Prefers the main frame's active view and falls back to the active document's views.
 */
#include "kavro/commands/entities/SceneViewFinder.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/SceneView.h"

MFC_SceneView* KV_findSceneView() {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (auto* const active = dynamic_cast<MFC_SceneView*>(frame ? frame->getActiveView() : nullptr))
        return active;
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    POSITION position = document ? document->GetFirstViewPosition() : nullptr;
    // Just the first view is tried; if it is of another kind, the result is null as well.
    return position ? dynamic_cast<MFC_SceneView*>(document->GetNextView(position)) : nullptr;
}
