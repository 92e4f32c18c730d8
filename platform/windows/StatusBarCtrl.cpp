/*
 * Shows a row of texts in a QStatusBar, one QLabel for each part. No list of the parts is kept: a
 * part's number is its label's place among the bar's direct children, so SetText and GetText find
 * nothing until SetParts has made the labels.
 */
#include "platform/windows/StatusBarCtrl.h"

#include "platform/windows/Convert.h"

#include <QLabel>
#include <QStatusBar>

IMPLEMENT_DYNAMIC(CStatusBarCtrl, CWnd)

QWidget* CStatusBarCtrl::createWidget(QWidget* parent, const CREATESTRUCT&) {
    auto* const bar = new QStatusBar(parent);
    bar->setSizeGripEnabled(false);
    return bar;
}

QLabel* CStatusBarCtrl::label(int part) const {
    return widget() ? widget()->findChildren<QLabel*>(Qt::FindDirectChildrenOnly).value(part) : nullptr;
}

BOOL CStatusBarCtrl::SetParts(int count, const int* rightEdges) {
    if (!widget()) return FALSE;
    while (QLabel* old = label(0)) delete old;
    // Edges count from the left of the bar and become widths: {100, 250, -1} gives labels of 100
    // and 150 and a third that stretches.
    for (int part = 0, left = 0; part != count; left = rightEdges[part++]) {
        auto* const text = new QLabel(widget());
        text->setTextFormat(Qt::PlainText);
        if (rightEdges[part] >= 0) text->setFixedWidth(rightEdges[part] - left);
        static_cast<QStatusBar*>(widget())->addWidget(text, rightEdges[part] < 0);
    }
    return TRUE;
}

BOOL CStatusBarCtrl::SetText(const char* text, int part, int) {
    if (QLabel* found = label(part)) found->setText(toQt(text ? text : ""));
    return label(part) != nullptr;
}

CString CStatusBarCtrl::GetText(int part) const {
    const QLabel* const found = label(part);
    return found ? fromQt(found->text()) : CString();
}
