#pragma once

#include "platform/mfc/String.h"
#include "platform/windows/Rect.h"

#include <string_view>
#include <vector>

class CWnd;
class QLayout;
class QWidget;

// A dialog as a program writes it down: what is in it, line by line.
//
//     resources<DialogTemplate>().add(162, R"~(
//         DIALOG "Scale selection"
//         CHECKBOX "Uniform", 1047
//         GROUPBOX "Percent" {
//             CHECKBOX "&X", 1041; EDITTEXT 1046
//             CHECKBOX "&Y", 1042; EDITTEXT 1044
//         }
//         DEFPUSHBUTTON "OK", 1; PUSHBUTTON "Cancel", 2
//     )~");
//
// Each line is a row, and what stands below each other lines up. COLUMN on a line of its own begins a second
// column of rows, right of what the block holds up to there. The last row of the dialog, when it has only
// buttons, goes below all columns, in the order of the desktop.
//
// Where places matter they can be given, in units of a quarter of the font's width and an eighth of its
// height. Then all controls have one, and the dialog has a size:
//
//     DIALOG "Keyframes", 295, 159
//     LISTVIEW 1093, 7, 7, 224, 145, LVS_REPORT | LVS_SINGLESEL
//     DEFPUSHBUTTON "&Close", 1, 238, 7, 52, 14
//
// Kinds: LTEXT CTEXT RTEXT EDITTEXT PUSHBUTTON DEFPUSHBUTTON CHECKBOX RADIOBUTTON GROUPBOX COMBOBOX LISTBOX
// LISTVIEW TREEVIEW RICHEDIT SPIN. A SPIN belongs to the edit field before it. Styles are added to what the
// kind has by itself; DialogTemplate.cpp lists them. Texts know \n, \" and \\.
class DialogTemplate {
public:
    // Throws std::invalid_argument, with the line, for a text that it does not understand, or in which two
    // controls have the same number.
    DialogTemplate(const char* text);

    const CString& caption() const { return m_caption; }
    DWORD style() const { return m_style; }

    // Makes the controls inside a widget, whose size then follows from them. They delete themselves with it.
    void build(QWidget* host) const;

    // Once for each press of the Enter key: the button with the focus in there, else the default one. False
    // when there is none.
    static bool pressEnterButton(const QWidget& host);

private:
    struct Kind;
    struct Item {
        const Kind* kind;
        CString text;
        UINT id;
        DWORD style;
        CRect place;
        std::vector<std::vector<std::vector<Item>>> columns; // of rows, of a group
    };
    using Column = std::vector<std::vector<Item>>;
    class Parser;

    static const Kind kinds[];
    static QWidget* make(const Item& item, QWidget* parent, QWidget*& last);
    static QLayout* arrange(const std::vector<Column>& columns, QWidget* host, QWidget*& last, bool& grows);
    static bool isPushButton(const Item& item);
    void place(QWidget* host) const;

    CString m_caption;
    DWORD m_style = 0;
    CSize m_size;
    std::vector<Column> m_columns;
};
