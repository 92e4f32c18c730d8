/*
 * Keeps track of the keys that are down from the key events passed to note(), while forgetAllBut()
 * drops those that are no longer held. isDown() answers from this record and the modifiers, isOn()
 * from a cached answer of the display.
 */
#include "platform/windows/Keyboard.h"

#include "platform/windows/Keys.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <algorithm>

static Qt::KeyboardModifier modifierOf(int code) {
    return code == VK_SHIFT     ? Qt::ShiftModifier
           : code == VK_CONTROL ? Qt::ControlModifier
           : code == VK_MENU    ? Qt::AltModifier
                                : Qt::NoModifier;
}

Keyboard::Stroke Keyboard::note(const QKeyEvent& event, const QObject* window) {
    m_locked.reset();
    const int code = virtualKey(event), place = static_cast<int>(event.nativeScanCode());
    const bool pressed = event.type() == QEvent::KeyPress, isRepeated = event.isAutoRepeat();
    // What no keyboard has sent has no place there. What repeats itself, and is not known, began elsewhere.
    const auto [key, isNew] =
        m_down.try_emplace(place ? place : -code, Key{code, isRepeated ? nullptr : window});
    // The code is the one stored at the press: a key that went down as VK_NUMPAD7 comes up as
    // that, even if Num Lock has changed meanwhile. Releases count as repeated.
    m_latest = {key->second.code, isRepeated || !isNew || !pressed, key->second.window != window};
    if (!pressed) m_down.erase(key);
    modifiers = event.modifiers();
    // Makes Shift, Ctrl or Alt count from its own press on, whatever the event's flags say. Other
    // keys give NoModifier, which changes nothing.
    modifiers.setFlag(modifierOf(m_latest.code), pressed);
    return m_latest;
}

void Keyboard::forgetAllBut(const std::set<int>& places) {
    m_locked.reset();
    std::erase_if(m_down, [&](const auto& key) { return !places.contains(key.first); });
    modifiers = QGuiApplication::queryKeyboardModifiers();
}

bool Keyboard::isDown(int code) const {
    constexpr int rightAlt = 108; // its place on the keyboard
    // The left Alt is inferred: Alt is down, and not at the right one's place.
    if (code == VK_LMENU) return isDown(VK_MENU) && !m_down.contains(rightAlt);
    if (const Qt::KeyboardModifier modifier = modifierOf(code)) return modifiers.testFlag(modifier);
    return std::ranges::any_of(m_down, [=](const auto& key) { return key.second.code == code; });
}

bool Keyboard::isOn(int code) {
    // Asked once, then kept until note() or forgetAllBut() resets it.
    if (!m_locked) m_locked = lockedKeys();
    return m_locked->contains(code);
}
