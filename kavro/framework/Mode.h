#pragma once

#include "kavro/framework/CommandItem.h"
#include "platform/windows/Menu.h"
#include "platform/windows/Wnd.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

// What the designer is doing: it decides which command a key, a menu entry or a mouse event stands for. What
// a mode does not bind it leaves to its parent.
class KV_Mode {
public:
    KV_Mode() = default;
    KV_Mode(const KV_Mode&) = delete;
    KV_Mode& operator=(const KV_Mode&) = delete;
    virtual ~KV_Mode();

    virtual void enter() = 0;
    virtual void leave() = 0;
    virtual void setParent(KV_Mode* parent) { m_parent = parent; }

    // Binding commands. `views` says where the item's key counts. Of two items with one id the first stays
    // and takes the other's key, if it has none, and its views.
    virtual void addModePopupItem(KV_PopupCommandItem* item, const CString& path, int views);
    virtual void addMenuItem(KV_MenuCommandBaseItem* item, const CString& label, int views);
    virtual void addItem(KV_CommandItem* item, const CString& label, int views);
    virtual void addSharedPopupItem(KV_PopupCommandItem* item, const CString& path, int views);

    // The item bound to an id here or above. A restricted search leaves only main modes.
    virtual KV_CommandItem* findItem(unsigned id, bool restricted);
    // By a context menu, or by keys of the frame such as Ctrl+S? Not while something is held.
    virtual bool isInterruptible() const { return true; }
    virtual KV_Mode* getParent() const { return m_parent; }
    virtual std::map<unsigned, KV_CommandItem*>& accessItems() { return m_items; }
    virtual void installMenu();
    virtual void buildAccelerators();
    virtual bool passesRestrictedSearch() const { return false; }
    virtual bool isFlight() const { return false; } // of the camera: the view leaves out boxes and marks
    virtual bool marksPickedPoint() const { return false; } // also while rooms are built
    // What the designer can do now, for the status bar. It is asked again after each event, so it may tell of
    // what the mouse has reached.
    virtual CString getNextStep() const { return ""; }
    virtual void captureMouse();
    virtual void restoreCapture();

    const std::string& getName() const { return m_name; } // for the user alone
    HACCEL getAccelerators(int viewKind) const;           // null when there are none

protected:
    void setName(const char* name) { m_name = name; }
    // Whose keys count, the nearest mode's first: those above follow. A sub mode knows its own alone, so that
    // typing cannot interrupt a tool.
    virtual void gatherKeyBindings(std::vector<KV_KeyBinding>& bindings) const;

private:
    KV_Mode* m_parent = nullptr;
    std::map<unsigned, KV_CommandItem*> m_items; // a reference each
    std::unique_ptr<CMenu> m_menu;
    std::string m_name;
    std::map<int, AcceleratorTable> m_accelerators; // by view
    HWND m_captureBefore = nullptr;
};
