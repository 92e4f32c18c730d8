#include "platform/windows/FileDialog.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Resource.h"
#include "platform/windows/Session.h"

#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QListView>
#include <QStandardPaths>
#include <filesystem>

CFileDialog::CFileDialog(BOOL open, const char* defaultEnding, const char* fileName, DWORD flags,
                         const char* filter, CWnd* parent)
    : m_ofn{{}, {}, flags}, m_open(open), m_defaultEnding(defaultEnding), m_fileName(fileName),
      m_filter(filter), m_parent(parent) {}

// The desktop's filters name their patterns in brackets, which the names of ours may have on their own.
static QStringList nameFilters(const CString& filter) {
    QStringList filters;
    CString name, patterns;
    for (int i = 0; AfxExtractSubString(name, filter, i, '|') && !name.IsEmpty() &&
                    AfxExtractSubString(patterns, filter, i + 1, '|');
         i += 2) {
        patterns.Remove(' ');
        patterns.Replace("*.*", "*");
        patterns.Replace(';', ' ');
        filters << toQt(name.SpanExcluding("(").TrimRight() + " (" + patterns + ")");
    }
    return filters;
}

static QStringList patternsOf(const QString& filter) {
    return filter.mid(filter.lastIndexOf('(') + 1).chopped(filter.isEmpty() ? 0 : 1).split(' ');
}

static QString ownFolder() {
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    return QDir(documents).exists() ? documents : QDir::homePath();
}

// Where a dialog starts that was told no folder. The current one is the program's own and counts only when
// suitable files are there: work that is saved into it is gone with the next installation.
static QString usualFolder(const QStringList& filters) {
    const QStringList patterns = patternsOf(filters.value(0));
    if (!patterns.contains("*") && !QDir().entryList(patterns, QDir::Files).isEmpty())
        return QDir::currentPath();
    return ownFolder();
}

namespace {

struct TypedPathDialog : QFileDialog {
    using QFileDialog::QFileDialog;

    void accept() override {
        auto* const name = findChild<QLineEdit*>("fileNameEdit");
        const auto* const list = findChild<QListView*>("listView");
        // While somebody types a path, the list selects the folders on its way, and Qt takes what is selected
        // there before what was typed: Enter would open such a folder in place of the file.
        if (name && list && QDir::isAbsolutePath(name->text())) list->selectionModel()->clearSelection();
        if (name && lacksEnding(name->text())) name->setText(name->text() + '.' + defaultSuffix());
        QFileDialog::accept();
    }

private:
    // Qt takes the end of "Cellar 1.2" for an ending, and no dialog would list what is saved so.
    bool lacksEnding(const QString& typed) const {
        const QFileInfo file(directory(), typed);
        return acceptMode() == AcceptSave && !defaultSuffix().isEmpty() && file.fileName().contains('.') &&
               !selectedNameFilter().isEmpty() &&
               !QDir::match(patternsOf(selectedNameFilter()), file.fileName()) && !file.isDir();
    }
};

} // namespace

int CFileDialog::DoModal() {
    TypedPathDialog dialog(ownerOfDialog(m_parent), toQt(m_ofn.lpstrTitle));
    dialog.setAcceptMode(m_open ? QFileDialog::AcceptOpen : QFileDialog::AcceptSave);
    if (m_open && m_ofn.Flags & OFN_ALLOWMULTISELECT)
        dialog.setFileMode(QFileDialog::ExistingFiles);
    else
        dialog.setFileMode(m_ofn.Flags & OFN_FILEMUSTEXIST ? QFileDialog::ExistingFile
                                                           : QFileDialog::AnyFile);
    dialog.setOption(QFileDialog::DontConfirmOverwrite, !(m_ofn.Flags & OFN_OVERWRITEPROMPT));
    const QStringList filters = nameFilters(m_filter);
    if (!filters.isEmpty()) dialog.setNameFilters(filters);
    if (!m_open) dialog.setDefaultSuffix(toQt(m_defaultEnding));

    const std::filesystem::path file =
        m_fileName.IsEmpty() ? std::string() : platform::diskPath(m_fileName.GetString());
    if (file.has_parent_path())
        dialog.setDirectory(QString::fromStdString(file.parent_path().string()));
    else if (!m_ofn.lpstrInitialDir.IsEmpty())
        dialog.setDirectory(QString::fromStdString(platform::diskPath(m_ofn.lpstrInitialDir.GetString())));
    else
        dialog.setDirectory(usualFolder(filters));
    // What came from a folder where this user may not write is saved elsewhere.
    if (!m_open && !QFileInfo(dialog.directory().path()).isWritable()) dialog.setDirectory(ownFolder());
    if (file.has_filename()) dialog.selectFile(QString::fromStdString(file.filename().string()));

    if (dialog.exec() != QDialog::Accepted) return IDCANCEL;
    m_paths.clear();
    for (const QString& path : dialog.selectedFiles())
        m_paths.emplace_back(platform::storedName(path.toStdString()));
    return IDOK;
}
