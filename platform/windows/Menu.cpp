/*
 * Holds menus as trees of shared MenuData and builds Qt menus from them only when they open. The
 * editing methods change the data alone. A popup is filled each time it is about to show, after
 * its window has handled WM_INITMENUPOPUP and perhaps changed the entries. The top level of a menu
 * bar is built at once instead, so fillMenuBar must run again to show changes there. A chosen
 * entry reaches the window as a posted WM_COMMAND, or the caller as the result of TrackPopupMenu.
 */
#include "platform/windows/Menu.h"

#include "platform/windows/Convert.h"
#include "platform/windows/Resource.h"
#include "platform/windows/WindowEvents.h"

#include <QApplication>
#include <QMenu>
#include <QMenuBar>
#include <QMouseEvent>
#include <algorithm>

IMPLEMENT_DYNAMIC(CMenu, CObject)

struct MenuData : std::enable_shared_from_this<MenuData> {
    struct Item {
        UINT flags; // MF_
        UINT id;
        CString text;
        std::shared_ptr<MenuData> popup;
    };
    std::vector<Item> items;
    CMenu handle; // what FromHandle gives out; owns nothing

    // Not a shared pointer, which would make the data own themselves and never be freed.
    MenuData() { handle.m_hMenu = this; }

    struct Place {
        MenuData* menu = nullptr;
        std::size_t index = 0;
    };
    // The entry that a caller means, in a submenu too when it names a command.
    Place find(UINT position, UINT flags) {
        // A position counts on this level only; one past the end finds nothing.
        if (flags & MF_BYPOSITION) return position < items.size() ? Place{this, position} : Place{};
        // Depth first, so the first match in reading order wins. An entry with a popup is searched
        // but never found itself, and separators are passed over because their id is 0.
        for (std::size_t i = 0; i != items.size(); ++i) {
            if (items[i].popup) {
                if (const Place inside = items[i].popup->find(position, flags); inside.menu) return inside;
            } else if (items[i].id == position && !(items[i].flags & MF_SEPARATOR)) {
                return {this, i};
            }
        }
        return {};
    }
};

static MenuData::Item makeItem(UINT flags, UINT_PTR idOrPopup, const char* text) {
    // MF_BYPOSITION tells how to find an entry and is no part of its state.
    MenuData::Item item{flags & ~MF_BYPOSITION, 0, text, nullptr};
    // The entry becomes a further owner of the popup, so the CMenu that built it may go. The
    // popup's data must already be held by a shared pointer, as CreateMenu sees to.
    if (flags & MF_POPUP)
        item.popup = reinterpret_cast<HMENU>(idOrPopup)->shared_from_this();
    else if (!(flags & MF_SEPARATOR))
        item.id = static_cast<UINT>(idOrPopup);
    return item;
}

CMenu::~CMenu() = default;

// A menu held before is let go; its data survive only where something else shares them.
BOOL CMenu::CreateMenu() {
    m_owned = std::make_shared<MenuData>();
    m_hMenu = m_owned.get();
    return TRUE;
}

static void fill(CMenu& menu, const std::vector<MenuTemplate::Line>& lines) {
    menu.CreateMenu();
    for (const MenuTemplate::Line& line : lines) {
        if (!line.popup.empty()) {
            // It ends with this block, but by then the entry appended below shares its data.
            CMenu popup;
            fill(popup, line.popup);
            menu.AppendMenu(MF_POPUP, reinterpret_cast<UINT_PTR>(popup.m_hMenu), line.text);
        } else {
            menu.AppendMenu(line.text.IsEmpty() ? MF_SEPARATOR : MF_STRING, line.id, line.text);
        }
    }
}

// An unknown id leaves the present menu untouched.
BOOL CMenu::LoadMenu(UINT id) {
    const MenuTemplate* const menu = resources<MenuTemplate>().find(id);
    if (menu) fill(*this, menu->lines);
    return menu != nullptr;
}

BOOL CMenu::DestroyMenu() {
    const bool had = m_hMenu;
    m_hMenu = nullptr;
    m_owned.reset();
    return had;
}

// The result lies inside the data: it is valid only as long as they are, and the caller must not
// delete it.
CMenu* CMenu::FromHandle(HMENU menu) { return menu ? &menu->handle : nullptr; }

BOOL CMenu::AppendMenu(UINT flags, UINT_PTR idOrPopup, const char* text) {
    if (!m_hMenu) return FALSE;
    m_hMenu->items.push_back(makeItem(flags, idOrPopup, text));
    return TRUE;
}

// The flags serve twice, to find the place and to describe the new entry. By command, the place
// may be in a submenu. If none is found, the entry goes to the end of this menu: position 3 among
// 3 entries appends.
BOOL CMenu::InsertMenu(UINT position, UINT flags, UINT_PTR idOrPopup, const char* text) {
    if (!m_hMenu) return FALSE;
    const MenuData::Place place = m_hMenu->find(position, flags);
    if (!place.menu) return AppendMenu(flags, idOrPopup, text);
    auto& items = place.menu->items;
    items.insert(items.begin() + static_cast<std::ptrdiff_t>(place.index), makeItem(flags, idOrPopup, text));
    return TRUE;
}

// Replaces the entry whole, so a check mark is lost unless the flags bring it again.
BOOL CMenu::ModifyMenu(UINT position, UINT flags, UINT_PTR idOrPopup, const char* text) {
    if (!m_hMenu) return FALSE;
    const MenuData::Place place = m_hMenu->find(position, flags);
    if (!place.menu) return FALSE;
    place.menu->items[place.index] = makeItem(flags, idOrPopup, text);
    return TRUE;
}

BOOL CMenu::RemoveMenu(UINT position, UINT flags) {
    if (!m_hMenu) return FALSE;
    const MenuData::Place place = m_hMenu->find(position, flags);
    if (!place.menu) return FALSE;
    place.menu->items.erase(place.menu->items.begin() + static_cast<std::ptrdiff_t>(place.index));
    return TRUE;
}

int CMenu::GetMenuItemCount() const { return m_hMenu ? static_cast<int>(m_hMenu->items.size()) : -1; }

// A popup gives the same ~0u as a position out of range; a separator gives 0.
UINT CMenu::GetMenuItemID(int position) const {
    if (!m_hMenu || position < 0 || position >= GetMenuItemCount()) return ~0u;
    const MenuData::Item& item = m_hMenu->items[static_cast<std::size_t>(position)];
    return item.popup ? ~0u : item.id;
}

UINT CMenu::GetMenuState(UINT position, UINT flags) const {
    const MenuData::Place place = m_hMenu ? m_hMenu->find(position, flags) : MenuData::Place{};
    return place.menu ? place.menu->items[place.index].flags : ~0u;
}

int CMenu::GetMenuString(UINT position, CString& text, UINT flags) const {
    const MenuData::Place place = m_hMenu ? m_hMenu->find(position, flags) : MenuData::Place{};
    text = place.menu ? place.menu->items[place.index].text : CString();
    return text.GetLength();
}

CMenu* CMenu::GetSubMenu(int position) const {
    if (!m_hMenu || position < 0 || position >= GetMenuItemCount()) return nullptr;
    return FromHandle(m_hMenu->items[static_cast<std::size_t>(position)].popup.get());
}

// Changes only the bits in the mask and returns what they were. A checked entry that
// EnableMenuItem gets with MF_GRAYED ends up checked and grayed, and the result is 0; without
// either bit it is enabled again.
static UINT setFlags(HMENU menu, UINT position, UINT flags, UINT which) {
    const MenuData::Place place = menu ? menu->find(position, flags) : MenuData::Place{};
    if (!place.menu) return ~0u;
    UINT& state = place.menu->items[place.index].flags;
    const UINT old = state & which;
    state = (state & ~which) | (flags & which);
    return old;
}

UINT CMenu::EnableMenuItem(UINT position, UINT flags) {
    return setFlags(m_hMenu, position, flags, MF_GRAYED | MF_DISABLED);
}

UINT CMenu::CheckMenuItem(UINT position, UINT flags) {
    return setFlags(m_hMenu, position, flags, MF_CHECKED);
}

// --------------------------------------------------------------------------------------- on the screen

// Where a menu that opens reports to: its window, which may be gone before the menu is.
struct Host {
    HWND window;
    UINT* chosen = nullptr; // instead of sending the command
};

static void choose(const Host& host, UINT id) {
    if (host.chosen)
        *host.chosen = id;
    else if (CWnd* window = CWnd::FromHandle(host.window))
        window->PostMessage(WM_COMMAND, id); // the menu closes first
}

static void highlight(const Host& host, UINT id) {
    if (CWnd* window = CWnd::FromHandle(host.window)) window->SendMessage(WM_MENUSELECT, id);
}

static void populate(QMenu& menu, const std::shared_ptr<MenuData>& data, const Host& host);

// The QMenu comes back empty and belongs to the parent, or to the caller if there is none. Its
// handlers hold a share of the data, so these outlast a CMenu that goes while the menu is open.
static QMenu* makeMenu(QWidget* parent, const std::shared_ptr<MenuData>& data, int position,
                       const Host& host) {
    auto* const menu = new QMenu(parent);
    QObject::connect(menu, &QMenu::aboutToShow, menu, [=] {
        if (CWnd* window = CWnd::FromHandle(host.window))
            window->SendMessage(WM_INITMENUPOPUP, reinterpret_cast<WPARAM>(&data->handle), position);
        // Only after the message, or changes by its handlers would not be seen until the next
        // opening.
        populate(*menu, data, host);
    });
    QObject::connect(menu, &QMenu::aboutToHide, menu, [=] {
        highlight(host, 0);
        requestIdle(); // there was none while the menu was open
    });
    return menu;
}

static void clear(QWidget& menu) {
    // Deleted later, as one of them may still be in the middle of a signal.
    for (QMenu* popup : menu.findChildren<QMenu*>(Qt::FindDirectChildrenOnly)) popup->deleteLater();
    for (QAction* action : menu.actions()) {
        menu.removeAction(action);
        if (action->parent() == &menu) action->deleteLater(); // that of a popup goes with it
    }
}

static void populate(QMenu& menu, const std::shared_ptr<MenuData>& data, const Host& host) {
    clear(menu);
    for (std::size_t i = 0; i != data->items.size(); ++i) {
        const MenuData::Item& item = data->items[i];
        if (item.flags & MF_SEPARATOR) {
            menu.addSeparator();
            continue;
        }
        QAction* action;
        if (item.popup) {
            // This submenu is filled when it opens itself, and then reports i as its position.
            action = menu.addMenu(makeMenu(&menu, item.popup, static_cast<int>(i), host));
        } else {
            action = menu.addAction(QString());
            // The id is copied, because the entries may change or move while the Qt menu stands.
            QObject::connect(action, &QAction::triggered, &menu, [host, id = item.id] { choose(host, id); });
            QObject::connect(action, &QAction::hovered, &menu, [host, id = item.id] { highlight(host, id); });
        }
        action->setText(toShown(item.text));
        action->setEnabled(!(item.flags & (MF_GRAYED | MF_DISABLED)));
        // Must come before setChecked, which has no effect on an action that is not checkable. A
        // click may toggle the action, but the flags stay, and the next opening follows them.
        action->setCheckable(item.flags & MF_CHECKED);
        action->setChecked(item.flags & MF_CHECKED);
    }
}

void fillMenuBar(QMenuBar& bar, CMenu& menu, CWnd& window) {
    clear(bar);
    if (!menu.m_hMenu) return;
    const Host host{&window};
    const auto& items = menu.m_hMenu->items;
    // Separators are not shown in the bar but still count, so the position reported for a popup is
    // the one that GetSubMenu takes.
    for (std::size_t i = 0; i != items.size(); ++i) {
        if (items[i].popup) {
            bar.addMenu(makeMenu(&bar, items[i].popup, static_cast<int>(i), host))
                ->setText(toQt(items[i].text));
        } else if (!(items[i].flags & MF_SEPARATOR)) {
            QObject::connect(bar.addAction(toQt(items[i].text)), &QAction::triggered, &bar,
                             [host, id = items[i].id] { choose(host, id); });
        }
    }
}

// The hand of a click trembles, and a menu that has found no other place lies under it. For Qt, enough
// movements with a held button choose an entry, however short they are.
class TremblingHand : public QObject {
    // Taken when the object is made, so it must be made just before the menu opens.
    const QPoint m_pressedAt = QCursor::pos();

    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::MouseMove) return false;
        const auto* const move = static_cast<QMouseEvent*>(event);
        const QPoint way = move->globalPosition().toPoint() - m_pressedAt;
        // True swallows the movement. With a drag distance of 10, a held button moved 6 across and
        // 3 down is ignored, since that makes 9; 6 and 5 make 11 and reach the menu.
        return move->buttons() && way.manhattanLength() <= QApplication::startDragDistance();
    }
};

BOOL CMenu::TrackPopupMenu(UINT flags, int x, int y, CWnd* window, const RECT*) {
    if (!m_hMenu || !window || !window->widget()) return FALSE;
    // Declared before the menu, whose handlers write to it, so that it outlives them.
    UINT chosen = 0;
    const std::unique_ptr<QMenu> menu(makeMenu(nullptr, m_hMenu->shared_from_this(), 0,
                                               {window, flags & TPM_RETURNCMD ? &chosen : nullptr}));
    TremblingHand hand;
    menu->installEventFilter(&hand);
    // Returns only when the menu has closed; by then an entry chosen has been stored or its
    // command posted.
    menu->exec(QPoint(x, y));
    // With TPM_RETURNCMD, 0 means that nothing was chosen; otherwise TRUE says only that the menu
    // was shown.
    return flags & TPM_RETURNCMD ? static_cast<BOOL>(chosen) : TRUE;
}
