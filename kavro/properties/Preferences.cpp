#include "kavro/properties/Preferences.h"

#include "kavro/properties/PropertyViewer.h"
#include "platform/windows/App.h"

#include <QScreen>
#include <QWidget>
#include <algorithm>
#include <utility>

void KV_Preferences::restoreLayout(KV_PropertyViewer& viewer, bool fitHeightToRows) {
    MFC_PropertyDlg& dialog = viewer.accessDialog();
    if (!dialog.GetSafeHwnd()) return;
    MFC_PropertyCtrl& list = dialog.accessList();
    constexpr int aroundRows = 90;
    const int wanted =
        fitHeightToRows ? list.GetItemCount() * MFC_PropertyCtrl::RowHeight + aroundRows : height;
    // The buttons stay on the screen, however many rows there are.
    const QRect screen = dialog.widget()->screen()->availableGeometry();
    const int shownHeight = std::min(wanted, screen.height() * 9 / 10);
    dialog.MoveWindow(x, std::max(screen.top(), std::min(y, screen.bottom() - shownHeight)), width,
                      shownHeight);
    list.SetColumnWidth(0, optionColumnWidth);
    list.SetColumnWidth(1, valueColumnWidth);
}

void KV_Preferences::storeLayout(KV_PropertyViewer& viewer) {
    const MFC_PropertyDlg& dialog = viewer.accessDialog();
    if (!dialog.GetSafeHwnd()) return;
    CRect place;
    dialog.GetWindowRect(place);
    x = place.left;
    y = place.top;
    width = place.Width();
    height = place.Height();
    optionColumnWidth = viewer.accessList().GetColumnWidth(0);
    valueColumnWidth = viewer.accessList().GetColumnWidth(1);
}

static CString section(const char* name) { return CString("Local preferences\\Property Views\\") + name; }

void KV_Preferences::writeLayout(const char* name) const {
    CWinApp* const app = AfxGetApp();
    if (!app) return;
    const std::pair<const char*, int> values[] = {{"Xpos", x},
                                                  {"Ypos", y},
                                                  {"Width", width},
                                                  {"Height", height},
                                                  {"Column1", optionColumnWidth},
                                                  {"Column2", valueColumnWidth}};
    for (const auto& [key, value] : values) app->WriteProfileInt(section(name), key, value);
}

void KV_Preferences::readLayout(const char* name) {
    CWinApp* const app = AfxGetApp();
    if (!app) return;
    const std::pair<const char*, int*> values[] = {{"Xpos", &x},
                                                   {"Ypos", &y},
                                                   {"Width", &width},
                                                   {"Height", &height},
                                                   {"Column1", &optionColumnWidth},
                                                   {"Column2", &valueColumnWidth}};
    constexpr int missing = -1;
    for (const auto& [key, value] : values)
        if (const int stored = app->GetProfileInt(section(name), key, missing); stored != missing)
            *value = stored;
}
