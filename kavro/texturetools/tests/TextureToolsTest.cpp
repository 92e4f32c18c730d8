/*
 * Drives the texture tools as a user does, with mouse, keys and dialogs in a running editor, and
 * reads the result from the polygons, materials and undo steps. The fixture builds a room with
 * known textures; state() turns all that the tools may change into a list of numbers, and most
 * checks end by undoing the steps and comparing that list with the one from before. Further
 * fixtures draw reflection maps into a file and run random series of commands. The helpers take
 * points in the room's own coordinates and move them to its place in the world.
 */
#include "kavro/texturetools/TextureTools.h"

#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/edits/Edits.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/rendering/Grid.h"
#include "kavro/texturetools/TextureMode.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/geometry/tests/MeshFixture.h"
#include "testkit/Random.h"

#include <gmock/gmock.h>

#include <QComboBox>
#include <QLineEdit>
#include <cmath>
#include <numbers>

using testing::HasSubstr;

namespace {

// Initialised before main() runs, so the commands and modes are registered once and before the
// first editor is set up.
const bool added = [] {
    KV_addEdits(KV_Contributions::instance());
    KV_addSelectionTools(KV_Contributions::instance());
    KV_addTextureTools(KV_Contributions::instance());
    return true;
}();

// A picture that shows where it lies and which way up: an F on a field of its own colours.
G_Image paintLetter() {
    G_Image image(64, 64);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) {
            // The stem, the top bar and the shorter middle bar. An F looks different in each
            // turned or mirrored position.
            const bool letter = (x >= 20 && x < 28 && y >= 8 && y < 56) ||
                                (x >= 20 && x < 48 && y >= 8 && y < 16) ||
                                (x >= 20 && x < 40 && y >= 28 && y < 36);
            // Lines at the left and the top only, so that two repeats side by side show one line
            // between them.
            const bool border = x < 2 || y < 2;
            // Red grows with x and blue with y, from 40 to 229, which stays within a byte.
            image.getPixel(x, y) = letter   ? G_Color(255, 255, 255)
                                   : border ? G_Color(0, 0, 0)
                                            : G_Color(std::uint8_t(40 + 3 * x), 80, std::uint8_t(40 + 3 * y));
        }
    return image;
}

// The designer's hands in texture mode, in a room of 8 by 3 by 8 metres with the letter on all of its walls.
// He stands in one corner and looks into the other, between the walls at x = 8 and z = 8.
class TextureToolsTest : public EditorTest {
protected:
    TextureToolsTest() {
        room = static_cast<KV_LevelEntityMesh*>(document()->accessLevel()->getNewMesh());
        const std::string path = folder / "letter.tga";
        paintLetter().save(path.c_str());
        KV_MaterialsCategory& category = *document()->accessMaterials()->addCategory("Letters");
        letter = category.add(0, path.c_str());
        letter->setTiles(2, 2, true);
        other = category.add(0, path.c_str());
        other->setLightTexture(letter->getTexture()); // whose mapping is a second one
        addRoom(*room, {0, 0, 0}, {8, 3, 8});
        room->texturize(letter, false);
        // Away from the origin, so that a mix-up of room and world coordinates changes the
        // results.
        room->setPosition({100, 0, 100});
        room->invalidateObject(true);
        document()->accessCamera()->setPosition(101, 1.5, 101);
        document()->accessCamera()->setTarget(108, 1.5, 108);
        document()->notifyDocObservers(nullptr);
        QCursor::setPos(view().clientWidget()->mapToGlobal(QPoint(20, 20))); // and not beside the window
        gui::key(view(), Qt::Key_F6);
        (void)picture();
    }

    ~TextureToolsTest() override {
        // The steps name the commands, so they have to go before the references to these are given
        // back.
        document()->getUndoStack()->clear();
        // The list is static; the exchange leaves it empty for the next test.
        for (KV_Command* command : std::exchange(made, {})) command->removeReference();
    }

    KV_Polygon& right() { return room->m_polygons[3]; } // x = 8
    KV_Polygon& left() { return room->m_polygons[5]; }  // z = 8
    // Adding the position is enough because the room is not turned.
    static Vector inRoom(const Vector& point) { return point + Vector(100, 0, 100); }
    static void moveTo(const Vector& point) { gui::move(view(), placeOf(inRoom(point))); }
    static CPoint beside(CPoint point) { return {point.x + 1, point.y}; }
    // The right button goes down at the first point and up at the last one. A key, if any, goes down before,
    // at a point of its own.
    static void drag(const std::vector<Vector>& points, int key = 0, const Vector& pivot = {8, 1, 6}) {
        if (key) {
            // The place of the mouse when the key goes down becomes the fixed point of the turning
            // or scaling.
            moveTo(pivot);
            QTest::keyPress(view().widget(), Qt::Key(key));
            // A held key sends repeated presses, which must not begin anything anew.
            QKeyEvent held(QEvent::KeyPress, key, {}, {}, true);
            QApplication::sendEvent(view().widget(), &held);
            EXPECT_EQ(CWnd::GetFocus(), &view());
        }
        moveTo(points.front());
        gui::press(view(), placeOf(inRoom(points.front())), Qt::RightButton);
        // One pixel of movement right after the press. The loop then starts at the first point
        // again, which takes it back.
        gui::move(view(), beside(placeOf(inRoom(points.front()))));
        for (const Vector& point : points) moveTo(point);
        gui::release(view(), placeOf(inRoom(points.back())), Qt::RightButton);
        if (key) QTest::keyRelease(view().widget(), Qt::Key(key));
    }
    M_Vector2d coordinates(KV_Polygon& polygon, const Vector& point) {
        return polygon.getUVSpace(polygon.getUVSpaceID()).project(point);
    }
    static double apart(const M_Vector2d& a, const M_Vector2d& b) { // whole repeats look the same
        // Coordinates of 0.98 and 0.01 differ by 0.97, which the remainder turns into 0.03.
        return std::hypot(std::remainder(a.x - b.x, 1), std::remainder(a.y - b.y, 1));
    }
    // A command that cannot run is passed over without an error, so callers look at the steps or
    // the state to see whether it did anything.
    static void run(const char* name, int variant = 0) {
        KV_Command* const command = KV_Contributions::instance().makeCommand(name, variant);
        command->addReference();
        if (command->canExecute()) command->execute(nullptr);
        made.push_back(command); // its steps name it
    }
    static int steps() { return document()->getUndoStack()->getStepCount(); }
    // Takes the last operation off the stack and runs it. An empty stack fails the test instead of
    // ending the program.
    static void undo() {
        if (KV_UndoOperation* const last = document()->getUndoStack()->popLast())
            last->undo();
        else
            ADD_FAILURE() << "There is nothing to undo.";
    }

    // How all textures of the room lie, which materials it has and what its groups hold.
    std::vector<double> state() {
        std::vector<double> all;
        for (KV_Polygon& polygon : room->m_polygons) {
            // Stands for the identity of the material. It has a meaning within one run only.
            all.push_back(double(reinterpret_cast<std::uintptr_t>(polygon.getMaterial()) % 1000003));
            for (const auto& [id, space] : polygon.m_uvSpaces) {
                const M_Vector2d at = space.project({1, 1, 1});
                // Cosine and sine are the same after a whole repeat: 0.25 and 1.25 both give 0 and
                // 1. A mapping that is shifted by whole repeats thus counts as unchanged.
                for (const double part : {at.x, at.y})
                    all.insert(all.end(), {std::cos(part * 2 * std::numbers::pi),
                                           std::sin(part * 2 * std::numbers::pi)});
                // The axes are listed as they are, since a changed length or direction shows in
                // the picture.
                for (const Vector& row : space.basis.rows) all.insert(all.end(), {row.x, row.y, row.z});
            }
        }
        for (const KV_LevelEntity* child : room->getChildren()) {
            // Marks where a group begins. The positions count from 1, so they cannot be mistaken
            // for it.
            all.push_back(-1);
            int position = 0;
            for (KV_Polygon& polygon : room->m_polygons) {
                ++position;
                // The cast takes all children of the room for polygon groups, so state() must not
                // be called once a test has added another kind of entity to it.
                if (static_cast<const KV_LevelEntityPolygonGroup*>(child)->isMember(&polygon))
                    all.push_back(position);
            }
        }
        for (const KV_Material* material : {letter, other}) {
            double u, v;
            material->getTiles(u, v, true);
            all.insert(all.end(), {u, v});
        }
        return all;
    }
    static double difference(const std::vector<double>& a, const std::vector<double>& b) {
        // Lists of different length mean that a layer, a group or a member was added or lost. The
        // large number fails whatever tolerance the caller has.
        if (a.size() != b.size()) return 1e9;
        double largest = 0;
        for (std::size_t i = 0; i < a.size(); ++i) largest = std::max(largest, std::abs(a[i] - b[i]));
        return largest;
    }

    static inline std::vector<KV_Command*> made;
    KV_LevelEntityMesh* room = nullptr;
    KV_Material *letter = nullptr, *other = nullptr;
};

TEST_F(TextureToolsTest, CopiesTheMappingAroundACorner) {
    picture("corner_before");
    const std::vector<double> before = state();
    moveTo({6, 1.5, 8});
    QCursor::setPos(view().clientWidget()->mapToGlobal(
        QPoint(placeOf(inRoom({6, 1.5, 8})).x, placeOf(inRoom({6, 1.5, 8})).y)));
    // F is the first of the two steps that are counted below.
    gui::key(view(), Qt::Key_F); // along the nearest edge first, so that there is something to see
    gui::key(view(), Qt::Key_C);
    // The copying goes on as a mode of its own until a face is clicked.
    ASSERT_TRUE(modes().isSubModeActive());
    moveTo({8, 1.5, 6});
    gui::click(view(), placeOf(inRoom({8, 1.5, 6})));
    EXPECT_FALSE(modes().isSubModeActive());
    EXPECT_EQ(steps(), 2);
    picture("corner_after");
    // The mapping of the left wall is read beyond its end, as if the wall went on: for 2.2 metres,
    // x = 10.2 there has to match z = 5.8 on the right wall.
    for (const double y : {0.0, 1.3})
        for (const double beyond : {0.0, 2.2})
            EXPECT_LT(
                apart(coordinates(right(), {8, y, 8 - beyond}), coordinates(left(), {8 + beyond, y, 8})),
                1e-6);
    undo();
    undo();
    EXPECT_LT(difference(state(), before), 1e-6);
}

TEST_F(TextureToolsTest, TheTextureFollowsTheMouse) {
    const Vector from(8, 1, 5), to(8, 2, 6), pivot(8, 1, 6);
    KV_Grid& grid = *document()->getGrid(); // on the wall, so that the mouse moves in its steps
    grid.alignToPlane({{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}}, inRoom({8, 0, 0}), nullptr);
    // All points of the drags below are multiples of 0.25, so the mouse hits them exactly.
    grid.setResolution(0.25);
    const std::vector<double> before = state();
    const M_Vector2d at = coordinates(right(), from), fixed = coordinates(right(), pivot);

    drag({from, to});
    EXPECT_EQ(modeName(), "Texture Mode");
    // What was under the mouse at the start is under it at the end.
    EXPECT_LT(apart(coordinates(right(), to), at), 1e-6);
    EXPECT_TRUE(document()->IsModified());
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_LT(difference(state(), before), 1e-6);

    // The tolerance where a place comes from a whole pixel of the view instead of a grid point.
    const double pixel = 0.05;
    const Vector u = right().getUVSpace(0).basis[0];
    // Seen from the pivot, the mouse goes from one metre along z to one metre along y.
    drag({{8, 1, 7}, {8, 1.75, 6.75}, {8, 2, 6}}, Qt::Key_Z, pivot); // a quarter
    EXPECT_EQ(modeName(), "Texture Mode");
    EXPECT_LT(apart(coordinates(right(), pivot), fixed), pixel);
    // After a quarter turn the first axis stands at a right angle to the former one.
    EXPECT_NEAR(right().getUVSpace(0).basis[0].dot(u), 0, pixel);
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_LT(difference(state(), before), 1e-6);

    // Back and forth, in the end twice as far away along u and three times along v.
    drag({{8, 1.5, 6.5}, {8, 0.5, 7.5}, pivot, {8, 2.5, 7}}, Qt::Key_Tab, pivot);
    EXPECT_EQ(modeName(), "Texture Mode");
    EXPECT_LT(apart(coordinates(right(), pivot), fixed), pixel);
    // The mouse starts half a metre from the pivot in both directions and ends 1 metre away along
    // z and 1.5 along y. Repeats of 1 metre thus become 2 and 3 metres. On its way it passes the
    // pivot itself, where the distance is 0, and that must leave no trace in the result.
    EXPECT_NEAR(right().getUVSpace(0).basis[0].length(), 2, 4 * pixel);
    EXPECT_NEAR(right().getUVSpace(0).basis[1].length(), 3, 4 * pixel);
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_LT(difference(state(), before), 1e-6);
}

TEST_F(TextureToolsTest, AnUndoInTheMiddleOfADragBeginsAnotherStep) {
    const std::vector<double> before = state();
    moveTo({8, 1, 5});
    gui::press(view(), placeOf(inRoom({8, 1, 5})), Qt::RightButton);
    for (const double z : {5.1, 5.5, 6.0}) moveTo({8, 1, z});
    // The button is still down, so the drag goes on although its step has been taken back.
    undo();
    moveTo({8, 2, 4});
    // The next move meets a drag whose polygon is no longer in the level, and the mode has to stay
    // as it is.
    document()->accessLevel()->remove(room);
    moveTo({8, 1, 5});
    EXPECT_EQ(modeName(), "Texture Mode");
    document()->accessLevel()->add(room, true);
    gui::release(view(), placeOf(inRoom({8, 1, 5})), Qt::RightButton);
    // What counts is the step that began with the first move after the undo.
    ASSERT_EQ(steps(), 1);
    undo();
    EXPECT_LT(difference(state(), before), 1e-6);
}

TEST_F(TextureToolsTest, PutsMaterialsOnPolygonsAndGroups) {
    KV_MaterialController& materials = *document()->getMaterialController();
    materials.clearSelectedMaterials();
    materials.selectMaterial(other);
    const std::vector<double> before = state();
    moveTo({8, 1, 6});
    gui::click(view(), placeOf(inRoom({8, 1, 6})));
    EXPECT_EQ(right().getMaterial(), other);
    EXPECT_EQ(steps(), 1);
    gui::click(view(), placeOf(inRoom({8, 1, 6}))); // it has it already
    EXPECT_EQ(steps(), 1);
    undo();

    // A click beside the materials selects none. A wall that has none is a hole in the game.
    materials.clearSelectedMaterials();
    // Without a chosen material neither the click nor the command may leave a step behind.
    gui::click(view(), placeOf(inRoom({8, 1, 6})));
    run("KV_TexturizeMeshCommand");
    EXPECT_EQ(steps(), 0);
    EXPECT_EQ(right().getMaterial(), letter);
    materials.selectMaterial(other);

    // A material whose properties say that its textures have no width says nothing about their scale.
    double width, height;
    other->getTiles(width, height, true);
    // With a width of 0 the tools have to keep the present length of 1 metre. Taking it over would
    // leave a mapping without extent.
    other->setTiles(0, height, true);
    for (int i = 0; i < 2; ++i)
        gui::click(view(), placeOf(inRoom({8, 1, 6})), Qt::LeftButton, Qt::ControlModifier);
    EXPECT_EQ(right().getMaterial(), other);
    EXPECT_NEAR(right().getUVSpace(0).basis[0].length(), 1, 1e-9);
    // The second click finds the polygon as it should be and adds no step.
    EXPECT_EQ(steps(), 1);
    run("KV_TexturizeMeshCommand", 1);
    EXPECT_NEAR(left().getUVSpace(0).basis[0].length(), 1, 1e-9);
    undo();
    undo();
    // The test changed the material directly, not through a command, so the undo steps do not
    // bring this back.
    other->setTiles(width, height, true);

    // The whole room is one group, and the texture of one wall covers it.
    document()->accessSelection()->clear();
    document()->accessSelection()->add(room);
    {
        // Answers the question of the command with Yes and keeps its text. The block ends that
        // before the rest of the test.
        const testkit::Messages yes{platform::Answer::Yes};
        run("KV_AddPolygroupCommand");
        EXPECT_EQ(yes.texts, std::vector<std::string>{"Insert all polygons of " +
                                                      std::string(room->getName()) + " into group?"});
    }
    gui::key(view(), Qt::Key_N);
    letter->setTiles(3, 1.5, true);
    materials.clearSelectedMaterials();
    materials.selectMaterial(letter);
    (void)picture();
    const M_Vector2d at = coordinates(right(), {8, 1, 6});
    moveTo({8, 1, 6});
    gui::click(view(), placeOf(inRoom({8, 1, 6})), Qt::LeftButton, Qt::ControlModifier);
    EXPECT_LT(apart(coordinates(right(), {8, 1, 6}), at), 0.02); // about a pixel
    // The two lengths are 3 and 1.5, in sum 4.5. The sum leaves open which axis has which.
    for (const KV_Polygon& polygon : room->m_polygons)
        EXPECT_NEAR(polygon.getUVSpace(0).basis[0].length() + polygon.getUVSpace(0).basis[1].length(), 4.5,
                    1e-9);
    // One step for the new group and one for the texture, which covers all walls of the room at
    // once.
    EXPECT_EQ(steps(), 2);
    undo();
    undo();
    letter->setTiles(2, 2, true);
    EXPECT_LT(difference(state(), before), 1e-6);

    // Its material is chosen, category and all.
    materials.setCurrentCategory(other->getParent());
    moveTo({8, 1, 5});
    gui::key(view(), Qt::Key_G);
    EXPECT_EQ(materials.getFirstSelectedMaterial(), letter);
    EXPECT_EQ(materials.getCurrentCategory(), letter->getParent());
}

TEST_F(TextureToolsTest, PaintsPolygonsIntoAGroup) {
    // With No as the answer, the new group begins without polygons.
    const testkit::Messages no{platform::Answer::No};
    document()->accessSelection()->clear();
    document()->accessSelection()->add(room);
    run("KV_AddPolygroupCommand");
    // The command leaves its new group selected, which is how the test gets hold of it.
    auto* const group =
        dynamic_cast<KV_LevelEntityPolygonGroup*>(document()->accessSelection()->getEntities().front());
    ASSERT_NE(group, nullptr);
    EXPECT_TRUE(group->getSet().empty());
    (void)picture();
    // One stroke with Shift held, from the right wall to the left one, back and there again.
    // Crossing a wall a second time within a stroke must not undo what the first crossing did.
    const auto paint = [&] {
        const CPoint start = placeOf(inRoom({8, 1, 6})), end = placeOf(inRoom({6, 1, 8}));
        gui::move(view(), start);
        gui::press(view(), start, Qt::LeftButton, Qt::ShiftModifier);
        // The moves are sent to the window with Shift set, so the points are translated from the
        // view to the window first.
        for (const CPoint at : {beside(start), end, start, end})
            QTest::mouseEvent(QTest::MouseMove, view().widget()->window()->windowHandle(), Qt::NoButton,
                              Qt::ShiftModifier,
                              view().clientWidget()->mapTo(view().widget()->window(), QPoint(at.x, at.y)));
        gui::release(view(), end, Qt::LeftButton, Qt::ShiftModifier);
        EXPECT_FALSE(modes().isSubModeActive());
    };
    paint();
    EXPECT_EQ(group->getSorted(), (std::vector<KV_Polygon*>{&right(), &left()}));
    // A second stroke begins on a wall that is in the group, so it takes the walls out.
    paint();
    EXPECT_TRUE(group->getSet().empty());
    // One undo brings both walls back, so a stroke is one step however many walls it crosses.
    undo();
    EXPECT_EQ(group->getSet().size(), 2u);
    undo();
    EXPECT_TRUE(group->getSet().empty());
}

TEST_F(TextureToolsTest, RepeatsAreTyped) {
    KV_MaterialController& materials = *document()->getMaterialController();
    materials.clearSelectedMaterials();
    materials.selectMaterial(letter);
    const std::vector<double> before = state();
    // The action is set up before the key is pressed, because the dialog holds up the program
    // until it is closed.
    const auto run = [&](std::function<void(CWnd&)> act) {
        (void)picture();
        moveTo({8, 1, 6});
        gui::whenModal([&](QWidget& widget) { act(*CWnd::fromWidget(&widget)); });
        gui::key(view(), Qt::Key_U);
        gui::show(frame());
    };
    const auto text = [](CWnd& dialog, int field) {
        CString value;
        dialog.GetDlgItemText(field, value);
        return std::string(value);
    };
    run([&](CWnd& dialog) {
        EXPECT_EQ(text(dialog, 1079), "8"); // a metre each on a wall of 8 by 3
        // A comma is accepted as the decimal sign, and the field keeps the text as it was typed.
        gui::enter(dialog, 1061, "0,5");
        EXPECT_EQ(text(dialog, 1061), "0,5");
        // 8 metres divided by 0.5. V is not locked yet and stays at 1.
        EXPECT_EQ(text(dialog, 1079), "16");
        EXPECT_EQ(text(dialog, 1058), "1");
        // The lock takes the ratio from the present lengths, 0.5 to 1.
        gui::press(dialog, 1080); // now twice as high as wide
        // 4 tiles over 8 metres make 2 metres along U, so 4 along V, and 3 metres of height hold
        // 0.75 of those.
        gui::enter(dialog, 1079, "4");
        EXPECT_EQ(text(dialog, 1061), "2");
        EXPECT_EQ(text(dialog, 1058), "4");
        EXPECT_EQ(text(dialog, 1078), "0.75");
        {
            const testkit::Messages messages;
            // Below the smallest length, so the user is told and the field itself is corrected.
            gui::enter(dialog, 1061, "0.001");
            EXPECT_EQ(messages.texts, std::vector<std::string>{"Meters must be >= 0.010000"});
            EXPECT_EQ(text(dialog, 1061), "0.01");
        }
        // The ratio works from V to U as well: 3 times 0.5 gives the 1.5 metres expected below.
        gui::enter(dialog, 1058, "3");
        gui::press(dialog, 1062);
        gui::picture(dialog, "tiling");
        gui::press(dialog, IDOK);
    });
    EXPECT_NEAR(right().getUVSpace(0).basis[0].length(), 1.5, 1e-9);
    EXPECT_NEAR(right().getUVSpace(0).basis[1].length(), 3, 1e-9);
    double u, v;
    letter->getTiles(u, v, true);
    EXPECT_NEAR(u, 1.5, 1e-9);
    // The mapping and the material's default were changed together and are one step.
    EXPECT_EQ(steps(), 1);
    undo();
    EXPECT_LT(difference(state(), before), 1e-6);
    run([](CWnd& dialog) {
        // The lock is still on from the dialog before, since it is static. This press switches it
        // off again.
        gui::press(dialog, 1080);
        gui::enter(dialog, 1061, "3");
        gui::press(dialog, IDCANCEL);
    });
    EXPECT_EQ(steps(), 0);
    EXPECT_LT(difference(state(), before), 1e-6);
}

TEST_F(TextureToolsTest, TheStatusBarSaysHowElse) {
    auto* const sheet = dynamic_cast<KV_LevelEntityTriMesh*>(room->addNew(KV_TYPE_TRI_MESH, "Imported"));
    // A triangle in the plane x = 7, one metre in front of the right wall. Its normal points back
    // at the camera.
    for (const Vector& corner : {Vector(7, 0, 4), Vector(7, 0, 8), Vector(7, 3, 4)}) {
        KV_TMVertex& vertex = sheet->accessVertices().emplace_back();
        vertex.m_position = corner;
        vertex.m_normal = {-1, 0, 0};
    }
    KV_TMTriangle& triangle = sheet->accessTriangles().emplace_back();
    for (int i = 0; i < 3; ++i) triangle.m_vertices[i] = i;
    triangle.setParent(sheet);
    triangle.setMaterial(letter);
    sheet->setGeometryDirty(true);
    (void)picture("imported");
    // At z = 5 the triangle reaches up to y = 2.25, so this point lies on it and not on the wall
    // behind.
    moveTo({7, 0.5, 5});
    ASSERT_EQ(document()->getActiveEntity(), sheet);
    EXPECT_THAT(statusText(), HasSubstr("Memorize"));
    // On the wall the hint depends on whether a material is chosen, and none is yet.
    moveTo({3, 1, 8});
    EXPECT_THAT(statusText(), HasSubstr("Select a material"));
    document()->getMaterialController()->selectMaterial(letter);
    // Another point than before, so that the mouse moves and the text is made anew.
    moveTo({2, 1, 8});
    EXPECT_THAT(statusText(), HasSubstr("Click a face"));

    // A key that is off names the button that is not.
    gui::key(view(), Qt::Key_Insert);
    EXPECT_THAT(statusText(), HasSubstr("Select culled polygons"));
    gui::key(view(), Qt::Key_F5);
    EXPECT_THAT(statusText(), HasSubstr("Click an object"));
    gui::key(view(), Qt::Key_F6);
    EXPECT_THAT(statusText(), HasSubstr("Click a face"));
}

// The key goes down once and then repeats while the mouse wanders over two walls. All of that must
// be taken back by one undo.
TEST_F(TextureToolsTest, WhatAHeldKeyDoesIsOneStep) {
    const std::vector<double> before = state();
    for (const Qt::Key key : {Qt::Key_Left, Qt::Key_PageUp}) {
        bool isRepeated = false;
        for (const Vector& place : {Vector(8, 1, 6), Vector(8, 1, 5), Vector(6, 1, 8), Vector(8, 1, 6)}) {
            moveTo(place);
            // The exchange gives false for the first press and true for the later ones, as a held
            // key reports them.
            QKeyEvent press(QEvent::KeyPress, key, {}, {}, std::exchange(isRepeated, true));
            QApplication::sendEvent(view().widget(), &press);
        }
        // The release ends the step, so the next key begins its own.
        QTest::keyRelease(view().widget(), key);
        EXPECT_EQ(steps(), 1);
        undo();
        EXPECT_LT(difference(state(), before), 1e-6);
    }
}

class ReflectionMapTest : public TextureToolsTest {
protected:
    // As the command draws it around an entity.
    G_Image drawAround(KV_LevelEntity* entity) {
        gui::key(view(), Qt::Key_F5);
        document()->accessSelection()->clear();
        document()->accessSelection()->add(entity);
        (void)picture();
        const std::string path = folder / "around.tga";
        // The command asks for the size first and for the file afterwards. The second handler is
        // set up from within the first, so that it meets the file dialog and not the one for the
        // size.
        gui::whenModal([&](QWidget& sizes) {
            sizes.findChild<QComboBox*>()->setCurrentText("128");
            gui::press(*CWnd::fromWidget(&sizes), IDOK);
            gui::whenModal([&](QWidget& files) {
                files.findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(path));
                QTest::keyClick(files.findChild<QLineEdit*>("fileNameEdit"), Qt::Key_Return);
            });
        });
        // Returns after both dialogs have been answered, so the handlers have to be in place
        // before.
        modes().executeCommand("KV_GenerateCubeMapCommand");
        gui::show(frame());
        return G_Image(path.c_str());
    }
};

TEST_F(ReflectionMapTest, DrawsWhatLiesAroundAnEntity) {
    KV_LevelEntity* const lamp = room->addNew(KV_TYPE_FSM, "Centre");
    lamp->setPosition({3, 1.2, 5.5});
    room->addNew(KV_TYPE_WAYPOINT, "Ball")->setPosition({5, 1.2, 5.5}); // which is not there in the game
    // Drawing the map needs other views than the designer's, so his position and field of view are
    // noted and compared at the end.
    const M_Vector3d eye = document()->getCamera()->readPosition();
    const double fov = document()->getPreferences()->getFOV();
    const G_Image map = drawAround(lamp);
    // Six square pictures of 128 pixels lie side by side in one row.
    EXPECT_EQ(map.getWidth(), 6 * 128);
    EXPECT_EQ(map.getHeight(), 128);
    // The ball lies two metres from the lamp along x, so it would cover the middle of this first
    // picture if it were drawn.
    const G_Color& ahead = map.getPixel(64, 64);
    EXPECT_FALSE(ahead.r == 255 && ahead.b == 0) << "the ball";
    // The four pictures around the horizon by their place in the row. The first one is repeated to
    // close the ring.
    static constexpr int around[] = {4, 0, 5, 1, 4}; // each goes on where the one before ends
    for (int i = 0; i < 4; ++i) {
        int apart = 0;
        for (int y = 0; y < 128; ++y) {
            // The last column of one picture against the first column of the next. The differences
            // of the three colours are added up over 128 rows and then averaged.
            const G_Color &end = map.getPixel(around[i] * 128 + 127, y),
                          &start = map.getPixel(around[i + 1] * 128, y);
            apart += std::abs(end.r - start.r) + std::abs(end.g - start.g) + std::abs(end.b - start.b);
        }
        EXPECT_LT(apart / 128, 55) << i; // what does not belong together is 61 apart or more
    }
    EXPECT_EQ(document()->getCamera()->readPosition(), eye);
    EXPECT_EQ(document()->getPreferences()->getFOV(), fov);
}

// Where the designer stands, the next room is not shown.
TEST_F(ReflectionMapTest, DrawsRoomsThatAreHiddenFromHere) {
    // A reference into the filter that the whole program shares, so the former count has to be put
    // back at the end for later tests.
    int& shown = MFC_DisplayFilterDlg::instance().accessFilter().RoomsCount;
    const int before = std::exchange(shown, 0);
    const auto find = [](const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    };
    const auto middleOf = [](const KV_LevelEntity* entity) {
        return (entity->getBBoxMin() + entity->getBBoxMax()) / 2;
    };
    KV_LevelEntity* const store = find("::Store");
    KV_LevelEntity* const thing = store->addNew(KV_TYPE_FSM, "Thing");
    // The middle of the store is known in world coordinates, while the position of a child counts
    // from its parent.
    thing->setPosition(store->worldToObject(middleOf(store)));
    // From the hall the store is out of sight, which the first check of isHidden() makes sure of.
    document()->accessCamera()->setPosition(middleOf(find("::Hall")));
    (void)picture();
    KV_RoomTracker& rooms = document()->getRenderingContext()->accessRooms();
    EXPECT_TRUE(rooms.isHidden(store));
    const G_Image map = drawAround(thing);
    // The middles of the third and fourth pictures, which look up and down.
    const G_Color &up = map.getPixel(2 * 128 + 64, 64), &down = map.getPixel(3 * 128 + 64, 64);
    // Both would be black if the store had been left out as hidden.
    EXPECT_GT(up.r + up.g + up.b + down.r + down.g + down.b, 0);
    (void)picture();
    // After the map is drawn, the view from the hall has to hide the store as before.
    EXPECT_TRUE(rooms.isHidden(store));
    shown = before;
}

class RandomTexturesTest : public TextureToolsTest, protected testkit::Random {};

// Does up to nine random things in a row, undoes all of them and expects the state from before.
// This finds commands that change more than their step records, or that depend on what another one
// left behind.
TEST_F(RandomTexturesTest, UndoBringsEverythingBack) {
    const testkit::Messages yes;
    // The name of a command and the number of its variants: 2 where it is registered with a bool,
    // 4 for the directions of a move.
    static constexpr std::pair<const char*, int> tools[] = {
        {"KV_ApplyTextureCommand", 2},           {"KV_TexturizeMeshCommand", 2},
        {"KV_GetMaterialFromPolygonCommand", 1}, {"KV_AlignTextureToEdgeCommand", 1},
        {"KV_FlipTextureAlongAxisCommand", 2},   {"KV_MoveTextureCommand", 4},
        {"KV_RotateTextureCommand", 2},          {"KV_GetTilingFromPolygonCommand", 1},
        {"KV_AddPolygroupCommand", 2},           {"KV_SetPlanarMappingModeCommand", 1},
    };

    int done = 0;
    const int count = commands(300);
    while (done < count) {
        const std::vector<double> before = state();
        std::string names;
        // upTo(9) lies between 0 and 8, so a series has one to nine entries. Drags count in done
        // as well.
        for (int i = upTo(9); i >= 0; --i, ++done) {
            const CSize area = document()->getRenderingContext()->getArea();
            // The commands work on what lies under the mouse, so a random point is set and picked
            // anew before each of them.
            document()->getGrid()->setMousePoint({upTo(area.cx), upTo(area.cy)});
            document()->pickActiveElement();
            if (upTo(4) == 0) {
                document()->accessSelection()->clear();
                document()->accessSelection()->add(room);
                // A random part of the groups that earlier commands have made is selected along
                // with the room.
                for (KV_LevelEntity* child : room->getChildren())
                    if (upTo(2)) document()->accessSelection()->add(child);
            }
            if (upTo(4) == 0) {
                document()->getMaterialController()->clearSelectedMaterials();
                document()->getMaterialController()->selectMaterial(upTo(2) ? letter : other);
            }
            // Another rendering mode may show another mapping layer, so the commands do not all
            // change the same one.
            if (upTo(4) == 0) document()->setRenderingMode(e_RenderingMode(upTo(4)));
            if (upTo(4) == 0) { // the mouse goes where it wants
                static constexpr int keys[] = {0, Qt::Key_Z, Qt::Key_Tab};
                std::vector<Vector> way;
                // Two to five points, each on the right or the left wall, so a drag may cross the
                // corner.
                for (int point = upTo(4) + 1; point >= 0; --point)
                    way.push_back(upTo(2) ? Vector(8, upTo(30) / 10.0, 4 + upTo(40) / 10.0)
                                          : Vector(4 + upTo(40) / 10.0, upTo(30) / 10.0, 8));
                // Without a key the texture is moved, with one of the two keys it is turned or
                // scaled.
                drag(way, keys[upTo(3)]);
                names += "drag ";
                continue;
            }
            const auto& [name, variants] = tools[upTo(std::size(tools))];
            // The names are for the failure message, which shows the series that led to it.
            names += std::string(name) + " ";
            run(name, upTo(variants));
        }
        // Changes the view once more before undoing, since the steps must bring back all layers
        // and not just the one that is shown.
        document()->setRenderingMode(e_RenderingMode(upTo(4)));
        while (!document()->getUndoStack()->isEmpty()) undo();
        // Stops at the first failure, because later series would start from a state that is
        // already wrong.
        ASSERT_LT(difference(state(), before), 1e-6) << names << "after " << done;
    }
}

} // namespace
