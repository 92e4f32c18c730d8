#include "bedrock/MemoryFile.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/rendering/Overlays.h"
#include "samples/levels/Levels.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/materials/Material.h"

#include <gmock/gmock.h>

#include <QClipboard>

class RenderingTest : public EditorTest {
protected:
    static KV_LevelEntityMesh* mesh(const char* path) {
        return dynamic_cast<KV_LevelEntityMesh*>(
            const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path)));
    }
    // The colour that the view shows at a place in the world.
    static QColor colourAt(const QImage& image, const M_Vector3d& point) {
        return image.pixelColor(toQt(placeOf(point)));
    }
    static void look(const M_Vector3d& from, float pitch, float yaw) {
        document()->accessCamera()->setPosition(from);
        document()->accessCamera()->setAngles(pitch, yaw, 0);
    }
};

TEST_F(RenderingTest, TheLevelShowsWithoutAnyInput) {
    QTest::qWait(600); // the first frame only makes what the others need
    const QImage image = gui::picture(view(), "inside");
    const QColor brick = colourAt(image, {-1.6, 2.6, 0}), floor = colourAt(image, {-1.3, 0, -3.3});
    EXPECT_GT(brick.red(), brick.blue() + 30);
    EXPECT_LT(std::abs(floor.red() - floor.blue()), 30);
    EXPECT_EQ(image.pixelColor(image.width() - 2, 10), QColor(Qt::black)) << "four to three, at the left";
}

TEST_F(RenderingTest, HiddenRoomsStayHidden) {
    look({0, 20, 0}, 1.57f, 0); // outside, above both rooms
    MFC_DisplayFilterDlg& filter = MFC_DisplayFilterDlg::instance();
    const KV_RoomTracker& rooms = document()->getRenderingContext()->accessRooms();
    (void)picture("above");
    EXPECT_FALSE(rooms.isHidden(mesh("::Store")));
    look({0, 2, -3}, 0, 0);
    (void)picture();
    const int before = filter.roomsCount();
    filter.accessFilter().RoomsCount = 0;
    document()->notifyDocObservers(nullptr);
    for (int i = 0; i < 10; ++i) (void)picture();
    EXPECT_TRUE(rooms.isHidden(mesh("::Store")));
    EXPECT_FALSE(rooms.isHidden(mesh("::Hall")));
    filter.accessFilter().RoomsCount = before;
    document()->notifyDocObservers(nullptr);
    (void)picture();
    EXPECT_FALSE(rooms.isHidden(mesh("::Store")));
}

TEST_F(RenderingTest, TheRoomAroundTheCameraIsFound) {
    KV_Document level;
    level.createKavroLevelEntities();
    buildRooms(level, 9); // of 6 by 6 metres, in rows of three
    file = folder / "nine.lv2";
    R_MemoryFile stream(0x80000, file.c_str());
    level.save(stream);
    stream.destruct();
    open(file);
    look({15, 2, 9}, 0, 0);
    (void)picture();
    const KV_RoomTracker& rooms = document()->getRenderingContext()->accessRooms();
    EXPECT_TRUE(rooms.isInsideCurrentRoom());
    EXPECT_EQ(rooms.getCurrentRoom(), mesh("::Room5"));
    look({3, 2, 3}, 0, 0);
    (void)picture();
    EXPECT_EQ(rooms.getCurrentRoom(), mesh("::Room0"));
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
    const M_Vector3d lit(-1.6, 2.9, 0), dark(-1.6, 0.3, 0);
    const int contrast = brightness(RM_LIGHTMAP_ONLY, lit) - brightness(RM_LIGHTMAP_ONLY, dark);
    EXPECT_GT(std::abs(contrast), 5);
    EXPECT_NE(brightness(RM_DIFFUSE_LIGHTMAP, dark), brightness(RM_DIFFUSE_ONLY, dark));
    (void)picture("lightmaps");
}

// A picture that the device refuses must not end all drawing.
TEST_F(RenderingTest, ASurfaceWithoutAUsablePictureShowsTheChecker) {
    const std::string odd = folder / "odd.tga";
    G_Image(5, 3).save(odd.c_str());
    KV_Material* const material = document()->accessMaterials()->addCategory("Odd")->add();
    material->setDiffuseTextures(std::vector<CString>{odd.c_str()});
    KV_LevelEntityMesh* const hall = mesh("::Hall");
    for (KV_Polygon& wall : hall->m_polygons)
        if (!wall.isExitPolygon()) wall.setMaterial(material);
    hall->invalidateObject(true);

    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    output.clear();
    for (int i = 0; i < 3; ++i) (void)picture("checker");
    const QColor wall = colourAt(picture(), {-1.6, 2.6, 0});
    EXPECT_TRUE(wall == QColor(64, 64, 64) || wall == QColor(128, 128, 128) ||
                (wall.saturation() == 0 && wall.red() > 60 && wall.red() < 132));
    EXPECT_TRUE(document()->getRenderingContext()->isEnabled());
    output.copyToClipboard(true);
    const QString rows = QApplication::clipboard()->text();
    EXPECT_EQ(rows.count("ERROR"), 1);
    EXPECT_TRUE(rows.contains("odd.tga"));
}

TEST_F(RenderingTest, StatisticsLieOverThePicture) {
    const QImage before = picture();
    gui::key(view(), Qt::Key_F11);
    EXPECT_TRUE(KV_ProfilingOverlay::instance().isProfilingOverlayEnabled());
    (void)picture();
    const QImage image = picture("statistics");
    int letters = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) letters += image.pixelColor(x, y) == QColor(0, 255, 255);
    EXPECT_GT(letters, 1000);
    gui::key(view(), Qt::Key_F11);
    EXPECT_EQ(picture(), before);
}
