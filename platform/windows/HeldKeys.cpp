#include "platform/windows/KeyCodes.h"

#include <QGuiApplication>

// After Qt's headers, which do not bear its macros.
#include <X11/XKBlib.h>

void reportHeldKeysAsHeld() {
    const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    if (x11 && x11->display()) XkbSetDetectableAutoRepeat(x11->display(), True, nullptr);
}
