/*
 * Checks node trees, mesh cleaning, bones, chunk streams, picture sequences and the splitting of
 * file names, each on a small case whose result can be worked out by hand. The tests share no
 * state but the count of living Counted objects, which the first one brings back to 0.
 */
#include "platform/max/Interface.h"
#include "platform/max/Physique.h"
#include "platform/max/SceneStream.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <numbers>

using namespace max;

namespace {

// Counts how many there are.
struct Counted : HelperObject {
    // An object kept too long leaves this too high, and one deleted too early makes it too low.
    inline static int alive = 0;
    Counted() { ++alive; }
    ~Counted() override { --alive; }
};

TEST(NodeTest, ObjectsEndWithTheirLastNode) {
    {
        INode root;
        auto* const shared = new Counted;
        root.AddChild("A").SetObjectRef(shared);
        root.AddChild("B").SetObjectRef(shared);
        // A lets go of the shared object, but B still holds it, so both objects live.
        root.GetChildNode(0)->SetObjectRef(new Counted);
        EXPECT_EQ(Counted::alive, 2);
        root.GetChildNode(0)->SetObjectRef(nullptr);
        EXPECT_EQ(Counted::alive, 1);
    }
    EXPECT_EQ(Counted::alive, 0);
}

TEST(NodeTest, PlacesFollowTheParentAndTheOffset) {
    INode root;
    INode& parent = root.AddChild("Parent");
    parent.transform = [](TimeValue) { return RotateXMatrix(std::numbers::pi / 2); };
    INode& child = parent.AddChild("Child");
    child.transform = [](TimeValue t) { return Matrix3({}, {0, double(t), 0}); };
    child.objOffsetPos = {1, 0, 0};
    child.objOffsetScale.s = {2, 2, 2};
    // (1, 0, 0) is scaled to (2, 0, 0), shifted by the offset to (3, 0, 0) and moved by the child
    // at tick 5 to (3, 5, 0); the parent's quarter turn about x then takes y to z.
    const M_Vector3d place = M_Vector3d(1, 0, 0) * child.GetObjectTM(5);
    EXPECT_NEAR(place.x, 3, 1e-12);
    EXPECT_NEAR(place.y, 0, 1e-12);
    EXPECT_NEAR(place.z, 5, 1e-12);
}

TEST(MeshTest, CleaningKeepsTheUsersNumbers) {
    Mesh mesh;
    for (int i = 0; i < 6; ++i) mesh.verts.emplace_back(float(i), 0.0f, 0.0f);
    // Only the second face may stay: the first names vertex 1 twice, the third a vertex 9 of six,
    // and the fourth a texture vertex 7 of one.
    mesh.faces = {{{1, 1, 2}}, {{1, 3, 5}}, {{1, 2, 9}}, {{5, 3, 4}}};
    mesh.tVerts = {{0, 0, 0}};
    mesh.tvFace = {{{0, 0, 0}}, {{0, 0, 0}}, {{0, 0, 0}}, {{0, 0, 7}}};
    mesh.setVDataSupport(10);
    for (int i = 0; i < 6; ++i) mesh.vertexFloat(10)[i] = float(i);
    mesh.normals = mesh.verts;
    mesh.RemoveDegenerateFaces();
    mesh.RemoveIllegalFaces();
    mesh.DeleteIsoVerts();
    ASSERT_EQ(mesh.faces.size(), 1);
    EXPECT_EQ(mesh.tvFace.size(), 1);
    // Vertices 1, 3 and 5 become 0, 1 and 2. Channel 10 and the normals must move with them, so
    // that entry 1 holds the old 3.
    EXPECT_EQ(mesh.faces[0].v, (std::array<DWORD, 3>{0, 1, 2}));
    ASSERT_EQ(mesh.verts.size(), 3);
    EXPECT_EQ(mesh.vertexFloat(10)[1], 3);
    EXPECT_EQ(mesh.verts[2].x, 5);
    EXPECT_EQ(mesh.normals, mesh.verts);
}

TEST(PhysiqueTest, BonesCarryVertices) {
    INode root;
    INode &a = root.AddChild("A"), &b = root.AddChild("B"), &high = root.AddChild("High");
    a.transform = [](TimeValue t) { return Matrix3({}, {double(t), 0, 0}); };
    high.transform = [](TimeValue) { return Matrix3({{1, 0, 0}, {0, 2, 0}, {0, 0, 1}}, {}); };
    auto* const mesh = new TriObject;
    mesh->mesh.verts = mesh->mesh.normals = {{1, 1, 1}, {2, 2, 2}, {3, 3, 3}, {1, 1, 0}};
    auto* const physique = new Physique;
    physique->meshToBone = {{&a, {}}, {&b, {}}, {&high, {}}};
    physique->vertices = {{{&a, 1}}, {{&a, 0.5f}, {&b, 0.5f}}, {}, {{&high, 1}}};
    auto* const object = new IDerivedObject(mesh);
    object->AddModifier(physique);
    INode& body = root.AddChild("Body");
    body.SetObjectRef(object);
    // At tick 10 bone A has moved by 10 along x. The second vertex hangs half on A and half on B,
    // 0.5 * 12 + 0.5 * 2 = 7; the third has no bone and stays.
    const Mesh& posed = static_cast<TriObject*>(body.EvalWorldState(10).obj)->mesh;
    EXPECT_EQ(posed.verts[0], Point3(11, 1, 1));
    EXPECT_EQ(posed.verts[1], Point3(7, 2, 2));
    EXPECT_EQ(posed.verts[2], Point3(3, 3, 3));
    EXPECT_EQ(posed.verts[3], Point3(1, 2, 0));
    EXPECT_EQ(posed.normals[3], Point3(2, 1, 0));
    EXPECT_EQ(mesh->mesh.verts[0], Point3(1, 1, 1));
    EXPECT_EQ(physique->GetContextInterface(&a), nullptr);
}

TEST(SceneStreamTest, ReadsNothingBeyondAChunk) {
    ISave save;
    save.BeginChunk(1);
    save.BeginChunk(2);
    save.WriteString("text");
    save.EndChunk();
    save.Write(7);
    save.EndChunk();
    const std::string data = save.data();
    // Each shorter file ends in an error, and in nothing worse.
    for (std::size_t length = 0; length <= data.size(); ++length) {
        // The whole takes 24 bytes. Length 0 gives IO_END at the first OpenChunk; from 1 to 23 the
        // header or the outer chunk's 18 bytes are cut short, which gives IO_ERROR.
        ILoad load(std::string_view(data).substr(0, length));
        std::string text;
        int number = 0;
        // After the string the inner chunk is used up, so the first read of the number must fail
        // although 4 bytes of the outer chunk follow. Closing the inner one makes them readable.
        const bool isRead = load.OpenChunk() == IO_OK && load.OpenChunk() == IO_OK &&
                            load.ReadString(text) == IO_OK && load.Read(number) == IO_ERROR &&
                            load.OpenChunk() == IO_END && load.CloseChunk() == IO_OK &&
                            load.Read(number) == IO_OK && load.OpenChunk() == IO_END;
        EXPECT_EQ(isRead, length == data.size()) << length;
        if (isRead) {
            EXPECT_EQ(text + std::to_string(number), "text7");
        }
    }
}

TEST(BitmapTest, SequencesHaveFrames) {
    const testkit::TemporaryFolder folder;
    std::string tga(18 + 3, '\0');
    tga[2] = 2, tga[12] = 1, tga[14] = 1, tga[16] = 24;
    folder.write("a.tga", tga);
    tga[18] = '\xFF';
    folder.write("b.tga", tga);
    BitmapInfo info;
    // The empty line makes no frame, but the missing picture does: three frames, numbered from 0,
    // and the last fails only when it is gone to.
    info.SetName(folder.write("all.ifl", "a.tga\n\nb.tga\r\nlost.tga").c_str());
    ASSERT_EQ(TheManager->GetImageInfo(&info), BMMRES_SUCCESS);
    EXPECT_EQ(info.LastFrame(), 2);
    Bitmap* const bitmap = TheManager->Load(&info);
    ASSERT_NE(bitmap, nullptr);
    info.SetCurrentFrame(1);
    EXPECT_EQ(bitmap->GoTo(&info), BMMRES_SUCCESS);
    EXPECT_EQ(bitmap->Storage().Filename(), "b.tga");
    BMM_Color_64 pixel;
    ASSERT_TRUE(bitmap->GetPixels(0, 0, 1, &pixel));
    EXPECT_EQ(pixel, (BMM_Color_64{0, 0, 0xFFFF, 0xFFFF}));
    info.SetCurrentFrame(2);
    EXPECT_EQ(bitmap->GoTo(&info), BMMRES_FILENOTFOUND);
    bitmap->DeleteThis();
}

// The last dot after the last separator begins the extension, the path keeps its separator, and
// missing parts come back empty.
TEST(FileNameTest, IsSplit) {
    const struct {
        const char *name, *path, *file, *extension;
    } cases[] = {{"C:\\models\\hero.v2.qm2", "C:\\models\\", "hero.v2", ".qm2"},
                 {"/tmp/a.b/hero", "/tmp/a.b/", "hero", ""},
                 {"hero.qm2", "", "hero", ".qm2"}};
    for (const auto& test : cases) {
        std::string path, file, extension;
        BMMSplitFilename(test.name, &path, &file, &extension);
        EXPECT_EQ(path, test.path);
        EXPECT_EQ(file, test.file);
        EXPECT_EQ(extension, test.extension);
    }
}

} // namespace
