/*
 * Drives the object tools through the real editor with keys, clicks and named commands: combining
 * meshes, aligning faces, and cutting with the grid. The fixture builds two boxes and stores the
 * level's state. A test acts on them, checks the mode name, status text or output window, and has
 * the single undo step bring the stored state back. Tests that rearrange the scene first must
 * store the state again before the tool runs.
 */
#include "kavro/edits/Edits.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/geometrytools/BooleanOperation.h"
#include "kavro/geometrytools/GeometryTools.h"
#include "kavro/rendering/Grid.h"

#include <QApplication>
#include <QClipboard>
#include <cmath>

// The comma operator runs both registrations while the static is initialised, before a test body
// starts; the value itself is just true.
static const bool added =
    (KV_addEdits(KV_Contributions::instance()), KV_addGeometryTools(KV_Contributions::instance()), true);

namespace {

// Two solid boxes, one turned, and the designer's hands in object mode.
class ObjectToolsTest : public EditorTest {
protected:
    // The state is taken last, once both boxes, the camera and the mode are set. The boxes leave a
    // gap from x 102 to 103, and only the right one is turned and casts no shadows, so a result
    // shows which box it took its properties from.
    ObjectToolsTest() {
        document()->setAutoSelectChildren(false);
        left = addBox("Left", {100, 0, 100}, {102, 2, 102});
        right = addBox("Right", {103, 0, 100}, {105, 2, 102});
        right->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 0.3f));
        right->m_meshProperties.castNoShadows = true;
        document()->accessCamera()->setPosition({102, 6, 92});
        document()->accessCamera()->setTarget({102.5, 1, 101});
        gui::key(view(), Qt::Key_F5);
        before = stateOf(*document());
        (void)picture("boxes");
    }
    static KV_LevelEntityMesh* addBox(const char* name, const Vector& a, const Vector& b) {
        auto* const mesh = static_cast<KV_LevelEntityMesh*>(document()->accessLevel()->getNewMesh());
        mesh->setName(name, true);
        mesh->setPosition(a);
        addRoom(*mesh, {}, b - a);
        mesh->flipFaces(); // seen from outside
        mesh->invalidateObject(true);
        return mesh;
    }
    static KV_LevelEntityMesh* find(const char* name) {
        return dynamic_cast<KV_LevelEntityMesh*>(document()->accessLevel()->hasChildNamed(name));
    }
    // The wall of a box that looks towards the camera.
    static KV_Polygon& front(KV_LevelEntityMesh* box) {
        // This compares the mesh's own normal, not the world one. The right box is turned by 0.3,
        // so its front has a world z of about -0.955 and would miss the limit of -0.99. If nothing
        // matches, the first polygon is returned.
        for (KV_Polygon& polygon : box->m_polygons)
            if (polygon.m_normal.z < -0.99) return polygon;
        return box->m_polygons.front();
    }
    static void pointAt(KV_LevelEntityMesh* box) {
        M_Vector3d centre;
        front(box).getCenter(centre);
        // The detour through the corner makes the second move a real one, even if the mouse
        // already rests on the centre.
        gui::move(view(), {5, 5});
        gui::move(view(), placeOf(centre));
    }
    static void clickAt(KV_LevelEntityMesh* box) {
        M_Vector3d centre;
        front(box).getCenter(centre);
        pointAt(box);
        gui::click(view(), placeOf(centre));
    }
    static KV_CommandResult run(const char* command) { return modes().executeCommand(command); }
    // Expects exactly one step, takes it off the stack and undoes it, so a test can call this
    // again after a further command. A failing ASSERT leaves only this helper, and the calling
    // test goes on.
    void expectUndone() {
        EXPECT_TRUE(document()->IsModified());
        ASSERT_EQ(document()->getUndoStack()->getStepCount(), 1);
        document()->getUndoStack()->popLast()->undo();
        EXPECT_EQ(differences(stateOf(*document()), before), "");
    }

    // A tool may replace a mesh, so after combining, the test looks the meshes up by name and
    // leaves these pointers alone.
    KV_LevelEntityMesh *left, *right;
    LevelState before;
};

TEST_F(ObjectToolsTest, AClickCombinesTwoMeshes) {
    // The left box now spans x 101.5 to 103.5 and so reaches past the right one's corner at 103.
    // This move leaves no undo step, hence the new state.
    left->setPosition({101.5, 0.5, 100.5});
    before = stateOf(*document());
    (void)picture();
    pointAt(left);
    gui::key(view(), Qt::Key_S);
    EXPECT_EQ(modeName(), "Boolean Operation - Difference");
    gui::key(view(), Qt::Key_Escape);
    EXPECT_EQ(modeName(), "Object Mode");
    pointAt(left);
    gui::key(view(), Qt::Key_S);
    // A click on the mesh that started the operation must neither finish nor end the mode.
    clickAt(left);
    EXPECT_EQ(modeName(), "Boolean Operation - Difference") << "another mesh may still do";
    clickAt(right);
    EXPECT_EQ(modeName(), "Object Mode");
    (void)picture("difference");
    EXPECT_EQ(find("Left"), nullptr);
    ASSERT_TRUE(find("Right"));
    // The result carries the clicked mesh's name, orientation and shadow setting. That one step is
    // on the stack afterwards also shows that the escaped attempt and the click on itself left
    // none.
    EXPECT_TRUE(find("Right")->m_bFlipped);
    EXPECT_TRUE(find("Right")->getMeshProperties().castNoShadows);
    expectUndone();
}

// Where walls stand at a degree to each other, one in many thousands does not fit. Should this one do so some
// day, MeshBooleanTest finds others.
TEST_F(ObjectToolsTest, AGapIsTold) {
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    // The output window is one shared instance, so it is emptied first; otherwise an older message
    // could satisfy the search below.
    output.clear();
    // The diagonal sums to about 2.99968, which gives a cosine of 0.99984: a turn of about one
    // degree around the direction (1, 1, 1).
    const M_Matrix3d turn({0.9998936653137207, 0.01036401351750087, -0.010257678831221573},
                          {-0.010257678831221573, 0.9998936653137207, 0.01036401351750087},
                          {0.01036401351750087, -0.010257678831221573, 0.9998936653137207});
    const auto add = [](const char* name) {
        auto* const mesh = static_cast<KV_LevelEntityMesh*>(document()->accessLevel()->getNewMesh());
        mesh->setName(name, true);
        return mesh;
    };
    // The first two meshes are plain locals that only serve as operands. The other two come from
    // the level, and the one called Rest receives the first difference.
    KV_LevelEntityMesh above, below, *const rest = add("Rest"), *const beside = add("Beside");
    addRoom(above, {2, 2, 3}, {4, 4, 6});
    addRoom(below, {2, 1, 3}, {5, 2, 6});
    below.setRotation(turn);
    below.changeSpaceExplicit({});
    KV_combineMeshes({above, {}}, {below, {}}, KV_BooleanKind::Difference, *rest);
    addRoom(*beside, {0, 1, 1}, {3, 2, 3});
    // A gap does not refuse the operation: it counts as done, and only the output window tells of
    // it.
    EXPECT_EQ(performBoolean(*beside, *rest, KV_BooleanKind::Difference, nullptr), KV_BooleanOutcome::Done);
    // The text can be read here only by way of the clipboard, whose former content is lost.
    output.copyToClipboard(true);
    EXPECT_TRUE(QApplication::clipboard()->text().contains("WARNING: Boolean: There is a gap in Rest!"));
}

TEST_F(ObjectToolsTest, RoomsWithAPortalBetweenThemSayWhyTheyAreNotUnited) {
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    output.clear();
    EXPECT_EQ(performBoolean(*find("Hall"), *find("Store"), KV_BooleanKind::Union, nullptr),
              KV_BooleanOutcome::Refused);
    output.copyToClipboard(true);
    EXPECT_TRUE(QApplication::clipboard()->text().contains(
        "Delete the portal between \"Hall\" and \"Store\" first."));
}

TEST_F(ObjectToolsTest, AFaceIsLaidIntoThePlaneOfAnother) {
    right->makeDynamic(false); // its keyframe goes along
    before = stateOf(*document());
    pointAt(right);
    gui::key(view(), Qt::Key_Q);
    EXPECT_EQ(modeName(), "Align Objects");
    clickAt(left);
    EXPECT_EQ(modeName(), "Object Mode");
    // Before the command the two normals were 0.3 apart. The left front lies at z 100, so each
    // corner of the right one must end up there too; equal normals alone would also allow a
    // parallel plane.
    EXPECT_NEAR((front(right).m_worldNormal - front(left).m_worldNormal).length(), 0, 1e-6);
    for (const KV_Edge& edge : front(right).m_edges) EXPECT_NEAR(edge.getWorld(0).z, 100, 1e-6);
    // The keyframe holds a place of its own and must be moved together with the mesh.
    EXPECT_NEAR(
        (right->accessKeyframes()->begin()->second->getMatrix().translation - right->getPosition()).length(),
        0, 1e-9);
    expectUndone();
}

TEST_F(ObjectToolsTest, NothingIsAlignedWithWhatMovesAlong) {
    // As a child of the right box, the left one would be carried along by the alignment, so its
    // plane cannot serve as a target. The click ends the mode without a step.
    right->add(left, true);
    before = stateOf(*document());
    pointAt(right);
    gui::key(view(), Qt::Key_Q);
    clickAt(left);
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_EQ(differences(stateOf(*document()), before), "");
    EXPECT_TRUE(document()->getUndoStack()->isEmpty());
}

TEST_F(ObjectToolsTest, ARoomIsNotAlignedAwayFromItsNeighbour) {
    document()->accessCamera()->setPosition({0, 1.5, -6}); // in the hall
    document()->accessCamera()->setTarget({0, 1.5, 0});
    (void)picture("hall");
    gui::move(view(), {5, 5});
    gui::move(view(), placeOf({-1.3, 0, -3.3}));
    // Makes sure that the refusal below is about the face and not about an empty spot under the
    // mouse.
    ASSERT_TRUE(document()->getActivePolygon());
    gui::key(view(), Qt::Key_Q);
    EXPECT_EQ(modeName(), "Object Mode");
    EXPECT_NE(statusText().find("Never Break Portals"), std::string::npos);
}

TEST_F(ObjectToolsTest, TheGridCutsPolygonsAndMeshes) {
    // Assigning through the base replaces only the plane and keeps the grid's other settings. The
    // third row is the normal, so the plane is x = 104: it crosses the right box and misses the
    // left one, which ends at 102.
    KV_Grid& grid = *document()->getGrid();
    *static_cast<M_PlanarSpace3d*>(&grid) = {{{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}, {104, 0, 100}};
    auto* const lamp =
        document()->accessLevel()->addNew<KV_LevelEntityRadiosityLight>(KV_TYPE_RADIOSITY_LIGHT, "Lamp");
    right->add(lamp, true);
    // The lamp belongs to the very wall that gets cut, so the cut has to provide for it.
    lamp->setRadiosityPolygon(&front(right));
    document()->accessSelection()->add(lamp);
    before = stateOf(*document());

    gui::key(view(), Qt::Key_F4);
    pointAt(left);
    EXPECT_EQ(run("KV_SplitPolygonCommand"), KV_NOT_EXECUTED) << "the grid does not cross it";
    EXPECT_EQ(left->m_polygons.size(), 6);
    pointAt(right);
    EXPECT_EQ(run("KV_SplitPolygonCommand"), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(right->m_polygons.size(), 7);
    EXPECT_EQ(document()->accessSelection()->getCount(), 2) << "a light for each part";
    expectUndone();
    // Cleared so that the next expectUndone sees the flag set by the object split, not by this
    // one.
    document()->SetModifiedFlag(FALSE);

    gui::key(view(), Qt::Key_F5);
    const std::vector<Vector> corners = {grid.origin, grid.normal};
    pointAt(left);
    {
        // The block limits these answers to the first attempt; the later commands get a set of
        // their own. The question comes up even though the grid misses the mesh.
        const testkit::Messages answers{platform::Answer::Yes};
        EXPECT_EQ(run("KV_SplitObjectCommand"), KV_NOT_EXECUTED);
        EXPECT_EQ(answers.texts.size(), 1u);
        EXPECT_EQ(differences(stateOf(*document()), before), "") << "the grid misses it";
        EXPECT_TRUE(document()->getUndoStack()->isEmpty());
    }
    pointAt(right);
    // The first run is declined and must change nothing; the second is accepted.
    const testkit::Messages answers{platform::Answer::No, platform::Answer::Yes};
    EXPECT_EQ(run("KV_SplitObjectCommand"), KV_NOT_EXECUTED);
    EXPECT_EQ(run("KV_SplitObjectCommand"), KV_DOCUMENT_CHANGED);
    EXPECT_EQ(answers.texts.size(), 2u);
    (void)picture("split");
    int halves = 0, caps = 0;
    for (KV_LevelEntity* child : document()->accessLevel()->getTopLevelChildren()) {
        const auto* const half = dynamic_cast<const KV_LevelEntityMesh*>(child);
        // Passes over the left box, which starts at x 100, and the rooms of the sample level.
        if (!half || half->getBBoxMin().x < 102.5) continue;
        ++halves;
        EXPECT_TRUE(std::abs(half->getBBoxMax().x - 104) < 1e-6 ||
                    std::abs(half->getBBoxMin().x - 104) < 1e-6);
        // Four walls are cut in two, so each half has four parts, one old end and one new cap.
        EXPECT_EQ(half->m_polygons.size(), 6);
        EXPECT_TRUE(half->getMeshProperties().castNoShadows);
        // Only the caps pass this limit: the old ends are turned by 0.3, which leaves them an x of
        // about 0.955.
        for (const KV_Polygon& polygon : half->m_polygons)
            if (std::abs(polygon.m_worldNormal.x) > 0.999) {
                // The texture axes are kept in the mesh's own space, so they are turned into the
                // world before being compared with the grid.
                const M_Matrix3d texture = polygon.getUVSpace(0).basis * half->getWorldRotation();
                EXPECT_GT(std::abs(Vector(texture[0]).normalize().dot(grid.basis[0])), 0.999)
                    << "runs along the grid";
                EXPECT_LT(texture[1].y, 0) << "upside down";
                ++caps;
            }
    }
    EXPECT_EQ(halves, 2);
    EXPECT_EQ(caps, 2);
    EXPECT_EQ((std::vector<Vector>{grid.origin, grid.normal}), corners);
    expectUndone();
}

} // namespace
