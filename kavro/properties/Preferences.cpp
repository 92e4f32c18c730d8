/*
 * Places the window of a property sheet and remembers where the user left it. Sizes are divided by
 * the growth of the rows when stored and multiplied by it when restored, so they fit again after a
 * change of font; positions are kept as they are. readLayout() also sets the section name, and
 * from then on storeLayout() writes to the profile as well.
 */
#include "kavro/properties/Preferences.h"

#include "kavro/properties/PropertyViewer.h"
#include "platform/windows/App.h"

#include <QScreen>
#include <QWidget>
#include <algorithm>
#include <utility>

// Sizes are kept as they are with the usual font. Larger ones need more room.
static double growth(const MFC_PropertyCtrl& list) {
    // The first row stands for all. If it is 30 high instead of 20, the factor is 1.5: a stored
    // width of 500 is shown as 750 and stored as 500 again. Without rows the factor is 1, so the
    // list should be filled before the layout is restored.
    CRect row;
    return list.GetItemRect(0, row) ? row.Height() / double(MFC_PropertyCtrl::RowHeight) : 1;
}

void KV_Preferences::restoreLayout(KV_PropertyViewer& viewer, bool fitHeightToRows) {
    MFC_PropertyDlg& dialog = viewer.accessDialog();
    if (!dialog.GetSafeHwnd()) return;
    MFC_PropertyCtrl& list = dialog.accessList();
    const auto grown = [scale = growth(list)](int size) { return qRound(size * scale); };
    constexpr int aroundRows = 90;
    // With ten rows this is 10 * 20 + 90 = 290, or 435 at a growth of 1.5.
    const int wanted =
        grown(fitHeightToRows ? list.GetItemCount() * MFC_PropertyCtrl::RowHeight + aroundRows : height);
    // The buttons stay on the screen, however many rows there are.
    const QRect screen = dialog.widget()->screen()->availableGeometry();
    // At most nine tenths of the screen: 900 of 1000. The list scrolls to the rest.
    const int shownHeight = std::min(wanted, screen.height() * 9 / 10);
    // The window moves up if it would reach below the screen. The top edge is applied last, so it
    // wins over the bottom one.
    dialog.MoveWindow(x, std::max(screen.top(), std::min(y, screen.bottom() - shownHeight)), grown(width),
                      shownHeight);
    dialog.MoveOntoScreen();
    list.SetColumnWidth(0, grown(optionColumnWidth));
    list.SetColumnWidth(1, grown(valueColumnWidth));
}

void KV_Preferences::storeLayout(KV_PropertyViewer& viewer) {
    const MFC_PropertyDlg& dialog = viewer.accessDialog();
    // Without a window there is nothing to measure, and the earlier layout stays.
    if (!dialog.GetSafeHwnd()) return;
    const MFC_PropertyCtrl& list = viewer.accessList();
    const auto kept = [scale = growth(list)](int size) { return qRound(size / scale); };
    CRect place;
    dialog.GetWindowRect(place);
    x = place.left;
    y = place.top;
    width = kept(place.Width());
    height = kept(place.Height());
    optionColumnWidth = kept(list.GetColumnWidth(0));
    valueColumnWidth = kept(list.GetColumnWidth(1));
    if (!m_name.IsEmpty()) writeLayout(m_name);
}

// Passed as the default when reading, so this result means that there is no entry and the member
// keeps its value.
static constexpr int missing = -1;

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
    // Only values that differ from the stored ones are written.
    for (const auto& [key, value] : values)
        if (app->GetProfileInt(section(name), key, missing) != value)
            app->WriteProfileInt(section(name), key, value);
}

void KV_Preferences::readLayout(const char* name) {
    m_name = name;
    CWinApp* const app = AfxGetApp();
    if (!app) return;
    const std::pair<const char*, int*> values[] = {{"Xpos", &x},
                                                   {"Ypos", &y},
                                                   {"Width", &width},
                                                   {"Height", &height},
                                                   {"Column1", &optionColumnWidth},
                                                   {"Column2", &valueColumnWidth}};
    for (const auto& [key, value] : values)
        if (const int stored = app->GetProfileInt(section(name), key, missing); stored != missing)
            *value = stored;
}
