/*
 * Drives the lighting tools through the real editor window with keys, mouse moves, menus and
 * dialogs, then looks at the document and its undo stack. The fixture registers the tools once for
 * the suite, and a test points at a polygon before it presses a key, since the commands work on
 * the polygon under the mouse. Answers to a modal dialog are queued with inDialogs() before the
 * key that opens it. The property sheet of a light leaves the editor usable, so it is answered
 * afterwards with pressInSheet(). The last test goes through the server dialog, whose stored names
 * carry over from one call to the next.
 */
#include "kavro/commands/lighting/LightingTools.h"
#include "kavro/commands/lighting/ServerSelectionDlg.h"
#include "kavro/commands/lighting/tests/Dialogs.h"
#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/commands/view/ViewTools.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/properties/NodeOptions.h"
#include "kavro/properties/PropertyCtrl.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <gmock/gmock.h>

#include <QClipboard>
#include <QGuiApplication>

// The mode in which polygons are pointed at comes from a folder further down.
void KV_addTextureTools(KV_Contributions& to);

namespace {

// The designer points at the floor of the sample level, in the mode that is current.
class LightingEditorTest : public EditorTest {
protected:
    static void SetUpTestSuite() {
        KV_Contributions& contributions = KV_Contributions::instance();
        KV_addViewTools(contributions);
        KV_addSelectionTools(contributions);
        KV_addTransformTools(contributions);
        KV_addLightingTools(contributions);
        KV_addTextureTools(contributions);
        EditorTest::SetUpTestSuite();
    }
    // The tests share one view, so each leaves the mode that it may have entered with F6.
    ~LightingEditorTest() override { gui::key(view(), Qt::Key_F5); }
    // Answers the open property sheet.
    static void pressInSheet(int button, const std::string& picture = {}) {
        // The sheet has to be the active window first. If the frame still were, the button would
        // be looked for in the wrong window.
        gui::settle();
        ASSERT_NE(QApplication::activeWindow(), frame().widget());
        CWnd& sheet = *CWnd::fromWidget(QApplication::activeWindow());
        gui::picture(sheet, picture);
        gui::press(sheet, button);
        gui::show(frame());
    }
    // Goes by way of the corner, so that the second move is a change of place even if the mouse
    // was there already. In a view 800 high the default gives y = 700, on the floor, while 1 /
    // 16.0 gives 50, on the ceiling.
    static KV_Polygon* point(double height = 7 / 8.0) {
        CRect area;
        view().GetClientRect(area);
        gui::move(view(), {5, 5});
        gui::move(view(), {area.Width() / 2, int(area.Height() * height)});
        return document()->getActivePolygon();
    }
    // Looks the lightmap up by its ID at each call, so the answer is still right after a paste or
    // an undo has changed it.
    static KV_Lightmap* lightmapOf(const KV_Polygon& polygon) {
        return document()->accessLightmaps()->getLightmap(polygon.m_lightmapMapping.getLightmapID());
    }
    static int steps() { return document()->getUndoStack()->getStepCount(); }
    static void undo() { gui::key(view(), Qt::Key_Z, Qt::ControlModifier); }
};

TEST_F(LightingEditorTest, ThePolygonUnderTheMouseGetsALight) {
    gui::key(view(), Qt::Key_F6);
    (void)picture();
    KV_Polygon* const floor = point();
    ASSERT_TRUE(floor);
    // With Shift the light is made without a sheet, and it becomes the selection.
    gui::key(view(), Qt::Key_L, Qt::ShiftModifier);
    KV_LevelEntityRadiosityLight* const light = floor->getRadiosityLight();
    ASSERT_TRUE(light);
    EXPECT_TRUE(light->selected());
    (void)picture("light");

    (void)point();
    gui::key(view(), Qt::Key_L); // shows the one that is there
    EXPECT_EQ(floor->getRadiosityLight(), light);
    // Still the one step from Shift+L: opening the sheet of a light that exists adds nothing to
    // undo.
    EXPECT_EQ(steps(), 1);
    pressInSheet(IDCANCEL, "sheet");
    EXPECT_EQ(floor->getRadiosityLight(), light);

    (void)point();
    gui::key(view(), Qt::Key_L, Qt::ControlModifier);
    EXPECT_FALSE(floor->isLight());
    // The first undo brings back the same light object that Ctrl+L took away, the second takes
    // back its making.
    undo();
    EXPECT_EQ(floor->getRadiosityLight(), light);
    undo();
    EXPECT_FALSE(floor->isLight());

    (void)point();
    gui::key(view(), Qt::Key_L); // a new one, with which Cancel does away
    EXPECT_TRUE(floor->isLight());
    pressInSheet(IDCANCEL);
    EXPECT_FALSE(floor->isLight());
    // Cancel removes the step of the new light too, instead of adding one that deletes it.
    EXPECT_EQ(steps(), 0);

    // What was typed for one light stays when the next one is made, and Cancel takes back that one alone.
    KV_Polygon* const ceiling = point(1 / 16.0);
    ASSERT_NE(ceiling, floor);
    gui::key(view(), Qt::Key_L);
    gui::settle();
    auto& sheet = *CWnd::fromWidget(QApplication::activeWindow());
    dynamic_cast<MFC_PropertyCtrl&>(*sheet.GetDlgItem(1000))
        .editOption(node_options::RadiosityIntensity, 77.0);
    // The sheet stays open with 77 in it. The frame comes to the front so that the next key
    // reaches the view.
    gui::show(frame());
    (void)point();
    gui::key(view(), Qt::Key_L);
    EXPECT_TRUE(floor->isLight());
    EXPECT_EQ(ceiling->getRadiosityLight()->getRLightProperties().intensity, 77);
    // One step each for the light of the ceiling, its intensity and the light of the floor. Cancel
    // then takes back the last.
    EXPECT_EQ(steps(), 3);
    pressInSheet(IDCANCEL);
    EXPECT_FALSE(floor->isLight());
    EXPECT_EQ(ceiling->getRadiosityLight()->getRLightProperties().intensity, 77);
}

TEST_F(LightingEditorTest, ALightmapGoesToAPaintProgramAndBack) {
    gui::key(view(), Qt::Key_F6);
    (void)picture();
    KV_Polygon* const floor = point();
    ASSERT_TRUE(floor);
    // Queued first, because the dialog runs while Key_K is still being handled.
    inDialogs({[](CWnd& dialog) {
        gui::press(dialog, 2000);
        gui::enter(dialog, 1004, "2");
        gui::picture(dialog, "resolution");
        gui::press(dialog, IDOK);
    }});
    gui::key(view(), Qt::Key_K);
    gui::show(frame());
    ASSERT_TRUE(lightmapOf(*floor));
    EXPECT_EQ(lightmapOf(*floor)->width(), 8);
    EXPECT_EQ(floor->m_lightmapMapping.getResolution(), 2);

    (void)point();
    gui::key(view(), Qt::Key_C, Qt::ControlModifier);
    QClipboard& clipboard = *QGuiApplication::clipboard();
    QImage image = clipboard.image();
    ASSERT_EQ(image.size(), QSize(8, 8));
    // Takes the image by reference, so each call pastes what the variable holds by then. It points
    // anew to make the floor the active polygon again.
    const auto paste = [&] {
        (void)point();
        clipboard.setImage(image);
        gui::key(view(), Qt::Key_V, Qt::ControlModifier);
    };
    // A width of 12 lies between the permitted 8 and 16. The paste is refused with a hint in the
    // status bar, and the lightmap keeps its size.
    image = image.scaled(12, 8);
    paste();
    EXPECT_EQ(lightmapOf(*floor)->width(), 8); // not a size for a lightmap
    EXPECT_THAT(statusText(), testing::HasSubstr("8, 16, 32"));
    EXPECT_EQ(steps(), 0);
    image = image.scaled(16, 8);
    image.fill(QColor(255, 0, 0));
    paste();
    EXPECT_EQ(lightmapOf(*floor)->width(), 16);
    EXPECT_EQ(lightmapOf(*floor)->pixel(3, 3), (GI::ColorF{255, 0, 0}));
    EXPECT_TRUE(lightmapOf(*floor)->isPassThrough());
    // Samples 20 pixels below the spot that point() aims at: row 720 of a picture 800 high.
    const auto shown = [] {
        const QImage view = picture("pasted");
        return view.pixelColor(view.width() / 2, view.height() * 7 / 8 + 20);
    };
    document()->setRenderingMode(RM_LIGHTMAP_ONLY);
    EXPECT_EQ(shown(), QColor(255, 0, 0));
    // One undo restores size, texels and the pass-through flag together.
    undo();
    EXPECT_EQ(lightmapOf(*floor)->width(), 8);
    EXPECT_FALSE(lightmapOf(*floor)->isPassThrough());
    EXPECT_EQ(shown(), QColor(0, 0, 0));
}

TEST_F(LightingEditorTest, ServersAreRemembered) {
    const auto select = [](std::function<void(CWnd&)> act) {
        inDialogs({std::move(act)});
        return MFC_ServerSelectionDlg::selectServer();
    };
    const auto enter = [](const char* name) {
        return [name](CWnd& dialog) {
            EXPECT_EQ(dialog.GetFocus(), dialog.GetDlgItem(1097)) << "what is typed counts";
            gui::enter(dialog, 1097, name);
            gui::press(dialog, IDOK);
        };
    };
    EXPECT_FALSE(gui::choose(frame(), {"BNC", "Send &Selection"})); // there is no room in it
    inDialogs({[](CWnd& dialog) { gui::press(dialog, IDCANCEL); }});
    EXPECT_TRUE(gui::choose(frame(), {"BNC", "Send &Level"}));

    EXPECT_EQ(select(enter("north")), "north");
    EXPECT_EQ(select(enter("south")), "south");
    // Differs from the first name in case alone, so it replaces that entry and moves to the top.
    // The list is then NORTH, south, which is why two rows are counted below and the second is
    // "south".
    EXPECT_EQ(select(enter("NORTH")), "NORTH");
    EXPECT_EQ(select([](CWnd& dialog) {
                  auto& list = dynamic_cast<CListBox&>(*dialog.GetDlgItem(1096));
                  EXPECT_EQ(list.GetCount(), 2);
                  gui::picture(dialog, "servers");
                  gui::click(list, {10, 25}); // the second row
                  gui::press(dialog, IDOK);
              }),
              "south");
    // Clearing takes effect at once: Cancel does not bring the names back, and the next dialog
    // starts with an empty field.
    EXPECT_EQ(select([](CWnd& dialog) {
                  gui::press(dialog, 1098);
                  gui::press(dialog, IDCANCEL);
              }),
              "");
    EXPECT_EQ(select([](CWnd& dialog) {
                  CString name;
                  dialog.GetDlgItemText(1097, name);
                  EXPECT_EQ(name, "");
                  gui::press(dialog, IDOK);
              }),
              "");
}

} // namespace
