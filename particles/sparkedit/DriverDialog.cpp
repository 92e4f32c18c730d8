/*
 * Fills the lists of display drivers, CPU drivers, acceleration levels and buffering modes, and
 * preselects what the settings name. Choosing another driver refills the two lists that depend on
 * it. The choice is read back when the window is destroyed, so the settings passed in must outlive
 * the dialog. The engine's objects travel through the lists as plain pointers in the item data and
 * stay owned by the engine.
 */
#include "particles/sparkedit/DriverDialog.h"

#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "particles/sparkedit/DisplaySettings.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"

#include <algorithm>

static constexpr UINT dialogId = 152, icon = 128;
// The template text below repeats these numbers, so both have to change together.
enum { driverList = 1091, bufferingList = 1093, cpuDriverList = 1095, levelList = 1096 };

BEGIN_MESSAGE_MAP(CQ7TestDlg, CDialog)
ON_WM_DESTROY()
ON_CBN_SELCHANGE(driverList, &CQ7TestDlg::OnDriverChosen)
END_MESSAGE_MAP()

CQ7TestDlg::CQ7TestDlg(Q7T::Settings& settings, CWnd* parent)
    : CDialog(dialogId, parent), m_settings(settings) {}

// The template must be registered before the dialog opens, since the constructor passes on only
// its number. The buttons 1 and 2 are IDOK and IDCANCEL, the results that DoModal returns.
void CQ7TestDlg::addTemplate() {
    resources<DialogTemplate>().add(dialogId, R"~(
        DIALOG "Particle Editor"
        GROUPBOX "Display Settings" {
            LTEXT "Display Device:"; COMBOBOX 1091, CBS_DROPDOWNLIST
            LTEXT "HW Acceleration Level:"; COMBOBOX 1096, CBS_DROPDOWNLIST
            LTEXT "CPU Driver:"; COMBOBOX 1095, CBS_DROPDOWNLIST
            LTEXT "Buffering Mode:"; COMBOBOX 1093, CBS_DROPDOWNLIST
        }
        DEFPUSHBUTTON "&Run", 1; PUSHBUTTON "E&xit", 2
    )~");
}

// The cast to a reference throws std::bad_cast if the control is no combo box.
CComboBox& CQ7TestDlg::listOf(int id) const { return dynamic_cast<CComboBox&>(*GetDlgItem(id)); }

template <class Object> static void add(CComboBox& list, const char* name, Object* object) {
    // The data goes to the index that AddString returns, which stays right even in a list that
    // sorts itself.
    list.SetItemData(list.AddString(name), reinterpret_cast<UINT_PTR>(object));
}

template <class Object> static Object* getChosen(const CComboBox& list) {
    // Without a selection the index is -1, and the caller gets null.
    const int index = list.GetCurSel();
    return index < 0 ? nullptr : reinterpret_cast<Object*>(list.GetItemData(index));
}

static CString getChosenName(const CComboBox& list) {
    CString name;
    if (const int index = list.GetCurSel(); index >= 0) list.GetLBText(index, name);
    return name;
}

BOOL CQ7TestDlg::OnInitDialog() {
    SetIcon(icon);
    CComboBox& drivers = listOf(driverList);
    const P_Device* const device = P_Device::getInstance();
    for (P_Driver* driver = device->getFirstDriver(); driver; driver = device->getNextDriver(driver))
        add(drivers, driver->getName(), driver);
    // An unknown name is found at -1, which max turns into 0, the first driver.
    drivers.SetCurSel(std::max(drivers.FindStringExact(-1, m_settings.driverName), 0));
    CComboBox& buffering = listOf(bufferingList);
    for (const char* mode : {"Single", "Double", "Triple"}) buffering.AddString(mode);
    // The order of the three names carries the meaning: mode 2 is index 1, Double. A stored 0 is
    // clamped to 1 and shows Single.
    buffering.SetCurSel(std::clamp(m_settings.screenBuffering, 1, 3) - 1);
    // Windows sends no CBN_SELCHANGE for a selection made by SetCurSel, so the dependent lists
    // need this call, after the driver is selected.
    OnDriverChosen();
    return CDialog::OnInitDialog();
}

// What goes with the driver is known while it runs.
void CQ7TestDlg::OnDriverChosen() {
    CComboBox &cpuDrivers = listOf(cpuDriverList), &levels = listOf(levelList);
    cpuDrivers.ResetContent();
    levels.ResetContent();
    auto* const driver = getChosen<P_Driver>(listOf(driverList));
    if (!driver) return;
    // The destructor shuts the driver down on every way out, including an exception while the
    // lists are filled.
    struct Running {
        explicit Running(P_Driver& driver) : driver(driver) { driver.init(); }
        ~Running() { driver.deinit(); }
        P_Driver& driver;
    } running(*driver);

    const P_Device* const device = P_Device::getInstance();
    // A CPU driver without an API fits all display drivers, any other only those with the same
    // API.
    for (P_CPUDriver* cpu = device->getFirstCPUDriver(); cpu; cpu = device->getNextCPUDriver(cpu))
        if (!cpu->getAPI_ID() || cpu->getAPI_ID() == driver->getAPI_ID())
            add(cpuDrivers, cpu->getName(), cpu);
    cpuDrivers.SetCurSel(std::max(cpuDrivers.FindStringExact(-1, m_settings.cpuDriverName), 0));

    const P_HWAccelerationLevel* level = driver->getFirstHWAccelerationLevel();
    for (; level; level = driver->getNextHWAccelerationLevel(level)) add(levels, level->name.c_str(), level);
    // Unlike above there is no fallback to the first entry: an unknown level leaves nothing
    // selected, and hwLevel then becomes null.
    levels.SetCurSel(levels.FindStringExact(-1, m_settings.hwLevelName));
}

// Windows tells a parent of its destruction before its children go, so the lists can still be read
// here.
void CQ7TestDlg::OnDestroy() {
    m_settings.driver = getChosen<P_Driver>(listOf(driverList));
    m_settings.cpuDriver = getChosen<P_CPUDriver>(listOf(cpuDriverList));
    m_settings.hwLevel = getChosen<const P_HWAccelerationLevel>(listOf(levelList));
    m_settings.driverName = getChosenName(listOf(driverList));
    m_settings.cpuDriverName = getChosenName(listOf(cpuDriverList));
    m_settings.hwLevelName = getChosenName(listOf(levelList));
    m_settings.screenWidth = m_settings.screenHeight = m_settings.screenDepth = 0;
    // Back from index to mode: Triple, at index 2, is stored as 3.
    m_settings.screenBuffering = listOf(bufferingList).GetCurSel() + 1;
    CDialog::OnDestroy();
}
