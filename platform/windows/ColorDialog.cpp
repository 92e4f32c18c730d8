/*
 * Shows Qt's colour dialog; cancelling gives an invalid colour, and then the old one is kept.
 */
#include "platform/windows/ColorDialog.h"

#include "platform/mfc/MessageBox.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Session.h"

#include <QColorDialog>

int CColorDialog::DoModal() {
    const QColor chosen = QColorDialog::getColor(toQtColor(m_color), ownerOfDialog(m_parent));
    if (!chosen.isValid()) return IDCANCEL;
    m_color = fromQt(chosen);
    return IDOK;
}
