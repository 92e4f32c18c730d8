/*
 * Shows a document's preferences as rows in the property viewer and writes them back when they are
 * applied. A table fixes the order and grouping of the rows, and ids tie each row to its value.
 * Plain numbers, flags and colours pass through one function in both directions, while the step
 * lists and export parameters travel as text and are handled separately. The command at the end
 * hands the active document's preferences to the sheet and shows it.
 */
#include "kavro/properties/DocPreferencesDlg.h"

#include "bedrock/System.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/properties/OptionExchange.h"
#include "platform/mfc/MessageBox.h"

namespace {

// Ids need not follow the order on screen, which the table below decides. Most values are implied,
// so an enumerator put in the middle shifts those after it up to the next explicit number.
enum : int {
    Backplane = 200,
    Frontplane,
    FieldOfView,
    ConnectedRooms = 205,
    DisplayStatistics,
    AngleSnap,
    GridScaleSteps = 209,
    DefaultUVScale,
    LightmapResolution,
    AverageLightmapBorder,
    ViewportSize,
    GlobalLightmapResolution,
    DefaultLightColor,
    DefaultLightIntensity,
    MaxEnergyPerShoot,
    StopAtEnergy,
    IgnorePortals,
    ExportParameters,
    BackgroundColor,
    RoomsInEditor
};

// Rows appear in this order. An entry without an id keeps -1 and becomes a header; the leading
// spaces in a label are its indentation.
constexpr struct {
    const char* label;
    int id = -1; // a group
} rows[] = {
    {"Renderer"},
    {"   Backplane", Backplane},
    {"   Frontplane", Frontplane},
    {"   FOV", FieldOfView},
    {"   Connected rooms", ConnectedRooms},
    {"      in the editor", RoomsInEditor},
    {"   Background color", BackgroundColor},
    {"Viewport"},
    {"   Display statistics", DisplayStatistics},
    {"Modeling"},
    {"   Angle snap", AngleSnap},
    {"   Grid scale steps", GridScaleSteps},
    {"Texturing"},
    {"   Default UV Scale", DefaultUVScale},
    {"   Lightmap res", LightmapResolution},
    {"Radiosity"},
    {"   Default light color", DefaultLightColor},
    {"   Default light intensity", DefaultLightIntensity},
    {"   Average lightmap border", AverageLightmapBorder},
    {"   Viewport size", ViewportSize},
    {"   Global lightmap res", GlobalLightmapResolution},
    {"   BNC MaxEnergyPerShoot", MaxEnergyPerShoot},
    {"   BNC StopAtEnergy", StopAtEnergy},
    {"   BNC Ignore Portals", IgnorePortals},
    {"Export"},
    {"   zoneforge parameters", ExportParameters},
};

// Serves both filling and applying, so a row's id, field and range are stated once; the mode of
// the exchange sets the direction. The parameter hides the table of the same name.
void exchangeNumbers(KV_OptionExchange& rows, KV_DocumentPreferences& p) {
    rows.exchange(Backplane, p.backplane, 0, 2000);
    rows.exchange(Frontplane, p.frontplane, 0, 2000);
    rows.exchange(FieldOfView, p.fov, 0, 2000);
    rows.exchange(ConnectedRooms, p.connectedRooms, 0, 20);
    rows.exchange(DefaultUVScale, p.defaultUVScale, 0, 256);
    rows.exchange(LightmapResolution, p.lightmapRes, 0, 2000);
    rows.exchange(AverageLightmapBorder, p.averageLightmapBorder);
    rows.exchange(ViewportSize, p.viewportSize, 0, 512);
    rows.exchange(GlobalLightmapResolution, p.globalLightmapRes, 0, 2000);
    rows.exchangeColor(DefaultLightColor, p.defaultLightColor);
    rows.exchange(DefaultLightIntensity, p.defaultLightIntensity, 0, 2000);
    rows.exchange(MaxEnergyPerShoot, p.bncMaxEnergyPerShoot, 1, 10000);
    rows.exchange(StopAtEnergy, p.bncStopAtEnergy, 0.1, 10000);
    rows.exchange(IgnorePortals, p.bncIgnorePortals);
    rows.exchangeColor(BackgroundColor, p.backgroundColor);
}

} // namespace

bool KV_DocPreferencesDlg::createOptions(KV_PropertyViewer& viewer) {
    MFC_PropertyCtrl& list = viewer.accessList();
    for (const auto& row : rows) {
        // Separates each group from the one before; the first finds the list still empty and gets
        // no line.
        if (row.id < 0 && list.GetItemCount()) list.addSeparator();
        if (row.id < 0)
            list.addHeader(row.label);
        else
            list.addRow(row.label, row.id);
    }
    KV_OptionExchange exchange(list, KV_OptionExchange::Fill);
    exchangeNumbers(exchange, *m_preferences);
    // Only a hint for the reader: the row is disabled, and applyOptions() does not read it.
    list.addTextOption(RoomsInEditor, "the display filter (F1) decides");
    list.enableOption(RoomsInEditor, false);
    list.addTextOption(AngleSnap, m_preferences->getAngleSnapStepsText());
    list.addTextOption(GridScaleSteps, m_preferences->getGridScaleStepsText());
    list.addTextOption(ExportParameters, m_preferences->getExportParamsText());
    viewer.accessDialog().SetWindowText("Document Preferences");
    readLayout("Document");
    return true;
}

bool KV_DocPreferencesDlg::applyOptions(KV_PropertyViewer& viewer) {
    KV_OptionExchange rows(viewer.accessList(), KV_OptionExchange::Apply);
    // These values are written before the lists are checked, so they stay applied even when this
    // method returns false. Likewise, one bad list does not hold back the other.
    exchangeNumbers(rows, *m_preferences);

    CString errors;
    CString angles = m_preferences->getAngleSnapStepsText(), scales = m_preferences->getGridScaleStepsText(),
            parameters = m_preferences->getExportParamsText();
    rows.exchange(AngleSnap, angles);
    rows.exchange(GridScaleSteps, scales);
    rows.exchange(ExportParameters, parameters);
    for (CString* const steps : {&angles, &scales}) {
        steps->Replace(',', '.'); // which many number pads type
        // Replace() returns how many it changed, so this repeats until no space touches a
        // semicolon. "1  ; 2" becomes "1 ; 2", then "1; 2", then "1;2".
        while (steps->Replace(" ;", ";") || steps->Replace("; ", ";")) {
        }
        steps->Trim(); // but "1;2 5" is no list, and not 25 either
    }
    // Only an edited list is checked. One that was left alone is set again as it is, so an old
    // value that fails the check cannot block the other changes.
    if (!rows.isEdited(AngleSnap) || KV_DocumentPreferences::checkStepValues(angles))
        m_preferences->setAngleSnapSteps(angles);
    else
        errors += "- Not valid angle snap values\n";
    if (!rows.isEdited(GridScaleSteps) || KV_DocumentPreferences::checkStepValues(scales))
        m_preferences->setGridScaleSteps(scales);
    else
        errors += "- Not valid grid scale values\n";
    // Compared with the present text, so unchanged parameters are not set again.
    if (parameters != m_preferences->getExportParamsText()) m_preferences->setExportParamValues(parameters);

    // Gathered first, so that one message names both lists if both are wrong.
    if (!errors.IsEmpty())
        AfxMessageBox(R_STR("Following error(s) occurred in saving values\n%s"
                            "Write rising numbers with \";\" between them, one of which is 1.",
                            errors.GetString()));
    return errors.IsEmpty();
}

// execute() uses the active document without testing it and relies on this condition.
bool KV_DocPreferencesCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_DocPreferencesCommand::execute(KV_CommandParams*) {
    // Comes before setPreferences(), because applyOptions() writes to whichever preferences the
    // sheet holds at that moment. If finish() refuses, the sheet keeps its document.
    if (!m_viewer.finish()) return KV_NOT_EXECUTED;
    m_sheet.setPreferences(MFC_KavroDoc::getActive()->accessPreferences());
    m_viewer.show(m_sheet, false);
    return KV_DONE; // what is applied will change the level
}
