/*
 * Ties a command to an id, and where there is one to a key and a menu entry. Each item holds a
 * reference to its command for as long as it lives. Keys and menus are told apart by the derived
 * items.
 */
#include "kavro/framework/CommandItem.h"

#include "kavro/framework/PopupMenu.h"
#include "kavro/framework/ViewCommands.h"

KV_CommandItem::KV_CommandItem(unsigned eventId, KV_Command* command) : m_id(eventId), m_command(command) {
    m_command->addReference();
    // With a view event's id, getId() of the command answers that event from now on.
    m_command->setId(eventId);
}

KV_CommandItem::KV_CommandItem(const KV_CommandItem& other)
    : m_id(other.m_id), m_command(other.m_command), m_binding(other.m_binding) {
    // The destructor of each copy gives one back.
    m_command->addReference();
}

bool KV_CommandItem::getKeyBinding(KV_KeyBinding& out) const {
    if (m_binding.key == 0) return false;
    out = m_binding;
    return true;
}

void KV_CommandItem::setKeyBinding(const KV_KeyBinding& binding) {
    // No key is ignored, and the first key wins.
    if (binding.key != 0 && m_binding.key == 0) m_binding = binding;
}

void KV_CommandItem::updateMenuItem(CMenu* menu, int position) {
    // Before the state is set, as ModifyMenu enables the entry again.
    if (const auto* undo = dynamic_cast<const KV_UndoCommand*>(m_command))
        menu->ModifyMenu(m_id, MF_BYCOMMAND | MF_STRING, m_id, undo->getMenuText());
    const UINT state = m_command->canExecute() ? MF_ENABLED : MF_GRAYED;
    if (position == -1)
        menu->EnableMenuItem(m_id, MF_BYCOMMAND | state);
    else
        menu->EnableMenuItem(static_cast<UINT>(position), MF_BYPOSITION | state);
}

KV_KeyCommandItem::KV_KeyCommandItem(KV_Command* command, int virtualKey, int fVirt)
    : KV_CommandItem(command) {
    *accessKeyBinding() = {static_cast<BYTE>(fVirt), static_cast<WORD>(virtualKey),
                           static_cast<WORD>(getCommandId()), 0};
}

void KV_MenuCommandBaseItem::appendToMenu(const CString& label, CMenu* menu) {
    if (menu) menu->AppendMenu(MF_STRING, getCommandId(), label);
}

void KV_PopupCommandItem::addToPopupMenu(const CString& path, CMenu*, KV_Mode* mode) {
    KV_PopupMenuRegistry::instance().addItem(path, getCommandId(), m_popupId, mode);
}
