/*
 * Hands the program's alert to Qt, which sounds the desktop's beep.
 */
#include "platform/windows/Sound.h"

#include <QApplication>

void MessageBeep() { QApplication::beep(); }
