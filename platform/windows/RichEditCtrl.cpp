/*
 * Builds a rich edit control on a QTextEdit whose subclass checks the user's changes against a
 * flag kept in the character formats. Keys, input methods, pasting and dropping pass that check,
 * while the control's own methods write through cursors and go around it. Formats come in as
 * CHARFORMAT2, become a QTextCharFormat with just the masked properties, and are merged into the
 * text. Changes and caret moves go out as EN_CHANGE and EN_SELCHANGE. Without a widget the public
 * methods do nothing or return a default.
 */
#include "platform/windows/RichEditCtrl.h"

#include "platform/windows/Convert.h"

#include <QDropEvent>
#include <QMenu>
#include <QMimeData>
#include <QTextBlock>
#include <QTextEdit>

IMPLEMENT_DYNAMIC(CRichEditCtrl, CWnd)

static constexpr int protectedProperty = QTextFormat::UserProperty;

// The event handlers ask mayChange before Qt acts; SetSel, ReplaceSel and the format methods do
// not come through here.
class ProtectingEdit : public QTextEdit {
public:
    using QTextEdit::QTextEdit;

    bool isProtectedCharacter(int position) const {
        // A line end counts as unprotected here; isProtected judges it by its neighbours.
        if (position < 0 || document()->characterAt(position) == QChar::ParagraphSeparator) return false;
        QTextCursor cursor(document());
        // For the character at 4 the cursor has to stand at 5.
        cursor.setPosition(position + 1); // a format is that of the character before
        return cursor.charFormat().boolProperty(protectedProperty);
    }

protected:
    // Works out on a copy of the cursor what the key would remove, asks mayChange about that
    // range, and then leaves the work to QTextEdit inside an edit block.
    void keyPressEvent(QKeyEvent* event) override {
        QTextCursor cursor = textCursor();
        const bool byWord = event->modifiers() & Qt::ControlModifier;
        const auto extend = [&](QTextCursor::MoveOperation by) {
            // With a selection these keys remove just that, so the range stays as it is.
            if (!cursor.hasSelection()) cursor.movePosition(by, QTextCursor::KeepAnchor);
        };
        bool changes = true, types = false;
        if (event->key() == Qt::Key_Backspace) {
            extend(byWord ? QTextCursor::PreviousWord : QTextCursor::PreviousCharacter);
        } else if (event->key() == Qt::Key_Delete) {
            extend(byWord ? QTextCursor::NextWord : QTextCursor::NextCharacter);
        } else if (event->matches(QKeySequence::DeleteEndOfLine) ||
                   event->matches(QKeySequence::DeleteCompleteLine)) {
            extend(QTextCursor::EndOfBlock);
        } else {
            // Return gives '\r', a space but not printable: it changes the text, yet ends the run
            // of typing. Ctrl+C gives a control character that is neither, so copying stays
            // possible in protected text.
            const QChar typed = event->text().isEmpty() ? QChar() : event->text()[0];
            types = typed.isPrint();
            changes = types || typed.isSpace() || event->matches(QKeySequence::Cut) ||
                      event->matches(QKeySequence::Paste);
        }
        // `changes` is tested first, because mayChange can also reset the current format, which a
        // mere arrow key must not do.
        if (changes && !mayChange(cursor)) return;

        // What is typed in one go is one step for Undo, with the colours that it gets in between.
        const bool goesOn = types && !cursor.hasSelection() && cursor.position() == m_typedUpTo;
        QTextCursor step(textCursor()); // where Undo takes the caret
        // Typing "ab" at 5 leaves m_typedUpTo at 6 after the "a"; the "b" starts at 6 and joins
        // that step. A caret put elsewhere, or a deletion in between, makes a new one.
        if (goesOn)
            step.joinPreviousEditBlock();
        else if (changes)
            step.beginEditBlock();
        QTextEdit::keyPressEvent(event);
        if (changes) step.endEditBlock();
        // Read after the edit, when the caret stands behind the new character.
        m_typedUpTo = types ? textCursor().position() : -1;
    }
    void inputMethodEvent(QInputMethodEvent* event) override {
        if (mayChange(textCursor())) QTextEdit::inputMethodEvent(event);
    }
    // Pasting and dropping both end up here, so one check serves the two.
    void insertFromMimeData(const QMimeData* source) override {
        // Qt asks for the first format without looking whether there is any.
        if (!source->formats().isEmpty() && mayChange(textCursor())) QTextEdit::insertFromMimeData(source);
    }
    void dropEvent(QDropEvent* event) override {
        // Moving a selection within the field would delete it at its old place. As a copy,
        // protected text can still be dragged.
        if (event->source() == viewport() && !mayChange(textCursor())) event->setDropAction(Qt::CopyAction);
        QTextEdit::dropEvent(event);
    }
    void contextMenuEvent(QContextMenuEvent* event) override {
        QMenu* const menu = createStandardContextMenu(event->pos());
        // popup() returns at once, so the menu has to delete itself when it closes.
        menu->setAttribute(Qt::WA_DeleteOnClose);
        // These two actions change the text without a key event, so keyPressEvent would not stop
        // them. Pasting from the menu is checked in insertFromMimeData.
        for (QAction* action : menu->actions())
            if (!mayChange(textCursor()) &&
                (action->objectName() == "edit-cut" || action->objectName() == "edit-delete"))
                action->setEnabled(false);
        menu->popup(event->globalPos());
    }

private:
    // The position behind the last typed character, or -1 when the last key was not typing.
    int m_typedUpTo = -1;

    // Also sees to it that what is put in there does not become protected itself.
    bool mayChange(const QTextCursor& cursor) {
        const int start = cursor.selectionStart(), end = cursor.selectionEnd();
        // An empty line between two protected ones is there to be written in.
        const bool isEmptyLine = cursor.block().length() == 1;
        // The start of the document counts as protected too, so nothing can be put in front of a
        // text that begins protected.
        const bool isBehindProtected = start == 0 || isProtected(start - 1);
        // In a document of just "abc", all protected, a caret at 1 is refused, since 0 and 1 are
        // both protected. At 3 it is allowed, since only the closing separator follows.
        if (start == end && !isEmptyLine && isBehindProtected && isProtected(start)) return false;
        // `end` is not part of the range. One protected character in it refuses the whole change.
        for (int position = start; position != end; ++position)
            if (isProtected(position)) return false;
        // The caret takes on the format of the character before it. The whole format is dropped
        // here, colours included.
        if (currentCharFormat().boolProperty(protectedProperty)) setCurrentCharFormat({});
        return true;
    }
    // A line end belongs to the protected text on either side of it.
    bool isProtected(int position) const {
        // The last character of a document is its closing separator, which is not text.
        if (position < 0 || position >= document()->characterCount() - 1) return false;
        if (document()->characterAt(position) != QChar::ParagraphSeparator)
            return isProtectedCharacter(position);
        // In a protected "ab", empty line, "cd", the line ends at 2 and 3 are protected through 1
        // and 4, so the empty line can be filled but not removed.
        return isProtectedCharacter(position - 1) || isProtectedCharacter(position + 1);
    }
};

// --------------------------------------------------------------------------------------------------- window

QWidget* CRichEditCtrl::createWidget(QWidget* parent, const CREATESTRUCT& create) {
    // edit() and IsProtected cast the widget without a check, so it has to be of this class.
    auto* const edit = new ProtectingEdit(parent);
    edit->setAcceptRichText(false);
    edit->setLineWrapMode(QTextEdit::NoWrap);
    edit->setTabChangesFocus(true);
    // This binds only the user; the program can still write through cursors.
    edit->setReadOnly(create.style & ES_READONLY);
    return edit;
}

void CRichEditCtrl::attached() {
    // Qt reports new formats as changes as well. A handler that colours the text is therefore
    // called again, and this comes to rest because SetCharFormat leaves alone what already looks
    // as wanted.
    QObject::connect(edit(), &QTextEdit::textChanged, link(), [this] { sendCommand(EN_CHANGE); });
    const auto moved = [this] {
        SELCHANGE change{};
        GetSel(change.cpMin, change.cpMax);
        sendNotify(change.nmhdr, static_cast<int>(EN_SELCHANGE));
    };
    QObject::connect(edit(), &QTextEdit::cursorPositionChanged, link(), moved);
}

QTextEdit* CRichEditCtrl::edit() const { return static_cast<QTextEdit*>(widget()); }

// ----------------------------------------------------------------------------------------------------- text

QString CRichEditCtrl::widgetText() const {
    // The result is longer than GetTextLength by one for each line end: "a", line end, "b" is 3
    // there and 4 here.
    return widget() ? edit()->toPlainText().replace('\n', "\r\n") : QString();
}

void CRichEditCtrl::setWidgetText(const QString& text) {
    // Formats, protection and the undo history go with the old text.
    if (widget()) edit()->setPlainText(text);
}

// characterCount includes the closing separator, so an empty document has 1.
int CRichEditCtrl::GetTextLength() const { return widget() ? edit()->document()->characterCount() - 1 : 0; }

void CRichEditCtrl::GetSel(int& start, int& end) const {
    start = end = 0;
    if (!widget()) return;
    start = edit()->textCursor().selectionStart();
    end = edit()->textCursor().selectionEnd();
}

void CRichEditCtrl::SetSel(int start, int end) {
    if (!widget()) return;
    const int length = GetTextLength();
    QTextCursor cursor = edit()->textCursor();
    // Qt ignores a position outside the text, hence the limits. The anchor goes to `start` and the
    // caret to `end`.
    cursor.setPosition(std::clamp(start, 0, length));
    cursor.setPosition(end < 0 ? length : std::min(end, length), QTextCursor::KeepAnchor);
    edit()->setTextCursor(cursor);
}

void CRichEditCtrl::ReplaceSel(const char* text, BOOL canUndo) {
    if (!widget()) return;
    // Without '\r' a "\r\n" becomes a single line end.
    edit()->textCursor().insertText(toQt(text).remove('\r'));
    // This forgets all earlier steps too, not just this one.
    if (!canUndo) EmptyUndoBuffer();
}

void CRichEditCtrl::EmptyUndoBuffer() {
    if (widget()) edit()->document()->clearUndoRedoStacks();
}

// ---------------------------------------------------------------------------------------------------- lines

int CRichEditCtrl::GetLineCount() const { return widget() ? edit()->document()->blockCount() : 0; }

int CRichEditCtrl::LineFromChar(int position) const {
    if (!widget()) return 0;
    if (position < 0) position = edit()->textCursor().selectionStart();
    // A position behind the text gives the last line.
    return edit()->document()->findBlock(std::min(position, GetTextLength())).blockNumber();
}

int CRichEditCtrl::LineIndex(int line) const {
    if (!widget()) return -1;
    // Goes by the caret, whereas LineFromChar(-1) goes by the start of the selection; the two can
    // differ over several lines.
    const QTextBlock block =
        line < 0 ? edit()->textCursor().block() : edit()->document()->findBlockByNumber(line);
    return block.isValid() ? block.position() : -1;
}

int CRichEditCtrl::LineLength(int position) const {
    // The length of a block includes its separator.
    return widget() ? edit()->document()->findBlockByNumber(LineFromChar(position)).length() - 1 : 0;
}

CString CRichEditCtrl::GetLine(int line) const {
    return widget() ? fromQt(edit()->document()->findBlockByNumber(line).text()) : CString();
}

int CRichEditCtrl::GetLineRevision(int line) const {
    return widget() ? edit()->document()->findBlockByNumber(line).revision() : 0;
}

CPoint CRichEditCtrl::GetCharPos(int position) const {
    if (!widget()) return {};
    QTextCursor cursor(edit()->document());
    // A cursor of its own leaves the user's selection alone.
    cursor.setPosition(std::clamp(position, 0, GetTextLength()));
    return fromQt(edit()->cursorRect(cursor).topLeft());
}

BOOL CRichEditCtrl::IsProtected(int position) const {
    return widget() && static_cast<const ProtectingEdit*>(widget())->isProtectedCharacter(position);
}

// -------------------------------------------------------------------------------------------------- formats

static QTextCharFormat toQt(const CHARFORMAT2& format) {
    // What the mask leaves out is not set at all, so a merge keeps it as it was in the text.
    QTextCharFormat result;
    const DWORD mask = format.dwMask, effects = format.dwEffects;
    if (mask & CFM_BOLD) result.setFontWeight(effects & CFE_BOLD ? QFont::Bold : QFont::Normal);
    if (mask & CFM_ITALIC) result.setFontItalic(effects & CFE_ITALIC);
    // An explicit false is needed to lift the protection; a missing property would leave it in
    // place.
    if (mask & CFM_PROTECTED) result.setProperty(protectedProperty, (effects & CFE_PROTECTED) != 0);
    // The empty brush is stored as well, so that merging it replaces an earlier colour.
    if (mask & CFM_COLOR)
        result.setForeground(effects & CFE_AUTOCOLOR ? QBrush() : QBrush(toQtColor(format.crTextColor)));
    if (mask & CFM_BACKCOLOR)
        result.setBackground(effects & CFE_AUTOBACKCOLOR ? QBrush() : QBrush(toQtColor(format.crBackColor)));
    if (mask & CFM_FACE) result.setFontFamilies({toQt(format.szFaceName)});
    return result;
}

// Colouring what was typed is no step of its own for Undo, and none at all where nothing changes.
void CRichEditCtrl::SetCharFormat(int start, int end, const CHARFORMAT2& format) {
    if (!widget()) return;
    const QTextCharFormat wanted = toQt(format);
    QTextCursor cursor(edit()->document());
    bool differs = false;
    // Needs `start` no greater than `end`, both within the text. Compares character by character
    // and stops at the first that merging would alter; an empty range changes nothing.
    for (int position = start; position != end && !differs; ++position) {
        cursor.setPosition(position + 1);
        QTextCharFormat merged = cursor.charFormat();
        merged.merge(wanted);
        differs = merged != cursor.charFormat();
    }
    if (!differs) return;
    cursor.setPosition(start);
    cursor.setPosition(end, QTextCursor::KeepAnchor);
    cursor.joinPreviousEditBlock();
    cursor.mergeCharFormat(wanted);
    cursor.endEditBlock();
}

void CRichEditCtrl::SetCharFormats(const std::function<void()>& set) {
    if (!widget()) return;
    QTextCursor all(edit()->document());
    // Edit blocks nest, so the ones that `set` opens through SetCharFormat stay inside this one
    // until the end below.
    all.joinPreviousEditBlock();
    set();
    all.endEditBlock();
}

BOOL CRichEditCtrl::SetSelectionCharFormat(const CHARFORMAT2& format) {
    if (!widget()) return FALSE;
    const QTextCursor selection = edit()->textCursor();
    // Without a selection the format is for what is typed next.
    if (selection.hasSelection())
        SetCharFormat(selection.selectionStart(), selection.selectionEnd(), format);
    else
        edit()->mergeCurrentCharFormat(toQt(format));
    return TRUE;
}

BOOL CRichEditCtrl::SetDefaultCharFormat(const CHARFORMAT2& format) {
    if (!widget()) return FALSE;
    // The defaults go into the palette and the font, not into the document, so characters with
    // colours of their own keep them.
    QPalette palette = edit()->palette();
    if (format.dwMask & CFM_BACKCOLOR && !(format.dwEffects & CFE_AUTOBACKCOLOR))
        palette.setColor(QPalette::Base, toQtColor(format.crBackColor));
    if (format.dwMask & CFM_COLOR && !(format.dwEffects & CFE_AUTOCOLOR))
        palette.setColor(QPalette::Text, toQtColor(format.crTextColor));
    edit()->setPalette(palette);
    if (format.dwMask & CFM_FACE) {
        QFont font(toQt(format.szFaceName), edit()->font().pointSize());
        // If the face is not installed, Qt looks for another of the typewriter kind.
        font.setStyleHint(QFont::TypeWriter);
        edit()->setFont(font);
    }
    return TRUE;
}
