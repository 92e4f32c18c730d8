/*
 * Shows Qt's folder dialog, starting at m_folder, and writes the choice back there in stored form.
 */
#include "platform/windows/FolderDialog.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Session.h"

#include <QFileDialog>

int CFolderDialog::DoModal() {
    const std::string start = m_folder.IsEmpty() ? std::string() : platform::diskPath(m_folder.GetString());
    const QString chosen = QFileDialog::getExistingDirectory(ownerOfDialog(m_parent), toQt(m_title),
                                                             QString::fromStdString(start));
    // Qt returns an empty string on cancel; m_folder then keeps its former value.
    if (chosen.isEmpty()) return IDCANCEL;
    m_folder = platform::storedName(chosen.toStdString());
    return IDOK;
}
