/*
 * Shows the export settings and carries the user's changes back into them. The constructor reads
 * the settings file, the caller then sets the frame numbers, and OnInitDialog() fills the controls
 * from both. Spinners and the interpolation list write to the members as soon as they change,
 * while boxes and the texture path wait for DoDataExchange(). The file is written by the
 * destructor, provided OnOK() has run.
 */
#include "maxplugins/qmexport/ExportDialog.h"

#include "maxplugins/qmexport/Resources.h"
#include "platform/max/Time.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>

using namespace max;

// The three boxes are those that enable() asks about, so a click on them has to update the
// controls that depend on them.
BEGIN_MESSAGE_MAP(QMExportDialog, CDialog)
ON_MESSAGE(CC_SPINNER_CHANGE, &QMExportDialog::OnSpinnerChange)
ON_CBN_SELCHANGE(InterpolationList, &QMExportDialog::OnInterpolation)
ON_BN_CLICKED(LoopBox, &QMExportDialog::enable)
ON_BN_CLICKED(RescaleBox, &QMExportDialog::enable)
ON_BN_CLICKED(GeometryBox, &QMExportDialog::enable)
END_MESSAGE_MAP()

QMExportDialog::QMExportDialog(const std::string& configurationFolder, CWnd* parent)
    : CDialog(ExportDialog, parent), m_fileName(configurationFolder + "\\QMExport.cfg") {
    settings.read(m_fileName);
    // The rate from the file has to be kept before the scene's replaces it. With 60 in the file
    // and a scene at 30, lastSampleRate is 60 and the dialog offers 30.
    lastSampleRate = settings.sampleRate;
    settings.sampleRate = settings.storedFrameRate = GetFrameRate();
}

QMExportDialog::~QMExportDialog() {
    // Writing this late also saves what the caller changed in the settings after the dialog was
    // closed.
    if (m_savesOnClose && !settings.write(m_fileName))
        AfxMessageBox(("These settings could not be saved:\n" + platform::shownName(m_fileName)).c_str(),
                      MB_OK);
    for (ISpinnerControl* const spinner : m_spinners) ReleaseISpinner(spinner);
}

void QMExportDialog::DoDataExchange(CDataExchange* dx) {
    // The pairs hold references, so that DDX_Check writes to the settings themselves and not to
    // copies.
    const std::pair<int, int&> boxes[] = {
        {GeometryBox, settings.geometry},
        {AnimationBox, settings.animation},
        {CamerasBox, settings.cameras},
        {LightsBox, settings.lights},
        {MaterialsBox, settings.materials},
        {HelpersBox, settings.helpers},
        {EnvironmentBox, settings.environment},
        {FloatingVerticesBox, settings.removeFloatingVertices},
        {HiddenObjectsBox, settings.removeHiddenObjects},
        {RescaleBox, settings.rescale},
        {SkinningBox, settings.skinning},
        {CopyTexturesBox, settings.copyTextures},
        {DumpInfoBox, settings.dumpInfo},
        {RetainHierarchiesBox, settings.retainHierarchies},
        {LoopInterpolationBox, settings.loopInterpolation},
        {LoopBox, settings.loop},
        {MaintainScalingBox, settings.maintainScaling},
        {GlobalRangeBox, settings.useGlobalRange},
        {PivotAsCenterBox, settings.pivotAsMeshCenter},
        {ReferencesOnceBox, settings.saveReferencesOnce},
        {DecreaseEndBox, settings.decreaseEndFrame},
    };
    for (const auto& [id, setting] : boxes) DDX_Check(dx, id, setting);
    DDX_Text(dx, TexturePathList, settings.texturePath);
}

BOOL QMExportDialog::OnInitDialog() {
    // The base class runs DoDataExchange() here and sets the boxes. It has to come first because
    // enable() reads them below.
    CDialog::OnInitDialog();
    CString caption;
    GetWindowText(caption);
    SetWindowText(caption + " [" + buildDate() + "]");

    const auto number = [this](int spinner, float value, float step) {
        // The number field of a spinner must have the id just below the spinner's. The sample rate
        // names its field explicitly instead.
        return SetupFloatSpinner(this, spinner, spinner - 1, 0, 100, value, step);
    };
    const auto frame = [this](int spinner, int value) {
        // The limits are the frames the caller set before showing the dialog, so the user can
        // narrow the range but not widen it.
        return SetupIntSpinner(this, spinner, spinner - 1, startFrame, endFrame, value);
    };
    m_spinners[Rotation] = number(RotationSpinner, settings.rotationDelta, 0.0001f);
    m_spinners[Position] = number(PositionSpinner, settings.positionDelta, 0.0001f);
    m_spinners[Rescale] = number(RescaleSpinner, settings.rescaleValue, 0.001f);
    // Zero is allowed: QMExportOptions::take() then uses the scene's frame rate.
    m_spinners[SampleRate] = SetupIntSpinner(this, SampleRateSpinner, SampleRateField, 0,
                                             ExportSettings::HighestSampleRate, settings.sampleRate);
    m_spinners[Start] = frame(StartSpinner, startFrame);
    m_spinners[End] = frame(EndSpinner, endFrame);
    m_spinners[LoopTo] = frame(LoopToSpinner, loopToFrame);

    CString path = settings.texturePath;
    auto& paths = *static_cast<CComboBox*>(GetDlgItem(TexturePathList));
    for (const CString& used : settings.texturePaths) paths.AddString(used);
    paths.SetWindowText(path);
    auto& interpolations = *static_cast<CComboBox*>(GetDlgItem(InterpolationList));
    // The position in the list is the number of the interpolation, both here and in
    // OnInterpolation(), so the order must not change.
    for (const char* const name : {"None", "Normalized", "Orthonormalized"}) interpolations.AddString(name);
    interpolations.SetCurSel(int(settings.interpolation));
    enable();
    return TRUE;
}

// Asks the control, because the settings of the boxes are not up to date until the next data
// exchange.
bool QMExportDialog::isChecked(int id) const {
    return static_cast<CButton*>(GetDlgItem(id))->GetCheck() == BST_CHECKED;
}

void QMExportDialog::enable() {
    // A disabled box keeps its mark. QMExportOptions::take() therefore asks for the loop again
    // before it uses either of these two.
    for (const int id : {LoopInterpolationBox, DecreaseEndBox})
        GetDlgItem(id)->EnableWindow(isChecked(LoopBox));
    m_spinners[Rescale]->Enable(isChecked(RescaleBox));
    GetDlgItem(MaintainScalingBox)->EnableWindow(settings.interpolation != QM2::Interpolation::Linear);
    GetDlgItem(SkinningBox)->EnableWindow(isChecked(GeometryBox));
}

void QMExportDialog::OnInterpolation() {
    // The new value must be stored before enable() is called, which reads it from the settings.
    settings.interpolation =
        QM2::interpolationOf(static_cast<CComboBox*>(GetDlgItem(InterpolationList))->GetCurSel());
    enable();
}

LRESULT QMExportDialog::OnSpinnerChange(WPARAM id, LPARAM spinner) {
    const float value = reinterpret_cast<ISpinnerControl*>(spinner)->GetFVal();
    switch (id) {
    case RescaleSpinner:
        settings.rescaleValue = value;
        break;
    case PositionSpinner:
        settings.positionDelta = value;
        break;
    case RotationSpinner:
        settings.rotationDelta = value;
        break;
    case SampleRateSpinner:
        settings.sampleRate = int(value);
        break;
    case StartSpinner:
        startFrame = int(value);
        // The true makes the spinner report its change, which leads back into this method and
        // stores the new end. With a start of 20 and an end of 10 both become 20, and the nested
        // call finds nothing more to move.
        if (startFrame > endFrame) m_spinners[End]->SetValue(value, true);
        break;
    case EndSpinner:
        endFrame = int(value);
        if (endFrame < startFrame) m_spinners[Start]->SetValue(value, true);
        break;
    case LoopToSpinner:
        loopToFrame = int(value);
        break;
    }
    // The inner max keeps the upper limit from falling below the lower one, for which clamp is
    // undefined. With frames 10 to 40 a loop frame of 5 moves to 10, and the spinner's report
    // stores it.
    const int within = std::clamp(loopToFrame, startFrame, std::max(startFrame, endFrame));
    if (within != loopToFrame) m_spinners[LoopTo]->SetValue(float(within), true);
    return 0;
}

void QMExportDialog::OnOK() {
    // This has to come before the base class ends the dialog, while the change can still reach
    // OnSpinnerChange().
    GetDlgItem(IDOK)->SetFocus(); // a number that is still being typed counts too
    CDialog::OnOK();
    m_savesOnClose = true;
}
