#pragma once

#include "platform/windows/Control.h"

inline constexpr DWORD UDS_SETBUDDYINT = 0x0002;

// From `nSec` seconds of holding on, each step counts `nInc`.
struct UDACCEL {
    UINT nSec, nInc;
};

// Told before the value changes. The answer 1 keeps it, for a program that counts in steps of its own.
inline constexpr UINT UDN_DELTAPOS = 0u - 722;
struct NMUPDOWN {
    NMHDR hdr;
    int iPos, iDelta;
};

// Two arrows that count the number in the field beside them up and down; so do the arrow keys in that field.
// With UDS_SETBUDDYINT the number is written there.
class CSpinButtonCtrl : public CControl {
    DECLARE_DYNAMIC(CSpinButtonCtrl)

public:
    CWnd* SetBuddy(CWnd* buddy); // the one before
    CWnd* GetBuddy() const;
    void SetRange(int lower, int upper);
    int SetPos(int position); // the one before
    int GetPos() const;       // what stands in the field, if that is a number in the range
    BOOL SetAccel(int count, const UDACCEL* steps);

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

private:
    friend class SpinArrows;
    void step(int delta);
};
