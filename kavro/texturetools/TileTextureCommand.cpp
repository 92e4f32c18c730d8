/*
 * Lets the user type how long one repeat of a texture is or how many repeats fit over the polygon,
 * and can make the result the default of the chosen material. The dialog keeps both axes in
 * m_axes: an edit goes through setMetres, which works out the dependent numbers, and then showAll,
 * which writes them to the other fields. After OK the command applies the axes that were changed,
 * as one undo step. The second command gives the polygon's present lengths to the material without
 * a dialog.
 */
#include "kavro/texturetools/TileTextureCommand.h"

#include "kavro/edits/MaterialController.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/texturetools/PickedPolygon.h"
#include "kavro/texturetools/PlanarMapping.h"
#include "kavro/texturetools/TextureMapping.h"
#include "kavro/texturetools/UVChangeUndo.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

#include <algorithm>
#include <cmath>

// --- the dialog

enum : UINT { tilingDialog = 164, defaultBox = 1062, lockBox = 1080, lockMark = 1082 };
// Indexed by axis, 0 for U and 1 for V, as m_axes is.
static constexpr int metresFields[] = {1061, 1058}, tilesFields[] = {1079, 1078};

bool MFC_ScaleTextureDlg::s_locked = false;

BEGIN_MESSAGE_MAP(MFC_ScaleTextureDlg, CDialog)
ON_BN_CLICKED(lockBox, &MFC_ScaleTextureDlg::onLock)
ON_EN_CHANGE(1061, &MFC_ScaleTextureDlg::onUMetres)
ON_EN_CHANGE(1058, &MFC_ScaleTextureDlg::onVMetres)
ON_EN_CHANGE(1079, &MFC_ScaleTextureDlg::onUTiles)
ON_EN_CHANGE(1078, &MFC_ScaleTextureDlg::onVTiles)
END_MESSAGE_MAP()

void MFC_ScaleTextureDlg::addTemplate() {
    resources<DialogTemplate>().add(tilingDialog, R"~(
        DIALOG "Tile UVs"
        GROUPBOX "Scaling" {
            LTEXT ""; LTEXT "Meters"; LTEXT "Tiles"
            LTEXT "U"; EDITTEXT 1061; EDITTEXT 1079
            LTEXT "V"; EDITTEXT 1058; EDITTEXT 1078
            CHECKBOX "Lock aspect ratio", 1080; LTEXT "U : V", 1082
        }
        CHECKBOX "Set as material default", 1062
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
    )~");
}

static double toSixDecimals(double value) { return std::round(value * 1e6) / 1e6; }

// The metres must not be 0, since the tiles are the extent divided by them: a wall of 8 metres
// with repeats of 1 metre shows 8.
MFC_ScaleTextureDlg::MFC_ScaleTextureDlg(double uMetres, double vMetres, double uExtent, double vExtent,
                                         bool focusU)
    : CDialog(tilingDialog), m_axes{{uExtent, toSixDecimals(uMetres), toSixDecimals(uExtent / uMetres)},
                                    {vExtent, toSixDecimals(vMetres), toSixDecimals(vExtent / vMetres)}},
      m_ratio(uMetres / vMetres), m_focusU(focusU) {}

BOOL MFC_ScaleTextureDlg::OnInitDialog() {
    // Filling the fields sets off the same change messages as typing. Without the flag the
    // handlers would mark both axes as changed before the user does anything.
    m_writing = true;
    CDialog::OnInitDialog();
    m_writing = false;
    GetDlgItem(lockMark)->ShowWindow(s_locked ? SW_SHOW : SW_HIDE);
    GetDlgItem(metresFields[m_focusU ? 0 : 1])->SetFocus();
    // FALSE tells Windows that the focus has been set here, so it does not move it to the first
    // field.
    return FALSE;
}

void MFC_ScaleTextureDlg::DoDataExchange(CDataExchange* dx) {
    CDialog::DoDataExchange(dx);
    for (const int axis : {0, 1}) {
        DDX_Text(dx, metresFields[axis], m_axes[axis].metres);
        // 0 passes here, and execute() then leaves the length of that axis as it was.
        DDV_MinMax(dx, m_axes[axis].metres, 0, KV_LargestRepeat);
        DDX_Text(dx, tilesFields[axis], m_axes[axis].tiles);
        DDV_MinMax(dx, m_axes[axis].tiles, 0, 1000000);
    }
    DDX_Check(dx, defaultBox, m_materialDefault);
    DDX_Check(dx, lockBox, s_locked);
}

void MFC_ScaleTextureDlg::onLock() {
    CDataExchange dx(this, TRUE);
    DDX_Check(&dx, lockBox, s_locked);
    // The ratio is that of the moment of locking: 0.5 and 1 metres give 0.5, so 2 along U later
    // gives 4 along V. While an axis is at 0 the former ratio stays.
    if (s_locked && m_axes[0].metres > 0 && m_axes[1].metres > 0)
        m_ratio = m_axes[0].metres / m_axes[1].metres;
    GetDlgItem(lockMark)->ShowWindow(s_locked ? SW_SHOW : SW_HIDE);
}

// The value is overwritten even when the result is false, so callers use it only after true.
bool MFC_ScaleTextureDlg::readField(int id, double& value) const {
    CString text;
    GetDlgItemText(id, text);
    value = typedNumber(text);
    return std::isfinite(value);
}

// What the user is typing stays as it is.
void MFC_ScaleTextureDlg::showAll(int exceptField) {
    // Keeps onMetres and onTiles from answering the texts written here, which would start the
    // calculation again.
    m_writing = true;
    const auto show = [&](int field, double value) {
        if (field == exceptField) return;
        CDataExchange dx(this, FALSE);
        DDX_Text(&dx, field, value);
    };
    for (const int axis : {0, 1}) {
        show(metresFields[axis], m_axes[axis].metres);
        show(tilesFields[axis], m_axes[axis].tiles);
    }
    m_writing = false;
}

// Also marks the axis as changed, and the other one too while the ratio is locked. At 0 metres the
// former tiles stay, since nothing can be divided by it.
void MFC_ScaleTextureDlg::setMetres(int axis, double metres) {
    const auto set = [](Axis& changed, double value) {
        changed.metres = value;
        changed.changed = true;
        if (value > 0) changed.tiles = toSixDecimals(changed.extent / value);
    };
    set(m_axes[axis], metres);
    if (s_locked) set(m_axes[1 - axis], toSixDecimals(axis == 0 ? metres / m_ratio : metres * m_ratio));
}

// Nothing and 0 are on the way to something like 0.5.
static double toLimits(double metres) {
    // Tells the user when the number had to be changed: 0.001 becomes 0.01.
    const double limited = std::clamp(metres, KV_SmallestRepeat, KV_LargestRepeat);
    CString text;
    text.Format(metres < limited ? "Meters must be >= %f" : "Meters must be <= %f", limited);
    if (metres != limited) AfxMessageBox(text);
    return limited;
}

void MFC_ScaleTextureDlg::onMetres(int axis) {
    double typed;
    if (m_writing || !readField(metresFields[axis], typed)) return;
    const double metres = typed == 0 ? 0 : toLimits(typed);
    setMetres(axis, metres);
    // No field has the number 0, so after a correction the typed field is rewritten as well.
    showAll(metres == typed ? metresFields[axis] : 0);
}

// Turns tiles into metres and goes on from there: 4 tiles over 8 metres are repeats of 2 metres.
void MFC_ScaleTextureDlg::onTiles(int axis) {
    double typed;
    if (m_writing || !readField(tilesFields[axis], typed) || !(typed > 0)) return;
    const double wanted = toSixDecimals(m_axes[axis].extent / typed), metres = toLimits(wanted);
    setMetres(axis, metres);
    // setMetres has worked the tiles out from rounded metres. Over 3 metres, 7 tiles give 0.428571
    // metres and from there 7.000007 tiles, so the typed number is put back.
    if (metres == wanted) m_axes[axis].tiles = typed;
    showAll(metres == wanted ? tilesFields[axis] : 0);
}

// --- the commands

static int tilingKind(int layer) {
    return layer == 0 ? KV_SetMaterialDefaultUVUndo::DiffuseTiling : KV_SetMaterialDefaultUVUndo::LightTiling;
}

// False when the material has it already.
static bool setDefaultTiling(MFC_KavroDoc& document, KV_Command* command, KV_Material& material,
                             const KV_Polygon& polygon) {
    const int layer = polygon.getUVSpaceID();
    const M_PlanarSpace3d& space = polygon.getUVSpace(layer);
    const double u = space.basis[0].length(), v = space.basis[1].length();
    double formerU, formerV;
    material.getTiles(formerU, formerV, layer == 0);
    if (u == formerU && v == formerV) return false;
    // Made while the material still has its former repeats, thus before setTiles.
    auto* const undo = KV_SetMaterialDefaultUVUndo::create(tilingKind(layer), &material);
    undo->command = command;
    document.getUndoStack()->push(undo);
    material.setTiles(u, v, layer == 0);
    return true;
}

bool KV_TileTextureCommand::canExecute() { return KV_getTexturedPolygon(); }

KV_CommandResult KV_TileTextureCommand::execute(KV_CommandParams*) {
    // The dialog lets events through, which pick anew.
    const KV_Reference<KV_Polygon> polygon = KV_getTexturedPolygon();
    // A copy, held at the point under the mouse; the polygon itself stays untouched until the
    // dialog is confirmed.
    M_PlanarSpace3d space =
        KV_anchorTexture(polygon->getUVSpace(polygon->getUVSpaceID()), KV_getPickedPoint(*polygon));
    MFC_ScaleTextureDlg dialog(space.basis[0].length(), space.basis[1].length(),
                               polygon->lengthAlong(space.basis[0]), polygon->lengthAlong(space.basis[1]),
                               m_focusU);
    // The reference is tested again because the polygon may have gone while the dialog was open.
    if (dialog.DoModal() != IDOK || !polygon) return KV_NOT_EXECUTED;

    // The dialog knows the lengths to six decimals only, so an axis that was not changed keeps its
    // exact one.
    if (dialog.getU().changed && dialog.getU().metres > 0) space.setULength(dialog.getU().metres);
    if (dialog.getV().changed && dialog.getV().metres > 0) space.setVLength(dialog.getV().metres);
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    {
        // Joins the new mapping and the material's new default into one step.
        const KV_UndoScope step(document.getUndoStack(), this);
        auto* const undo = R_new<KV_UVChangeUndo>(this);
        document.getUndoStack()->push(undo);
        KV_setMapping(*polygon, space, *undo);
        KV_Material* const material = document.getMaterialController()->getFirstSelectedMaterial();
        if (dialog.isMaterialDefault() && material) setDefaultTiling(document, this, *material, *polygon);
    }
    polygon->getParent()->invalidateMapping();
    return KV_DOCUMENT_CHANGED;
}

bool KV_GetTilingFromPolygonCommand::canExecute() {
    return KV_getTexturedPolygon() && KV_getTexturedPolygon()->getMaterial();
}

// Relies on canExecute() having been true, since the picked polygon is used without a test.
KV_CommandResult KV_GetTilingFromPolygonCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Material* const material = document.getMaterialController()->getFirstSelectedMaterial();
    if (!material) return KV_NOT_EXECUTED;
    return setDefaultTiling(document, this, *material, *KV_getTexturedPolygon()) ? KV_DOCUMENT_CHANGED
                                                                                 : KV_NOT_EXECUTED;
}
