/*
 * Binds command items to ids and turns them into menus and key tables. Each mode keeps a map of
 * its own items and reaches its parent's through the chain of parents, for lookups as for keys.
 * Binding fills the map and the menu; buildAccelerators() then takes a snapshot of the keys, so a
 * binding added or changed later counts only after the next build.
 */
#include "kavro/framework/Mode.h"

#include "bedrock/System.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/KeyNames.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ViewEvents.h"

#include <algorithm>

KV_Mode::~KV_Mode() {
    for (const auto& [id, item] : m_items) item->removeReference();
}

void KV_Mode::addModePopupItem(KV_PopupCommandItem* item, const CString& path, int views) {
    item->addToPopupMenu(path, m_menu.get(), this);
    addItem(item, path, views);
}

void KV_Mode::addSharedPopupItem(KV_PopupCommandItem* item, const CString& path, int views) {
    item->addToPopupMenu(path, m_menu.get(), nullptr);
    addItem(item, path, views);
}

void KV_Mode::addMenuItem(KV_MenuCommandBaseItem* item, const CString& label, int views) {
    if (!m_menu) {
        m_menu = std::make_unique<CMenu>();
        m_menu->CreatePopupMenu();
    }
    item->appendToMenu(label, m_menu.get());
    // Last, because addItem() gives up its reference to an item whose id is taken, and the item
    // may be gone afterwards.
    addItem(item, label, views);
}

static std::string shortClassName(const std::type_info& type) {
    const std::string name = KV_className(type);
    return name.starts_with("KV_") ? name.substr(3) : name;
}

// Takes a reference first and gives it back if the id is bound already, so the map holds exactly
// one for each entry, even when the same item is added twice.
void KV_Mode::addItem(KV_CommandItem* item, const CString&, int views) {
    item->addReference();
    KV_KeyBinding binding;
    const bool hasKey = item->getKeyBinding(binding);
    const unsigned id = item->getCommandId();
    const KV_Command& command = *item->getCommand();
    const std::string name =
        command.getName().IsEmpty() ? shortClassName(typeid(command)) : std::string(command.getName());

    // A list of all keys, for those who write the manual.
    std::string key = hasKey ? KV_keyText(binding) : "";
    if (id >= KV_EVENT_KEY && id <= KV_EVENT_LAST_KEY)
        key = KV_keyName(static_cast<int>(id - KV_EVENT_KEY)) + " - while kept down / on key down";
    Sys->verbose("%s\t\t%s(%d)\t\t%s\n", shortClassName(typeid(*this)).c_str(), name.c_str(),
                 static_cast<int>(id), key.c_str());

    const auto [entry, isNew] = m_items.try_emplace(id, item);
    if (isNew) {
        item->accessKeyBinding()->views = views;
    } else {
        // The new key is handed over with the views of the first item, so that these are not lost
        // when it is set; the new views are added after that. An item for the scene view that
        // meets one for the hierarchy view ends up with both.
        binding.views = entry->second->accessKeyBinding()->views;
        if (entry->second != item && hasKey) entry->second->setKeyBinding(binding);
        entry->second->accessKeyBinding()->views |= views;
        item->removeReference();
    }
}

KV_CommandItem* KV_Mode::findItem(unsigned id, bool restricted) {
    const auto found = m_items.find(id);
    if (found != m_items.end()) return found->second;
    // Asked after the mode's own items, so a restricted search still finds those. From a sub mode
    // that keeps the default answer it goes no further up.
    if (!m_parent || (restricted && !passesRestrictedSearch())) return nullptr;
    return m_parent->findItem(id, restricted);
}

void KV_Mode::gatherKeyBindings(std::vector<KV_KeyBinding>& bindings) const {
    for (const auto& [id, item] : m_items) {
        KV_KeyBinding binding;
        if (item->getKeyBinding(binding)) bindings.push_back(binding);
    }
    if (m_parent) m_parent->gatherKeyBindings(bindings);
}

void KV_Mode::buildAccelerators() {
    // Main modes build at every entry; without this the entries would pile up. A binding for two
    // views goes into both tables.
    m_accelerators.clear();
    std::vector<KV_KeyBinding> bindings;
    gatherKeyBindings(bindings);
    // The first entry with a key wins, so the nearest mode decides what it means.
    for (const KV_KeyBinding& binding : bindings)
        for (const int view : {KV_SCENE_VIEW, KV_HIERARCHY_VIEW, KV_MATERIAL_VIEW})
            if (binding.views & view)
                m_accelerators[view].push_back({binding.fVirt, binding.key, binding.cmd});
}

// Points into the map, so the handle is good only until the next buildAccelerators().
HACCEL KV_Mode::getAccelerators(int viewKind) const {
    const auto found = m_accelerators.find(viewKind);
    return found == m_accelerators.end() ? nullptr : &found->second;
}

void KV_Mode::installMenu() {
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    CMenu* const bar = frame ? frame->GetMenu() : nullptr;
    // The parent goes first, so "Common" stands left of "Mode Specific". In a chain of three the
    // middle mode puts up its menu too, and the last one replaces it by the same label.
    if (m_parent) m_parent->installMenu();
    if (!bar) return;

    const char* const label = m_parent ? "Mode Specific" : "Common";
    int position = bar->GetMenuItemCount() - 1;
    // Ends at -1 when no entry has the label.
    for (CString text; position >= 0; --position)
        if (bar->GetMenuString(static_cast<UINT>(position), text, MF_BYPOSITION), text == label) break;

    if (position >= 0 && !m_parent) return; // it is there for good
    if (position >= 0) bar->RemoveMenu(static_cast<UINT>(position), MF_BYPOSITION);
    // A mode without a menu has by now removed that of the mode before, and adds nothing.
    if (m_menu) bar->AppendMenu(MF_POPUP, reinterpret_cast<UINT_PTR>(m_menu->GetSafeHmenu()), label);
    frame->DrawMenuBar();
}

void KV_Mode::captureMouse() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return;
    POSITION position = document->GetFirstViewPosition();
    if (CView* const view = position ? document->GetNextView(position) : nullptr) {
        CWnd* const before = view->SetCapture();
        m_captureBefore = before ? before->GetSafeHwnd() : nullptr;
    }
}

void KV_Mode::restoreCapture() {
    // The exchange empties the memory, so a second call only releases the mouse and gives it to
    // nobody.
    CWnd::ReleaseCapture();
    if (CWnd* const before = CWnd::FromHandle(std::exchange(m_captureBefore, nullptr))) before->SetCapture();
}
