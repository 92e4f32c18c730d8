/*
 * Asks for a resolution and applies it either to the polygon under the mouse or to all polygons of
 * the selected meshes. For meshes it takes one value, or three that are mixed by the direction
 * each polygon faces. All dialogs are answered before the first polygon is touched, so cancelling
 * leaves the level as it was. What the lightmaps become is read from the dialog class, which holds
 * the choice confirmed last.
 */
#include "kavro/commands/lighting/LightmapResolutionCommand.h"

#include "kavro/commands/lighting/LightmapResolutionDlg.h"
#include "kavro/commands/lighting/SelectedMeshes.h"
#include "kavro/framework/KavroDoc.h"
#include "platform/windows/CmdTarget.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>

namespace {

// The order is that of the indices into the three resolutions.
enum Facing { Up, Side, Down };

// A wall gets the side's resolution, a floor or a ceiling its own, and a slope one between.
float resolutionOf(const KV_Polygon& polygon, const float (&resolutions)[3]) {
    // The normal is turned into world space first, so a rotated mesh is judged as it stands in the
    // level. With 6, 4 and 2 for up, side and down, a height of 0.5 gives 0.5 * 4 + 0.5 * 6 = 5,
    // and -0.6 gives 0.4 * 4 + 0.6 * 2 = 2.8, rounded down to 2. The result is at least 1.
    const double up = (polygon.m_normal * polygon.getParent()->getWorldRotation()).y;
    const double level = std::abs(up);
    const double mixed = (1 - level) * resolutions[Side] + level * resolutions[up >= 0 ? Up : Down];
    return static_cast<float>(std::max(std::floor(mixed), 1.0));
}

// What was entered last stays for the next time. False when the user cancels.
bool ask(const char* caption, CString& text, bool lockOptions, float& resolution) {
    // The caller's text is written only after OK, so a cancelled entry is forgotten.
    MFC_LightmapResolutionDlg dialog(caption, text, lockOptions);
    if (dialog.DoModal() != IDOK) return false;
    text = dialog.getText();
    resolution = dialog.getResolution();
    return true;
}

} // namespace

bool KV_SetLightmapResolutionCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return false;
    if (m_mode != PolygonUnderMouse) return hasSelectedMeshes(*document);
    const KV_Polygon* const polygon = document->getActivePolygon();
    return polygon && !polygon->isExitPolygon() && !polygon->getParent()->isTrigger();
}

KV_CommandResult KV_SetLightmapResolutionCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // Reset before anything can be cancelled, so that a run without effect keeps the undo history.
    m_hasChanged = false;
    if (m_mode == PolygonUnderMouse) return executeOnPolygon(*document.getActivePolygon());

    float resolutions[3] = {};
    if (m_mode == SelectedMeshes) {
        static CString text = "4";
        if (!ask("Change lightmap size", text, false, resolutions[0])) return KV_NOT_EXECUTED;
    } else {
        static CString up = "6", side = "4", down = "2";
        // The first cancel skips the remaining questions. What the new lightmaps are to be is
        // chosen in the first dialog only and holds for all three directions, hence the locked
        // options in the other two.
        if (!ask("Change lightmap size (UP)", up, false, resolutions[Up]) ||
            !ask("Change lightmap size (SIDE)", side, true, resolutions[Side]) ||
            !ask("Change lightmap size (DOWN)", down, true, resolutions[Down]))
            return KV_NOT_EXECUTED;
    }

    const CWaitCursor wait;
    for (KV_LevelEntityMesh* mesh : getSelectedMeshes(document)) {
        for (KV_Polygon& polygon : mesh->m_polygons)
            setLightmapResolution(
                polygon, m_mode == SelectedMeshes ? resolutions[0] : resolutionOf(polygon, resolutions),
                MFC_LightmapResolutionDlg::getChoice());
        // Once per mesh is enough, after its last polygon has changed.
        mesh->invalidateMapping();
    }
    m_hasChanged = true;
    return KV_DOCUMENT_CHANGED;
}

KV_CommandResult KV_SetLightmapResolutionCommand::executeOnPolygon(KV_Polygon& polygon) {
    CString text;
    // The field starts with the polygon's own value to one decimal: 4.26 is shown as 4.3, and OK
    // sets what the field holds.
    text.Format("%.1f", polygon.m_lightmapMapping.getResolution());
    MFC_LightmapResolutionDlg dialog("Change lightmap size", text, false);
    // Must come before the dialog opens, because the size line is first filled while it
    // initialises.
    dialog.setPolygon(&polygon);
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    setLightmapResolution(polygon, dialog.getResolution(), MFC_LightmapResolutionDlg::getChoice());
    polygon.getParent()->invalidateMapping();
    m_hasChanged = true;
    return KV_DOCUMENT_CHANGED;
}
