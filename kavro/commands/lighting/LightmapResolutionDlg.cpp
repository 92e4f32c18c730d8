/*
 * Runs the resolution dialog and remembers what was chosen in it for the rest of the session. The
 * constructor copies the remembered choice into members, the controls work on those, and only a
 * valid OK writes them back. While the user types, a line shows the resulting size, provided that
 * a polygon was set. The resolution itself is not remembered here: callers fetch it from the
 * dialog after OK.
 */
#include "kavro/commands/lighting/LightmapResolutionDlg.h"

#include "platform/windows/ColorDialog.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <cmath>

// These numbers appear again in the template text below and must agree with it.
enum : UINT {
    resolutionDialog = 214,
    resolutionField = 1004,
    editColorButton = 1048,
    rescaleOption = 1999,
    colorOption = 2000,
    noneOption = 2001,
    sizeText = 2013
};

BEGIN_MESSAGE_MAP(MFC_LightmapResolutionDlg, CDialog)
ON_BN_CLICKED(editColorButton, &MFC_LightmapResolutionDlg::onEditColor)
ON_EN_CHANGE(resolutionField, &MFC_LightmapResolutionDlg::onTextChange)
END_MESSAGE_MAP()

static KV_NewLightmap lastChoice;

// One choice is shared by all dialogs of this class, so the returned reference shows a later
// choice as soon as that is confirmed. Before the first OK it is to rescale, with black as the
// colour.
const KV_NewLightmap& MFC_LightmapResolutionDlg::getChoice() { return lastChoice; }

void MFC_LightmapResolutionDlg::addTemplate() {
    // The colour in the caption of the second option is only a placeholder, replaced by the
    // current one when the dialog initialises. The three radio buttons must stay in the order of
    // the kinds, since their position is stored as the kind.
    resources<DialogTemplate>().add(resolutionDialog, R"~(
        DIALOG ""
        LTEXT "Texels per meter:"; EDITTEXT 1004
        LTEXT "", 2013
        GROUPBOX "New lightmap" {
            RADIOBUTTON "Rescale existing", 1999
            RADIOBUTTON "Solid color (102, 110, 150)", 2000; PUSHBUTTON "Edit", 1048
            RADIOBUTTON "Checkerboard", 2001
        }
        DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
    )~");
}

MFC_LightmapResolutionDlg::MFC_LightmapResolutionDlg(const CString& caption, const CString& text,
                                                     bool lockOptions, CWnd* parent)
    : CDialog(resolutionDialog, parent), m_caption(caption), m_text(text),
      m_color(RGB(lastChoice.color.r, lastChoice.color.g, lastChoice.color.b)), m_option(lastChoice.kind),
      m_lockOptions(lockOptions) {}

float MFC_LightmapResolutionDlg::getResolution() const { return static_cast<float>(typedNumber(m_text)); }

// The base class comes first: it moves the members into the controls, and the size line is then
// worked out from the text in the field. FALSE tells Windows that the focus has already been set.
BOOL MFC_LightmapResolutionDlg::OnInitDialog() {
    CDialog::OnInitDialog();
    SetWindowText(m_caption);
    showColor();
    onTextChange();
    for (const UINT id : {rescaleOption, colorOption, noneOption, editColorButton})
        GetDlgItem(int(id))->EnableWindow(!m_lockOptions);
    GetDlgItem(resolutionField)->SetFocus();
    return FALSE;
}

// Runs in both directions: to fill the controls, where it ends early, and to read them on OK.
void MFC_LightmapResolutionDlg::DoDataExchange(CDataExchange* dx) {
    CDialog::DoDataExchange(dx);
    DDX_Radio(dx, rescaleOption, m_option);
    DDX_Text(dx, resolutionField, m_text);
    if (!dx->m_bSaveAndValidate) return;
    const float resolution = getResolution();
    // Finiteness is tested first, because a NaN is not less than 0 and would pass the second test.
    // Zero is accepted.
    const char* const fault = !std::isfinite(resolution) ? "Insert a value!"
                              : resolution < 0           ? "Resolution cannot be < 0!"
                                                         : nullptr;
    if (fault) {
        AfxMessageBox(fault, MB_OK | MB_ICONERROR);
        // This throws, which keeps the dialog open and leaves the remembered choice untouched.
        dx->Fail();
    }
    lastChoice.kind = static_cast<KV_NewLightmap::Kind>(m_option);
    lastChoice.color = {GetRValue(m_color), GetGValue(m_color), GetBValue(m_color)};
}

void MFC_LightmapResolutionDlg::showColor() {
    CString text;
    text.Format("Solid Color (%d, %d, %d)", GetRValue(m_color), GetGValue(m_color), GetBValue(m_color));
    SetDlgItemText(colorOption, text);
}

// The colour stays in this dialog until OK, so cancelling the dialog drops it again.
void MFC_LightmapResolutionDlg::onEditColor() {
    CColorDialog dialog(m_color, this);
    if (dialog.DoModal() != IDOK) return;
    m_color = dialog.GetColor();
    showColor();
}

void MFC_LightmapResolutionDlg::onTextChange() {
    if (!m_polygon) return;
    CString typed, text;
    // The field is read directly, since a full data exchange would validate and bring up a message
    // box in the middle of typing.
    GetDlgItemText(resolutionField, typed);
    const auto resolution = static_cast<float>(typedNumber(typed));
    // A NaN fails this test as a negative number does, and the size line is then emptied rather
    // than left with an outdated size.
    if (resolution >= 0) {
        int width, height;
        M_PlanarSpace3d unused;
        KV_LightmapMapping::determineLightmapSize(m_polygon, resolution, width, height, unused);
        text.Format("Resulting size in pixels %d*%d ", width, height);
        const KV_LightmapPoolInterface& lightmaps = *m_polygon->getParent()->getDocument()->getLightmaps();
        if (const KV_Lightmap* const now =
                lightmaps.getLightmap(m_polygon->m_lightmapMapping.getLightmapID()))
            text.AppendFormat("(current size : %d*%d)", now->width(), now->height());
        else
            text += "(current size : not set)";
    }
    SetDlgItemText(sizeText, text);
}
