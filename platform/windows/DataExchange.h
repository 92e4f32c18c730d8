#pragma once

#include "platform/mfc/String.h"
#include "platform/windows/Types.h"

#include <type_traits>

class CWnd;

// One run of DoDataExchange, which moves values between members and controls. Each line works both ways:
//
//     void CScaleDlg::DoDataExchange(CDataExchange* dx) {
//         DDX_Check(dx, 1047, m_uniform);
//         DDX_Text(dx, 1046, m_percent);
//         DDV_MinMax(dx, m_percent, 1, 1000000);
//     }
class CDataExchange {
public:
    CDataExchange(CWnd* dialog, BOOL saves) : m_bSaveAndValidate(saves), m_pDlgWnd(dialog) {}
    // As UpdateData from the controls to the members, but the user does not hear of what is wrong.
    static bool saveQuietly(CWnd& dialog);

    BOOL m_bSaveAndValidate; // FALSE: from the members to the controls
    CWnd* m_pDlgWnd;
    bool m_isQuiet = false;

    // The control, which must exist. What is found wrong after this call was typed there.
    CWnd& PrepareCtrl(int id);

    // Ends the run: the user corrects what was typed, in the control prepared last. UpdateData returns FALSE.
    [[noreturn]] void Fail();
    [[noreturn]] void Fail(const CString& prompt); // says what is wrong first

private:
    CWnd* m_last = nullptr;
};

// Puts an object of the program's over a control, the first time.
void DDX_Control(CDataExchange* dx, int id, CWnd& control);

// The number that somebody has typed, with a point or a comma; NaN when it is none.
double typedNumber(const CString& text);
// As people type it: 33.3, and not the 33.2999992 that a float holds.
CString numberText(float number);

// A number that cannot be read is asked for again.
void DDX_Text(CDataExchange* dx, int id, CString& text);
void DDX_Text(CDataExchange* dx, int id, int& number);
void DDX_Text(CDataExchange* dx, int id, UINT& number);
void DDX_Text(CDataExchange* dx, int id, float& number);
void DDX_Text(CDataExchange* dx, int id, double& number);

void DDX_Check(CDataExchange* dx, int id, int& state); // BST_
void DDX_Check(CDataExchange* dx, int id, bool& checked);
void DDX_Radio(CDataExchange* dx, int firstId, int& index); // among the buttons of one group; -1 is none
void DDX_CBIndex(CDataExchange* dx, int id, int& index);    // the selected entry; -1 is none

// Asks for a number within a range, ends included. Stands right below the number's DDX_Text.
template <class Number> void DDV_MinMax(CDataExchange* dx, const Number& value,
                                        std::type_identity_t<Number> min, std::type_identity_t<Number> max);
