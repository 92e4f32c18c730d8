#pragma once

#include "kavro/framework/Command.h"
#include "kavro/framework/ViewEvents.h"
#include "platform/windows/Accelerators.h"

class CMenu;
class KV_Mode;

struct KV_KeyBinding {
    BYTE fVirt = 0; // as in ACCEL
    WORD key = 0;   // 0: none
    WORD cmd = 0;
    int views = 0; // KV_ViewKind: where the key counts
};

// Binds a command to an id within a mode: the command's own id, or that of an event of a view.
class KV_CommandItem {
public:
    KV_CommandItem(unsigned eventId, KV_Command* command);
    explicit KV_CommandItem(KV_Command* command) : KV_CommandItem(command->getId(), command) {}
    KV_CommandItem(const KV_CommandItem& other);
    KV_CommandItem& operator=(const KV_CommandItem&) = delete;
    virtual ~KV_CommandItem() { m_command->removeReference(); }

    virtual bool getKeyBinding(KV_KeyBinding& out) const;
    virtual void setKeyBinding(const KV_KeyBinding& binding); // a key that it has already stays
    virtual KV_KeyBinding* accessKeyBinding() { return &m_binding; }
    // Enables or greys the entry at a position of the menu, or the one with the command's id when that is -1.
    virtual void updateMenuItem(CMenu* menu, int position);
    virtual void appendToMenu(const CString&, CMenu*) {}
    virtual unsigned getCommandId() const { return m_id; }
    virtual KV_Command* getCommand() const { return m_command; }

    void addReference() { ++m_references; }
    void removeReference() {
        if (--m_references <= 0) R_delete(this);
    }

private:
    unsigned m_id;
    KV_Command* m_command;
    KV_KeyBinding m_binding;
    int m_references = 0;
};

class KV_KeyCommandItem : public KV_CommandItem {
public:
    KV_KeyCommandItem(KV_Command* command, int virtualKey, int fVirt);
};

class KV_MenuCommandBaseItem : public KV_KeyCommandItem {
public:
    using KV_KeyCommandItem::KV_KeyCommandItem;
    void appendToMenu(const CString& label, CMenu* menu) override;
};

class KV_MenuCommandItem : public KV_MenuCommandBaseItem {
public:
    using KV_MenuCommandBaseItem::KV_MenuCommandBaseItem;
};

// An entry of the context menu `popupId`.
class KV_PopupCommandItem : public KV_MenuCommandBaseItem {
public:
    KV_PopupCommandItem(KV_Command* command, int popupId, int virtualKey = 0, int fVirt = 0)
        : KV_MenuCommandBaseItem(command, virtualKey, fVirt), m_popupId(popupId) {}
    // Without a mode it goes into the menu that all modes share.
    virtual void addToPopupMenu(const CString& path, CMenu* modeMenu, KV_Mode* mode);

private:
    int m_popupId;
};
