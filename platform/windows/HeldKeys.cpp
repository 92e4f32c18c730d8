/*
 * Asks the X server, through Qt's own connection, which keys are down and which locks are on.
 * Without X, display() is null and both sets come out empty.
 */
#include "platform/windows/Keyboard.h"
#include "platform/windows/Keys.h"

#include <QByteArray>
#include <QGuiApplication>
#include <utility>

// After Qt's headers, which do not bear its macros.
#include <X11/XKBlib.h>
#include <X11/keysym.h>

static Display* display() {
    const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->display() : nullptr;
}

void reportHeldKeysAsHeld() {
    if (display()) XkbSetDetectableAutoRepeat(display(), True, nullptr);
}

std::set<int> heldKeys() {
    char bytes[32] = {};
    if (display()) XQueryKeymap(display(), bytes);
    std::set<int> places;
    // XQueryKeymap gives one bit for each place, lowest first: place 38 is bit 6 of byte 4.
    for (int place = 0; place != 256; ++place)
        if (bytes[place / 8] >> place % 8 & 1) places.insert(place);
    return places;
}

std::set<int> lockedKeys() {
    XkbStateRec state = {};
    if (!display() || XkbGetState(display(), XkbUseCoreKbd, &state) != Success) return {};
    static constexpr std::pair<int, KeySym> keys[] = {
        {VK_CAPITAL, XK_Caps_Lock}, {VK_NUMLOCK, XK_Num_Lock}, {VK_SCROLL, XK_Scroll_Lock}};
    std::set<int> on;
    // The keyboard map decides which modifier bit a lock has, so it is looked up; a lock without
    // one counts as off.
    for (const auto& [code, symbol] : keys)
        if (state.locked_mods & XkbKeysymToModifiers(display(), symbol)) on.insert(code);
    return on;
}

bool bringsKeys(const QByteArray& kind, const void* event) {
    // X sets this bit in events sent by programs, so both 0x09 and 0x89 count as FocusIn.
    constexpr unsigned char sentByProgram = 0x80;
    return kind == "xcb_generic_event_t" &&
           (*static_cast<const unsigned char*>(event) & ~sentByProgram) == FocusIn;
}
