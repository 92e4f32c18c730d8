/*
 * Carries a texture over from one polygon to its neighbour in two stages. The command remembers
 * the polygon under the mouse and enters a sub mode; the next left click names the target and ends
 * the mode. The target's mapping is replaced, as one undo step, if the two share part of an edge.
 */
#include "kavro/texturetools/CopyMappingMode.h"

#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/texturetools/PickedPolygon.h"
#include "kavro/texturetools/TextureMapping.h"
#include "kavro/texturetools/UVChangeUndo.h"

// In closed prefabs too: nothing changes there.
static KV_Polygon* pickedSource() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return nullptr;
    KV_Polygon* const polygon =
        document->getActivePolygon() ? document->getActivePolygon() : document->getActiveSecondaryPolygon();
    return KV_isTextured(polygon) ? polygon : nullptr;
}

bool KV_CopyMappingMode::canExecute() { return pickedSource(); }

KV_CommandResult KV_CopyMappingMode::execute(KV_CommandParams*) {
    m_source = pickedSource();
    KV_ModeMgr::instance().enterSubMode(this);
    return KV_DONE;
}

// A left click ends the mode even if nothing was copied, be it for want of a polygon, a source or
// a common edge.
void KV_CopyMappingMode::onMouseButton(UINT message, unsigned, int, int) {
    if (message != WM_LBUTTONDOWN) return;
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (document && document->getActivePolygon() && m_source) copyTo(*document->getActivePolygon());
    KV_ModeMgr::instance().exitSubMode();
}

void KV_CopyMappingMode::copyTo(KV_Polygon& target) {
    M_Vector3d a, b;
    if (!m_source->findCommonEdgeSegment(&target, a, b))
        return KV_OutputWindowController::instance().warning(
            "Copy mapping coordinates failed: polygons do not share an edge.");
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const M_PlanarSpace3d space = KV_foldTexture(*m_source, target, a, b);
    auto* const undo = R_new<KV_UVChangeUndo>(this);
    // Recorded before the mapping is written, while the polygon still has the old one for undo.
    undo->recordPolygon(&target);
    document.getUndoStack()->push(undo);
    target.editUVSpace(target.getUVSpaceID()) = space;
}
