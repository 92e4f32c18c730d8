#include "platform/windows/ColorDialog.h"

#include "platform/mfc/MessageBox.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Session.h"

#include <QColorDialog>

int CColorDialog::DoModal() {
    QWidget* const owner = ownerOfDialog(m_parent);
    const KeysComeBack afterwards(owner);
    const QColor chosen = QColorDialog::getColor(toQtColor(m_color), owner);
    if (!chosen.isValid()) return IDCANCEL;
    m_color = fromQt(chosen);
    return IDOK;
}
