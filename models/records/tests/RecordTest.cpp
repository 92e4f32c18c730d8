/*
 * Checks that records survive a trip through bytes, that the layout of those bytes stays fixed,
 * that older versions can still be read and that damaged input is refused. Small builders make the
 * sample records; written turns them into a string, and Reading opens such a string as a file.
 * Chunks of old versions are put together by hand, field by field, since operator<< takes no
 * version. Inner chunks are built as strings of their own and appended to the outer one, so their
 * bytes are finished before they are nested.
 */
#include "models/records/AnimationChunks.h"
#include "models/records/ChunkId.h"
#include "models/records/MaterialChunks.h"
#include "models/records/MeshChunk.h"
#include "models/records/SceneChunks.h"
#include "models/records/SkinChunk.h"
#include "testkit/Streams.h"

#include <gtest/gtest.h>

#include <random>

using namespace QM2;
using testkit::Reading;
using testkit::written;

namespace {

template <class Record> std::string bytesOf(const Record& record) {
    return written([&](R_MemoryFile& file) { file << record; });
}

// The check at the end catches a reader that leaves part of the record behind, which a comparison
// of fields could miss. The record is the caller's, so a test can pass one that was used and see
// whether old values stay.
template <class Record> void readInto(Record& record, const std::string& bytes) {
    Reading file(bytes);
    file >> record;
    EXPECT_EQ(file.getRemaining(), 0);
}

template <class Record> Record readBack(const std::string& bytes) {
    Record record;
    readInto(record, bytes);
    return record;
}

// A chunk of any version, as older tools wrote them.
template <class Write> std::string chunk(unsigned id, unsigned version, Write&& write) {
    return written([&](R_MemoryFile& file) {
        file.createChunk(id, version);
        write(file);
        file.closeChunk();
    });
}

// Writes the bytes as they are. An R_String sent with << gets three bytes in front of its
// characters, as the layout test shows; a finished chunk must go in without them.
void append(R_MemoryFile& file, const std::string& bytes) {
    file.write(bytes.data(), static_cast<unsigned>(bytes.size()));
}

NodeChunk node(const char* name) {
    return {name, {M_Matrix3::identity(), {1, 2, 3}}, "Hips", true, "weight = 3"};
}

// Two groups, of one triangle and of two.
MeshChunk smallMesh() {
    MeshChunk mesh;
    mesh.node = node("Body");
    MeshVertexChunk& vertices = mesh.vertices.fill();
    MeshTexCoordSet& set = mesh.channels[0].fill();
    for (int i = 0; i < 7; ++i) {
        vertices.positions.push_back({float(i), 1, 2});
        vertices.normals.push_back({0, 1, 0});
        set.coordinates.push_back({float(i), 0, 0});
    }
    // The runs become {0, 3} and {3, 4}: each begins where the one before ends, and together they
    // cover the seven vertices.
    appendRun(vertices.groups, 3);
    appendRun(vertices.groups, 4);
    set.groups = vertices.groups;
    set.channel = 1;
    MeshTriangleChunk& triangles = mesh.triangles.fill();
    // Indices count from the first vertex of their group, so the 3 in the second group means
    // vertex 3 + 3 = 6, the last one. The first group may go no higher than 2.
    triangles.indices = {0, 1, 2, 0, 1, 2, 2, 1, 3};
    appendRun(triangles.groups, 3);
    appendRun(triangles.groups, 6);
    mesh.materialNames.fill().names = {"Skin", "Cloth"};
    return mesh;
}

QMMaterialChunk material() {
    QMMaterialChunk m;
    m.name = "Cloth";
    m.twoSided = m.alphaCompare = m.reflectionLit = true;
    m.alphaReference = 128;
    m.diffuse = {10, 20, 30};
    m.diffuseLightingMode = 2;
    m.maskChannel = 1;
    m.specularExponent = 12;
    m.layers[QMMaterialChunk::DiffuseLayer] = {"cloth", {"cloth.tga"}};
    // This layer has two textures and sets the fields that the diffuse layer leaves at their
    // defaults, so both cases are written.
    m.layers[QMMaterialChunk::MaskLayer] = {"fire", {"a.tga", "b.tga"}, 1, 3, true, false, 1, 25, 1};
    return m;
}

SpotLightAnimationChunk spotAnimation() {
    SpotLightAnimationChunk a;
    a.header = {"Lamp", 25, true};
    a.totalFrames = 100;
    a.loopToFrame = 7;
    // A negative colour part and a key at frame 300, past the total of 100, must both come back
    // unchanged.
    a.colorKeys = {{0, {255, -3, 0}}, {300, {}}};
    a.brightnessKeys = {{5, 0.5f}};
    a.fallOffAngleKeys = {{9, 1.5f}};
    return a;
}

KeyframeAnimationChunk keyframes() {
    KeyframeAnimationChunk a;
    a.header = {"Arm", 30, true};
    // Frame 70000 does not fit in 16 bits, which end at 65535, so a frame number stored too
    // narrowly would come back changed.
    a.transformKeys = {{0, {}}, {70000, {M_Matrix3::identity(), {4, 5, 6}}}};
    a.visibilityKeys = {{3, 1}};
    a.totalFrames = 70001;
    a.loopToFrame = 2;
    a.parentName = "Chest";
    a.interpolation = Interpolation::Orthonormalized;
    a.keepScale = true;
    return a;
}

SkinChunk skin() {
    SkinChunk s;
    s.names = {"Body"};
    s.boneNames = {"Hips", "Chest"};
    // Vertex 0 has one influence, at 0; vertex 1 has two, from 1 on: a quarter from Hips and three
    // quarters from Chest. Each start is the sum of the counts before it, and the weights of a
    // vertex add up to 1.
    s.firstInfluence = {0, 1};
    s.boneCount = {1, 2};
    s.boneIndices = {0, 0, 1};
    s.weights = {1, 0.25f, 0.75f};
    s.primitiveVertexCount = {2};
    s.primitiveFirstVertex = {0};
    return s;
}

TEST(Records, ComeBackAsTheyWereWritten) {
    // decltype gives a const reference here, so decay_t is needed to get a type that readBack can
    // create and fill.
    const auto survives = [](const auto& record) {
        using Record = std::decay_t<decltype(record)>;
        EXPECT_TRUE(readBack<Record>(bytesOf(record)) == record) << typeid(Record).name();
    };
    survives(CameraChunk{node("Camera"), 1, 0.1f, 1000});
    survives(DirectionalLightChunk{node("Sun"), {255, 250, 240}, 2});
    survives(PointLightChunk{node("Bulb"), {-255, 0, 0}, 1, 2, 3});
    survives(SpotLightChunk{node("Lamp"), {1, 2, 3}, 1, 2, 3, 0.5f, 0.7f});
    survives(HelperChunk{node("Dummy"), "Dummy"});
    survives(EnvironmentChunk{{1, 2, 3, 4}, {5, 6, 7, 8}});
    survives(MaterialListChunk{"textures;more", {material(), {}}});
    survives(keyframes());
    survives(spotAnimation());
    // The cast picks the base part of the spot light's animation, so that the template is made for
    // PointLightAnimationChunk. The temporary lives until the call ends.
    survives(static_cast<const PointLightAnimationChunk&>(spotAnimation()));
    survives(DirectionalLightAnimationChunk{spotAnimation()});
    survives(skin());
    // sortedByPrimitive is compared but not stored; it matches because reading sets it to true,
    // which is also its default.
    survives(SkinChunk());
}

// Other tools read these bytes: the layout of one record, spelled out.
TEST(Records, HaveTheirLayout) {
    const std::string bytes = bytesOf(HelperChunk{{"A", {}, "", false, ""}, "B"});
    // Lengths are given wherever a literal holds zero bytes, since a string made from a plain
    // pointer would end at the first of them.
    const auto text = [](const char* character) { return std::string("\x0d\x14\x01", 3) + character; };
    const std::string empty("\x0d\x14\x00", 3), one("\0\0\x80\x3f", 4), zero(4, '\0');
    const std::string matrix =
        "\x1a" + one + zero + zero + zero + one + zero + zero + zero + one + zero + zero + zero;
    // The size in a chunk's header counts the 13 bytes of the header too. For the node that is 13
    // + 4 for the name + 3 for the empty text + 49 for the matrix + 2 + 3 = 74, or 0x4a; for the
    // whole record it is 13 + 74 + 4 = 91, or 0x5b.
    const std::string nodeBytes = std::string("\x0c\x00\x00\x01\x00\x01\x00\x00\x00\x4a\x00\x00\x00", 13) +
                                  text("A") + empty + matrix + std::string("\x0e\x00", 2) + empty;
    EXPECT_EQ(bytes, std::string("\x0c\x16\x00\x01\x00\x00\x00\x00\x00\x5b\x00\x00\x00", 13) + nodeBytes +
                         text("B"));
}

TEST(Records, OldVersionsKeepTheDefaultsOfWhatTheyLack) {
    const KeyframeAnimationChunk now = keyframes();
    for (unsigned version = 0; version < 6; ++version) {
        KeyframeAnimationChunk read = now; // a record that was used before
        const std::string bytes = chunk(KeyframeAnimationId, version, [&](R_MemoryFile& file) {
            // Each version up to 4 adds its fields at the end. Here 10 is the total of frames, and
            // the 0 after it says that no transform keys follow.
            file << now.header << now.parentName << true << 10u << 0u;
            if (version >= 1) file << 1u << 3u << 0.5f;
            if (version >= 2) file << 4u;
            if (version >= 3) file << 2;
            if (version >= 4) file << true;
        });
        readInto(read, bytes);
        // Before version 5, reading adds one to the stored total, so 10 becomes 11. Version 5 has
        // the same fields as 4 but takes the number as it is.
        EXPECT_EQ(read.totalFrames, version < 5 ? 11 : 10);
        // The record still held the values of keyframes(), so what a version lacks must be reset
        // and not just left alone. With version 1, for instance, the loop frame has to go from 2
        // to 0.
        EXPECT_TRUE(read.transformKeys.empty());
        EXPECT_EQ(read.visibilityKeys.size(), version >= 1);
        EXPECT_EQ(read.loopToFrame, version >= 2 ? 4 : 0);
        EXPECT_EQ(int(read.interpolation), version >= 3 ? 2 : 0);
        EXPECT_EQ(read.keepScale, version >= 4);
    }

    // Version 0 of a node has no last text. The record held "weight = 3" there, which must be gone
    // afterwards.
    const std::string oldNode = chunk(NodeId, 0, [](R_MemoryFile& file) {
        file << R_String("A") << R_String("B") << M_Matrix4x3() << true;
    });
    NodeChunk read = node("used");
    readInto(read, oldNode);
    EXPECT_EQ(read, (NodeChunk{"A", {}, "B", true, ""}));
}

TEST(Meshes, ComeBackAsTheyWereWritten) {
    const std::string bytes = bytesOf(smallMesh());
    const MeshChunk mesh = readBack<MeshChunk>(bytes);
    // Writing the mesh again must give the same bytes, which compares the stored content at once;
    // the lines below then look at single values.
    EXPECT_EQ(bytesOf(mesh), bytes);
    EXPECT_EQ(mesh.vertices->groups[1], (GroupRun{3, 4}));
    EXPECT_EQ(mesh.triangles->groups[1], (GroupRun{3, 6}));
    // Place 3 of a run that begins at 3 is coordinate 6 of the list, whose x was set to 6.
    EXPECT_EQ(mesh.vertices->groups[1].of(mesh.channels[0]->coordinates)[3], M_Vector3(6, 0, 0));
    EXPECT_FALSE(mesh.channels[1] || mesh.instanceSource || mesh.faceMaterials);

    // A record that is used again keeps nothing of the mesh before.
    MeshChunk instance, again = mesh;
    instance.instanceSource.fill() = "Body";
    const std::string instanceBytes = bytesOf(instance);
    readInto(again, instanceBytes);
    EXPECT_EQ(bytesOf(again), instanceBytes);
}

TEST(Meshes, AreRefusedWhenTheyReferToWhatIsNotThere) {
    // The damage is done to the record before it is written, so the chunks stay well formed and
    // just their content is wrong. Errors are thrown as pointers, so the expected type is one too.
    const auto refused = [](auto&& damage) {
        MeshChunk mesh = smallMesh(), read;
        damage(mesh);
        const std::string bytes = bytesOf(mesh);
        Reading file(bytes);
        EXPECT_THROW(file >> read, R_MemoryFileException*);
    };
    // The run would need vertices 3 to 7, but the list ends at 6.
    refused([](MeshChunk& mesh) { mesh.vertices.fill().groups[1].count = 5; });
    // This leaves one group of vertices for two groups of triangles.
    refused([](MeshChunk& mesh) { mesh.vertices.fill().groups.pop_back(); });
    refused([](MeshChunk& mesh) { mesh.triangles.fill().indices[0] = 3; });
    // Nine indices take in those of the second group as well.
    refused([](MeshChunk& mesh) { mesh.triangles.fill().groups[0].count = 9; });
    refused([](MeshChunk& mesh) { mesh.channels[0].fill().groups[0].count = 2; });
    refused([](MeshChunk& mesh) { mesh.vertices.clear(); });

    // A second list of vertices, of an old version and empty, takes the place of the first.
    const std::string twice = chunk(MeshId, 2, [](R_MemoryFile& file) {
        // The first 13 bytes are the header of the mesh chunk. Without them, the chunks inside can
        // go into a new mesh chunk with one more list behind them.
        append(file, bytesOf(smallMesh()).substr(13));
        // The 0 is the number of vertices, so the triangles have nothing left to refer to.
        append(file, chunk(MeshVertexId, 0, [](R_MemoryFile& file) { file << 0; }));
    });
    Reading file(twice);
    MeshChunk read;
    EXPECT_THROW(file >> read, R_MemoryFileException*);
}

// A square of two triangles, each with its own material or both with one; the second triangle has other
// texture coordinates at one of the two shared corners.
std::string oldSquare(unsigned secondMaterial, int lastIndex = 3) {
    const auto polygon = [](int a, int b, int c) {
        return chunk(LegacyPolygonId, 0, [=](R_MemoryFile& file) { file << 3 << a << b << c; });
    };
    return chunk(MeshId, 1, [&](R_MemoryFile& file) {
        // Texture coordinates have polygons of their own, which match those of the triangles
        // corner by corner: vertices 0, 1, 2 and 0, 2, 3 meet coordinates 0, 1, 2 and 0, 3, 4.
        // They come first here, so the two cannot be joined until the later chunks are read.
        append(file, chunk(MeshTexCoordId, 0, [&](R_MemoryFile& file) {
                   file << 1 << 2;
                   append(file, polygon(0, 1, 2) + polygon(0, 3, 4));
                   file << 0 << 0 << 5;
                   for (int i = 0; i < 5; ++i) file << M_Vector3(float(i), 0, 0);
               }));
        append(file, chunk(MeshVertexId, 0, [&](R_MemoryFile& file) {
                   file << 4;
                   for (int i = 0; i < 4; ++i) file << M_Vector3(0, float(i), 0);
               }));
        append(file, chunk(MeshTriangleId, 0, [&](R_MemoryFile& file) {
                   file << 2;
                   append(file, polygon(0, 1, 2) + polygon(0, 2, lastIndex));
                   file << 0 << 0;
               }));
        append(file,
               chunk(MeshFaceMaterialId, 0, [&](R_MemoryFile& file) { file << 2 << 0u << secondMaterial; }));
        append(file, chunk(MeshMaterialNameId, 0, [&](R_MemoryFile& file) {
                   file << 2 << R_String("A") << R_String("B") << 1 << 9;
               }));
        file << node("Old");
    });
}

TEST(Meshes, OfOldFilesGetVerticesWithTheirTextureCoordinates) {
    const MeshChunk one = readBack<MeshChunk>(oldSquare(0));
    EXPECT_EQ(one.node.name, "Old");
    // Corner 2 differs in its coordinates, corner 0 does not.
    EXPECT_EQ(one.triangles->indices, (Vector<unsigned short>{0, 1, 2, 0, 3, 4}));
    // Two material names give two groups. Both triangles use the first, which gets the four
    // vertices and a copy of vertex 2, five in all; the second begins at 5 and is empty.
    EXPECT_EQ(one.vertices->groups, (GroupRuns{{0, 5}, {5, 0}}));
    // Vertex 3 is that copy: it keeps the position of old vertex 2 and takes coordinate 3.
    EXPECT_EQ(one.vertices->positions[3], M_Vector3(0, 2, 0));
    EXPECT_EQ(one.channels[0]->coordinates[3], M_Vector3(3, 0, 0));
    EXPECT_TRUE(one.triangles->legacyPolygons.empty() && one.channels[0]->legacyPolygons.empty());

    // With a material each, the triangles share no vertices: each group gets three of its own, and
    // its indices start again at 0.
    const MeshChunk two = readBack<MeshChunk>(oldSquare(1));
    EXPECT_EQ(two.triangles->indices, (Vector<unsigned short>{0, 1, 2, 0, 1, 2}));
    EXPECT_EQ(two.vertices->groups, (GroupRuns{{0, 3}, {3, 3}}));

    // Material 2 of two, vertex 4 of four and vertex -1 are each one step outside their range.
    for (const std::string& damaged : {oldSquare(2), oldSquare(0, 4), oldSquare(0, -1)}) {
        Reading file(damaged);
        MeshChunk mesh;
        EXPECT_THROW(file >> mesh, R_MemoryFileException*);
    }
}

// Whatever damage a file has, reading it ends in an error or in records that may be used.
TEST(Records, SurviveDamage) {
    // The seed is fixed, so a failure comes again on the next run.
    std::mt19937 random(1);
    // The record is kept from round to round, so each read starts from what the last one left,
    // even if that one ended in an error.
    const auto survives = [&](const std::string& whole, auto record) {
        for (int round = 0; round < 3000; ++round) {
            // Every third round cuts the bytes at a random length, which may be 0; the others keep
            // them whole.
            std::string bytes = whole.substr(0, round % 3 ? whole.size() : random() % whole.size());
            // One to four bytes are overwritten, about half of them with 0xFF, which can make a
            // count huge or negative. The test for empty keeps the remainder below from dividing
            // by zero.
            for (int i = random() % 4; i >= 0 && !bytes.empty(); --i)
                bytes[random() % bytes.size()] = static_cast<char>(random() % 2 ? random() : 0xFF);
            try {
                Reading file(bytes);
                file >> record;
                // The result is dropped: writing is a way to use the record that was accepted,
                // since returning from the read is not enough.
                bytesOf(record);
            } catch (const R_Exception*) {
            }
        }
    };
    survives(bytesOf(smallMesh()), MeshChunk());
    survives(oldSquare(1), MeshChunk());
    survives(bytesOf(MaterialListChunk{"", {material(), material()}}), MaterialListChunk());
    survives(bytesOf(keyframes()), KeyframeAnimationChunk());
    survives(bytesOf(spotAnimation()), SpotLightAnimationChunk());
    survives(bytesOf(skin()), SkinChunk());
}

} // namespace
