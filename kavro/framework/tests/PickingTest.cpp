/*
 * Tests what the editor finds under the mouse. A test arranges the camera and the level, has the
 * picture drawn, moves the mouse to where a point of the level appears, and compares the name of
 * the active entity and sometimes the active polygon. Filter, editing mode and window size outlast
 * a single step, so tests that change them put them back at the end.
 */
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/geometry/Polygon.h"

class PickingTest : public EditorTest {
protected:
    // The detour over the corner makes the second move a real one even when the same point is
    // asked for twice in a row, as happens below after the filter has changed. Gives an empty
    // string when nothing is active.
    static std::string pickedAt(const M_Vector3d& point) {
        gui::move(view(), {5, 5});
        gui::move(view(), placeOf(point));
        const KV_LevelEntity* const entity = document()->getActiveEntity();
        return entity ? std::string(entity->generateQualifiedName().c_str()) : "";
    }
};

TEST_F(PickingTest, TheNearestThingUnderTheMouseIsPicked) {
    (void)picture();
    const struct {
        M_Vector3d place;
        const char* name;
    } cases[] = {{{0, 2.95, -4}, "::Hall::Lamp"},
                 {{2, 0.3, -2}, "::Hall::guard1"},
                 {{0, 1, 0}, "::Hall::DoorTrigger"}, // before the exit and the door behind it
                 {{-1.6, 2.7, 0}, "::Hall"}};
    // The wall of the hall has to stay the last case, because the checks that follow look at the
    // polygon and vertex which it leaves active. It lies in the plane z = 0, so its normal points
    // along z.
    for (const auto& test : cases) EXPECT_EQ(pickedAt(test.place), test.name);
    ASSERT_NE(document()->getActivePolygon(), nullptr);
    EXPECT_EQ(std::abs(document()->getActivePolygon()->m_normal.z), 1);
    EXPECT_NEAR(document()->getActiveVertex()->z, 0, 1e-6);

    M_Vector3d min, max;
    KV_RenderingContext::getBounds(document()->accessLevel()->mapNameToObject("::Hall::guard1"), min, max);
    EXPECT_EQ((min + max) / 2, M_Vector3d(2, 0, -2)) << "markers have their boxes around them";

    // What the filter hides is not in the way.
    MFC_DisplayFilterDlg::instance().toggle(&KV_DisplayFilter::Triggers);
    EXPECT_EQ(pickedAt({0, 1, 0}), "::Hall");
    // With the trigger hidden, the same point now reaches the exit behind it, which is a polygon
    // of the hall itself.
    EXPECT_TRUE(document()->getActivePolygon()->isExitPolygon());
    MFC_DisplayFilterDlg::instance().toggle(&KV_DisplayFilter::Triggers);

    // Nor are triggers, for whoever works on faces.
    gui::key(view(), Qt::Key_F4);
    EXPECT_EQ(pickedAt({0, 1, 0}), "::Hall");
    gui::key(view(), Qt::Key_F3);
}

TEST_F(PickingTest, ABoxOfLightIsPickedFromOutside) {
    auto* const box =
        document()->accessLevel()->addNew<KV_LevelEntityVolLightingBox>(KV_TYPE_VOL_LIGHTING_BOX, "Air");
    box->setSize({4, 1, 1});
    box->setPosition({0, 1.5, -2});
    document()->accessCamera()->setPosition(0, 1.5, -6);
    document()->accessCamera()->setAngles(0, 0, 0);
    (void)picture();
    EXPECT_EQ(pickedAt({1.8, 1.5, -2.5}), "::Hall") << "while one builds";
    gui::key(view(), Qt::Key_F5);
    // The camera looks from z = -6, and the point lies at z = -2.5, half the depth of the box in
    // front of its place. The box is thus hit from outside.
    EXPECT_EQ(pickedAt({1.7, 1.5, -2.5}), "::Air");
    // Now the camera stands in the box, as 1.6 is less than half its width of 4, and the box must
    // not catch what is seen from within.
    document()->accessCamera()->setPosition(1.6, 1.5, -2);
    (void)picture();
    EXPECT_EQ(pickedAt({1.6, 1.6, 0}), "::Hall");
    gui::key(view(), Qt::Key_F3);
}

TEST_F(PickingTest, WhatIsSeenThroughABoxOfLightIsPicked) {
    auto* const box =
        document()->accessLevel()->addNew<KV_LevelEntityVolLightingBox>(KV_TYPE_VOL_LIGHTING_BOX, "Air");
    const M_Vector3d lamp = document()->getLevel()->mapNameToObject("::Hall::Lamp")->getWorldPosition();
    box->setSize({3, 1, 1});
    document()->accessCamera()->setPosition(lamp + M_Vector3d(0, -0.8, -4));
    document()->accessCamera()->setAngles(0, 0, 0);
    gui::key(view(), Qt::Key_F5);
    for (const double before : {0.0, 2.0}) { // the lamp stands in it, or behind it
        // Dividing by 5 keeps the box on the line of sight. The camera is 0.8 below and 4 before
        // the lamp, so a box 2 before it has to be 0.4 below, halfway between them.
        box->setPosition(lamp - M_Vector3d(0, before / 5, before));
        (void)picture();
        EXPECT_EQ(pickedAt(lamp), "::Hall::Lamp");
        // One unit to the side is still within the box, whose half width is 1.5, but beside the
        // lamp.
        EXPECT_EQ(pickedAt(box->getPosition() + M_Vector3d(1, 0, 0)), "::Air");
    }
    auto* const next =
        document()->accessLevel()->addNew<KV_LevelEntityVolLightingBox>(KV_TYPE_VOL_LIGHTING_BOX, "Next");
    // With equal sizes only the distance can decide. The camera looks along z, so 0.5 puts the new
    // box behind the old one and -0.5 in front of it.
    next->setSize(box->getSize());
    for (const double behind : {0.5, -0.5}) { // of equal ones the nearer
        next->setPosition(box->getPosition() + M_Vector3d(0, 0, behind));
        (void)picture();
        EXPECT_EQ(pickedAt(box->getPosition() + M_Vector3d(1, 0, 0)), behind > 0 ? "::Air" : "::Next");
    }
    gui::key(view(), Qt::Key_F3);
}

// The picture has 2560 by 1600 pixels at most, and is stretched beyond.
TEST_F(PickingTest, TheMouseIsExactInLargeViews) {
    CRect before;
    frame().GetWindowRect(&before);
    frame().MoveWindow(0, 0, 3000, 2500);
    gui::settle();
    (void)picture();
    // Makes sure that the view really has grown, since in a small one the test would prove
    // nothing.
    EXPECT_GT(document()->getRenderingContext()->getArea().cx, 2000);
    EXPECT_EQ(pickedAt({0, 2.95, -4}), "::Hall::Lamp");
    frame().MoveWindow(before);
}

TEST_F(PickingTest, AClosedPrefabIsOneThing) {
    KV_KavroLevel* const level = document()->accessLevel();
    auto* const prefab = static_cast<KV_LevelEntityPrefab*>(
        KV_EntityFactory::instance()->createEntity(KV_TYPE_PREFAB, document()->getDocument()));
    level->add(prefab, false);
    auto* const lamp = const_cast<KV_LevelEntity*>(level->mapNameToObject("::Hall::Lamp"));
    lamp->getParent()->remove(lamp);
    prefab->createPrefabContent()->add(lamp, true);
    // Asked for after the move, because the qualified name depends on where the lamp hangs in the
    // level.
    const std::string inside = lamp->generateQualifiedName().c_str();
    (void)picture();
    EXPECT_EQ(pickedAt({0, 2.95, -4}), inside);
    EXPECT_NE(document()->getActivePolygon(), nullptr);
    prefab->setEditable(false);
    EXPECT_EQ(pickedAt({0.1, 2.95, -4}), prefab->generateQualifiedName().c_str());
    EXPECT_EQ(document()->getActivePolygon(), nullptr);
    // The prefab is picked as a whole, so no polygon is active, yet the one that was hit is still
    // known as the secondary.
    EXPECT_NE(document()->getActiveSecondaryPolygon(), nullptr);
}
