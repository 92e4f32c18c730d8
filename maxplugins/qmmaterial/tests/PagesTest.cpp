/*
 * Opens the parameter pages of a material and of a texture in a real window and works them as a
 * user would, by control number. Each step is checked on both sides: what a control does must
 * reach the object's fields, and what changes in the object must show in the controls. The fixture
 * holds the window and the helpers, and Editor records what the pages report. The dialog is
 * deleted at the end of each test, while its material or texture still exists.
 */
#include "maxplugins/qmmaterial/MaterialDlg.h"
#include "maxplugins/qmmaterial/TextureDlg.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/tests/Modal.h"

#include <gmock/gmock.h>

#include <QColorDialog>

using namespace max;

namespace {

// The host of the pages. It counts the reported changes and notes which map button was pressed,
// then passes the message on, so the panel behaves as usual.
struct Editor : RollupPanel {
    int changes = 0;
    std::vector<int> mapButtons;

    void MtlChanged() override { ++changes; }
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_TEXMAP_BUTTON) mapButtons.push_back(int(wParam));
        return RollupPanel::WindowProc(message, wParam, lParam);
    }
};

// Shows an empty editor before each test; the test itself adds the pages. Controls are looked up
// across all pages, and messages go to a control's own parent, which is the page that handles it.
struct PagesTest : testing::Test {
    Editor editor;
    PagesTest() {
        editor.Create(nullptr, "Pages", WS_OVERLAPPEDWINDOW, {0, 0, 600, 2000}, nullptr, 0);
        gui::show(editor);
    }
    // The control of any page.
    CWnd& control(int id) {
        for (QWidget* const widget : editor.widget()->findChildren<QWidget*>())
            if (CWnd* const window = CWnd::fromWidget(widget); window && window->GetDlgCtrlID() == id)
                return *window;
        // The number in the exception tells which control a failing test was looking for.
        throw std::out_of_range(std::to_string(id));
    }
    void press(int id) { gui::press(*control(id).GetParent(), id); }
    void choose(int id, int entry) {
        auto& box = static_cast<CComboBox&>(control(id));
        // Setting the selection in code sends no notification, so the page has to be told by hand
        // afterwards.
        box.SetCurSel(entry);
        control(id).GetParent()->SendMessage(WM_COMMAND, MAKEWPARAM(id, CBN_SELCHANGE),
                                             reinterpret_cast<LPARAM>(box.GetSafeHwnd()));
    }
    void enter(int id, const char* text) {
        gui::enter(*control(id).GetParent(), id, text);
        // Takes the focus away from the field, as when a user moves on after typing.
        editor.SetFocus();
    }
    std::string text(int id) {
        CString text;
        control(id).GetWindowText(text);
        return std::string(text);
    }
};

TEST_F(PagesTest, ChangeTheMaterial) {
    QMMaterial material;
    material.m_specularExponent = 12.5f;
    ParamDlg* const dialog = material.CreateParamDlg(editor.GetSafeHwnd(), &editor);
    gui::settle();
    gui::picture(editor, "material");
    EXPECT_EQ(text(1015), "12.5");
    EXPECT_EQ(text(1018), "100");
    EXPECT_FALSE(control(1018).IsWindowEnabled());
    press(1000);
    press(1016);
    EXPECT_TRUE(control(1018).IsWindowEnabled());
    enter(1018, "29");
    choose(1007, 1);
    // Two presses, one entry and one choice, each reported once.
    EXPECT_EQ(editor.changes, 4);
    EXPECT_TRUE(material.m_twoSided && material.m_vertexAlpha);
    // The field shows percent, the material stores a fraction: 29 becomes 0.29, and the untouched
    // 1 was shown as 100.
    EXPECT_FLOAT_EQ(material.m_vertexAlphaValue, 0.29f);
    EXPECT_EQ(material.m_diffuseLighting, 1);

    EXPECT_FALSE(control(1031).IsWindowEnabled());
    press(1024);
    choose(1031, 2);
    press(1020);
    press(1030);
    enter(1060, "300");
    EXPECT_EQ(material.m_reflectionMode, 2);
    // The entry of 300 is held to the upper limit.
    EXPECT_EQ(material.m_alphaReference, 255);
    EXPECT_TRUE(control(1035).IsWindowEnabled());
    press(1026);
    gui::settle();
    EXPECT_THAT(editor.mapButtons, testing::ElementsAre(2));

    // A map that comes from elsewhere shows at once, and moves from button to button. A long name leaves the
    // choices beside it in sight.
    auto* const map = new QMTexture;
    const std::string name(200, 'W');
    map->SetName(name);
    material.SetSubTexmap(QMMaterial::Diffuse, map);
    EXPECT_EQ(text(1022), name + " (QM Texture)");
    gui::settle();
    EXPECT_LE(editor.clientWidget()->width(), editor.widget()->width());
    TexDADMgr maps;
    maps.Init(dialog);
    // Dragging from one map button to another puts the same map into the second slot; it is not
    // copied.
    maps.Drop(maps.GetInstance(control(1022).GetSafeHwnd()), control(1029).GetSafeHwnd());
    EXPECT_EQ(material.GetSubTexmap(QMMaterial::Gloss), map);

    QMMaterial other;
    // The open pages move over to another material and must show its values, here the default
    // exponent and no map.
    dialog->SetThing(&other);
    EXPECT_EQ(text(1015), "8.0");
    EXPECT_EQ(text(1022), "None");
    dialog->DeleteThis();
    // Neither the material shown last nor the one shown before may keep a pointer to the deleted
    // dialog.
    EXPECT_EQ(other.m_paramDlg, nullptr);
    EXPECT_EQ(material.m_paramDlg, nullptr);
    gui::settle();
}

TEST_F(PagesTest, ChangeColours) {
    QMMaterial material;
    ParamDlg* const dialog = material.CreateParamDlg(editor.GetSafeHwnd(), &editor);
    // Has to be arranged before the press, which does not return until the colour dialog is
    // closed.
    gui::whenModal([](QWidget& colors) {
        static_cast<QColorDialog&>(colors).setCurrentColor(QColor(255, 0, 51));
        static_cast<QDialog&>(colors).accept();
    });
    press(1005);
    // The dialog counts to 255 and the material to 1: 51 / 255 = 0.2.
    EXPECT_EQ(material.m_diffuse, Color(1, 0, 0.2f));
    EXPECT_EQ(editor.changes, 1);
    dialog->DeleteThis();
}

TEST_F(PagesTest, ChangeTheTexture) {
    QMTexture texture;
    ParamDlg* const dialog = texture.CreateParamDlg(editor.GetSafeHwnd(), &editor);
    gui::settle();
    gui::picture(editor, "texture");
    EXPECT_EQ(static_cast<CButton&>(control(1104)).GetCheck(), BST_CHECKED);
    press(1102);
    EXPECT_EQ(texture.m_filtering, 3);
    EXPECT_FALSE(control(1039).IsWindowEnabled());
    press(1038);
    enter(1039, "5");
    EXPECT_EQ(texture.m_mipmapCount, 5);
    press(1050);
    EXPECT_EQ(texture.m_endCondition, 2);
    EXPECT_EQ(texture.GetEndCondition(), 2);
    // Zero is a valid rate and must not be raised to some minimum.
    enter(1044, "0");
    EXPECT_EQ(texture.m_playbackFPS, 0);

    const testkit::TemporaryFolder folder;
    testkit::Messages messages;
    // Set from outside while the page is open; the button shows the file name without its folder.
    texture.SetMapName((folder / "lost.tga").c_str());
    EXPECT_EQ(text(1031), "lost.tga");
    press(1033);
    dialog->DeleteThis();
}

} // namespace
