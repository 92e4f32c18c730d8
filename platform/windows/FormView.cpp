#include "platform/windows/FormView.h"

#include "platform/windows/DialogTemplate.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Resource.h"

#include <QApplication>
#include <QPushButton>
#include <QScrollArea>

IMPLEMENT_DYNAMIC(CFormView, CView)

// A scroll area asks for a moderate size, a form for all of its own.
struct FormArea : QScrollArea {
    using QScrollArea::QScrollArea;
    QSize sizeHint() const override { return widgetResizable() ? widget()->sizeHint() : widget()->size(); }
};

QWidget* CFormView::createWidget(QWidget* parent, const CREATESTRUCT&) {
    auto* const area = new FormArea(parent);
    auto* const form = new QWidget;
    if (const DialogTemplate* contents = resources<DialogTemplate>().find(m_templateId))
        contents->build(form);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(form->layout());
    area->setWidget(form);
    return area;
}

QWidget* CFormView::clientWidget() const {
    return widget() ? static_cast<QScrollArea*>(widget())->widget() : nullptr;
}

void CFormView::OnInitialUpdate() {
    UpdateData(FALSE);
    CView::OnInitialUpdate();
    CFrameWnd* const frame = GetParentFrame();
    if (frame && !frame->IsZoomed()) frame->widget()->adjustSize();
}

BOOL CFormView::PreTranslateMessage(MSG* message) {
    if (CView::PreTranslateMessage(message)) return TRUE;
    if (message->message != WM_KEYDOWN || message->wParam != VK_RETURN) return FALSE;
    QWidget* const focus = QApplication::focusWidget();
    if (!focus || focus->inherits("QTextEdit") || focus->inherits("QPlainTextEdit")) return FALSE;
    auto* button = qobject_cast<QPushButton*>(focus);
    for (QPushButton* candidate : clientWidget()->findChildren<QPushButton*>())
        if (!button && candidate->isDefault()) button = candidate;
    if (button) button->click();
    return button != nullptr;
}
