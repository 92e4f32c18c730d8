/*
 * Builds a form from a dialog template and shows it inside a scroll area. widget() is the area
 * while clientWidget() is the form in it, and OnInitialUpdate fills the controls before it fits
 * the frame around them.
 */
#include "platform/windows/FormView.h"

#include "platform/windows/DialogTemplate.h"
#include "platform/windows/FrameWnd.h"
#include "platform/windows/Resource.h"

#include <QKeyEvent>
#include <QScrollArea>

IMPLEMENT_DYNAMIC(CFormView, CView)

// A scroll area asks for a moderate size, a form for all of its own.
struct FormArea : QScrollArea {
    using QScrollArea::QScrollArea;
    QSize sizeHint() const override { return widgetResizable() ? widget()->sizeHint() : widget()->size(); }
};

// Gets the keys that its controls have no use for.
struct FormWidget : QWidget {
    void keyPressEvent(QKeyEvent* event) override {
        const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (!isEnter || !DialogTemplate::pressEnterButton(*this)) QWidget::keyPressEvent(event);
    }
};

QWidget* CFormView::createWidget(QWidget* parent, const CREATESTRUCT&) {
    auto* const area = new FormArea(parent);
    auto* const form = new FormWidget;
    if (const DialogTemplate* contents = resources<DialogTemplate>().find(m_templateId))
        contents->build(form);
    area->setFrameShape(QFrame::NoFrame);
    // A form with a layout follows the area's size; one without keeps its own, and the area
    // scrolls over it.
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
    // adjustSize works from size hints, which is where FormArea::sizeHint comes in. A maximized
    // frame keeps its size.
    if (frame && !frame->IsZoomed()) frame->widget()->adjustSize();
}
