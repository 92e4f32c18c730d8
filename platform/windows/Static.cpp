/*
 * Shows a static control as a QLabel, whose text is the window's text. The style given at creation
 * settles alignment and frame once.
 */
#include "platform/windows/Static.h"

#include "platform/windows/Convert.h"

#include <QLabel>

IMPLEMENT_DYNAMIC(CStatic, CWnd)

QWidget* CStatic::createWidget(QWidget* parent, const CREATESTRUCT& create) {
    auto* const label = new QLabel(parent);
    label->setTextFormat(Qt::PlainText);
    // The low five bits hold one kind, not flags, so they are compared as a whole.
    if ((create.style & 0x1F) == SS_ETCHEDHORZ) label->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    const Qt::Alignment side = create.style & SS_CENTER  ? Qt::AlignHCenter
                               : create.style & SS_RIGHT ? Qt::AlignRight
                                                         : Qt::AlignLeft;
    label->setAlignment(side | Qt::AlignVCenter);
    return label;
}

QString CStatic::widgetText() const { return widget() ? static_cast<QLabel*>(widget())->text() : QString(); }

void CStatic::setWidgetText(const QString& text) {
    // Of a line end "\r\n" only "\n" stays, which breaks the line in the label.
    if (widget()) static_cast<QLabel*>(widget())->setText(toShown(fromQt(text)).remove('\r'));
}
