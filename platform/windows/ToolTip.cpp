/*
 * Gives a window's tip to its Qt widget and does nothing when it has none.
 */
#include "platform/windows/ToolTip.h"

#include "platform/windows/Convert.h"
#include "platform/windows/Wnd.h"

#include <QWidget>

void SetToolTip(CWnd& window, const char* text) {
    if (QWidget* const widget = window.widget()) widget->setToolTip(toShown(text));
}
