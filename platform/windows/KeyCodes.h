#pragma once

#include <bitset>

class QByteArray;
class QKeyEvent;

// The VK_ code of a key that was pressed or released. Keys without one have VK_PACKET when they type a
// character, else 0.
int virtualKey(const QKeyEvent& event);

// X reports a held key as a row of releases and presses, which Qt often cannot tell from keys that are
// pressed again and again. It can be asked to leave the releases out.
void reportHeldKeysAsHeld();

// Those that are down, by their places on the keyboard. Elsewhere than on X a window never hears of a key
// that is held since another one had the focus, and none counts.
std::bitset<256> heldKeys();

// Whether "Caps_Lock", "Num_Lock" or "Scroll_Lock" is on. Where X runs beside Wayland, the keyboard's lights
// do not tell. On X only.
bool isLocked(const char* key);

// Whether an event of the desktop says that a window gets the keys from now on.
bool bringsKeys(const QByteArray& kind, const void* event);
