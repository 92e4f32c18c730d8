/*
 * Edits one handler as text, and checks and colours it line by line. A change posts a message to
 * the control itself; its handler reads the lines that are newer than the last check, then shows
 * the position and offers completions. What the reader says of the caret's line stays in m_help,
 * from which both the list and complete() take their offsets. Formatting causes notifications as
 * well, and m_isColoring makes the handlers ignore them. The session gets the text only through
 * storeText().
 */
#include "kavro/fsmeditor/FSMMessageEditor.h"

#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Messages.h"

#include <algorithm>
#include <utility>

static constexpr UINT checkChanges = WM_USER + 1;

BEGIN_MESSAGE_MAP(MFC_FSMMessageEditor, CRichEditCtrl)
ON_CONTROL_REFLECT(EN_CHANGE, &MFC_FSMMessageEditor::OnChange)
ON_NOTIFY_REFLECT(EN_SELCHANGE, &MFC_FSMMessageEditor::OnCaretMoved)
ON_MESSAGE(checkChanges, &MFC_FSMMessageEditor::OnCheckChanges)
ON_WM_KILLFOCUS()
END_MESSAGE_MAP()

static CHARFORMAT2 formatOf(int tokenType) {
    CHARFORMAT2 format;
    // The mask includes protection though no case below sets it, so formatting a piece also lifts
    // the protection it may have taken over from a headline.
    format.dwMask = CFM_BOLD | CFM_ITALIC | CFM_PROTECTED | CFM_COLOR | CFM_BACKCOLOR;
    format.crBackColor = RGB(255, 255, 255);
    format.dwEffects = CFE_AUTOCOLOR;
    // Replacing the effects also drops CFE_AUTOCOLOR, which would otherwise win over the text
    // colour.
    const auto color = [&](COLORREF text, DWORD effects = 0) {
        format.crTextColor = text;
        format.dwEffects = effects;
    };
    switch (tokenType) {
    case TOKEN_IDENTIFIER:
    case TOKEN_STRING:
    case TOKEN_INTEGER:
    case TOKEN_FLOAT:
    case TOKEN_HEXNUM:
    case TOKEN_KEYWORD_THIS:
    case TOKEN_KEYWORD_PARENT:
        color(RGB(0, 0, 255));
        break;
    case TOKEN_COMMENT:
        color(RGB(0, 128, 0), CFE_BOLD);
        break;
    case TOKEN_INCOMPLETE_TOKEN:
        color(RGB(128, 0, 128));
        break;
    case TOKEN_ERROR:
        color(RGB(128, 0, 0), CFE_BOLD | CFE_ITALIC);
        format.crBackColor = RGB(255, 192, 192);
    }
    return format;
}

BOOL MFC_FSMMessageEditor::Create(CWnd* parent, UINT id, UINT listId) {
    if (!CRichEditCtrl::Create(WS_CHILD | WS_VISIBLE | WS_TABSTOP | WS_BORDER | ES_MULTILINE | ES_WANTRETURN,
                               {}, parent, id) ||
        !m_list.Create(parent, listId))
        return FALSE;
    CHARFORMAT2 format;
    format.dwMask = CFM_FACE | CFM_COLOR | CFM_BACKCOLOR; // whatever the desktop's colours are
    format.crTextColor = RGB(0, 0, 0);
    format.crBackColor = RGB(255, 255, 255);
    format.szFaceName = "Courier New";
    return SetDefaultCharFormat(format);
}

// ---------------------------------------------------------------------------------------------- the handler

void MFC_FSMMessageEditor::showHandler(const E_FSM::Name& name) {
    const E_FSM::MessageHandler* const handler = m_session.accessFSM().getMessageHandler(name);
    m_handler = handler ? name : E_FSM::Name();
    m_text = handler ? KV_HandlerText(m_session.accessFSM(), name) : KV_HandlerText();
    m_list.hide();
    EnableWindow(handler != nullptr);

    // Filling the control counts as a change too. Without the flag it would post a check and offer
    // completions before anybody has typed.
    m_isColoring = true;
    SetRedraw(FALSE);
    SetWindowText(handler ? m_text.write(*handler).GetString() : "");
    // The text has taken over how the old one looked where the caret was.
    SetCharFormat(0, GetTextLength(), formatOf(TOKEN_WHITE_SPACE));
    std::size_t section = 0;
    for (int line = 0; line < GetLineCount() && section < m_text.getSections().size(); ++line) {
        // Headlines are found in the order of the sections, each below the one before, and get
        // their protection here. checkLine() relies on it to tell them from pasted copies.
        if (GetLine(line) != m_text.getSections()[section].headline) continue;
        CHARFORMAT2 format;
        format.dwMask = CFM_BOLD | CFM_PROTECTED | CFM_BACKCOLOR;
        format.dwEffects = CFE_BOLD | CFE_PROTECTED;
        format.crBackColor = m_text.getSections()[section++].color;
        SetCharFormat(LineIndex(line), LineIndex(line) + LineLength(LineIndex(line)), format);
    }
    const int firstMessage = handler ? LineIndex(2) : 0; // below the title and the first headline
    // The caret is placed before the check, so that the help and the hint kept are those of the
    // line where writing starts.
    SetSel(firstMessage, firstMessage);
    m_isColoring = false;
    // Starts the comparison over, whatever revision the previous text had reached.
    m_checkedRevision = -1;
    checkChangedLines();
    // Undo must not bring back the text of the handler shown before.
    EmptyUndoBuffer();
    SetRedraw();
    // Read back from the control rather than taken from write(), because storeText() compares it
    // with what the control returns.
    GetWindowText(m_shown);
    showPosition();
}

bool MFC_FSMMessageEditor::storeText() {
    CString text;
    GetWindowText(text);
    // What was wrong already, in an old level, keeps nobody from looking at the rest.
    if (m_handler.empty() || text == m_shown) return true;
    if (m_session.storeText(m_handler, m_text, text)) {
        m_shown = text;
        return true;
    }
    // The session has refused the text as a whole, so the lines are read again to find the first
    // wrong one. When none is wrong by itself, the caret stays where it is.
    for (int line = 0; line < GetLineCount(); ++line) {
        if (checkLine(line)) continue;
        SetSel(LineIndex(line), LineIndex(line));
        break;
    }
    SetFocus();
    return false;
}

// -------------------------------------------------------------------------------------------------- writing

int MFC_FSMMessageEditor::caretLine() const { return LineFromChar(-1); }

// With a selection, line and column both go by its start: one from 45 to 90, in a line that begins
// at 40, gives column 5.
int MFC_FSMMessageEditor::caretColumn() const {
    int start = 0, end = 0;
    GetSel(start, end);
    return start - LineIndex(caretLine());
}

bool MFC_FSMMessageEditor::checkLine(int line) {
    const CString text = GetLine(line);
    const bool hasCaret = line == caretLine();
    const bool isHeadline = m_text.isHeadline(text) && IsProtected(LineIndex(line)); // else it was pasted
    KV_LineHelp help;
    if (isHeadline || text.IsEmpty())
        help.isValid = true;
    else
        help = m_session.accessReader().help(m_session.accessFSM(), m_handler, text,
                                             hasCaret ? caretColumn() : -1);

    // checkChangedLines() calls this with the flag set already, so the former value is restored
    // below instead of false.
    const bool wasColoring = std::exchange(m_isColoring, true);
    // The piece that is wrong comes last, over what it was taken for at first.
    std::vector<int> types(isHeadline ? 0 : static_cast<std::size_t>(text.GetLength()), TOKEN_WHITE_SPACE);
    for (const KV_LineHelp::Piece& piece : help.pieces)
        std::fill(types.begin() + piece.start, types.begin() + piece.end, piece.type);
    // Each run of equal types gets one format. In a line that begins at 40, the types A A B C C
    // are set as 40 to 42, 42 to 43 and 43 to 45. A headline has no types here and so keeps its
    // look and protection.
    for (auto from = types.begin(); from != types.end();) {
        const auto to = std::find_if(from, types.end(), [&](int type) { return type != *from; });
        const int start = LineIndex(line) + static_cast<int>(from - types.begin());
        SetCharFormat(start, start + static_cast<int>(to - from), formatOf(*from));
        from = to;
    }
    m_isColoring = wasColoring;

    const bool isValid = help.isValid;
    // Help for another line must not be kept: complete() would apply its offsets to the caret's
    // line.
    if (hasCaret) {
        m_status.SetText(help.hint, 1);
        m_help = std::move(help);
    }
    return isValid;
}

// Several lines may have been pasted, or dropped elsewhere. That of the caret needs its help in any case.
void MFC_FSMMessageEditor::checkChangedLines() {
    // Compared with the revision from before the loop, because m_checkedRevision rises inside it.
    // With 4 checked and lines at 7 and 6, the first raises it to 7, yet the second still has to
    // be read.
    const int checked = m_checkedRevision, caret = caretLine();
    const bool wasColoring = std::exchange(m_isColoring, true);
    SetCharFormats([&] {
        for (int line = 0; line < GetLineCount(); ++line) {
            const int revision = GetLineRevision(line);
            if (revision > checked || line == caret) checkLine(line);
            m_checkedRevision = std::max(m_checkedRevision, revision);
        }
    });
    m_isColoring = wasColoring;
}

void MFC_FSMMessageEditor::showPosition() {
    m_line = caretLine();
    CString text;
    text.Format("Ln %-4d    Col%-4d", m_line + 1, caretColumn() + 1);
    m_status.SetText(text, 0);
}

void MFC_FSMMessageEditor::OnChange() {
    // The caret has not arrived yet where it will be.
    if (!m_isColoring && !std::exchange(m_isCheckPending, true)) PostMessage(checkChanges);
}

LRESULT MFC_FSMMessageEditor::OnCheckChanges(WPARAM, LPARAM) {
    // Cleared first, so that the next change posts a check again. The completions come last
    // because they use the help that the check has just filled.
    m_isCheckPending = false;
    checkChangedLines();
    showPosition();
    offerCompletions();
    return 0;
}

void MFC_FSMMessageEditor::OnCaretMoved(NMHDR*, LRESULT*) {
    // While a check is pending, m_line may not match the changed text, and the check will show the
    // position anyway.
    if (m_isColoring || m_isCheckPending) return;
    m_list.hide();
    if (m_line != caretLine()) {
        checkLine(m_line); // what is not finished there is wrong now
        checkLine(caretLine());
    }
    showPosition();
}

// ---------------------------------------------------------------------------------------------- completions

void MFC_FSMMessageEditor::offerCompletions() {
    const int place = LineIndex() + m_help.start;
    // The list is a child of the same parent as this control, so the place of the word's first
    // character is converted to the parent's coordinates.
    CRect caret(GetCharPos(place), CSize(1, 18));
    MapWindowPoints(GetParent(), caret);
    // A word that is there already needs no list.
    const CString written = GetLine(caretLine()).Mid(m_help.start, m_help.end - m_help.start);
    if (m_help.completions.size() == 1 && m_help.completions.front() == written) m_help.completions.clear();
    m_list.offer(m_help.completions, caret);
}

void MFC_FSMMessageEditor::complete() {
    const CString text = m_list.getSelected();
    m_list.hide();
    const int start = LineIndex();
    // The offsets count from the start of the line: with a line at 120 and help from 5 to 8,
    // characters 125 to 128 are replaced. The replacement is a change like typing, so the line is
    // checked again.
    SetSel(start + m_help.start, start + m_help.end);
    ReplaceSel(text, TRUE);
    SetFocus();
}

BOOL MFC_FSMMessageEditor::PreTranslateMessage(MSG* message) {
    // These keys belong to the list only while it is shown; otherwise Enter breaks the line and
    // the arrows move the caret.
    if (message->message != WM_KEYDOWN || !m_list.isShown())
        return CRichEditCtrl::PreTranslateMessage(message);
    switch (message->wParam) {
    case VK_UP:
        m_list.moveSelection(-1);
        return TRUE;
    case VK_DOWN:
        m_list.moveSelection(1);
        return TRUE;
    case VK_ESCAPE:
        m_list.hide();
        return TRUE;
    case VK_TAB:
    case VK_RETURN:
        complete();
        return TRUE;
    }
    return CRichEditCtrl::PreTranslateMessage(message);
}

void MFC_FSMMessageEditor::OnKillFocus(CWnd* other) {
    CRichEditCtrl::OnKillFocus(other);
    m_list.hide();
}
