/*
 * Opens a form view in an MDI frame and checks when the number in its field reaches the document.
 * SheetView builds its controls from dialog template 131, and DoDataExchange ties field 1001 to
 * Sheet::size within 1 to 10. The document changes when the Apply button's handler calls
 * UpdateData, which a click or the Return key sets off, as the default button answers that key.
 */
#include "platform/windows/FormView.h"

#include "platform/windows/App.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/DialogTemplate.h"
#include "platform/windows/DocTemplate.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Resource.h"
#include "platform/windows/tests/Modal.h"

namespace {

class Sheet : public CDocument {
    DECLARE_DYNCREATE(Sheet)
    int size = 7;
};
IMPLEMENT_DYNCREATE(Sheet, CDocument)

class SheetView : public CFormView {
    DECLARE_DYNCREATE(SheetView)
    DECLARE_MESSAGE_MAP()

public:
    SheetView() : CFormView(131) {}
    void DoDataExchange(CDataExchange* dx) override {
        DDX_Text(dx, 1001, static_cast<Sheet*>(GetDocument())->size);
        DDV_MinMax(dx, static_cast<Sheet*>(GetDocument())->size, 1, 10);
    }
    void OnApply() { UpdateData(); }
};
IMPLEMENT_DYNCREATE(SheetView, CFormView)
BEGIN_MESSAGE_MAP(SheetView, CFormView)
ON_BN_CLICKED(1002, &SheetView::OnApply)
END_MESSAGE_MAP()

TEST(FormViewTest, EditsItsDocument) {
    resources<DialogTemplate>().add(131, R"(
        DIALOG ""
        LTEXT "&Size", -1; EDITTEXT 1001
        DEFPUSHBUTTON "&Apply", 1002
    )");
    // Either key would end the program if it got past the field, which the typing of 57 and the
    // press of Delete below try out.
    resources<AcceleratorTable>().add(131,
                                      {{FVIRTKEY, '5', ID_APP_EXIT}, {FVIRTKEY, VK_DELETE, ID_APP_EXIT}});
    CWinApp app("Sheets");
    auto* const frame = new CMDIFrameWnd;
    app.m_pMainWnd = frame;
    ASSERT_TRUE(frame->LoadFrame(131));
    gui::show(*frame);
    app.AddDocTemplate(new CMultiDocTemplate(131, RUNTIME_CLASS(Sheet), RUNTIME_CLASS(CMDIChildWnd),
                                             RUNTIME_CLASS(SheetView)));
    app.OnFileNew();
    gui::settle();

    auto* const sheet = dynamic_cast<Sheet*>(frame->GetActiveDocument());
    ASSERT_TRUE(sheet);
    CWnd& view = *frame->GetActiveFrame()->GetActiveView();
    CWnd& size = *view.GetDlgItem(1001);
    gui::picture(*frame, "form");
    EXPECT_EQ(view.GetDlgItemInt(1001), 7u);
    size.SetWindowText("9");
    size.SetFocus();
    // The key goes down and is not released, so the next Return counts as a repeat and must not
    // apply the 8.
    QTest::keyPress(size.widget(), Qt::Key_Return);
    EXPECT_EQ(sheet->size, 9);
    size.SetWindowText("8");
    gui::key(size, Qt::Key_Return);
    EXPECT_EQ(sheet->size, 9) << "still the same press";

    // The field keeps its keys from the program's commands.
    gui::enter(view, 1001, "57");
    gui::key(size, Qt::Key_Home);
    gui::key(size, Qt::Key_Delete);
    EXPECT_EQ(view.GetDlgItemInt(1001), 7u);

    testkit::Messages boxes;
    // 11 is above the limit of 10, so applying it brings up one message.
    size.SetWindowText("11");
    gui::click(*view.GetDlgItem(1002), {5, 5});
    EXPECT_EQ(boxes.texts.size(), 1u);
    frame->DestroyWindow();
    gui::settle();
}

} // namespace
