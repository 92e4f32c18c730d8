#include "maxplugins/qmexport/ExportDialog.h"

#include "maxplugins/qmexport/Resources.h"
#include "platform/max/Time.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/MessageMap.h"

#include <algorithm>

using namespace max;

BEGIN_MESSAGE_MAP(QMExportDialog, CDialog)
ON_MESSAGE(CC_SPINNER_CHANGE, &QMExportDialog::OnSpinnerChange)
ON_CBN_SELCHANGE(1039, &QMExportDialog::OnInterpolation)
ON_BN_CLICKED(1022, &QMExportDialog::enable)
ON_BN_CLICKED(1009, &QMExportDialog::enable)
ON_BN_CLICKED(1000, &QMExportDialog::enable)
END_MESSAGE_MAP()

QMExportDialog::QMExportDialog(const std::string& configurationFolder, CWnd* parent)
    : CDialog(ExportDialog, parent), m_fileName(configurationFolder + "\\QMExport.cfg") {
    settings.read(m_fileName);
    settings.sampleRate = settings.storedFrameRate = GetFrameRate();
}

QMExportDialog::~QMExportDialog() {
    if (m_savesOnClose && !settings.write(m_fileName))
        AfxMessageBox(("These settings could not be saved:\n" + platform::shownName(m_fileName)).c_str(),
                      MB_OK);
    for (ISpinnerControl* const spinner : m_spinners) ReleaseISpinner(spinner);
}

void QMExportDialog::DoDataExchange(CDataExchange* dx) {
    const std::pair<int, int&> boxes[] = {
        {1000, settings.geometry},
        {1001, settings.animation},
        {1002, settings.cameras},
        {1003, settings.lights},
        {1004, settings.materials},
        {1005, settings.helpers},
        {1006, settings.environment},
        {1007, settings.removeFloatingVertices},
        {1008, settings.removeHiddenObjects},
        {1009, settings.rescale},
        {1010, settings.skinning},
        {1015, settings.copyTextures},
        {1016, settings.dumpInfo},
        {1018, settings.retainHierarchies},
        {1020, settings.loopInterpolation},
        {1022, settings.loop},
        {1037, settings.maintainScaling},
        {1038, settings.useGlobalRange},
        {1040, settings.pivotAsMeshCenter},
        {1041, settings.saveReferencesOnce},
        {1042, settings.decreaseEndFrame},
    };
    for (const auto& [id, setting] : boxes) DDX_Check(dx, id, setting);
    DDX_Text(dx, 1013, settings.texturePath);
}

BOOL QMExportDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    CString caption;
    GetWindowText(caption);
    SetWindowText(caption + " [" + buildDate() + "]");

    const auto number = [this](int spinner, float value, float step) {
        return SetupFloatSpinner(this, spinner, spinner - 1, 0, 100, value, step);
    };
    const auto frame = [this](int spinner, int value) {
        return SetupIntSpinner(this, spinner, spinner - 1, startFrame, endFrame, value);
    };
    m_spinners[Rotation] = number(1028, settings.rotationDelta, 0.0001f);
    m_spinners[Position] = number(1026, settings.positionDelta, 0.0001f);
    m_spinners[Rescale] = number(1024, settings.rescaleValue, 0.001f);
    m_spinners[SampleRate] = SetupIntSpinner(this, 1030, 1029, 0, 500, settings.sampleRate);
    m_spinners[Start] = frame(1032, startFrame);
    m_spinners[End] = frame(1034, endFrame);
    m_spinners[LoopTo] = frame(1036, loopToFrame);

    CString path = settings.texturePath;
    auto& paths = *static_cast<CComboBox*>(GetDlgItem(1013));
    for (const CString& used : settings.texturePaths) paths.AddString(used);
    paths.SetWindowText(path);
    auto& interpolations = *static_cast<CComboBox*>(GetDlgItem(1039));
    for (const char* const name : {"None", "Normalized", "Orthonormalized"}) interpolations.AddString(name);
    interpolations.SetCurSel(settings.interpolation);
    enable();
    return TRUE;
}

bool QMExportDialog::isChecked(int id) const {
    return static_cast<CButton*>(GetDlgItem(id))->GetCheck() == BST_CHECKED;
}

void QMExportDialog::enable() {
    for (const int id : {1020, 1042}) GetDlgItem(id)->EnableWindow(isChecked(1022));
    m_spinners[Rescale]->Enable(isChecked(1009));
    GetDlgItem(1037)->EnableWindow(settings.interpolation != 0);
    GetDlgItem(1010)->EnableWindow(isChecked(1000));
}

void QMExportDialog::OnInterpolation() {
    settings.interpolation = static_cast<CComboBox*>(GetDlgItem(1039))->GetCurSel();
    enable();
}

LRESULT QMExportDialog::OnSpinnerChange(WPARAM id, LPARAM spinner) {
    const float value = reinterpret_cast<ISpinnerControl*>(spinner)->GetFVal();
    switch (id) {
    case 1024:
        settings.rescaleValue = value;
        break;
    case 1026:
        settings.positionDelta = value;
        break;
    case 1028:
        settings.rotationDelta = value;
        break;
    case 1030:
        settings.sampleRate = int(value);
        break;
    case 1032:
        startFrame = int(value);
        if (startFrame > endFrame) m_spinners[End]->SetValue(value, true);
        break;
    case 1034:
        endFrame = int(value);
        if (endFrame < startFrame) m_spinners[Start]->SetValue(value, true);
        break;
    case 1036:
        loopToFrame = int(value);
        break;
    }
    const int within = std::clamp(loopToFrame, startFrame, std::max(startFrame, endFrame));
    if (within != loopToFrame) m_spinners[LoopTo]->SetValue(float(within), true);
    return 0;
}

void QMExportDialog::OnOK() {
    GetDlgItem(IDOK)->SetFocus(); // a number that is still being typed counts too
    CDialog::OnOK();
    m_savesOnClose = true;
}
