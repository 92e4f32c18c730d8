/*
 * Drives the whole editor with made-up mouse and key events and then looks at the level behind it.
 * Places are given in the world and turned into pixels of the current view, so lookAt has to come
 * before the pointing and clicking that relies on it. Success is read from the name of the mode,
 * the status text, the undo stack, pictures and snapshots of the level. One fixture starts from a
 * new, empty level; the other builds on it with a drawn plate in polygon mode.
 */
#include "kavro/commands/entities/EntityTools.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/geometrytools/tests/GeometryEditor.h"
#include "kavro/geometrytools/tests/Soundness.h"
#include "kavro/texturetools/TextureTools.h"
#include "testkit/Source.h"

// The comma operators run both registrations while the program's statics are set up, before a test
// begins. The value true is there to give the variable something to hold.
static const bool added =
    (KV_addTextureTools(KV_Contributions::instance()), KV_addEntityTools(KV_Contributions::instance()), true);

class DrawingEditorTest : public GeometryEditorTest {
protected:
    DrawingEditorTest() {
        close();
        frame().SendMessage(WM_COMMAND, ID_FILE_NEW);
        gui::settle();
        activate();
    }
    static void clickAt(const M_Vector3d& place, Qt::MouseButton button = Qt::LeftButton,
                        Qt::KeyboardModifiers modifiers = {}) {
        pointAt(place);
        gui::click(view(), placeOf(place), button, modifiers);
    }
    // From above, on the floor. The last click closes the outline.
    static void draw(const std::vector<std::pair<double, double>>& corners,
                     Qt::KeyboardModifiers modifiers = {}) {
        for (const auto& [x, z] : corners) clickAt({x, 0, z});
        // The last corner is clicked twice, left to set it and right to close, so the list must
        // not be empty. The modifiers go with the closing click alone.
        clickAt({corners.back().first, 0, corners.back().second}, Qt::RightButton, modifiers);
        gui::settle();
    }
    // What is drawn from now on is built of bricks.
    static void takeBricks() {
        KV_Material* const bricks = document()->accessMaterials()->addCategory("Walls")->add(
            0, testkit::source("samples/textures/bricks.dds"));
        ASSERT_TRUE(bricks && bricks->getTexture());
        document()->getMaterialController()->selectMaterial(bricks);
    }
    // Which part of the picture lies there.
    static M_Vector2d textureAt(const KV_Polygon& polygon, const M_Vector3d& place) {
        return polygon.getUVSpace(0).project(polygon.getParent()->worldToObject(place));
    }
    static void undo() {
        activate();
        gui::key(view(), Qt::Key_Z, Qt::ControlModifier);
    }
};

TEST_F(DrawingEditorTest, TwoRoomsWithADoorwayFromNothing) {
    takeBricks();
    const LevelState nothing = stateOf(*document());
    gui::key(view(), Qt::Key_Plus, Qt::KeypadModifier);
    EXPECT_EQ(document()->getGrid()->getResolution(), 2);
    lookAt({8, 0, 3}, {8, 18, 10});
    for (const auto& [x, z] : {std::pair(0, 0), {6, 0}, {6, 2}}) clickAt({double(x), 0, double(z)});
    gui::key(view(), Qt::Key_Space); // the camera can fly meanwhile
    EXPECT_EQ(modeName(), "CreatePolygonMode");
    EXPECT_EQ(differences(stateOf(*document()), nothing), "");
    pointAt({10, 0, 2});
    (void)picture("drawing");
    // The last corner is at (6, 2) and the mouse at (10, 2), hence 4 m along x. What follows the
    // first 51 characters is not compared.
    EXPECT_EQ(statusText().substr(0, 51), "4.0000 m (dx 4.0000, dy 0.0000), 2.0000 m high: cli");
    // Goes on from the three corners above. Together they make twelve: two squares of 6 by 6 and a
    // passage between them, from x = 6 to 10 and z = 2 to 4.
    draw({{10, 2}, {10, 0}, {16, 0}, {16, 6}, {10, 6}, {10, 4}, {6, 4}, {6, 6}, {0, 6}});
    ASSERT_EQ(rooms(), 1);
    EXPECT_EQ(modeName(), "Build Mode");
    EXPECT_TRUE(document()->IsModified());
    (void)picture("drawn");

    // Halfway along the passage, so that a room remains on either side of the exit.
    pointAt({8, 0, 4}); // through the open wall
    gui::key(view(), Qt::Key_C);
    gui::key(view(), Qt::Key_F12);
    gui::key(view(), Qt::Key_5);
    gui::key(view(), Qt::Key_F7);
    (void)picture("grid");
    outlineExit(*meshes().front());
    // Must be set up first, because the click that opens the dialog does not return until the
    // dialog is closed.
    gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); }); // and weld
    gui::click(view(), {50, 50}, Qt::RightButton);
    ASSERT_EQ(rooms(), 2);
    for (KV_LevelEntityMesh* room : meshes()) EXPECT_TRUE(room->isRoom());
    EXPECT_EQ(faultsOf(*document()), "");
    lookAt({16, 0.5, 3}, {1, 1.2, 3});
    (void)picture("doorway");

    // The bricks of one wall run on around the corner.
    activate();
    gui::key(view(), Qt::Key_F6);
    lookAt({16, 1, 0}, {11, 1.2, 5});
    pointAt({13.7, 1, 0});
    const KV_Polygon* const wall = document()->getActivePolygon();
    gui::key(view(), Qt::Key_X); // turned over where the mouse is, it fits to nothing
    gui::key(view(), Qt::Key_C);
    clickAt({16, 1, 2});
    pointAt({16, 1, 2});
    const KV_Polygon* const next = document()->getActivePolygon();
    ASSERT_TRUE(wall && next && wall != next);
    // Unrolled about the corner at x = 16, a place 2.5 along the next wall is the place x = 18.5
    // in the plane of the first. The picture repeats, so whole numbers between the two do not
    // count, and remainder gives the distance to the nearest one: 2.9999999 counts as nearly 0,
    // where a plain fraction would be nearly 1.
    for (const double height : {0.0, 1.7})
        for (const double beyond : {0.0, 2.5}) {
            const M_Vector2d apart =
                textureAt(*next, {16, height, beyond}) - textureAt(*wall, {16 + beyond, height, 0});
            EXPECT_NEAR(std::remainder(apart.x, 1), 0, 1e-6);
            EXPECT_NEAR(std::remainder(apart.y, 1), 0, 1e-6);
        }
    (void)picture("corner");
    gui::key(view(), Qt::Key_F3);

    const LevelState built = stateOf(*document());
    ASSERT_TRUE(document()->DoSave(file.c_str()));
    open(file);
    EXPECT_EQ(differences(stateOf(*document()), built), "");
    lookAt({16, 0.5, 3}, {1, 1.2, 3});
    (void)picture("loaded");
}

TEST_F(DrawingEditorTest, WhatIsNotFinishedLeavesNothing) {
    const LevelState nothing = stateOf(*document());
    lookAt({2, 0, 2}, {2, 10, 5});
    const auto begin = [&] {
        for (const double x : {0, 1, 2}) clickAt({x, 0, x * x});
        EXPECT_EQ(modeName(), "CreatePolygonMode");
    };
    begin();
    gui::key(view(), Qt::Key_Escape);
    EXPECT_EQ(modeName(), "Build Mode");
    begin();
    // Delete takes away one corner at a time, and the mode ends with the third.
    for (int corner = 0; corner < 3; ++corner) {
        EXPECT_EQ(modeName(), "CreatePolygonMode");
        gui::key(view(), Qt::Key_Delete);
    }
    EXPECT_EQ(modeName(), "Build Mode");
    begin();
    gui::key(view(), Qt::Key_F5);
    EXPECT_EQ(modeName(), "Object Mode");
    gui::key(view(), Qt::Key_F3);
    EXPECT_EQ(differences(stateOf(*document()), nothing), "");
    EXPECT_FALSE(document()->IsModified());

    begin();
    // Opened over an unfinished outline. The drawing and pointing that follow would stumble over a
    // mode that still held on to the old level.
    open(file);
    activate();
    const int before = rooms();
    (void)picture();
    pointAt({0, 0, 3});
    EXPECT_EQ(modeName(), "Build Mode") << "the level in which it was drawn is closed";
    EXPECT_EQ(rooms(), before);
}

TEST_F(DrawingEditorTest, MeshesAreDrawnJoinedAndRepairedInObjectMode) {
    // A reference to the program-wide preference, so it is put back before anything else is drawn.
    bool& flip = MFC_KavroApp::accessPreferences().flipMeshFaces;
    lookAt({3, 0, 1}, {3, 9, 5});
    // Shift with the closing click leaves a single face; without it the outline becomes a box of
    // six.
    draw({{0, 0}, {2, 0}, {2, 2}}, Qt::ShiftModifier);
    flip = true;
    draw({{3, 0}, {5, 0}, {5, 2}, {3, 2}});
    flip = false;
    ASSERT_EQ(rooms(), 2);
    KV_LevelEntityMesh *const flat = meshes()[0], *const solid = meshes()[1];
    EXPECT_EQ(flat->m_polygons.size(), 1);
    EXPECT_EQ(solid->m_polygons.size(), 6);
    EXPECT_EQ(solid->m_polygons.front().m_normal, M_Vector3d(0, -1, 0)) << "to be seen from outside";
    const LevelState before = stateOf(*document());

    gui::key(view(), Qt::Key_F5);
    pointAt({1.5, 0, 0.5});
    gui::key(view(), Qt::Key_J);
    EXPECT_EQ(modeName(), "Join Objects");
    clickAt({4, 1, 1});
    EXPECT_EQ(modeName(), "Object Mode");
    ASSERT_EQ(rooms(), 1);
    EXPECT_EQ(meshes().front()->m_polygons.size(), 7);
    EXPECT_TRUE(meshes().front()->selected());

    gui::key(view(), Qt::Key_F4);
    pointAt({4, 1, 1});
    gui::key(view(), Qt::Key_P);
    EXPECT_EQ(rooms(), 2);
    pointAt({4, 1, 1});
    // The box has already come off the triangle, so there is nothing more to part and no undo step
    // is made: two undos take back the parting and the joining.
    gui::key(view(), Qt::Key_P);
    EXPECT_EQ(rooms(), 2) << "each hangs together";
    undo();
    undo();
    gui::key(view(), Qt::Key_F5);
    EXPECT_EQ(differences(stateOf(*document()), before), "");

    // Both meshes are selected, and repairing them is a single step. Escape in the dialog has to
    // leave selection and stack alone.
    document()->accessSelection()->clear();
    for (KV_LevelEntityMesh* mesh : meshes()) document()->accessSelection()->add(mesh);
    const int steps = document()->getUndoStack()->getStepCount();
    gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
    gui::key(view(), Qt::Key_F);
    EXPECT_EQ(document()->accessSelection()->getCount(), 2);
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), steps);
    activate();
    gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
    gui::key(view(), Qt::Key_F);
    EXPECT_EQ(document()->accessSelection()->getCount(), 0);
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), steps + 1);
    undo();
    EXPECT_EQ(differences(stateOf(*document()), before), "");
}

// A floor plate of four by four metres, seen from above, and the polygon mode.
class PolygonEditorTest : public DrawingEditorTest {
protected:
    // Drawing the plate leaves traces, so the undo stack and the modified flag are cleared; the
    // tests can then count steps from zero. The plate lies between y = 0 and 1.
    PolygonEditorTest() {
        lookAt({2, 0, 2}, {2, 9, 6});
        draw({{0, 0}, {4, 0}, {4, 4}, {0, 4}});
        plate = meshes().front();
        plate->flipFaces(); // to be seen from outside
        document()->getUndoStack()->clear();
        document()->SetModifiedFlag(FALSE);
        activate();
        gui::key(view(), Qt::Key_F4);
        (void)picture();
    }
    double height() const { return plate->getBBoxMax().y; }

    KV_LevelEntityMesh* plate;
};

TEST_F(PolygonEditorTest, APolygonFollowsTheMouse) {
    const LevelState before = stateOf(*document());
    const CPoint middle = placeOf({2, 1, 2});
    // Pixels upwards from where the button went down; screen coordinates grow downwards, hence the
    // minus.
    const auto dragTo = [&](int way) { gui::move(view(), middle - CSize(0, way)); };
    pointAt({2, 1, 2});
    gui::press(view(), middle);
    for (const int slip : {1, 2, 10}) dragTo(slip); // as the hand of a click does
    EXPECT_EQ(modeName(), "Polygon Mode");
    EXPECT_TRUE(document()->getUndoStack()->isEmpty());
    dragTo(44);
    EXPECT_EQ(modeName(), "Move Polygon");
    EXPECT_EQ(height(), 3);
    EXPECT_TRUE(document()->IsModified());
    document()->SetModifiedFlag(FALSE); // saved meanwhile
    dragTo(64);
    // The height follows the distance from the start of the drag and not the sum of the moves: 44
    // pixels up give 3, and back at 24 it is 2.
    dragTo(24);
    EXPECT_EQ(height(), 2);
    EXPECT_TRUE(document()->IsModified());
    gui::release(view(), middle);
    EXPECT_EQ(modeName(), "Polygon Mode");
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);
    undo();
    EXPECT_EQ(differences(stateOf(*document()), before), "");

    // With the right button it turns about the edge under the mouse.
    const M_Vector3d edge(2, 1, 3.98);
    pointAt(edge);
    ASSERT_TRUE(document()->getActiveEdge());
    gui::press(view(), placeOf(edge), Qt::RightButton);
    for (const int way : {1, 2, 110}) gui::move(view(), placeOf(edge) - CSize(0, way));
    EXPECT_EQ(modeName(), "Rotate Polygon");
    EXPECT_NE(differences(stateOf(*document()), before), "");
    EXPECT_EQ(faultsOf(*document()), "");
    gui::move(view(), placeOf(edge));
    EXPECT_EQ(differences(stateOf(*document()), before), "") << "back where it began";
    gui::move(view(), placeOf(edge) - CSize(0, 110));
    // An undo takes the drag back, and ends it.
    document()->getUndoStack()->popLast()->undo();
    // The button is still down, but the drag is over, so neither this move nor the release may
    // change the level.
    gui::move(view(), placeOf(edge) - CSize(0, 210));
    gui::release(view(), placeOf(edge), Qt::RightButton);
    EXPECT_EQ(modeName(), "Polygon Mode");
    EXPECT_EQ(differences(stateOf(*document()), before), "");
}

TEST_F(PolygonEditorTest, KeysWorkOnThePolygonUnderTheMouse) {
    const LevelState before = stateOf(*document());
    pointAt({2, 1, 2});
    gui::key(view(), Qt::Key_Up);
    gui::key(view(), Qt::Key_Up);
    EXPECT_EQ(height(), 3);
    gui::key(view(), Qt::Key_Down);
    gui::key(view(), Qt::Key_Down);
    EXPECT_EQ(height(), 1);
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 4);
    gui::key(view(), Qt::Key_Down); // into the lower side
    EXPECT_EQ(document()->getUndoStack()->getStepCount(), 4) << "a refused move is no step";
    for (int step = 0; step < 4; ++step) undo();
    EXPECT_EQ(differences(stateOf(*document()), before), "");
    EXPECT_EQ(height(), 1);

    gui::key(view(), Qt::Key_F, Qt::ControlModifier);
    EXPECT_NE(differences(stateOf(*document()), before), "");
    gui::key(view(), Qt::Key_Left); // about an edge that the flip has made anew
    while (!document()->getUndoStack()->isEmpty()) undo();
    EXPECT_EQ(differences(stateOf(*document()), before), "");

    gui::key(view(), Qt::Key_Delete);
    EXPECT_EQ(plate->m_polygons.size(), 5);
    undo();
    // With Control it is the other way round: the polygon under the mouse stays and the other five
    // go.
    gui::key(view(), Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(plate->m_polygons.size(), 1);
    undo();
    EXPECT_EQ(differences(stateOf(*document()), before), "");
}

// Wherever the mouse goes meanwhile. Ten steps would be all that undo keeps.
TEST_F(PolygonEditorTest, WhatAHeldArrowDoesToWallsIsOneStep) {
    lookAt({3, 1, 3}, {7, 5, 9});
    const LevelState before = stateOf(*document());
    // A held key sends presses marked as repeats with one release at the end, so the events are
    // put together by hand.
    const auto press = [](Qt::Key key, bool isRepeated) {
        QKeyEvent event(QEvent::KeyPress, key, {}, {}, isRepeated);
        QApplication::sendEvent(view().widget(), &event);
    };
    for (const Qt::Key key : {Qt::Key_Up, Qt::Key_Left}) {
        pointAt({2, 1, 3.98});
        press(key, false);
        press(key, true);
        // Taken after the second press, to see that a repeat with the mouse over a wall still does
        // something and still joins the same step.
        const LevelState one = stateOf(*document());
        pointAt({4, 0.5, 2});
        press(key, true);
        QTest::keyRelease(view().widget(), key);
        EXPECT_NE(differences(stateOf(*document()), one), "");
        EXPECT_EQ(document()->getUndoStack()->getStepCount(), 1);
        undo();
        EXPECT_EQ(differences(stateOf(*document()), before), "");
    }
}

// Clicks an entry in a menu of the next context menu.
static void whenMenu(const QString& menu, const QString& entry, bool isOpen = false) {
    // The menu runs its own event loop inside the click that opens it, so the choice is made from
    // a timer. It copies its arguments, because the function has returned by then, and sets itself
    // again until a popup is there.
    QTimer::singleShot(0, [=] {
        auto* const popup = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!popup) return whenMenu(menu, entry, isOpen);
        for (QAction* action : popup->actions()) {
            const QString text = action->text().section('\t', 0, 0);
            // The first popup holds the submenu's title, and the click on it opens the submenu.
            // Until that appears the timer finds the title again; isOpen then keeps it from
            // clicking twice. Once the submenu is the active popup, its entry is found and
            // clicked.
            if (text != menu && text != entry) continue;
            if (text == menu) whenMenu(menu, entry, true); // which takes a while to open
            if (text == entry || !isOpen)
                QTest::mouseClick(popup, Qt::LeftButton, {}, popup->actionGeometry(action).center());
            return;
        }
        // Closing the popup afterwards lets the click that opened it return, so the test can run
        // to its end.
        ADD_FAILURE() << "no such entry";
        popup->close();
    });
}

TEST_F(PolygonEditorTest, ArrowsTiltAPlateAsTheMenuSays) {
    pointAt({2, 1, 2});
    gui::key(view(), Qt::Key_Minus, Qt::KeypadModifier);
    gui::key(view(), Qt::Key_Down);
    gui::key(view(), Qt::Key_Plus, Qt::KeypadModifier);
    ASSERT_EQ(height(), 0.5);
    ASSERT_EQ(document()->getGrid()->getResolution(), 1) << "more than the plate is high";
    // The far side is 4 away from the edge: 5 degrees sink it by about 0.35, less than the 0.5
    // there is, while 10 degrees would take about 0.7.
    document()->accessPreferences()->setAngleSnap(5); // the far side must not sink through the bottom
    const LevelState before = stateOf(*document());
    const struct {
        const char* entry;
        Qt::Key key;
        const char* step;
    } cases[] = {{"Rotate Left", Qt::Key_Left, "Rotate Polygon CCW"},
                 {"Rotate Right", Qt::Key_Right, "Rotate Polygon CW"}};
    for (const auto& [entry, key, step] : cases) {
        const M_Vector3d edge(2, 0.5, 3.98);
        pointAt(edge);
        gui::key(view(), key);
        EXPECT_EQ(faultsOf(*document()), "");
        const LevelState byKey = stateOf(*document());
        EXPECT_NE(differences(byKey, before), "");
        EXPECT_EQ(document()->getUndoStack()->getLast()->command->getName(), step);
        undo();
        EXPECT_EQ(differences(stateOf(*document()), before), "");
        pointAt(edge);
        ::whenMenu("Move/Rotate Polygon", entry);
        gui::click(view(), placeOf(edge), Qt::MiddleButton);
        EXPECT_EQ(differences(stateOf(*document()), byKey), "") << entry;
        undo();
    }
}

TEST_F(PolygonEditorTest, PolygonsAreJoinedOneAfterTheOther) {
    KV_Polygon* top = nullptr;
    for (KV_Polygon& polygon : plate->m_polygons)
        if (polygon.m_normal.y > 0.9) top = &polygon;
    std::vector<KV_Polygon*> left, rest, middle, right;
    // The cuts are given in the plate's own space, so the world's x = 0 is converted first. They
    // fall at 1 and 3 and leave strips of 1, 2 and 1.
    const double x = plate->worldToObject({0, 0, 0}).x;
    top->split({{1, 0, 0}, {x + 1, 0, 0}}, plate, &rest, &left, true);
    rest.front()->split({{1, 0, 0}, {x + 3, 0, 0}}, plate, &right, &middle, true);
    // Splitting adds the pieces and leaves the original, so both originals are deleted: eight
    // polygons remain, and the two joins bring them down to six.
    plate->deletePolygon(top);
    plate->deletePolygon(rest.front());
    document()->clearActive(true);
    (void)picture();
    const LevelState before = stateOf(*document());

    const testkit::Messages messages;
    pointAt({0.5, 1, 2});
    gui::key(view(), Qt::Key_J);
    EXPECT_EQ(modeName(), "Join Polygons");
    for (const double at : {2.0, 3.5}) clickAt({at, 1, 2});
    EXPECT_EQ(messages.texts, std::vector<std::string>()) << "the release of a button joins nothing";
    EXPECT_EQ(plate->m_polygons.size(), 6);
    EXPECT_EQ(faultsOf(*document()), "");
    // Undo takes away what the next click would have joined on.
    for (int step = 0; step < 2; ++step) document()->getUndoStack()->popLast()->undo();
    EXPECT_EQ(differences(stateOf(*document()), before), "");
    // The polygon to join onto went with the undo, so the click ends the mode and changes nothing.
    clickAt({2, 1, 2});
    EXPECT_EQ(modeName(), "Polygon Mode");
    EXPECT_EQ(differences(stateOf(*document()), before), "");
}

// The floor of a box has no corner where a wall was split, until the box is mended.
TEST_F(PolygonEditorTest, TheStatusBarSaysWhatLetsAFaceMove) {
    // Stands the grid upright at x = 2, so that the cut halves the top and makes seven faces of
    // six.
    KV_Grid& grid = *document()->getGrid();
    grid.rotateAroundX(90);
    grid.rotateAroundY(90);
    grid.origin = {2, 0, 2};
    pointAt({1, 1, 2});
    gui::key(view(), Qt::Key_S);
    ASSERT_EQ(plate->m_polygons.size(), 7);
    // A refused move adds no step. The count of 1 is the cut alone; 3 is the cut, the repair and
    // the raise.
    const auto raise = [] {
        pointAt({1, 1, 2});
        gui::key(view(), Qt::Key_Up);
        return document()->getUndoStack()->getStepCount();
    };
    EXPECT_EQ(raise(), 1);
    EXPECT_NE(statusText().find("\"Fix Object\" (F5, F)"), std::string::npos) << statusText();

    gui::key(view(), Qt::Key_F5);
    pointAt({1, 1, 2});
    gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
    gui::key(view(), Qt::Key_F);
    activate();
    gui::key(view(), Qt::Key_F4);
    EXPECT_EQ(raise(), 3);
}

TEST_F(PolygonEditorTest, DrawingMarksThePointUnderTheMouse) {
    gui::key(view(), Qt::Key_F3);
    const M_Vector3d place(3.7, 1, 3.7); // on the plate, beside the lines of the grid
    const auto colour = [&](const char* name) {
        pointAt(place);
        return picture(name).pixelColor(toQt(placeOf(place)));
    };
    EXPECT_NE(colour("building"), QColor(Qt::white));
    clickAt({1, 1, 1});
    EXPECT_EQ(modeName(), "CreatePolygonMode");
    EXPECT_EQ(colour("drawing with a mark"), QColor(Qt::white));
}

TEST_F(PolygonEditorTest, LocatesAPolygonByItsNumber) {
    const auto locate = [&](const char* number) {
        gui::whenModal([&](QWidget& dialog) {
            EXPECT_EQ(dialog.windowTitle(), "Locate Polygon");
            QTest::keyClicks(dialog.focusWidget(), number);
            QTest::keyClick(&dialog, Qt::Key_Return);
        });
        gui::key(view(), Qt::Key_L);
        activate();
        // Without this the polygon under the mouse might be marked in the picture as well.
        document()->clearActive(true);
        return picture(std::string("locate") + number);
    };
    // The six polygons count from 0, so 5 is the last. The numbers 6 and -2 must leave the marked
    // polygon as it is, while -1 takes the mark away, so the order of the calls matters.
    const QImage none = locate("-1"), last = locate("5");
    EXPECT_NE(last, none);
    EXPECT_EQ(locate("6"), last) << "there is none of that number";
    EXPECT_EQ(locate("-2"), last);
    EXPECT_EQ(locate("-1"), none);
}

// Its sheet stays open meanwhile.
TEST_F(DrawingEditorTest, CancelTakesBackANewEntityAndNoCorner) {
    const LevelState nothing = stateOf(*document());
    lookAt({8, 0, 3}, {8, 18, 10});
    pointAt({0, 0, 0});
    gui::whenModal([](QWidget& dialog) { QTest::keyClick(&dialog, Qt::Key_Return); });
    gui::key(view(), Qt::Key_N);
    EXPECT_NE(differences(stateOf(*document()), nothing), "");
    CWnd* sheet = nullptr;
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowTitle().startsWith("Entity"))
            sheet = CWnd::fromWidget(window);
    ASSERT_NE(sheet, nullptr);
    activate();
    clickAt({6, 0, 0});
    ASSERT_EQ(modeName(), "CreatePolygonMode");
    // The corner came later than the entity, yet Cancel takes back the entity and leaves the
    // outline being drawn.
    gui::press(*sheet, IDCANCEL);
    EXPECT_EQ(modeName(), "CreatePolygonMode");
    EXPECT_EQ(differences(stateOf(*document()), nothing), "");
}
