#pragma once

#include "platform/windows/Edit.h"

#include <functional>

class QTextEdit;

inline constexpr DWORD CFM_BOLD = 0x00000001, CFM_ITALIC = 0x00000002, CFM_PROTECTED = 0x00000010,
                       CFM_BACKCOLOR = 0x04000000, CFM_FACE = 0x20000000, CFM_COLOR = 0x40000000;
inline constexpr DWORD CFE_BOLD = CFM_BOLD, CFE_ITALIC = CFM_ITALIC, CFE_PROTECTED = CFM_PROTECTED,
                       CFE_AUTOBACKCOLOR = CFM_BACKCOLOR, CFE_AUTOCOLOR = CFM_COLOR;

// How characters look. `dwMask` says what of it counts; the effects CFE_AUTO… stand for the colours of the
// control.
struct CHARFORMAT2 {
    DWORD dwMask = 0, dwEffects = 0;
    COLORREF crTextColor = 0, crBackColor = 0;
    CString szFaceName = {};
};

// Told as WM_NOTIFY when the caret or the selection has moved.
inline constexpr UINT EN_SELCHANGE = 0x0702;
struct SELCHANGE {
    NMHDR nmhdr;
    int cpMin, cpMax;
};

// A field for lines of text in several colours. What is pasted or dropped comes as plain text, and nobody but
// the program changes what is protected.
//
// Positions and lines count from 0, a line end as one character, though GetWindowText has "\r\n" there.
class CRichEditCtrl : public CControl {
    DECLARE_DYNAMIC(CRichEditCtrl)

public:
    int GetTextLength() const;
    void GetSel(int& start, int& end) const;
    void SetSel(int start, int end); // 0 and -1 select all
    void ReplaceSel(const char* text, BOOL canUndo = FALSE);
    void EmptyUndoBuffer();

    int GetLineCount() const;
    int LineFromChar(int position) const;    // -1: where the selection begins
    int LineIndex(int line = -1) const;      // where it begins; -1: the one with the caret
    int LineLength(int position = -1) const; // of the line with this position
    CString GetLine(int line) const;
    // Higher than all were before, once the text of the line has changed. Undo takes it back with the text.
    int GetLineRevision(int line) const;
    CPoint GetCharPos(int position) const; // its upper left corner, in client coordinates
    BOOL IsProtected(int position) const;  // the character there

    // Of the text between two positions, whatever is selected.
    void SetCharFormat(int start, int end, const CHARFORMAT2& format);
    // The text is laid out once after all the formats that `set` gives, not after each.
    void SetCharFormats(const std::function<void()>& set);
    BOOL SetSelectionCharFormat(const CHARFORMAT2& format);
    BOOL SetDefaultCharFormat(const CHARFORMAT2& format);

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;
    void attached() override;
    QString widgetText() const override;
    void setWidgetText(const QString& text) override;

private:
    QTextEdit* edit() const;
};
