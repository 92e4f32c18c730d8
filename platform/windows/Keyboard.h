#pragma once

#include <QPointer>
#include <map>
#include <optional>
#include <set>

class QByteArray;
class QKeyEvent;

// The VK_ code of a key that was pressed or released. Keys without one have VK_PACKET when they type a
// character, else 0.
int virtualKey(const QKeyEvent& event);

// Which keys are down, by their places on the keyboard: what a key means may change with Num Lock or Shift
// while it is held. Each belongs to the window that had the keys when it went down.
class Keyboard {
public:
    struct Stroke {
        int code = 0;            // virtual key
        bool isRepeated = false; // by a key that was down already
        bool isForeign = false;  // and is so since another window had the keys
    };
    Stroke note(const QKeyEvent& event, const QObject* window);
    void forgetAllBut(const std::set<int>& places);

    const Stroke& latest() const { return m_latest; }
    bool isDown(int code) const;
    bool isOn(int code);             // a lock key
    Qt::KeyboardModifiers modifiers; // which come with clicks too

private:
    struct Key {
        int code;
        QPointer<const QObject> window;
    };
    std::map<int, Key> m_down;
    Stroke m_latest;
    std::optional<std::set<int>> m_locked; // until keys may have changed them
};

// X reports a held key as a row of releases and presses, which Qt often cannot tell from keys that are
// pressed again and again. It can be asked to leave the releases out.
void reportHeldKeysAsHeld();

// Those that are down, by their places on the keyboard. Elsewhere than on X a window never hears of a key
// that is held since another one had the focus, and none counts.
std::set<int> heldKeys();

// Those of VK_CAPITAL, VK_NUMLOCK and VK_SCROLL that are on. Asks the display, which may be far away. Where X
// runs beside Wayland, the keyboard's lights do not tell. On X only.
std::set<int> lockedKeys();

// Whether an event of the desktop says that a window gets the keys from now on.
bool bringsKeys(const QByteArray& kind, const void* event);
