#pragma once

#include "platform/windows/View.h"

// A view made of the controls of a dialog's template. Its frame gets the size of the form, and the view
// scrolls when the frame is made smaller. Enter presses the default button.
class CFormView : public CView {
    DECLARE_DYNAMIC(CFormView)

public:
    QWidget* clientWidget() const override;

protected:
    explicit CFormView(UINT templateId) : m_templateId(templateId) {}

    void OnInitialUpdate() override; // fills the controls
    void OnDraw(CDC*) override {}
    QWidget* createWidget(QWidget* parent, const CREATESTRUCT& create) override;

private:
    UINT m_templateId;
};
