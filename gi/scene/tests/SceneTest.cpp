/*
 * Checks scenes mostly through their bytes: one test fixes the layout number by number, and the
 * others then compare what two scenes write instead of comparing fields. Around that stand tests
 * for damaged or foreign input, for the ids given to new elements, for rewriting one light map in
 * place and for the text dump. The last two tests cover colour conversion and matrices without any
 * stream.
 */
#include "gi/scene/tests/SampleScene.h"
#include "gi/stream/FileBinStream.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

using namespace GI;
using testing::ElementsAre;
using testing::Pair;

namespace {

TEST(Scene, isWrittenFieldByField) {
    Scene empty;
    // Eight numbers of 4 bytes (the version and seven counts of 0), then the viewport size, two
    // floats and one bool: 32 + 4 + 8 + 1 = 45.
    EXPECT_EQ(bytesOf(empty).size(), 45u);

    const float f = 0;
    OutMemBinStream e;
    // The stream takes each number in the width of its C++ type, so the suffixes matter below: 0
    // and 0.0f are 4 bytes, true and '\0' a single one.
    e << 8;
    // The cell: a polygon,
    e << 1 << 5 << 6;
    // One polygon, then its vertex indices 2, 1, 0. Lists carry their count in front; the three
    // corners of a polygon have a fixed number and carry none.
    e << 1 << 2 << 1 << 0;
    e << 0.0f << 0.25f << 0.5f << 1.0f << 1.25f << 1.5f << 2.0f << 2.25f << 2.5f;
    e << 1 << 8 << f << f << f << f << 0.5f << 0.75f;
    e << 9 << 10.0f << 20.0f << 11.0f << 21.0f << 12.0f << 22.0f;
    e << 1.5f << 2.5f << 3.5f << 77 << 7 << 0.125f << true;
    // a strip,
    e << 1 << 77 << 9 << 1 << 0 << 4.0f << false << true << 0 << 30.0f << 60.0f;
    // and the rest.
    e << 3 << 1.0f << 2.0f << 3.0f << 4.0f << 5.0f << 6.0f << 7.0f << 8.0f << 9.0f;
    // NoID is written as four bytes of 0xFF, the same as the int -1.
    e << 2 << 12 << -1;
    // Row by row, so the 100 of worldTransform[0][3] comes fourth.
    e << 1.0f << f << f << 100.0f << f << 1.0f << f << f << f << f << 1.0f << f << f << f << f << 1.0f;
    // Two index lists: one holding 77, and an empty one that is nothing but its count 0.
    e << 2 << 1 << 77 << 0 << 1234.0f;
    // The portal.
    e << 1 << 12 << 12 << 13 << -1 << f << f << 1.0f;
    e << 2 << 1.0f << 1.0f << f << 2.0f << 2.0f << f << 1 << 3.0f << 3.0f << f << 0;
    e << 8.0f << 16;
    e << 1 << 0 << 0 << "LumigraphA0.dat"
      << "LumigraphB0.dat";
    // The textures: six lists of images each.
    e << 1 << 8 << 8 << "wall" << 1 << 1;
    // The 8-bit list holds one image of 2 by 1. Its first pixel is the int 0, four zero bytes, and
    // its second is 10, 20, 30, 40 as single bytes.
    e << 1 << 2 << 1 << 0 << '\x0a' << '\x14' << '\x1e' << '\x28' << 1 << 1 << 1 << 0 << 0 << 0 << 0;
    // An image that was not created still takes its place, as width 0 and height 0 without pixels.
    e << 1 << 0 << 0 << 1 << 1 << 1 << '\0' << 1 << 0 << 0 << 1 << 0 << 0;
    e << 1 << 9 << 9 << "" << 3 << 1;
    e << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 1 << 2 << f << f << f << 0.5f << 1.0f << 2.0f;
    e << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 0 << 0;
    e << 1 << 0 << 0 << "" << 0 << 1;
    e << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 1 << 1 << 0 << 1 << 0 << 0;
    e << 1 << 9 << 9 << "" << 0 << 1;
    e << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 0 << 0 << 1 << 1 << 1 << f;
    // sampleScene() does not set 400 and 300; they are what a new scene starts with.
    e << 128 << 400.0f << 300.0f << true;

    Scene scene = sampleScene();
    EXPECT_EQ(bytesOf(scene), std::string(e.getData(), e.getSize()));
}

TEST(Scene, survivesWritingAndReading) {
    for (const bool native : {true, false}) {
        Scene scene = sampleScene(), read;
        // Reading has to replace what the scene held: a cell left over from here would show up in
        // the bytes compared below.
        read.addCell();
        const std::string bytes = bytesOf(scene, native);
        InMemBinStream in(bytes.data(), bytes.size());
        in.setNativeByteOrder(native);
        in >> read;
        // The reader must stop exactly at the end. Equal bytes alone would not show that it left
        // some unread.
        EXPECT_EQ(in.tell(), bytes.size());
        EXPECT_EQ(bytesOf(read, native), bytes);
    }
}

TEST(Scene, keepsTheFirstOfTwoElementsWithOneId) {
    OutMemBinStream out;
    // Version 8, no cells, no portals, then two lumigraphs that both have key 3 and id 3. Four
    // empty lists follow.
    out << 8 << 0 << 0 << 2 << 3 << 3 << "first"
        << "" << 3 << 3 << "second"
        << "" << 0 << 0 << 0 << 0;
    out << 1 << 1.0f << 1.0f << false;
    InMemBinStream in(out.getData(), out.getSize());
    Scene scene;
    in >> scene;
    ASSERT_EQ(scene.lumigraphs.size(), 1u);
    EXPECT_EQ(scene.lumigraphs[3].lumigraphName, "first");
}

TEST(Scene, isClearedByAnotherVersion) {
    // The neighbours of version 8 on both sides, so neither older nor newer files are accepted.
    for (const int version : {7, 9}) {
        Scene scene = sampleScene();
        OutMemBinStream out;
        out << version;
        InMemBinStream in(out.getData(), out.getSize());
        EXPECT_THROW(in >> scene, VersionConflictException);
        EXPECT_FALSE(scene.constructed());
        scene.construct();
        // These two are set by hand to the values of a new scene, so the comparison does not
        // depend on whether construct() resets them. Everything else that is written must be back
        // at its start.
        scene.viewportSize = 256;
        scene.ignorePortals = false;
        Scene empty;
        EXPECT_EQ(bytesOf(scene), bytesOf(empty));
    }
}

TEST(Scene, numbersWhatIsAdded) {
    Scene scene;
    EXPECT_EQ(scene.addCell().id, 0u);
    EXPECT_EQ(scene.addCell().id, 1u);
    // Naming the key is enough to make the entry. The next id follows the highest key, 40 + 1, and
    // does not fill the gap below it.
    scene.portals[40];
    EXPECT_EQ(scene.addPortal().id, 41u);
    scene.textures[NoID - 1];
    EXPECT_EQ(scene.addTexture().id, 0u) << "an id that names nothing is not given out";

    // The second round shows that numbering starts at 0 again once the light map data is cleared.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(scene.addLightMap().id, 0u);
        EXPECT_EQ(scene.addLightMap().id, 1u);
        EXPECT_EQ(scene.addStripIdMap().id, 0u);
        // A coverage map can be given the id of its light map; without one it takes the next
        // number, here 2.
        EXPECT_EQ(scene.addCoverageMap(1).id, 1u);
        EXPECT_EQ(scene.addCoverageMap().id, 2u);
        scene.clearLightmapData();
        EXPECT_TRUE(scene.lightMaps.empty() && scene.stripIDMaps.empty() && scene.coverageMaps.empty());
    }

    scene.addLumigraphContainer();
    LumigraphContainer& container = scene.addLumigraphContainer();
    EXPECT_EQ(container.lumigraphName, "LumigraphA1.dat");
    container.swapFiles();
    EXPECT_EQ(container.lumigraphName, "LumigraphB1.dat");
    EXPECT_EQ(container.lumigraphBackupName, "LumigraphA1.dat");
}

// The lighting server notes new light in the scene file without writing all of it.
TEST(Scene, canReplaceOneLightMapInItsFile) {
    const testkit::TemporaryFolder folder;
    const std::string name = folder / "scene";
    Scene scene = sampleScene();
    Texture& second = scene.addLightMap();
    second.imagesF[0].create(4, 4);
    // The entry for 99 is stale and has to be gone after writing: only light maps 9 and 10 may be
    // listed.
    Scene::LightMapOffsets offsets{{99, 0}};
    scene.lightMapOffsets = &offsets;
    // The temporary stream is destroyed at the end of this statement, which puts the finished file
    // in place before it is opened again below.
    OutFileBinStream(name) << scene;
    EXPECT_THAT(offsets, ElementsAre(Pair(9, testing::_), Pair(10, testing::_)));

    second.imagesF[0].pixel(3, 3) = {1, 2, 3};
    OutFileBinStream update(name, OutFileBinStream::Mode::Update);
    // Writing in place works because the image keeps its 4 by 4 pixels: the record has the same
    // length as before, and what follows it in the file does not move.
    update.setPosition(offsets[10]);
    update << second;
    // The record is small enough to wait in the stream's buffer, so the file has to be closed
    // before it is read back.
    EXPECT_TRUE(update.close());
    EXPECT_EQ(testkit::readFile(name), bytesOf(scene));
}

TEST(Scene, isDumpedAsText) {
    Scene scene = sampleScene();
    std::ostringstream out;
    scene.dump(out);
    // Blanks at line ends count. The cell shows its id 6 and not its key 5, NoID appears as NULL,
    // and the render spec 7 has no name. Images show their size but not their pixels, and the
    // strip id and coverage maps are not listed.
    EXPECT_EQ(out.str(), R"(SCENE
version number: 8
1 cells
Cell dump - CELL ID: 6
1 polygons
Polygon dump - POLYGON 
UserPolygonID: 77
vertex indices: 2 1 0
radiosity: ( 1.5 , 2.5 , 3.5 ) 
texture layer0: TEXTURELAYER
textureID: 8
texture coordinates: ( 0 , 0 ) ( 0 , 0 ) ( 0.5 , 0.75 ) 
lightmap: TEXTURELAYER
textureID: 9
texture coordinates: ( 10 , 20 ) ( 11 , 21 ) ( 12 , 22 ) 
renderSpec: UNKNOWN
detailOffset: 0.125
smooth: YES
1 strips
Strip dump - Strip ID: 77
Lightmap ID: 9
Polygon Indices: 0 
3 vertices
Vertex dump - ( 1 , 2 , 3 ) 
Vertex dump - ( 4 , 5 , 6 ) 
Vertex dump - ( 7 , 8 , 9 ) 
2 portalIDs
PortalID dump - 12
PortalID dump - NULL 
World transform dump
( 1 , 0 , 0 , 100 ) 
( 0 , 1 , 0 , 0 ) 
( 0 , 0 , 1 , 0 ) 
( 0 , 0 , 0 , 1 ) 
1 portals
Portal dump - PORTAL ID: 12
destinationID: 13
lumigraphID: NULL
normal: ( 0 , 0 , 1 ) 
vertex dump:
size: 2
( 1 , 1 , 0 ) 
( 2 , 2 , 0 ) 
convex hull dump:
size: 1
( 3 , 3 , 0 ) 
triangulation dump:
size: 0
1 lumigraphs
Lumigraph dump - LumigraphContainer ID: 0
LumigraphName: LumigraphA0.dat 
LumigraphBackupName: LumigraphB0.dat 
1 textures
Texture dump - TEXTURE ID: 8
Filename: wall 
Mipmaps: 1
Image8: 
l0
IMAGE WIDTH: 2 HEIGHT: 1
Image32: 
l0
IMAGE WIDTH: 1 HEIGHT: 1
ImageF: 
l0
IMAGE NOT CONSTRUCTED
ImageIntensity8: 
l0
IMAGE WIDTH: 1 HEIGHT: 1
ImageIntensity32: 
l0
IMAGE NOT CONSTRUCTED
ImageIntensityF: 
l0
IMAGE NOT CONSTRUCTED
1 light maps
LightMap dump - TEXTURE ID: 9
Filename:  
Mipmaps: 1
Image8: 
l0
IMAGE NOT CONSTRUCTED
Image32: 
l0
IMAGE NOT CONSTRUCTED
ImageF: 
l0
IMAGE WIDTH: 1 HEIGHT: 2
ImageIntensity8: 
l0
IMAGE NOT CONSTRUCTED
ImageIntensity32: 
l0
IMAGE NOT CONSTRUCTED
ImageIntensityF: 
l0
IMAGE NOT CONSTRUCTED
)");
    scene.clear();
    out.str("");
    scene.dump(out);
    EXPECT_EQ(out.str(), "SCENE NOT CONSTRUCTED\n");
}

TEST(Texture, convertsAmongTheColourFormats) {
    Texture texture;
    texture.construct(Texture::Format8);
    texture.images8[0].create(1, 1);
    texture.images8[0].pixel(0, 0) = {10, 20, 30, 40};
    texture.setFormat(Texture::Format32);
    EXPECT_TRUE(texture.images8.empty());
    // Each byte is repeated four times: 10 is 0x0A and becomes 0x0A0A0A0A. That maps 255 to the
    // largest 32-bit value, and dividing by that value gives 10 / 255 again below.
    EXPECT_EQ(texture.images32[0].pixel(0, 0), (Color32{0x0A0A0A0A, 0x14141414, 0x1E1E1E1E, 0x28282828}));
    texture.setFormat(Texture::FormatF);
    EXPECT_EQ(texture.imagesF[0].pixel(0, 0), (ColorF{10 / 255.0f, 20 / 255.0f, 30 / 255.0f}));

    texture.imagesF[0].pixel(0, 0) = {1, 0.999f, 3};
    texture.setFormat(Texture::Format8);
    // 0.999 * 255 is 254.7 and is cut to 254, while 3 is held at 255. ColorF has no fourth value,
    // so the 40 from the start is lost and 255 takes its place.
    EXPECT_EQ(texture.images8[0].pixel(0, 0), (Color8{255, 254, 255, 255}))
        << "cut off, never wrapped around";

    // A number that is no known format is stored, but the images stay as they are.
    texture.setFormat(4);
    EXPECT_EQ(texture.format, 4u);
    EXPECT_EQ(texture.images8.size(), 1u);
}

TEST(Matrix4, invertsTransforms) {
    const Matrix4 m({2, 0, 0, 5}, {0, 0, -1, 6}, {0, 4, 0, 7}, {0, 0, 0, 1});
    // The rows give 2*1 + 5 = 7, -3 + 6 = 3 and 4*2 + 7 = 15.
    EXPECT_EQ(m.transformPoint({1, 2, 3}), M_Vector4(7, 3, 15, 1));
    EXPECT_EQ(m.determinant(), 8);
    // The determinant is 8, a power of two, so the inverse has exact fractions and can be compared
    // without a tolerance.
    EXPECT_EQ(Matrix4(m).invert() * m, M_Matrix4());
    // A matrix without an inverse comes back unchanged.
    EXPECT_EQ(Matrix4(M_Matrix4({}, {}, {}, {})).invert(), M_Matrix4({}, {}, {}, {}));
}

} // namespace
