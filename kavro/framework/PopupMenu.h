#pragma once

#include "platform/windows/Menu.h"

#include <map>
#include <memory>
#include <vector>

class CWnd;
class KV_Mode;

// A context menu, made of paths such as "Grid::Rotate".
class KV_PopupMenu {
public:
    virtual ~KV_PopupMenu() = default;

    void addItem(const CString& path, unsigned id); // the path "SEPARATOR" is one
    void build();
    CMenu* getMenu() const { return m_menu.get(); } // null until it is built
    int getItemCount() const { return static_cast<int>(m_items.size()); }
    // Puts the entries of another built menu behind its own; false when there are none.
    bool appendMenu(const KV_PopupMenu& other);

private:
    struct Item {
        CString path;
        unsigned id;
    };
    std::vector<Item> m_items;
    std::unique_ptr<CMenu> m_menu;
};

// The context menus of all modes, by the number of the menu and the mode; without a mode the menus that all
// share.
class KV_PopupMenuRegistry {
public:
    static KV_PopupMenuRegistry& instance();

    void addItem(const CString& path, unsigned id, int popupId, KV_Mode* mode);
    void addSeparator(int popupId, KV_Mode* mode); // dropped while the menu is empty
    CMenu* getBuiltMenu(int popupId, KV_Mode* mode);
    // The menu of a mode (null: the current one) with those of its parents below it, at a place on the
    // screen.
    void show(int x, int y, CWnd* window, int popupId, KV_Mode* mode = nullptr);

private:
    KV_PopupMenuRegistry() = default;

    unsigned key(int popupId, KV_Mode* mode);
    KV_PopupMenu* getMenu(unsigned key);

    std::map<unsigned, std::unique_ptr<KV_PopupMenu>> m_menus;
    std::map<KV_Mode*, unsigned> m_modes;
};
