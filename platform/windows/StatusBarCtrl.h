#pragma once

#include "platform/windows/Control.h"

class QLabel;

// The line of texts at the bottom of a dialog, which places it there. Frames have a CStatusBar.
class CStatusBarCtrl : public CControl {
    DECLARE_DYNAMIC(CStatusBarCtrl)

public:
    BOOL SetParts(int count, const int* rightEdges); // -1: up to the end
    BOOL SetText(const char* text, int part, int unused = 0);
    CString GetText(int part) const;

protected:
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

private:
    QLabel* label(int part) const;
};
