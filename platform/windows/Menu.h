#pragma once

#include "platform/mfc/Object.h"
#include "platform/mfc/String.h"
#include "platform/windows/Types.h"

#include <memory>
#include <vector>

class CMenu;
class CWnd;
class QMenu;
class QMenuBar;

inline constexpr UINT MF_BYCOMMAND = 0, MF_BYPOSITION = 0x400, MF_ENABLED = 0, MF_GRAYED = 1, MF_DISABLED = 2,
                      MF_UNCHECKED = 0, MF_CHECKED = 8, MF_STRING = 0, MF_POPUP = 0x10, MF_SEPARATOR = 0x800;
inline constexpr UINT TPM_RIGHTBUTTON = 2, TPM_RETURNCMD = 0x100;

// A menu as a program writes it down:
//
//     resources<MenuTemplate>().add(128, {
//         {"&File", {{"&New\tCtrl+N", ID_FILE_NEW}, {}, {"E&xit", ID_APP_EXIT}}},
//     });
struct MenuTemplate {
    struct Line {
        Line() = default; // a separator
        Line(const char* text, UINT id) : text(text), id(id) {}
        Line(const char* text, std::vector<Line> popup) : text(text), popup(std::move(popup)) {}

        CString text;
        UINT id = 0;
        std::vector<Line> popup;
    };
    MenuTemplate(std::initializer_list<Line> lines) : lines(lines) {}

    std::vector<Line> lines;
};

using HMENU = struct MenuData*;

// The entries of a menu. They are data alone: what is on the screen is made from them when the menu opens, so
// that menus may outlive every window and the application itself. A popup may hang in several menus and lives
// as long as one of them.
class CMenu : public CObject {
    DECLARE_DYNAMIC(CMenu)

    CMenu() = default;
    ~CMenu() override;

    BOOL CreateMenu();
    BOOL CreatePopupMenu() { return CreateMenu(); }
    BOOL LoadMenu(UINT id);
    BOOL DestroyMenu();

    HMENU m_hMenu = nullptr;
    HMENU GetSafeHmenu() const { return m_hMenu; }
    static CMenu* FromHandle(HMENU menu); // lives as long as the menu

    // `idOrPopup` is the command, or with MF_POPUP the submenu's m_hMenu. `position` is one, with
    // MF_BYPOSITION, or a command, which is looked for in submenus too.
    BOOL AppendMenu(UINT flags, UINT_PTR idOrPopup = 0, const char* text = nullptr);
    BOOL InsertMenu(UINT position, UINT flags, UINT_PTR idOrPopup = 0, const char* text = nullptr);
    BOOL ModifyMenu(UINT position, UINT flags, UINT_PTR idOrPopup = 0, const char* text = nullptr);
    BOOL RemoveMenu(UINT position, UINT flags);

    int GetMenuItemCount() const;
    UINT GetMenuItemID(int position) const;             // 0 for a separator, ~0 for a submenu
    UINT GetMenuState(UINT position, UINT flags) const; // ~0 when there is none
    int GetMenuString(UINT position, CString& text, UINT flags) const;
    CMenu* GetSubMenu(int position) const;

    // The state before, ~0 when there is no such entry.
    UINT EnableMenuItem(UINT position, UINT flags);
    UINT CheckMenuItem(UINT position, UINT flags);

    // Opens the menu at a place on the screen and sends the chosen command to the window, or with
    // TPM_RETURNCMD returns it instead.
    BOOL TrackPopupMenu(UINT flags, int x, int y, CWnd* window, const RECT* unused = nullptr);

private:
    friend struct MenuData;
    std::shared_ptr<MenuData> m_owned;
};

// Shows a menu's entries in Qt's menus; the commands go to `window`, which updates them before they are seen.
void fillMenuBar(QMenuBar& bar, CMenu& menu, CWnd& window);
