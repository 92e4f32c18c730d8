/*
 * Cuts a small room in two with an exit and checks what becomes of its walls, lights, groups,
 * waypoints and messages. The fixture builds the room and sets the grid to the plane of the cut; a
 * test then calls cut(), which fits the drawn outline to the cut, asks for an obstacle and, if
 * there is none, makes the exit as a step that can be undone. Since the cut runs where the grid
 * lies, a test that cuts elsewhere moves the grid first. describe() turns the level into
 * comparable text, so that a test can take a record before the cut and compare it after the undo.
 */
#include "kavro/geometrytools/ExitCut.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/Grid.h"
#include "platform/windows/tests/Gui.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <optional>
#include <set>

namespace {

// A room of four metres with a light on its floor and on its ceiling, a group, and something standing in each
// half.
class ExitCutTest : public testing::Test {
protected:
    // The room spans 4 by 2 by 2, with faces[0] as its floor and faces[1] as its ceiling. The grid
    // ends up as the plane x = 2 with its normal along x, halfway between the waypoints at x = 1
    // and x = 3, so a cut there leaves one of them on either side.
    ExitCutTest() {
        document.OnNewDocument();
        room = static_cast<KV_LevelEntityMesh*>(document.accessLevel()->getNewMesh());
        faces = addRoom(*room, {0, 0, 0}, {4, 2, 2});
        room->invalidateObject(true);
        add<KV_LevelEntityRadiosityLight>(room, "Lamp01")->setRadiosityPolygon(faces[0]);
        add<KV_LevelEntityRadiosityLight>(room, "Lamp")->setRadiosityPolygon(faces[1]);
        add<KV_LevelEntityPolygonGroup>(room, "Floor")->addPolygon(faces[0]);
        add<KV_LevelEntityWaypoint>(room, "Left")->setPosition({1, 1, 1});
        add<KV_LevelEntityWaypoint>(room, "Right")->setPosition({3, 1, 1});
        *static_cast<M_PlanarSpace3d*>(document.getGrid()) = {{{0, 0, 1}, {0, 1, 0}, {1, 0, 0}}, {2, 0, 0}};
    }

    template <class Entity> Entity* add(KV_LevelEntity* parent, const char* name) {
        auto* const entity = R_new<Entity>();
        entity->setDocument(document.getDocument());
        entity->setName(name, true);
        parent->add(entity, true);
        return entity;
    }
    // Returns the message of the obstacle, or null once the exit is made. A refused outline never
    // reaches cutExit(), which is why tests can expect an unchanged level after a message. The
    // corners in `drawn` are in the object space of the room, and `crossed` carries the polygons
    // that the search for obstacles collected on to the cut itself.
    const char* cut(const std::vector<Vector>& drawn, bool cameraSide = false) {
        const std::vector<Vector> outline = bringExitOntoCut(*room, drawn, *document.getGrid());
        std::vector<KV_Polygon*> crossed;
        const char* const obstacle = findExitObstacle(*room, outline, crossed);
        if (!obstacle) cutExit(document, *room, outline, crossed, cameraSide, std::nullopt);
        return obstacle;
    }
    // The parts in front of the grid and behind it take the place of the wall, which is deleted
    // here, so its entry in `faces` must not be used afterwards.
    void splitWall(KV_Polygon* wall) { // with the grid
        std::vector<KV_Polygon*> front, back;
        wall->split({document.getGrid()->normal, document.getGrid()->origin}, room, &front, &back, true);
        room->deletePolygon(wall);
        room->invalidateObject(true);
    }
    // The level below an entity, whatever the order of its children.
    static std::multiset<std::string> describe(KV_LevelEntity* entity) {
        // One line of text stands for one entity: its qualified name, the critical flag, the
        // record of a mesh and the areas of the polygons that a light or a group refers to. Areas
        // are used because a polygon that an undo brings back need not have its old address.
        std::string text = entity->generateQualifiedName().c_str();
        text += entity->getGeneralProperties().gameplayCritical ? " critical " : " ";
        if (const auto* const mesh = dynamic_cast<KV_Mesh*>(entity)) text += recordOf(*mesh);
        const auto describePolygon = [&](const KV_Polygon* polygon) {
            text += polygon ? std::to_string(polygon->calcArea()) + " " : "none ";
        };
        if (const auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(entity))
            describePolygon(light->getRadiosityPolygon());
        if (const auto* const group = dynamic_cast<KV_LevelEntityPolygonGroup*>(entity))
            for (const KV_Polygon* polygon : group->getSorted()) describePolygon(polygon);
        // A multiset ignores the order of the children but still counts entities whose texts are
        // equal, so a duplicate left behind by an undo shows up as a difference.
        std::multiset<std::string> all{text};
        for (KV_LevelEntity* child : entity->getChildren()) all.merge(describe(child));
        return all;
    }
    std::multiset<std::string> level() { return describe(document.accessLevel()); }
    std::vector<KV_LevelEntityMesh*> rooms() {
        std::vector<KV_LevelEntityMesh*> found;
        for (KV_LevelEntity* child : document.accessLevel()->getChildren())
            if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(child)) found.push_back(mesh);
        return found;
    }
    template <class Entity> static std::vector<Entity*> childrenOf(KV_LevelEntity* parent) {
        std::vector<Entity*> found;
        for (KV_LevelEntity* child : parent->getChildren())
            if (auto* const entity = dynamic_cast<Entity*>(child)) found.push_back(entity);
        return found;
    }

    MFC_KavroDoc document;
    KV_LevelEntityMesh* room = nullptr;
    std::vector<KV_Polygon*> faces;
};

// Each half must get a light for the floor and one for the ceiling, its own portal and the
// waypoint that stands in it, although the room had just two lights and no portal.
TEST_F(ExitCutTest, HandsOutTheChildrenAndOneUndoBringsAllBack) {
    room->replaceVolumeLighting(std::make_unique<KV_VolumeLighting>());
    const auto before = level();
    // The second round cuts what the first undo restored, so leftovers that the comparison of
    // texts does not show still have a chance to disturb a cut.
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(cut({{2, 0, 0}, {2, 0, 2}, {2, 2, 2}, {2, 2, 0}}), nullptr);
        ASSERT_EQ(rooms().size(), 2u);
        for (KV_LevelEntityMesh* half : rooms()) {
            EXPECT_EQ(half->getBBoxMax().x - half->getBBoxMin().x, 2);
            EXPECT_TRUE(half->getGeneralProperties().gameplayCritical);
            EXPECT_TRUE(half->getVolumeLighting());
            const auto portals = childrenOf<KV_LevelEntityPortal>(half);
            ASSERT_EQ(portals.size(), 1u);
            // The portal of a half has to lead out of it, into the other one.
            EXPECT_NE(portals[0]->getPortalPolygon()->getExitDestinationMesh(), half);
            const auto lights = childrenOf<KV_LevelEntityRadiosityLight>(half);
            ASSERT_EQ(lights.size(), 2u);
            for (const KV_LevelEntityRadiosityLight* light : lights) {
                EXPECT_EQ(light->getRadiosityPolygon()->getParent(), half);
                // Floor and ceiling measure 4 by 2 each, so the piece in either half has an area
                // of 4.
                EXPECT_NEAR(light->getRadiosityPolygon()->calcArea(), 4, 1e-9);
            }
            const auto things = childrenOf<KV_LevelEntityWaypoint>(half);
            ASSERT_EQ(things.size(), 1u);
            // The left half begins at x = 0 and the right one at x = 2, so a bound of 1 tells them
            // apart.
            EXPECT_EQ(things[0]->getName(), half->getBBoxMin().x < 1 ? "Left" : "Right");
        }
        // Rooms, lights, portals and waypoints all change in a single step; with more than one,
        // the single undo below would restore only part of the level.
        ASSERT_EQ(document.getUndoStack()->getStepCount(), 1);
        document.getUndoStack()->popLast()->undo();
        EXPECT_TRUE(level() == before);
        // The same mesh object has to come back, not merely an equal one, because `room` is used
        // again in the next round.
        ASSERT_EQ(rooms(), std::vector{room});
    }
}

// The message names a room as its target and a portal of that room by name in its arguments. When
// the room is cut again, the target has to become whichever piece holds the portal.
TEST_F(ExitCutTest, AMessageFollowsTheExitThatItNames) {
    ASSERT_EQ(cut({{2, 0, 0}, {2, 0, 2}, {2, 2, 2}, {2, 2, 0}}), nullptr);
    // The right half, from x = 2 to x = 4, is cut next. Its portal lies at x = 2, so the piece
    // from 2 to 3 should keep it.
    room = rooms()[0]->getBBoxMin().x == 2 ? rooms()[0] : rooms()[1];
    const auto* const gate = childrenOf<KV_LevelEntityPortal>(room).at(0);
    auto* const lever = add<KV_LevelEntityWaypoint>(document.accessLevel(), "Lever");
    lever->createFSM();
    E_FSM::Messages& messages = lever->accessFSM()->createMessageHandler("Event")->sendAfter;
    messages.resize(1);
    messages[0].m_name = "EnableExit";
    messages[0].m_pTarget = room;
    messages[0].m_arguments = {"1", gate->getName().GetString()};

    document.getGrid()->origin.x = 3;
    std::vector<Vector> outline{{3, 0, 0}, {3, 0, 2}, {3, 2, 2}, {3, 2, 0}};
    // cut() expects corners in the space of the room, which by now is a half made by the first
    // cut, so the world positions are converted before they are passed on.
    for (Vector& corner : outline) corner = room->worldToObject(corner);
    ASSERT_EQ(cut(outline), nullptr);
    ASSERT_EQ(rooms().size(), 3u);
    ASSERT_EQ(messages.size(), 1u);
    // The portal's present parent is asked for rather than a fixed room, so it does not matter
    // which of the two pieces goes on as the old mesh.
    EXPECT_EQ(messages[0].m_pTarget, gate->getParent());
    document.getUndoStack()->popLast()->undo();
    // Only the second cut is undone, so the target is the right half again. The handler is looked
    // up anew, which keeps the check independent of whether `messages` still refers to it.
    EXPECT_EQ(lever->accessFSM()->createMessageHandler("Event")->sendAfter.at(0).m_pTarget, room);
}

// The guard stands at y = 1, exactly in the horizontal plane of the cut, so neither side contains
// it clearly. It must go to the room that begins at y = 1, whichever value `cameraSide` has.
TEST_F(ExitCutTest, WhatStandsOnALandingBelongsToTheUpperFloor) {
    auto* const guard = add<KV_LevelEntityWaypoint>(room, "Guard");
    guard->setPosition({1, 1, 1});
    *static_cast<M_PlanarSpace3d*>(document.getGrid()) = {{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}, {0, 1, 0}};
    for (const bool cameraSide : {false, true}) {
        ASSERT_EQ(cut({{0, 1, 0}, {4, 1, 0}, {4, 1, 2}, {0, 1, 2}}, cameraSide), nullptr);
        ASSERT_EQ(rooms().size(), 2u);
        EXPECT_EQ(guard->getParent()->getBBoxMin().y, 1);
        document.getUndoStack()->popLast()->undo();
    }
}

// The cut goes onto round numbers: along a slope, past a bend, and not out of a doorway.
TEST_F(ExitCutTest, TheOutlineFollowsTheCut) {
    // Seven tenths of a millimetre beside the round number 2, so a result at 2 shows that the cut
    // was moved and one at 2.0007 that it was not.
    constexpr double at = 2.0007;
    // Lifts the upper vertices by half their x, so a ceiling at 3 rises to 5 at x = 4. The
    // vertices are changed directly, and normals and plane points have to be brought up to date by
    // hand before anything relies on them.
    const auto raise = [](KV_Mesh& mesh) { // the ceiling, towards its end
        for (KV_Vertex& vertex : mesh.m_vertices)
            if (vertex.m_local.y > 0) vertex.m_local.y += vertex.m_local.x / 2;
        for (KV_Polygon& wall : mesh.m_polygons) {
            wall.updateNormal();
            wall.updatePointOnPlane();
        }
    };
    // The first hall is straight and may be cut at 2 under its sloping ceiling. The second widens
    // from x = 2.0007 on, and its cut may still move to 2. The third narrows there from a width of
    // 4 to one of 2; at x = 2 the outline would stand in the wide part and no longer close the
    // way, so it has to stay.
    const struct {
        std::vector<Vector> floor;
        double width;
        bool isSloping;
        double wanted;
    } cases[] = {
        {{{0, 0, 0}, {0, 0, 2}, {4, 0, 2}, {4, 0, 0}}, 2, true, 2},
        {{{0, 0, 0}, {0, 0, 2}, {at, 0, 2}, {4, 0, 4}, {4, 0, 0}}, 2, false, 2},
        {{{0, 0, -1}, {0, 0, 3}, {at, 0, 3}, {at, 0, 2}, {4, 0, 2}, {4, 0, 0}, {at, 0, 0}, {at, 0, -1}},
         2,
         false,
         at},
    };
    for (const auto& [floor, width, isSloping, wanted] : cases) {
        // Taken before the new hall is added: the hall adds one room and its cut another, hence
        // the two more that are expected below. Halls of earlier cases stay in the level.
        const std::size_t before = rooms().size();
        room = static_cast<KV_LevelEntityMesh*>(document.accessLevel()->getNewMesh());
        addHall(*room, floor);
        if (isSloping) raise(*room);
        room->invalidateObject(true);
        // The drawn outline has to reach the ceiling where it is cut. Under the slope that is 3 +
        // 2.0007 / 2 = 4.00035.
        const double height = isSloping ? 3 + at / 2 : 3;
        document.getGrid()->origin = {at, 0, 0};
        ASSERT_EQ(cut({{at, 0, 0}, {at, 0, width}, {at, height, width}, {at, height, 0}}), nullptr);
        ASSERT_EQ(rooms().size(), before + 2);
        for (const KV_Polygon* exit : rooms().back()->getExitList())
            EXPECT_NEAR(exit->m_edges[0].getWorld(0).x, wanted, 1e-9);
    }
}

// A round cut would cross that of the floor, and the way along the sliver between them would lead past the
// exit.
TEST_F(ExitCutTest, AFloorThatWasSplitAskewHoldsTheExit) {
    // The grid runs along x = Near + Turn * z, so across the room's depth of 2 the line moves from
    // 2.0003 to 2.0023. The floor is split along it first, and the outline then follows the same
    // line.
    constexpr double Turn = 0.001, Near = 2.0003, Far = Near + 2 * Turn;
    *static_cast<M_PlanarSpace3d*>(document.getGrid()) = {{{Turn, 0, 1}, {0, 1, 0}, {1, 0, -Turn}},
                                                          {Near, 0, 0}};
    splitWall(faces[0]);
    ASSERT_EQ(cut({{Near, 0, 0}, {Far, 0, 2}, {Far, 2, 2}, {Near, 2, 0}}), nullptr);
    EXPECT_EQ(rooms().size(), 2u);
}

// None of them is cut again, and the exit has to close the way from each to the next.
TEST_F(ExitCutTest, WallsThatWereSplitAHairApartHoldTheExit) {
    // Floor, ceiling and one side wall are split at places that differ by up to 0.7 millimetres.
    // The cut at 2.0002 lies 0.2, 0.5 and 0.3 millimetres from them, near enough to use the edges
    // that are there.
    const std::pair<int, double> splits[] = {{0, 2.0004}, {1, 1.9997}, {4, 1.9999}};
    for (const auto& [wall, x] : splits) {
        document.getGrid()->origin = {x, 0, 0};
        splitWall(faces[std::size_t(wall)]);
    }
    constexpr double At = 2.0002;
    document.getGrid()->origin = {At, 0, 0};
    // Recorded after the splits, since the undo has to bring back the split walls and not the room
    // as the fixture built it.
    const auto before = level();
    ASSERT_EQ(cut({{At, 0, 0}, {At, 0, 2}, {At, 2, 2}, {At, 2, 0}}), nullptr);
    ASSERT_EQ(rooms().size(), 2u);
    // Both halves must measure exactly 2, so the outer corners of the exit have to end up at x = 2
    // although no wall was split there.
    for (KV_LevelEntityMesh* half : rooms()) EXPECT_EQ(half->getBBoxMax().x - half->getBBoxMin().x, 2);
    document.getUndoStack()->popLast()->undo();
    EXPECT_TRUE(level() == before);
}

TEST_F(ExitCutTest, RoomsHoldTogetherAroundADoorway) {
    const auto before = level();
    // A wall with a doorway: the floor still runs through below it.
    document.getGrid()->origin = {4, 0, 0};
    // The opening covers only part of the end wall, and the rest of the mesh hangs together around
    // it. So the room is not divided and holds the portals of both sides of the exit itself.
    EXPECT_EQ(cut({{4, 0, 0.5}, {4, 0, 1.5}, {4, 1, 1.5}, {4, 1, 0.5}}), nullptr);
    EXPECT_EQ(rooms().size(), 1u);
    EXPECT_EQ(childrenOf<KV_LevelEntityPortal>(room).size(), 2u);
    EXPECT_STREQ(cut({{4, 0, 0.7}, {4, 0, 1.2}, {4, 0.5, 1.2}, {4, 0.5, 0.7}}),
                 "Cannot create an exit edge within or touching another exit! (2)");
    // One undo is enough to get back to the start, which also shows that the refused exit inside
    // the doorway left no step of its own on the stack.
    document.getUndoStack()->popLast()->undo();
    EXPECT_TRUE(level() == before);
    document.getGrid()->origin = {2, 0, 0};
    // The outline reaches to z = 3 while the room ends at z = 2, so part of its border has no wall
    // to lie on.
    EXPECT_STREQ(cut({{2, 0, 0}, {2, 0, 3}, {2, 2, 3}, {2, 2, 0}}),
                 "You have modeled a dangling exit. Aborting...");
    EXPECT_TRUE(level() == before);
}

// Also around others, such as a crate in a hollow one.
TEST_F(ExitCutTest, WhatHangsInTheAirStaysInItsRoom) {
    // addRoom() makes faces that look inwards. Flipped, they form a solid crate that is seen from
    // outside; left as they are, they enclose a hollow.
    const auto addBlock = [&](const Vector& a, const Vector& b, bool isHollow = false) {
        for (KV_Polygon* face : addRoom(*room, a, b))
            if (!isHollow) face->flip(true);
    };
    for (const double x : {0.5, 2.5}) {
        addBlock({x, 0.5, 0.5}, {x + 1, 1.5, 1.5});
        addBlock({x + 0.2, 0.7, 0.7}, {x + 0.8, 1.3, 1.3}, true);
    }
    // A further small block on the left only, so that the halves have different counts and a swap
    // of their contents would be noticed.
    addBlock({0.1, 0.1, 0.1}, {0.2, 0.2, 0.2});
    room->invalidateObject(true);
    for (const bool cameraSide : {false, true}) {
        ASSERT_EQ(cut({{2, 0, 0}, {2, 0, 2}, {2, 2, 2}, {2, 2, 0}}, cameraSide), nullptr);
        ASSERT_EQ(rooms().size(), 2u);
        for (KV_LevelEntityMesh* half : rooms()) {
            const bool isLeft = half->getBBoxMin().x < 1;
            // Six faces bound each half: floor, ceiling, two side walls, the end wall and the
            // exit. The crate and its hollow add 12, and the small block another 6 on the left.
            // None of these touches a wall, so they have to be assigned by where they lie.
            EXPECT_EQ(half->m_polygons.count(), 6 + 12 + (isLeft ? 6 : 0));
            EXPECT_EQ(half->getBBoxMin().x, isLeft ? 0 : 2);
            EXPECT_EQ(half->getBBoxMax().x, isLeft ? 2 : 4);
        }
        document.getUndoStack()->popLast()->undo();
    }
}

// A shelf around a corner has its middle behind the wall, and a carpet lies in the floor.
TEST_F(ExitCutTest, WhatLiesAgainstAWallStaysInItsRoom) {
    room = static_cast<KV_LevelEntityMesh*>(document.accessLevel()->getNewMesh());
    addHall(*room, {{0, 0, 0}, {0, 0, 4}, {1, 0, 4}, {1, 0, 1}, {4, 0, 1}, {4, 0, 0}});
    // The average of the shelf's corners is about x = 1.3 and z = 1.63, which is outside the
    // L-shaped hall. A decision by that point alone would fail, while the shelf as a whole ends at
    // x = 2.9, before the cut at 3.
    room->addFace({{0.1, 1, 0.1}, {0.1, 1, 3.9}, {0.9, 1, 3.9}, {0.9, 1, 0.9}, {2.9, 1, 0.9}, {2.9, 1, 0.1}});
    // Each side of the cut gets a carpet, a single face in the plane of the floor, and a crate
    // that stands on the floor.
    for (const double x : {2.2, 3.2}) {
        room->addFace({{x, 0, 0.1}, {x, 0, 0.2}, {x + 0.6, 0, 0.2}, {x + 0.6, 0, 0.1}});
        for (KV_Polygon* face : addRoom(*room, {x, 0, 0.4}, {x + 0.6, 0.5, 0.8})) face->flip(true);
    }
    room->invalidateObject(true);
    KV_PolygonValidator::instance()->enumeratePolygons(document.getDocument(), nullptr);
    const auto before = level();
    document.getGrid()->origin.x = 3;
    for (const bool cameraSide : {false, true}) {
        ASSERT_EQ(cut({{3, 0, 0}, {3, 0, 1}, {3, 3, 1}, {3, 3, 0}}, cameraSide), nullptr);
        ASSERT_EQ(rooms().size(), 3u);
        for (KV_LevelEntityMesh* part : rooms()) {
            // The fixture's own room is still in the level; being only 2 high, it is passed over
            // here.
            if (part->getBBoxMax().y < 3) continue;
            const bool isCorner = part->getBBoxMin().x < 1;
            // The corner piece has 8 bounding faces, namely floor, ceiling, five walls and the
            // exit, and holds the shelf, a carpet and the 6 faces of a crate. The other piece has
            // 6 and holds 7, as the shelf does not reach it.
            EXPECT_EQ(part->m_polygons.count(), isCorner ? 8 + 8 : 6 + 7) << cameraSide;
            EXPECT_EQ(part->getBBoxMax().x, isCorner ? 3 : 4) << cameraSide;
        }
        document.getUndoStack()->popLast()->undo();
        EXPECT_TRUE(level() == before);
    }
}

} // namespace
