/*
 * Tests flying by mouse and keys, from the pointer or key press to the angles and place of the
 * document's camera. One test needs a real display: it pushes the pointer across the edges of the
 * view and measures how far the camera turns. Another hands positions straight to the mouse
 * tracker. The last sends keys to the view and watches idle work, the flying mode and the polygon
 * under the mouse; its steps build on one another, so their order matters.
 */
#include "kavro/framework/CameraMoveMode.h"
#include "kavro/framework/tests/Editor.h"
#include "platform/windows/tests/TwoPrograms.h"

#include <QComboBox>
#include <QCursor>
#include <cmath>

namespace {

class Flight : public EditorTest {
public:
    // The object is made by hand here, not by the test framework, so the set-up of the suite has
    // to be called first.
    static void play() {
        SetUpTestSuite();
        Flight flight;
        flight.turn();
    }
    void TestBody() override {}

private:
    static M_Vector3 angles() { return M_Vector3(document()->getCamera()->getAngles()); }

    // From right before an edge of the view far beyond it. How many steps of the mouse the view has turned
    // by.
    static double turnBeyondEdge(CSize way, int step, int steps) {
        CRect area;
        view().GetWindowRect(&area);
        const CPoint middle = area.CenterPoint();
        // The pointer starts step + 5 pixels inside the edge. With steps of 15 that is 20 inside,
        // then 5, and the second step already leads 10 beyond.
        QCursor::setPos(middle.x + way.cx * (area.Width() / 2 - step - 5),
                        middle.y + way.cy * (area.Height() / 2 - step - 5));
        (void)QTest::qWaitFor([] { return false; }, 20);
        const M_Vector3 start = angles();
        for (int i = 0; i < steps; ++i) {
            // Read before the pointer moves, because the wait below ends once the angles differ
            // from it. Thus a step gets its turn, or 200 ms, before the next is sent.
            const M_Vector3 before = angles();
            QCursor::setPos(QCursor::pos() + QPoint(way.cx, way.cy) * step);
            (void)QTest::qWaitFor([&] { return angles() != before; }, 200);
        }
        const M_Vector3 turned = angles() - start;
        constexpr double radiansPerPixel = 0.004;
        // Moving sideways turns about y, up or down about x, and way picks the angle and its sign.
        // Twelve steps of 15 pixels make 0.72 radians, and 0.72 / 0.004 / 15 is 12 again.
        return (turned.y * way.cx + turned.x * way.cy) / radiansPerPixel / step;
    }

    void turn() {
        frame().MoveWindow(150, 120, 900, 700); // the mouse ends at the edge of the screen
        gui::settle();
        QTest::keyPress(view().widget(), Qt::Key_Space);
        ASSERT_TRUE(modes().isFlying());
        for (const CSize way : {CSize(1, 0), CSize(-1, 0), CSize(0, 1), CSize(0, -1)})
            for (const int step : {1, 4, 15, 60})
                EXPECT_NEAR(turnBeyondEdge(way, step, 12), 12, 0.1)
                    << way.cx << " " << way.cy << " by " << step;
        QTest::keyRelease(view().widget(), Qt::Key_Space);
    }
};

} // namespace

// Only a real pointer can be in two places at once.
TEST(FlightTest, TheViewTurnsOnWithoutEnd) { gui::playOnDisplay(Flight::play); }

TEST(MouseTrackerTest, APenThatPutsThePointerBackTurnsNothing) {
    KV_MouseTracker& mouse = KV_MouseTracker::instance();
    mouse.reset(true);
    mouse.update(CPoint(700, 0));
    mouse.expectJump({-690, 0});
    // The fall from 700 to 10 is the announced jump, but then the pointer is back at 701. Counting
    // that return as movement would give 691 + 1 = 692 steps instead of 2.
    for (const int x : {10, 701, 702}) mouse.update(CPoint(x, 0));
    EXPECT_EQ(mouse.takeStepsX(), 2);
}

class FlightKeysTest : public EditorTest {};

TEST_F(FlightKeysTest, TheEditorRestsUntilAKeyMovesTheCamera) {
    auto& window = static_cast<MFC_SceneFrame&>(*frame().MDIGetActive());
    const auto place = [] { return document()->getCamera()->readPosition(); };
    const M_Vector3d start = place();
    QTest::keyPress(view().widget(), Qt::Key_Space);
    EXPECT_FALSE(window.onIdle());
    std::this_thread::sleep_for(std::chrono::milliseconds(50)); // which is no time of movement
    QTest::keyPress(view().widget(), Qt::Key_W);
    EXPECT_TRUE(window.onIdle());
    // The 50 ms with Space alone must not count as time of flight, or the first idle call after W
    // would leap ahead.
    EXPECT_LT((place() - start).length(), 0.1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return (place() - start).length() > 0.1; }, 1000));
    QTest::keyRelease(view().widget(), Qt::Key_W);
    EXPECT_FALSE(window.onIdle());

    EXPECT_TRUE(modes().isFlying());
    auto* const list = frame().widget()->findChild<QComboBox*>();
    list->setFocus(); // where nobody hears that Space is released
    EXPECT_FALSE(modes().isFlying());
    QTest::keyRelease(list, Qt::Key_Space);
    view().SetFocus();

    gui::key(view(), Qt::Key_F4);
    gui::move(view(), {50, 250});
    const KV_Polygon* const before = document()->getActivePolygon();
    // Without a polygon here the comparison at the end would pass for whatever is found then.
    ASSERT_TRUE(before);
    QTest::keyPress(view().widget(), Qt::Key_Space);
    EXPECT_TRUE(modes().isFlying());
    document()->accessCamera()->rotateCamera(0, 3, 0);
    (void)picture();
    QTest::keyPress(view().widget(), Qt::Key_W);
    QTest::keyPress(view().widget(), Qt::Key_Alt); // beside it, and easily hit
    QTest::keyRelease(view().widget(), Qt::Key_Space, Qt::AltModifier);
    EXPECT_FALSE(window.onIdle());
    EXPECT_FALSE(modes().isFlying());
    QTest::keyPress(view().widget(), Qt::Key_W, Qt::AltModifier); // still the same press
    EXPECT_FALSE(QApplication::activePopupWidget()) << "the menu of windows";
    QTest::keyRelease(view().widget(), Qt::Key_W, Qt::AltModifier);
    EXPECT_NE(document()->getActivePolygon(), before) << "what the mouse points at now";
    QTest::keyRelease(view().widget(), Qt::Key_Alt);
}
