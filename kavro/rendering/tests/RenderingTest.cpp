/*
 * Draws levels in the editor's view and judges the pictures by the colours of single pixels or by
 * counts of them. A test sets the camera, the rendering mode, a filter or the scene, takes a
 * picture, and looks up world points in it through placeOf(). That projection is given only the
 * point, so picture, camera and window size must belong together, and the tests draw once after a
 * move of the camera before they ask for places. Comparisons set a picture from before a change
 * against one from after it. The display filter, output window and profiling overlay are reached
 * through instance() and outlive a single test, which is why switches are put back at the end.
 */
#include "bedrock/MemoryFile.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/rendering/Grid.h"
#include "kavro/rendering/Overlays.h"
#include "samples/levels/Levels.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/materials/Material.h"
#include "scenedoc/materials/MaterialsCategory.h"
#include "scenedoc/materials/Texture.h"

#include <gmock/gmock.h>

#include <QClipboard>
#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>

class RenderingTest : public EditorTest {
protected:
    // The lookup gives a const object, while the tests move and repaint what they find, hence the
    // const_cast. An object of another kind comes back as null, and the callers use the result
    // without a check, so the path has to name a mesh.
    static KV_LevelEntityMesh* mesh(const char* path) {
        return dynamic_cast<KV_LevelEntityMesh*>(
            const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path)));
    }
    // The colour that the view shows at a place in the world.
    static QColor colourAt(const QImage& image, const M_Vector3d& point) {
        // The image must come from the camera and the window size that are set now. A place
        // outside of the image gives an invalid colour.
        return image.pixelColor(toQt(placeOf(point)));
    }
    // Angles are in radians. A positive pitch looks down, so 1.57 is straight down, and a yaw of 0
    // looks along positive z. The roll stays 0.
    static void look(const M_Vector3d& from, float pitch, float yaw) {
        document()->accessCamera()->setPosition(from);
        document()->accessCamera()->setAngles(pitch, yaw, 0);
    }
};

TEST_F(RenderingTest, TheLevelShowsWithoutAnyInput) {
    QTest::qWait(600); // the first frame only makes what the others need
    const QImage image = gui::picture(view(), "inside");
    const QColor brick = colourAt(image, {-1.6, 2.6, 0}), floor = colourAt(image, {-1.3, 0, -3.3});
    // Brick is clearly red, while the floor has about as much red as blue. An empty picture of one
    // grey, black or white fails here, as its red and blue are equal.
    EXPECT_GT(brick.red(), brick.blue() + 30);
    EXPECT_LT(std::abs(floor.red() - floor.blue()), 30);
}

// A field of view means the same in all of them: a picture of four to three is seen whole.
TEST_F(RenderingTest, ThePictureFillsViewsOfEveryForm) {
    look({0, 1.5, -6}, 0, 0);
    KV_RenderingContext& context = *document()->getRenderingContext();
    // Half the angle, from degrees to radians: 90 degrees become 90 * pi / 360 = pi / 4, whose
    // tangent is 1.
    const double slope = std::tan(document()->getPreferences()->getFOV() * std::numbers::pi / 360);
    // How far something goes across and down.
    const auto extent = [](const QImage& image, auto&& isPart) {
        // Starts as a null rectangle, which takes no part in a union. The result is therefore the
        // box around the matching pixels, or 0 by 0 if there are none.
        QRect found;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x)
                if (isPart(x, y)) found |= QRect(x, y, 1, 1);
        return found.size();
    };
    for (const CSize size : {CSize(800, 600), CSize(1300, 500), CSize(500, 900), CSize(2700, 1500)}) {
        SCOPED_TRACE(testing::Message() << size.cx << " x " << size.cy);
        // This sizes the whole frame, not the view in it, so the picture is measured against the
        // context's own area further down.
        frame().MoveWindow(0, 0, size.cx, size.cy);
        gui::settle();
        (void)picture();
        const QImage image = picture("view " + std::to_string(size.cx));
        EXPECT_EQ(image.size(), QSize(context.getArea().cx, context.getArea().cy));
        // Both points lie close to the right edge, one at the top and one at the bottom. Black
        // there would mean that the drawing stops short of the view.
        for (const QPoint corner :
             {QPoint(image.width() - 2, 5), QPoint(image.width() - 2, image.height() - 3)})
            EXPECT_NE(image.pixelColor(corner), QColor(Qt::black));

        // Pixels for one metre at a distance of four. The tighter direction decides: with a slope
        // of 1, 800 by 600 gives min(400, 300 / 0.75) / 4 = 100, while 1300 by 500 gives min(650,
        // 333) / 4, about 83, so there the height sets the scale.
        const double metre = std::min(image.width() / 2 / slope, image.height() / 2 / (slope * 0.75)) / 4;
        const CPoint place = placeOf({1, 2, -2}); // four metres away
        // Seen from the camera at (0, 1.5, -6), the point is 1 to the right, 0.5 up and 4 ahead.
        // Pixels count downwards, so half a metre up is subtracted.
        EXPECT_NEAR(place.x, image.width() / 2 + metre, 1.5);
        EXPECT_NEAR(place.y, image.height() / 2 - metre / 2, 1.5);
        gui::move(view(), place);
        // The way back: the ray under that pixel must run along the same offset (1, 0.5, 4).
        EXPECT_LT((document()->getGrid()->getMouseRay() - M_Vector3d(1, 0.5, 4).normalize()).length(), 0.006);

        // The axes at the corner, which look along those of the world, and the icon at a wall.
        const auto axis = [&](const QColor& colour) {
            // Only the lower left corner is searched, and only for the exact colour, so that
            // nothing else in the room counts as an axis.
            return extent(image, [&](int x, int y) {
                return x < image.width() / 4 && y > image.height() * 3 / 4 &&
                       image.pixelColor(x, y) == colour;
            });
        };
        // Red runs across and green upwards. They come out equally long only if the picture isn't
        // stretched in one direction.
        EXPECT_NEAR(axis(Qt::red).width(), axis(Qt::green).height(), 2);
        context.setMeasuredPoint(mesh("::Hall"), {0.5, 2, 0});
        const QImage marked = picture("mark " + std::to_string(size.cx));
        const CPoint mark = placeOf({0.5, 2, 0});
        // The icon is whatever differs between the pictures with and without the mark. Only its
        // lower half is counted, from the marked point down, which is why its width is expected to
        // be twice the height found: 12 rows go with about 24 columns.
        const QSize icon = extent(image, [&](int x, int y) {
            return y >= mark.y && image.pixel(x, y) != marked.pixel(x, y); // its text stands above
        });
        EXPECT_GT(icon.height(), 10);
        EXPECT_NEAR(icon.width(), icon.height() * 2, 4);
        // Takes the mark away again, so that the plain picture of the next size has none.
        context.setMeasuredPoint(nullptr, {});
    }
}

TEST_F(RenderingTest, HiddenRoomsStayHidden) {
    look({0, 20, 0}, 1.57f, 0); // outside, above both rooms
    MFC_DisplayFilterDlg& filter = MFC_DisplayFilterDlg::instance();
    const KV_RoomTracker& rooms = document()->getRenderingContext()->accessRooms();
    (void)picture("above");
    EXPECT_FALSE(rooms.isHidden(mesh("::Store")));
    look({0, 2, -3}, 0, 0);
    (void)picture();
    // The filter outlives this test, so its old count is kept and put back at the end. The checks
    // in between are EXPECT, not ASSERT, so that a failure still reaches that line.
    const int before = filter.roomsCount();
    filter.accessFilter().RoomsCount = 0;
    document()->notifyDocObservers(nullptr);
    for (int i = 0; i < 10; ++i) (void)picture();
    EXPECT_TRUE(rooms.isHidden(mesh("::Store")));
    EXPECT_FALSE(rooms.isHidden(mesh("::Hall")));
    auto* const store = mesh("::Store");
    const M_Vector3d corner = store->getBBoxMin();
    // The store is selected and moved while it is hidden. Its bounds must follow although the room
    // itself isn't drawn.
    document()->accessSelection()->add(store);
    gui::key(view(), Qt::Key_F5);
    store->setPosition(store->getPosition() + M_Vector3d(0, 1, 0));
    store->handleOwnHierarchy();
    (void)picture();
    EXPECT_NEAR(store->getBBoxMin().y, corner.y + 1, 1e-6) << "where its outline is";
    filter.accessFilter().RoomsCount = before;
    document()->notifyDocObservers(nullptr);
    (void)picture();
    EXPECT_FALSE(rooms.isHidden(mesh("::Store")));
}

TEST_F(RenderingTest, TheRoomAroundTheCameraIsFound) {
    // The rooms are built in a document of their own and go through a file, so that the editor
    // gets them by open() like any other level.
    KV_Document level;
    level.createKavroLevelEntities();
    buildRooms(level, 9); // of 6 by 6 metres, in rows of three
    file = folder / "nine.lv2";
    R_MemoryFile stream(0x80000, file.c_str());
    level.save(stream);
    stream.destruct();
    open(file);
    // Column 15 / 6 = 2 and row 9 / 6 = 1, both rounded down, make room 1 * 3 + 2 = 5. By the same
    // count (3, 3) further down is room 0.
    look({15, 2, 9}, 0, 0);
    (void)picture();
    const KV_RoomTracker& rooms = document()->getRenderingContext()->accessRooms();
    EXPECT_TRUE(rooms.isInsideCurrentRoom());
    EXPECT_EQ(rooms.getCurrentRoom(), mesh("::Room5"));
    look({3, 2, 3}, 0, 0);
    (void)picture();
    EXPECT_EQ(rooms.getCurrentRoom(), mesh("::Room0"));
    // The rooms end at x = 18, so this is outside of them all. The tracker then keeps its last
    // room, and only isInsideCurrentRoom() tells that the camera has left it.
    look({100, 2, 3}, 0, 0);
    (void)picture();
    EXPECT_EQ(rooms.getCurrentRoom(), mesh("::Room0")) << "the last one, from outside";
    EXPECT_FALSE(rooms.isInsideCurrentRoom());
}

TEST_F(RenderingTest, LightmapsDarkenCorners) {
    const auto brightness = [&](e_RenderingMode mode, const M_Vector3d& at) {
        document()->setRenderingMode(mode);
        return colourAt(picture(), at).lightness();
    };
    // Two points of the same wall, one above the other, so that texture and direction are alike
    // and the lightmap makes the difference.
    const M_Vector3d lit(-1.6, 2.9, 0), dark(-1.6, 0.3, 0);
    const int contrast = brightness(RM_LIGHTMAP_ONLY, lit) - brightness(RM_LIGHTMAP_ONLY, dark);
    // Either point may be the brighter one; what counts is that the lightmap isn't even.
    EXPECT_GT(std::abs(contrast), 5);
    // With the lightmap laid over it, the same point must look different from the bare texture, or
    // the combined mode would be ignoring the light.
    EXPECT_NE(brightness(RM_DIFFUSE_LIGHTMAP, dark), brightness(RM_DIFFUSE_ONLY, dark));
    (void)picture("lightmaps");
}

// Until the room is lit anew.
TEST_F(RenderingTest, WallsThatHaveGrownKeepTheirLight) {
    KV_LevelEntityMesh* const hall = mesh("::Hall");
    // The faces of a room point inwards, so the ceiling is the one whose normal points down.
    const auto ceiling =
        std::ranges::find_if(hall->m_polygons, [](const KV_Polygon& p) { return p.m_normal.y < -0.9; });
    look({0, 2, -7.5}, -0.35f, 0);
    document()->setRenderingMode(RM_LIGHTMAP_ONLY);
    const QImage before = picture("before growing");
    for (const double metres : {1, 4}) { // the latter makes it more than twice as high
        // A negative distance goes against the normal, here upwards. The steps add up: the room is
        // 3 metres high, then 3 + 1 = 4, then 4 + 4 = 8, which are the two values of top.
        ASSERT_TRUE(hall->movePolygonPlaneWorker(&*ceiling, -metres, 0.1, false, {}, {}));
        const QImage image = picture("grown");
        const double top = metres == 1 ? 4 : 8;
        for (const double height : {1.0, 2.5, 3.2, top - 0.4, top - 0.05}) {
            const M_Vector3d place(-1.6, height, 0);
            // The old wall ended at 3 metres, so the new part above is compared with the light
            // just below the old ceiling. A point at 7.6 must look like the one at 2.8.
            const QColor was = colourAt(before, {-1.6, std::min(height, 2.8), 0});
            EXPECT_NEAR(colourAt(image, place).lightness(), was.lightness(), 3) << height << " of " << top;
        }
    }
}

// It leaves no depth, so the floor must be there already, however near the water is.
TEST_F(RenderingTest, SolidWaterLiesOnTheFloor) {
    KV_Material* const water = document()->accessMaterials()->addCategory("Water")->add();
    RoomBuilder builder(*document()->getDocument());
    // The water wears bricks so that it can be told from the floor, whose red and blue are nearly
    // equal. Were the floor drawn over it, the red would be gone.
    water->setDiffuseTextures(builder.bricks->getDiffuseTextures());
    builder.addBox(*mesh("::Hall"), "Pool", {-1, 0, -5}, {1, 0.2, -3}, water);
    look({0, 2, -5.5}, 0.8f, 0);
    document()->setRenderingMode(RM_DIFFUSE_ONLY);
    const QColor colour = colourAt(picture("water"), {0.1, 0.2, -4});
    EXPECT_GT(colour.red(), colour.blue() + 20);
}

TEST_F(RenderingTest, ImportedMeshesShowTheirLightWhereWallsDo) {
    look({0, 1.5, -6}, 0, 0);
    auto* const board = document()->accessLevel()->addNew<KV_LevelEntityTriMesh>(KV_TYPE_TRI_MESH, "Board");
    const M_Vector3d corners[] = {{-1, 0.5, -3}, {-1, 2.5, -3}, {1, 2.5, -3}, {1, 0.5, -3}},
                     middle(0, 1.5, -3);
    for (const M_Vector3d& corner : corners) {
        board->accessVertices().emplace_back().m_position = corner;
        board->accessVertices().back().m_normal = {0, 0, -1};
    }
    // Two triangles make the square: the first gets corners 1 and 2, the second corners 2 and 3.
    // Both count on index 0, which isn't set here, for the corner they share.
    for (const int last : {2, 3}) {
        KV_TMTriangle& half = board->accessTriangles().emplace_back();
        half.setParent(board);
        half.m_vertices[1] = last - 1;
        half.m_vertices[2] = last;
        half.setMaterial(mesh("::Hall")->m_polygons[0].getMaterial());
    }
    KV_LightmapPool& pool = *document()->getDocument()->accessLightmapPool();
    KV_Lightmap& dark = *pool.allocateNew(pool.getNextFreeID());
    dark.setValidLightmap(GI::ImageF(4, 4));
    dark.incrementRefCount();
    board->setLightmapID(dark.getID());
    // Only the pivot goes 99 metres away. The board is still looked for at its old middle, so it
    // has to be drawn by its corners and not by its pivot.
    board->changeSpaceExplicit({M_Matrix3d(), {0, 0, 99}}); // as modellers leave their pivots
    board->invalidateObject(true);

    const auto brightness = [&](e_RenderingMode mode) {
        document()->setRenderingMode(mode);
        return colourAt(picture("board" + std::to_string(mode)), middle).lightness();
    };
    document()->setRenderingMode(RM_LIGHT_LAYER_ONLY);
    // In the second round the plain mode follows one with lightmaps, which shows that switching
    // back works too.
    for (int i = 0; i < 2; ++i) {
        // The texture alone is bright. As soon as the dark lightmap takes part, the same point
        // must be nearly black.
        EXPECT_GT(brightness(RM_DIFFUSE_ONLY), 60);
        EXPECT_LT(brightness(RM_DIFFUSE_LIGHTMAP), 20);
        EXPECT_LT(brightness(RM_LIGHTMAP_ONLY), 20);
    }

    // An empty one, as some files have it, must not end all drawing.
    dark.setValidLightmap({});
    KV_LevelEntityMesh* const hall = mesh("::Hall");
    // A wall of the room gets the empty lightmap as well, so that both kinds of geometry meet it.
    hall->m_polygons.front().m_lightmapMapping.setValidLightmapID(dark.getID());
    hall->invalidateObject(true);
    board->invalidateObject(true);
    // With nothing in the lightmap the board is no longer dark, and a wall of the room still shows
    // as well.
    EXPECT_GT(brightness(RM_DIFFUSE_LIGHTMAP), 60);
    EXPECT_GT(colourAt(picture(), {-1.6, 2.6, 0}).lightness(), 60);
}

// Who flies looks at the level, not at what the mouse happens to be over.
TEST_F(RenderingTest, TheFlightOfTheCameraLeavesOutBoxesAndMarks) {
    const M_Vector3d wall(-1.6, 2.7, 0);
    const auto greenPixels = [](const QImage& image) {
        int count = 0;
        for (int y = 0; y < image.height(); ++y)
            for (int x = 0; x < image.width(); ++x) count += image.pixelColor(x, y) == QColor(0, 255, 0);
        return count;
    };
    gui::key(view(), Qt::Key_F5);
    (void)picture();
    // The mouse rests on the wall, whose mark makes this point white. Without that, there would be
    // nothing for the flight to leave out.
    gui::move(view(), placeOf(wall));
    const QImage before = picture("boxes");
    EXPECT_EQ(colourAt(before, wall), QColor(Qt::white));
    // The camera flies as long as the key is down, so the picture has to be taken before the
    // release.
    QTest::keyPress(view().widget(), Qt::Key_Space);
    const QImage flight = picture("flight");
    EXPECT_NE(colourAt(flight, wall), QColor(Qt::white));
    EXPECT_GT(greenPixels(before), greenPixels(flight) + 500) << "the box around the room";
    QTest::keyRelease(view().widget(), Qt::Key_Space);
    // After the flight the boxes are back to the pixel, so nothing of it stays behind.
    EXPECT_EQ(greenPixels(picture()), greenPixels(before));
    gui::key(view(), Qt::Key_F3);
}

// A picture that the device refuses must not end all drawing.
TEST_F(RenderingTest, ASurfaceWithoutAUsablePictureShowsTheChecker) {
    const std::string odd = folder / "odd.tga";
    // Neither 5 nor 3 is a power of two.
    G_Image(5, 3).save(odd.c_str());
    KV_Material* const material = document()->accessMaterials()->addCategory("Odd")->add();
    material->setDiffuseTextures(std::vector<CString>{odd.c_str()});
    KV_LevelEntityMesh* const hall = mesh("::Hall");
    for (KV_Polygon& wall : hall->m_polygons)
        if (!wall.isExitPolygon()) wall.setMaterial(material);
    hall->invalidateObject(true);

    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    // Old rows have to go, since the errors are counted below.
    output.clear();
    for (int i = 0; i < 3; ++i) (void)picture("checker");
    const QColor wall = colourAt(picture(), {-1.6, 2.6, 0});
    // The checker has two greys, 64 and 128. Where a pixel blends them, a colourless value from 61
    // to 131 passes too.
    EXPECT_TRUE(wall == QColor(64, 64, 64) || wall == QColor(128, 128, 128) ||
                (wall.saturation() == 0 && wall.red() > 60 && wall.red() < 132));
    EXPECT_TRUE(document()->getRenderingContext()->isEnabled());
    output.copyToClipboard(true);
    const QString rows = QApplication::clipboard()->text();
    // Several pictures have been drawn by now, yet the fault may be reported once only, not with
    // each frame.
    EXPECT_EQ(rows.count("ERROR"), 1);
    EXPECT_TRUE(rows.contains("odd.tga"));

    G_Image mended(4, 4);
    std::fill_n(mended.getPixels(), 16, G_Color(200, 0, 0));
    mended.save(odd.c_str());
    // The file has changed under the same path, so the texture is added again and the mapping
    // renewed before the red can show.
    document()->accessTextures()->add(odd.c_str(), true);
    document()->accessLevel()->invalidateMapping();
    EXPECT_GT(colourAt(picture("mended"), {-1.6, 2.6, 0}).saturation(), 100);

    // The type is spelled out because setDiffuseTextures() also takes a list of file names, and
    // bare braces wouldn't say which is meant.
    material->setDiffuseTextures(std::vector<KV_Texture*>());
    document()->accessLevel()->invalidateMapping();
    // The brighter grey of the checker is 128, so 140 lets the checker pass but not a white wall.
    EXPECT_LT(colourAt(picture(), {-1.6, 2.6, 0}).lightness(), 140) << "not white";
}

TEST_F(RenderingTest, SurfacesShowHowTheyAreLit) {
    KV_LevelEntityMesh* const hall = mesh("::Hall");
    const M_Vector3d corner(-2, 0.5, -2);
    RoomBuilder(*document()->getDocument())
        .addBox(*hall, "New", corner, corner + M_Vector3d(1.5, 1.5, 0.5), hall->m_polygons[0].getMaterial());
    // How much the brightness changes along a line on the box, which nobody has lit.
    const auto contrast = [&](e_RenderingMode mode, const M_Vector3d& from, const M_Vector3d& way) {
        document()->setRenderingMode(mode);
        const QImage image = picture("unlit" + std::to_string(mode));
        int least = 255, most = 0;
        // About 25 samples along the line. The spread between the darkest and the brightest is the
        // result.
        for (double at = 0; at < 1; at += 0.04) {
            const int lightness = colourAt(image, corner + from + way * at).lightness();
            least = std::min(least, lightness);
            most = std::max(most, lightness);
        }
        return most - least;
    };
    // Offsets from the corner of the box. The front lies at z = 0, facing the camera, and the top
    // at y = 1.5. Both lines stay a little inside the edges.
    const M_Vector3d front(0.1, 0.7, 0), across(1.3, 0, 0), top(0.1, 1.5, 0.05), back(0, 0, 0.4);
    look({-1.2, 2.7, -3}, 0.8f, 0);
    (void)picture();
    for (const M_Vector3d& way : {across, back}) EXPECT_GT(contrast(RM_LIGHTMAP_ONLY, top, way), 40);
    look({-1.2, 1.2, -4.5}, 0, 0);
    EXPECT_GT(contrast(RM_LIGHTMAP_ONLY, front, across), 40);
    // The texture has a contrast of its own, so the shading must add at least 20 to that.
    EXPECT_GT(contrast(RM_DIFFUSE_LIGHTMAP, front, across), contrast(RM_DIFFUSE_ONLY, front, across) + 20);

    MFC_DisplayFilterDlg& filter = MFC_DisplayFilterDlg::instance();
    document()->setRenderingMode(RM_LIGHTMAP_ONLY);
    const M_Vector3d wall(0.6, 2.7, 0);
    EXPECT_LT(colourAt(picture(), wall).saturation(), 100);
    filter.accessFilter().LightmapDensity = true;
    // The walls take up the changed filter once their mapping is renewed.
    document()->accessLevel()->invalidateMapping();
    const QColor density = colourAt(picture("density"), wall);
    EXPECT_GT(density.saturation(), 150) << "a row of the spectrum";
    EXPECT_GT(density.value(), 150);
    filter.accessFilter().LightmapDensity = false;
}

// The lamp is a box itself, whose faces lie in those of the box around it.
TEST_F(RenderingTest, WhatIsSelectedIsTintedEvenly) {
    gui::key(view(), Qt::Key_F5);
    KV_LevelEntityMesh* const lamp = mesh("::Hall::Lamp");
    const M_Vector3d low = lamp->getBBoxMin(), size = lamp->getBBoxMax() - low;
    for (const M_Vector3d& eye :
         {M_Vector3d(0.3, 2, -4.5), M_Vector3d(-2, 1, -6), M_Vector3d(2.5, 1.5, -7)}) {
        const M_Vector3d way = low + size / 2 - eye;
        // The yaw turns from z towards x. The pitch is negated because looking down is positive: a
        // lamp above the eye gives a positive way.y and so a negative pitch.
        look(eye, float(-std::atan2(way.y, std::hypot(way.x, way.z))), float(std::atan2(way.x, way.z)));
        document()->accessSelection()->clear();
        (void)picture();
        const QImage before = picture();
        document()->accessSelection()->add(lamp);
        const QImage image = picture("selected");
        // Nine by nine points on the underside of the lamp. Faces in one plane can fight over the
        // depth and leave patches without a tint, which an average would hide, so every point is
        // checked.
        for (double x = 0.1; x < 0.95; x += 0.1)
            for (double z = 0.1; z < 0.95; z += 0.1) {
                const M_Vector3d at = low + M_Vector3d(x * size.x, 0, z * size.z);
                const int green = colourAt(before, at).green();
                // A bright point can't gain the full 40: a green of 230 need only reach 255.
                ASSERT_GE(colourAt(image, at).green(), std::min(green + 40, 255)) << x << " " << z;
            }
    }
    document()->accessSelection()->clear();
    gui::key(view(), Qt::Key_F3);
}

TEST_F(RenderingTest, ARedFrameWarnsWhoChangesKeyframes) {
    const QImage before = picture();
    frame().toggleAnimate();
    const QImage image = picture("animate");
    const CSize area = document()->getRenderingContext()->getArea();
    // One point just inside each edge: left, right, top and bottom.
    for (const QPoint at : {QPoint(1, area.cy / 2), QPoint(area.cx - 2, area.cy / 2), QPoint(area.cx / 2, 1),
                            QPoint(area.cx / 2, area.cy - 2)})
        EXPECT_EQ(image.pixelColor(at), QColor(255, 0, 0)) << at.x() << " " << at.y();
    frame().toggleAnimate();
    EXPECT_EQ(picture(), before);
}

TEST_F(RenderingTest, TheEndsOfThePreferencesCanBeDrawn) {
    look({0, 1.7, -6}, 0, 0);
    (void)picture();
    const M_Vector3d guard =
        document()->accessLevel()->mapNameToObject("::Hall::guard1")->getWorldPosition() +
        M_Vector3d(0, 0.2, 0);
    const QColor before = colourAt(picture(), guard);
    KV_DocumentPreferences& preferences = *document()->accessPreferences();
    // Sets the distance to 0 and keeps the old one. In a plain perspective projection, a near
    // plane at 0 gives all points the same depth, so that the order of drawing would decide what
    // is seen.
    const double front = std::exchange(preferences.frontplane, 0);
    (void)picture();
    EXPECT_EQ(colourAt(picture("front 0"), guard), before) << "what is behind covers the guard";
    preferences.frontplane = front;
    // Neither end is an angle that a perspective can use: 0 has no width, and 2000 is far beyond
    // 180 degrees.
    for (const double fov : {0.0, 2000.0}) {
        preferences.fov = fov;
        (void)picture("fov " + std::to_string(fov));
        // Pixels count downwards, so the higher point must have the smaller y. Equal, flipped or
        // undefined places all fail.
        EXPECT_LT(placeOf({0, 2, 0}).y, placeOf({0, 1, 0}).y) << fov;
    }
}

// Nobody tells the view when keys or the mouse move a thing.
TEST_F(RenderingTest, LocatorsStayWithWhatTheyMark) {
    KV_RenderingContext& context = *document()->getRenderingContext();
    MFC_DisplayFilterDlg::instance().show(&KV_DisplayFilter::LocatorIcons);
    look({-3, 2, -5}, 0, 0);
    auto* const door = mesh("::Store::Door");
    KV_Polygon& face = door->m_polygons.front();
    for (const double way : {0.0, 1.0}) {
        door->setPosition(door->getPosition() + M_Vector3d(0, way, 0));
        door->handleOwnHierarchy();
        // Marked in the first round only. In the second, the door moves while the marks are
        // already set, and they have to follow it.
        if (way == 0) context.markMaterialUsers(face.getMaterial());
        const QImage marked = picture("located " + std::to_string(way));
        KV_Material* const material = face.getMaterial();
        context.markMaterialUsers(nullptr);
        const QImage plain = picture();
        // Puts the marks back after the plain picture, so that the next round moves a door that is
        // marked.
        context.markMaterialUsers(material);
        M_Vector3d centre;
        face.getCenter(centre);
        EXPECT_NE(colourAt(marked, centre), colourAt(plain, centre)) << way;
    }
    context.markMaterialUsers(nullptr);
}

TEST_F(RenderingTest, NamesStandWhereThingsAre) {
    look({-0.5, 1.5, -4}, 0, 0);
    // Not at their pivots, which may lie anywhere.
    auto* const door = mesh("::Store::Door");
    door->changeSpaceExplicit({M_Matrix3d(), {0, 0, 99}});
    KV_Polygon* exit = nullptr;
    for (KV_Polygon& polygon : mesh("::Hall")->m_polygons)
        if (polygon.isExitPolygon()) exit = &polygon;
    ASSERT_TRUE(exit);
    exit->getLevelEntityPortal()->setPosition({0, 0, 99});
    M_Vector3d middle;
    exit->getCenter(middle);
    const struct {
        bool KV_DisplayFilter::*names;
        M_Vector3d place;
    } cases[] = {{&KV_DisplayFilter::DynamicObjectsName, (door->getBBoxMin() + door->getBBoxMax()) / 2},
                 {&KV_DisplayFilter::ExitsName, middle}};
    for (const auto& [names, place] : cases) {
        QImage pictures[2];
        // One picture has the names and the other hasn't, whichever comes first. The second toggle
        // also leaves the switch as it was.
        for (QImage& shown : pictures) {
            MFC_DisplayFilterDlg::instance().toggle(names);
            shown = picture("names");
        }
        // A box of 20 by 10 pixels around the projected middle. It must change with the names, so
        // they stand there and not 99 metres off.
        const QRect text(toQt(placeOf(place)) - QPoint(10, 5), QSize(20, 10));
        EXPECT_NE(pictures[0].copy(text), pictures[1].copy(text)) << place.y;
    }
}

TEST_F(RenderingTest, TheGridEndsAtItsHorizon) {
    look({0, 2, -3}, 0, 0);
    (void)picture();
    gui::move(view(), placeOf({1, 0, 2}));
    KV_Grid& grid = *document()->getGrid();
    EXPECT_EQ(grid.getCursorPoint(), M_Vector3d(1, 0, 2));
    // The camera looks level, so a pixel near the top edge lies above the horizon. Its line meets
    // the ground only behind the eye, and the cursor keeps its last point.
    gui::move(view(), {200, 10});
    EXPECT_EQ(grid.getCursorPoint(), M_Vector3d(1, 0, 2)) << "no point behind the eye";
    M_Vector3d point;
    EXPECT_FALSE(grid.pickPoint({200, 10}, point));
}

TEST_F(RenderingTest, AFineGridLeavesTheFloorVisible) {
    look({0, 1.7, -6}, 0.8f, 0);
    (void)picture();
    KV_Grid& grid = *document()->getGrid();
    // The second gap would mean a thousand million lines to a metre. Drawn in full, either the
    // floor would vanish or the drawing would never end.
    for (const double gap : {1.0 / 256, 1e-9}) { // the preferences take any
        grid.setResolution(gap);
        const QImage lines = picture("grid of " + std::to_string(gap));
        grid.toggleVisible();
        const QImage plain = picture();
        grid.toggleVisible();
        int covered = 0;
        for (int y = 0; y < plain.height(); ++y)
            for (int x = 0; x < plain.width(); ++x) covered += plain.pixel(x, y) != lines.pixel(x, y);
        // The grid must be there, with more pixels than one row of the picture, yet leave over
        // half of it free. At 800 by 600 that is more than 800 and fewer than 240000.
        EXPECT_GT(covered, plain.width()) << gap;
        EXPECT_LT(covered, plain.width() * plain.height() / 2) << gap;
    }
}

// A picture of one colour; a cube of it when six faces are asked for.
static void paint(const std::string& file, QRgb colour, int faces = 1) {
    const std::uint32_t pixel = colour;
    // The words not named here are zero. All 32 make 128 bytes, followed by one pixel of 4 bytes
    // for each face, so a cube has 128 + 6 * 4 = 152 bytes.
    std::uint32_t header[32] = {0x20534444, 124, 0x100F, 1, 1, 4};
    header[19] = 32, header[20] = 0x41, header[22] = 32;
    header[23] = 0xFF0000, header[24] = 0xFF00, header[25] = 0xFF, header[26] = 0xFF000000;
    header[27] = 0x1000, header[28] = faces == 6 ? 0xFE00 : 0;
    std::ofstream out(file, std::ios::binary);
    out.write(reinterpret_cast<const char*>(header), sizeof header);
    for (int face = 0; face < faces; ++face) out.write(reinterpret_cast<const char*>(&pixel), sizeof pixel);
}

TEST_F(RenderingTest, EachKindOfSurfaceShows) {
    KV_Document& level = *document()->getDocument();
    KV_TextureList& textures = *document()->accessTextures();
    const auto texture = [&](const char* name, QRgb colour, int faces = 1) {
        const std::string path = folder / name;
        paint(path, colour, faces);
        textures.add(path.c_str(), false);
        return textures.get(path.c_str());
    };
    KV_Texture* const grey = texture("grey.dds", 0xFF808080);
    KV_Texture* const clear = texture("clear.dds", 0x40808080);
    KV_Texture* const green = texture("green.dds", 0xFF008000);
    KV_Texture* const white = texture("white.dds", 0xFFFFFFFF);
    KV_Texture* const red = texture("red.dds", 0xFFC02020);
    KV_Texture* const cube = texture("cube.dds", 0xFFC02020, 6);
    ASSERT_TRUE(cube && cube->isCube());

    look({0, 1.5, -6}, 0, 0);
    const QImage without = picture();
    RoomBuilder builder(level);
    KV_MaterialsCategory& category = *level.accessMaterials()->addCategory("Kinds");
    std::vector<M_Vector3d> places;
    const auto add = [&](KV_Texture* diffuse, DiffuseBlendType blend, bool edge, KV_Texture* reflection,
                         bool gloss) {
        KV_Material* const material = category.add();
        material->setDiffuseTextures(std::vector<KV_Texture*>{diffuse});
        material->setBlendType(blend);
        material->setEdgeBlend(edge);
        // Fully opaque grey passes this test with an alpha of 255. The clear texture has 0x40 = 64
        // and is dropped, so kind 1 must leave the picture unchanged.
        material->setAlphaTestValue(128);
        material->setDetailTexture(green);
        material->setReflectionTexture(reflection);
        material->setUsesReflection(reflection != nullptr);
        material->setGlossTexture(white);
        material->setUsesGloss(gloss);
        const int at = static_cast<int>(places.size());
        // Six boxes to a row, 0.8 apart and 0.6 wide. Kind 7 is in column 1 of row 1, with its
        // corner at (-1.5, 1.2, -2).
        const M_Vector3d corner(-2.3 + at % 6 * 0.8, 0.4 + at / 6 * 0.8, -2);
        builder.addBox(*mesh("::Hall"), ("Kind" + std::to_string(at)).c_str(), corner,
                       corner + M_Vector3d(0.6, 0.6, 0.1), material);
        places.push_back(corner + M_Vector3d(0.3, 0.3, 0));
    };
    // The checks below go by the order of these calls: 1 fails its alpha test, 4 adds, 5 shows the
    // detail texture, and those from 6 on reflect.
    add(grey, BLEND_NONE, false, nullptr, false);
    add(clear, BLEND_ALPHA_TEST, false, nullptr, false);
    add(clear, BLEND_ALPHA, false, nullptr, false);
    add(grey, BLEND_ALPHA_TEST, true, nullptr, false);
    add(grey, BLEND_ADD, false, nullptr, false);
    add(grey, BLEND_DETAIL, false, nullptr, false);
    for (KV_Texture* reflection : {red, cube})
        for (const bool gloss : {false, true}) {
            add(grey, BLEND_NONE, false, reflection, gloss);
            add(grey, BLEND_ALPHA_TEST, false, reflection, gloss);
            add(grey, BLEND_ALPHA_TEST, true, reflection, gloss);
        }
    (void)picture();
    const QImage with = picture("surfaces");
    for (std::size_t i = 0; i < places.size(); ++i) {
        SCOPED_TRACE(i);
        const QColor before = colourAt(without, places[i]), now = colourAt(with, places[i]);
        if (i == 1) { // too clear for its test
            EXPECT_EQ(now, before);
            continue;
        }
        EXPECT_NE(now, before);
        if (i == 4) {
            // Grey adds about 128 to what is behind it, up to the limit of 255.
            EXPECT_GE(now.red(), std::min(before.red() + 120, 255));
        }
        if (i == 5) {
            EXPECT_GT(now.green(), now.red() + 60);
        }
        if (i > 5) {
            // Both the flat and the cube reflection are red, and the surface is grey, so a lead of
            // red over green can only come from the reflection.
            EXPECT_GT(now.red(), now.green() + 60);
        }
    }
}

TEST_F(RenderingTest, StatisticsLieOverThePicture) {
    gui::move(view(), placeOf({0, 0, -4})); // the edge under the mouse is marked, wherever that was before
    (void)picture();
    const QImage before = picture();
    gui::key(view(), Qt::Key_F11);
    EXPECT_TRUE(KV_ProfilingOverlay::instance().isProfilingOverlayEnabled());
    (void)picture();
    const QImage image = picture("statistics");
    // The letters are found by their pure cyan.
    int letters = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) letters += image.pixelColor(x, y) == QColor(0, 255, 255);
    EXPECT_GT(letters, 1000);
    gui::key(view(), Qt::Key_F11);
    // Switched off, the overlay must leave no trace, down to the last pixel.
    EXPECT_EQ(picture(), before);
}
