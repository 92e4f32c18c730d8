/*
 * Presents a Qt text widget as a CEdit: a QLineEdit for one line, or a LinesEdit when ES_MULTILINE
 * is set. createWidget makes the choice, and the other methods find out through line() and lines()
 * which of the two they hold. A one-line field also remembers the text it was given, so that
 * widgetText can return that text unchanged while the field still shows it. Changes of text and
 * focus go out through sendCommand as EN_ codes.
 */
#include "platform/windows/Edit.h"

#include "platform/windows/Convert.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QTextBlock>

IMPLEMENT_DYNAMIC(CEdit, CWnd)

// Several lines, in a dialog whose default button keeps the Enter key.
class LinesEdit : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;
    bool wantsReturn = false;

protected:
    void keyPressEvent(QKeyEvent* event) override {
        // An ignored key event travels on to the parent widget, which is how the dialog gets its
        // Enter.
        if (!wantsReturn && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
            event->ignore();
        else
            QPlainTextEdit::keyPressEvent(event);
    }
    void insertFromMimeData(const QMimeData* source) override {
        // Qt asks for the first format without looking whether there is any.
        if (!source->formats().isEmpty()) QPlainTextEdit::insertFromMimeData(source);
    }
};

// Null means the other kind of widget or none at all, since qobject_cast accepts null.
static QLineEdit* line(const CEdit* edit) { return qobject_cast<QLineEdit*>(edit->widget()); }
static QPlainTextEdit* lines(const CEdit* edit) { return qobject_cast<QPlainTextEdit*>(edit->widget()); }

QWidget* CEdit::createWidget(QWidget* parent, const CREATESTRUCT& create) {
    if (create.style & ES_MULTILINE) {
        auto* const edit = new LinesEdit(parent);
        edit->wantsReturn = create.style & ES_WANTRETURN;
        edit->setTabChangesFocus(true);
        edit->setReadOnly(create.style & ES_READONLY);
        return edit;
    }
    auto* const edit = new QLineEdit(parent);
    edit->setReadOnly(create.style & ES_READONLY);
    return edit;
}

void CEdit::attached() {
    // textChanged also fires when the program sets a different text, so EN_CHANGE does not prove
    // that somebody typed.
    const auto changed = [this] { sendCommand(EN_CHANGE); };
    if (QLineEdit* edit = line(this)) QObject::connect(edit, &QLineEdit::textChanged, link(), changed);
    if (QPlainTextEdit* edit = lines(this))
        QObject::connect(edit, &QPlainTextEdit::textChanged, link(), changed);
}

// What a field was given. It goes back as it is when nobody has edited it.
static constexpr char givenText[] = "givenText";

// A name that was copied with the end of its line comes without it.
QString CEdit::widgetText() const {
    if (const QLineEdit* edit = line(this)) {
        const QString given = edit->property(givenText).toString(), text = edit->text();
        // The shown texts are compared, not a flag, so typing something and taking it back also
        // returns the given text.
        if (text == toField(fromQt(given))) return given;
        return toQt(fromField(edit->isModified() ? QString(text).remove('\r').remove('\n') : text));
    }
    if (const QPlainTextEdit* edit = lines(this)) return edit->toPlainText().replace('\n', "\r\n");
    return {};
}

void CEdit::setWidgetText(const QString& text) {
    if (QLineEdit* edit = line(this)) {
        // Must come before setText, which emits textChanged at once: a handler of EN_CHANGE that
        // reads the text would otherwise have it compared with the previous given text.
        edit->setProperty(givenText, text);
        edit->setText(toField(fromQt(text)));
    }
    if (QPlainTextEdit* edit = lines(this)) // of reports, which are only read
        edit->setPlainText(edit->isReadOnly() ? toShown(fromQt(text)) : text);
}

void CEdit::GetSel(int& start, int& end) const {
    start = end = 0;
    if (const QLineEdit* edit = line(this)) {
        // Without a selection selectionStart() is -1, so both ends take the cursor position.
        start = edit->hasSelectedText() ? edit->selectionStart() : edit->cursorPosition();
        end = edit->hasSelectedText() ? edit->selectionEnd() : start;
    } else if (const QPlainTextEdit* edit = lines(this)) {
        start = edit->textCursor().selectionStart();
        end = edit->textCursor().selectionEnd();
    }
}

void CEdit::SetSel(int start, int end) {
    if (QLineEdit* edit = line(this)) {
        const int length = static_cast<int>(edit->text().size());
        // For a text of 5 characters, 0 and -1 become 0 and 5, and setSelection gets a length of
        // 5.
        if (end < 0 || end > length) end = length;
        edit->setSelection(start, end - start);
    } else if (QPlainTextEdit* edit = lines(this)) {
        // characterCount() includes the final paragraph separator: an empty document has 1, so its
        // last position is 0.
        const int length = edit->document()->characterCount() - 1;
        QTextCursor cursor = edit->textCursor();
        cursor.setPosition(std::min(start, length));
        cursor.setPosition(end < 0 || end > length ? length : end, QTextCursor::KeepAnchor);
        edit->setTextCursor(cursor);
    }
}

BOOL CEdit::GetModify() const {
    if (const QLineEdit* edit = line(this)) return edit->isModified();
    if (const QPlainTextEdit* edit = lines(this)) return edit->document()->isModified();
    return FALSE;
}

void CEdit::SetModify(BOOL modified) {
    if (QLineEdit* edit = line(this)) edit->setModified(modified);
    if (QPlainTextEdit* edit = lines(this)) edit->document()->setModified(modified);
}

BOOL CEdit::Undo() {
    QLineEdit* const edit = line(this);
    // The multi-line widget is left out: line() is null for it and the answer is FALSE.
    if (!edit || !edit->isUndoAvailable()) return FALSE;
    edit->undo();
    return TRUE;
}

BOOL CEdit::Redo() {
    QLineEdit* const edit = line(this);
    if (!edit || !edit->isRedoAvailable()) return FALSE;
    edit->redo();
    return TRUE;
}

void CEdit::SetMargins(UINT left, UINT right) {
    if (QLineEdit* edit = line(this))
        edit->setTextMargins(static_cast<int>(left), 0, static_cast<int>(right), 0);
}

LRESULT CEdit::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    // The base class handles the message first, so the program hears of the focus change
    // afterwards.
    const LRESULT result = CWnd::DefWindowProc(message, wParam, lParam);
    if (message == WM_SETFOCUS) sendCommand(EN_SETFOCUS);
    if (message == WM_KILLFOCUS) sendCommand(EN_KILLFOCUS);
    return result;
}
