#include "platform/windows/ColorDialog.h"

#include "platform/mfc/MessageBox.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Wnd.h"

#include <QApplication>
#include <QColorDialog>

int CColorDialog::DoModal() {
    const QColor chosen = QColorDialog::getColor(toQtColor(m_color), m_parent ? m_parent->widget()
                                                                              : QApplication::activeWindow());
    if (!chosen.isValid()) return IDCANCEL;
    m_color = fromQt(chosen);
    return IDOK;
}
