/*
 * Collects the entries of context menus as flat paths and turns them into Windows popup menus when
 * they are first needed. The registry joins the number of a popup and a mode into one map key and
 * keeps the entries under it. To show a menu it builds the one of the mode, puts those of the
 * parent modes behind it, greys what cannot run and then tracks the mouse. The registry keeps a
 * built menu, so entries have to be added before it is first shown.
 */
#include "kavro/framework/PopupMenu.h"

#include "kavro/framework/ModeMgr.h"

#include <cstring>

static constexpr const char* Separator = "SEPARATOR";

void KV_PopupMenu::addItem(const CString& path, unsigned id) {
    // Stored in one spelling whatever the case, because insert compares with strcmp, which minds
    // it.
    m_items.push_back({path.CompareNoCase(Separator) == 0 ? CString(Separator) : path, id});
}

// Takes one part of the path per call: "Grid::Rotate" finds the submenu Grid, or makes it at the
// end, and goes on in there with "Rotate". A plain entry called Grid does not count as the
// submenu.
static void insert(CMenu& menu, const char* path, unsigned id) {
    const char* const end = std::strstr(path, "::");
    if (!end) {
        // The last part of a longer path gets here too, so "Grid::SEPARATOR" draws a line inside
        // Grid. There it must be in capitals, as addItem evens out whole paths alone.
        if (std::strcmp(path, Separator) == 0)
            menu.AppendMenu(MF_SEPARATOR);
        else
            menu.AppendMenu(MF_STRING, id, path);
        return;
    }
    const CString head(path, static_cast<int>(end - path));
    for (int i = 0; i < menu.GetMenuItemCount(); ++i) {
        CString text;
        menu.GetMenuString(static_cast<UINT>(i), text, MF_BYPOSITION);
        CMenu* const submenu = menu.GetSubMenu(i);
        if (submenu && text == head) return insert(*submenu, end + 2, id);
    }
    CMenu submenu;
    submenu.CreatePopupMenu();
    insert(submenu, end + 2, id);
    menu.AppendMenu(MF_POPUP, reinterpret_cast<UINT_PTR>(submenu.GetSafeHmenu()), head);
}

void KV_PopupMenu::build() {
    m_menu = std::make_unique<CMenu>();
    m_menu->CreatePopupMenu();
    for (const Item& item : m_items) insert(*m_menu, item.path, item.id);
}

// Both menus must have been built before.
bool KV_PopupMenu::appendMenu(const KV_PopupMenu& other) {
    const CMenu& from = *other.m_menu;
    const int count = from.GetMenuItemCount();
    for (int i = 0; i < count; ++i) {
        CString text;
        from.GetMenuString(static_cast<UINT>(i), text, MF_BYPOSITION);
        // The submenu is asked for first, since GetMenuItemID gives -1 for one, which would pass
        // as an id. An id of 0 means a separator.
        if (const CMenu* const submenu = from.GetSubMenu(i))
            m_menu->AppendMenu(MF_POPUP, reinterpret_cast<UINT_PTR>(submenu->GetSafeHmenu()), text);
        else if (const UINT id = from.GetMenuItemID(i))
            m_menu->AppendMenu(MF_STRING, id, text);
        else
            m_menu->AppendMenu(MF_SEPARATOR);
    }
    return count > 0;
}

KV_PopupMenuRegistry& KV_PopupMenuRegistry::instance() {
    static KV_PopupMenuRegistry registry;
    return registry;
}

unsigned KV_PopupMenuRegistry::key(int popupId, KV_Mode* mode) {
    if (!mode) return static_cast<unsigned>(popupId);
    // Modes count from 1, which keeps their keys apart from the shared menus, whose upper half is
    // 0. Popup 5 of the first mode gets 1 << 16 | 5 = 65541. The number of a popup must fit into
    // 16 bits, and a mode that is known keeps its index.
    const unsigned index = m_modes.try_emplace(mode, static_cast<unsigned>(m_modes.size()) + 1).first->second;
    return index << 16 | static_cast<unsigned>(popupId);
}

KV_PopupMenu* KV_PopupMenuRegistry::getMenu(unsigned key) {
    std::unique_ptr<KV_PopupMenu>& menu = m_menus[key];
    if (!menu) menu = std::make_unique<KV_PopupMenu>();
    return menu.get();
}

void KV_PopupMenuRegistry::addItem(const CString& path, unsigned id, int popupId, KV_Mode* mode) {
    getMenu(key(popupId, mode))->addItem(path, id);
}

void KV_PopupMenuRegistry::addSeparator(int popupId, KV_Mode* mode) {
    // Not getMenu, which would create a menu just to hold a line.
    const auto found = m_menus.find(key(popupId, mode));
    if (found != m_menus.end()) found->second->addItem(Separator, 0);
}

CMenu* KV_PopupMenuRegistry::getBuiltMenu(int popupId, KV_Mode* mode) {
    KV_PopupMenu* const menu = getMenu(key(popupId, mode));
    if (!menu->getMenu()) menu->build();
    return menu->getMenu();
}

// Greys what cannot run now, in all submenus.
static void updateEntries(CMenu& menu) {
    for (int i = 0; i < menu.GetMenuItemCount(); ++i)
        if (CMenu* const submenu = menu.GetSubMenu(i))
            updateEntries(*submenu);
        else if (KV_CommandItem* const item = KV_ModeMgr::instance().findItem(menu.GetMenuItemID(i)))
            item->updateMenuItem(&menu, i);
}

void KV_PopupMenuRegistry::show(int x, int y, CWnd* window, int popupId, KV_Mode* mode) {
    if (!mode) mode = KV_ModeMgr::instance().getCurrentMode();
    if (!mode || !mode->isInterruptible()) return;
    KV_PopupMenu* const menu = getMenu(key(popupId, mode));
    if (!menu->getMenu()) {
        menu->build();
        bool hasEntries = menu->getItemCount() > 0;
        for (KV_Mode* above = mode->getParent(); above; above = above->getParent()) {
            const auto found = m_menus.find(key(popupId, above));
            if (found == m_menus.end() || found->second->getItemCount() == 0) continue;
            KV_PopupMenu own(
                *found->second); // once it was shown, the parent's menu holds its parents' entries too
            own.build();
            // A line goes between groups that have entries: two of the mode, none of its parent
            // and three of the grandparent give two, a line and three.
            if (hasEntries) menu->getMenu()->AppendMenu(MF_SEPARATOR);
            hasEntries = menu->appendMenu(own) || hasEntries;
        }
    }
    updateEntries(*menu->getMenu());
    menu->getMenu()->TrackPopupMenu(TPM_RIGHTBUTTON, x, y, window);
}
