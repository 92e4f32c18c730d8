/*
 * Runs the program that makes the figure and the exporter on its scene, then compares the results
 * with the files kept beside the sources and with the scene itself. For the latter, verticesAt
 * works out the skinned vertices from the glTF data, while drawn does so from the engine's vertex
 * buffers and bone matrices, so that the two can be held against each other. The tests share one
 * temporary folder, filled once before the first of them, and those that need other exports make
 * them in folders below it.
 */
#include "samples/models/Figure.h"

#include "bedrock/File.h"
#include "models/qm2/VertexAnimation.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/maths/Quaternion.h"
#include "platform/services/Process.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <map>

namespace {

const std::filesystem::path sample = std::filesystem::path(testkit::source("samples/models"));

// A failed ASSERT leaves this function but not its caller, which goes on to its next step with the
// failure recorded.
void run(const char* program, std::vector<std::string> arguments, const std::string& folder) {
    platform::Process process;
    ASSERT_TRUE(process.start(program, arguments, folder));
    ASSERT_TRUE(process.wait(std::chrono::minutes(4)));
    ASSERT_EQ(process.exitCode(), 0);
}

// The figure and its exports, made again.
struct FigureTest : testing::Test {
    static void SetUpTestSuite() {
        folder = new testkit::TemporaryFolder;
        // The scene must be written first, since exportFigure reads figure.glb from the same
        // folder.
        run(PROGRAM, {"figure.glb"}, folder->path());
        exportFigure(folder->path());
    }
    // From the scene in a folder, by what its settings say.
    static void exportFigure(const std::string& place) {
        // Each export is a run of its own with the folder as its working directory, so the file
        // names are relative to it. StandsAndWalksAsItsSceneSays writes a settings file there
        // beforehand; the other callers write none.
        const auto exportTo = [&](const char* model, std::vector<std::string> more) {
            std::vector<std::string> arguments = {"figure.glb", model, "-quiet", "-settings",
                                                  place + "/settings"};
            arguments.insert(arguments.end(), more.begin(), more.end());
            run(MODELHOST, arguments, place);
        };
        exportTo("figure.qm2", {"-only", "Body", "-only", "Head"});
        exportTo("bones.qm2", {"-only", "Hips"});
        exportTo("walk.qm2", {"-only", "Hips", "-animation", "Walk"});
        // This one is not exported but taken from the sources. The copy throws if the target
        // exists, so a folder can be filled only once.
        std::filesystem::copy_file(sample / "figure.qm", std::filesystem::path(place) / "figure.qm");
    }
    static void TearDownTestSuite() { delete folder; }

    // Static because the test framework makes a new fixture object for each test, while the
    // exports are to be made once.
    static testkit::TemporaryFolder* folder;
};
testkit::TemporaryFolder* FigureTest::folder;

TEST_F(FigureTest, IsMadeAgainByteForByte) {
    for (const char* const file : {"figure.glb", "figure.qm2", "figure.skd", "bones.qm2", "walk.qm2",
                                   "Cloth_228AA66D.tga", "Skin_2263494E.tga"}) {
        const std::string made = testkit::readFile(*folder / file);
        // Two empty strings would compare as equal, so emptiness is ruled out separately.
        EXPECT_FALSE(made.empty());
        // Comparing inside EXPECT_TRUE keeps the binary contents out of the failure message.
        EXPECT_TRUE(made == testkit::readFile(sample / file)) << file;
    }
}

// ---- where the scene's own format puts the vertices

template <class T> std::vector<T> listOf(const tinygltf::Model& model, int accessor) {
    // Reads the whole view and ignores the accessor's own offset and count, which fits accessors
    // made by GltfWriter, with a view each and offset 0. The result is a flat list of numbers: 48
    // bytes read as float give 12, or four places.
    const tinygltf::Accessor& from = model.accessors[std::size_t(accessor)];
    const tinygltf::BufferView& view = model.bufferViews[std::size_t(from.bufferView)];
    std::vector<T> list(view.byteLength / sizeof(T));
    std::memcpy(list.data(), &model.buffers[0].data[view.byteOffset], view.byteLength);
    return list;
}

// glTF stores matrices column by column for column vectors, while the engine multiplies row
// vectors from the left. Each stored column thus becomes a row, numbers 12 to 14 being the
// translation, and the fourth number of each column is dropped.
M_Matrix4x3 matrixOf(const float* from) {
    M_Matrix4x3 m;
    for (int row = 0; row < 4; ++row) m[row] = {from[4 * row], from[4 * row + 1], from[4 * row + 2]};
    return m;
}

// Places of all nodes; without a time they stand as the file has them.
std::vector<M_Matrix4x3> placesAt(const tinygltf::Model& model, float time) {
    std::vector<M_Matrix4x3> places(model.nodes.size());
    std::vector<int> parents(model.nodes.size(), -1);
    for (std::size_t i = 0; i < places.size(); ++i) {
        // Of a node's resting state only the translation is read, so a rotation or scale stored in
        // a node would be missed.
        const std::vector<double>& t = model.nodes[i].translation;
        if (!t.empty()) places[i].translation = {float(t[0]), float(t[1]), float(t[2])};
        for (const int child : model.nodes[i].children) parents[std::size_t(child)] = int(i);
    }
    for (const auto& channel : model.animations[0].channels) {
        // A negative time stands for no time: the channels are skipped and the resting
        // translations remain.
        if (time < 0) break;
        const auto& sampler = model.animations[0].samplers[std::size_t(channel.sampler)];
        const auto times = listOf<float>(model, sampler.input), values = listOf<float>(model, sampler.output);
        // The first key later than the time, so with keys at 0, 0.5 and 1 a time of 0.5 gives next
        // = 2 and last = 1. The time must not lie before the first key and must lie before the
        // last, or one of the two indices falls outside the list.
        const std::size_t next = std::size_t(std::ranges::upper_bound(times, time) - times.begin()),
                          last = next - 1;
        // For a time of 0.4 between keys at 0.25 and 0.5 this is 0.6.
        const float share = (time - times[last]) / (times[next] - times[last]);
        M_Matrix4x3& place = places[std::size_t(channel.target_node)];
        if (channel.target_path == "translation") {
            const M_Vector3 a(values[3 * last], values[3 * last + 1], values[3 * last + 2]),
                b(values[3 * next], values[3 * next + 1], values[3 * next + 2]);
            place.translation = lerp(a, b, share);
        } else {
            // glTF stores x, y, z, w, but the constructor takes w first. Any path other than
            // translation is read this way, so a scale channel would not fit.
            const auto rotation = [&](std::size_t key) {
                return M_Quaternion(values[4 * key + 3], values[4 * key], values[4 * key + 1],
                                    values[4 * key + 2]);
            };
            place.rotation = M_Quaternion::slerp(rotation(last), rotation(next), share).toMatrix();
        }
    }
    for (std::size_t i = 0; i < places.size(); ++i) // parents come first
        if (parents[i] >= 0) places[i] *= places[std::size_t(parents[i])];
    return places;
}

// Skins on the processor: each vertex goes through the inverse bind matrix into the joint's space,
// then through the joint's place at that time, and the four results are added by weight. The joint
// numbers index skin.joints, which in turn gives the node.
std::vector<M_Vector3> verticesAt(const tinygltf::Model& model, const tinygltf::Mesh& mesh, float time) {
    const std::vector<M_Matrix4x3> places = placesAt(model, time);
    const tinygltf::Skin& skin = model.skins[0];
    const auto ties = listOf<float>(model, skin.inverseBindMatrices);
    const auto& attributes = mesh.primitives[0].attributes;
    const auto from = listOf<float>(model, attributes.at("POSITION")),
               weights = listOf<float>(model, attributes.at("WEIGHTS_0"));
    const auto joints = listOf<unsigned char>(model, attributes.at("JOINTS_0"));
    std::vector<M_Vector3> vertices(from.size() / 3);
    for (std::size_t i = 0; i < vertices.size(); ++i)
        for (std::size_t k = 4 * i; k < 4 * i + 4; ++k)
            vertices[i] += M_Vector3(from[3 * i], from[3 * i + 1], from[3 * i + 2]) *
                           matrixOf(&ties[16 * joints[k]]) * places[std::size_t(skin.joints[joints[k]])] *
                           weights[k];
    for (M_Vector3& vertex : vertices) vertex.z = -vertex.z; // the engine's space is mirrored
    return vertices;
}

// ---- and where the engine does

struct Drawn {
    M_Vector3 place, normal;
    float u, v;
};
// Call updateBoneMatrices after posing the figure and before this, as the matrices are read as
// they stand.
std::vector<Drawn> drawn(const QM2::QM_VertexAnimation& model, unsigned mesh) {
    const P_VirtualObject& object = *model.getSkin()->getMesh(mesh);
    // Casting to a reference throws if the primitive is no skin, instead of giving null.
    auto& skin = dynamic_cast<P_SkinMesh&>(*object.getPrimitive(0));
    P_VertexBuffer& buffer = skin.getVertexBuffer();
    std::vector<Drawn> vertices;
    for (unsigned i = 0; i < skin.getVertexCount(); ++i) {
        M_Vector3 place;
        for (int k = 0; k < skin.getInfluenceCount(i); ++k)
            place += buffer.getPosition(i) * *object.getBoneMatrices()[buffer.getMatrixIndex(i, k)] *
                     buffer.getWeight(i, k);
        const float* const uv = buffer.accessTextureCoordinates(0) + 2 * i;
        // The normal is turned with the object but not by the bones, so it suits the standing
        // figure, the one case in which it is checked.
        vertices.push_back({place * object.getObjectToWorldMatrix(),
                            buffer.accessNormals()[i] * object.getObjectToWorldMatrix().rotation, uv[0],
                            uv[1]});
    }
    return vertices;
}

void expectToStandAndWalkAsItsSceneSays(const std::string& place) {
    R_File::setArchiveHandling(0);
    const R_FileDirectoryChange current(place.c_str());
    QM2::QM_VertexAnimation figure("figure.qm", "bones", "skin");
    ASSERT_EQ(figure.getSkin()->getTotalMeshes(), 2);
    const tinygltf::Model model = buildFigure();
    // Animation 0 is compared with the resting scene and animation 1 with its walk.
    const auto pose = [&figure](int animation, float frame) {
        ASSERT_TRUE(figure.animateObjectFrame(animation, frame, nullptr));
        figure.updateBoneMatrices();
    };

    for (unsigned mesh = 0; mesh < 2; ++mesh) {
        const tinygltf::Mesh& from = model.meshes[mesh];
        ASSERT_EQ(from.name, figure.getSkin()->getMesh(mesh)->getName());
        const auto uv = listOf<float>(model, from.primitives[0].attributes.at("TEXCOORD_0"));
        const std::vector<M_Vector3> rest = verticesAt(model, from, -1);
        pose(0, 0);
        // Each vertex that is drawn is one of the scene's: of the same place and the same spot of the
        // picture.
        const std::vector<Drawn> standing = drawn(figure, mesh);
        // For each drawn vertex, the number of its counterpart in the scene. It is found once at
        // rest and used again for every frame of the walk.
        std::vector<std::size_t> sources;
        for (const Drawn& vertex : standing) {
            std::size_t source = 0;
            // The place alone would not do, since vertices on a seam share it and differ in their
            // spot of the picture. Without a match the search ends at rest.size(), which the next
            // check catches.
            while (source < rest.size() &&
                   ((rest[source] - vertex.place).maxNorm() > 1e-3f ||
                    std::abs(uv[2 * source] - vertex.u) + std::abs(uv[2 * source + 1] - vertex.v) > 1e-4f))
                ++source;
            ASSERT_LT(source, rest.size());
            sources.push_back(source);
            // No seam of the picture shows as an edge.
            for (const Drawn& other : standing)
                if ((other.place - vertex.place).maxNorm() < 1e-5f) {
                    // 0.99 allows about 8 degrees between unit normals. Each vertex also meets
                    // itself here, so a normal clearly shorter than 1 fails too.
                    ASSERT_GT(other.normal.dot(vertex.normal), 0.99f);
                }
        }
        for (float frame = 0; frame < 30; ++frame) { // then it begins anew
            pose(1, frame);
            // Frames are a thirtieth of a second: frame 15 is compared with the time 0.5.
            const std::vector<M_Vector3> expected = verticesAt(model, from, frame / 30);
            const std::vector<Drawn> walking = drawn(figure, mesh);
            for (std::size_t i = 0; i < walking.size(); ++i) // each joint may be off by a thousandth
                ASSERT_LT((walking[i].place - expected[sources[i]]).maxNorm(), 2e-3f)
                    << from.name << ", " << frame;
        }
    }
    // The walk does not begin as the figure was made.
    EXPECT_GT(
        (verticesAt(model, model.meshes[0], 0)[20] - verticesAt(model, model.meshes[0], -1)[20]).maxNorm(),
        0.01f);
}

// The exporter leaves out keys that the engine will not miss, which depends on how that blends the others.
TEST_F(FigureTest, StandsAndWalksAsItsSceneSays) {
    for (const std::string interpolation : {"none", "normalized", "orthonormalized"}) {
        SCOPED_TRACE(interpolation);
        const std::filesystem::path place = *folder / interpolation;
        std::filesystem::create_directories(place / "settings");
        std::filesystem::copy_file(*folder / "figure.glb", place / "figure.glb");
        // The stream is a temporary that closes at the end of the statement, so the settings are
        // on disk before the exporter starts.
        std::ofstream(place / "settings/QMExportAdditional.cfg")
            << "[animation] frameToFrameInterpolation = \"" << interpolation << "\";";
        exportFigure(place);
        expectToStandAndWalkAsItsSceneSays(place);
    }
}

// The same figure with a skeleton in centimetres, as many are made, below a scale of a hundredth.
tinygltf::Model inCentimetres() {
    tinygltf::Model model = buildFigure();
    // Multiplies the floats of an accessor by 100 in the buffer itself, so data shared by two
    // accessors must not be passed twice. With a stride of 3 no remainder is 3 and everything
    // grows; with 4, numbers 3, 7, 11 and 15 of a matrix stay.
    const auto enlarge = [&model](int accessor, std::size_t stride) {
        const tinygltf::BufferView& view =
            model.bufferViews[std::size_t(model.accessors[std::size_t(accessor)].bufferView)];
        for (std::size_t i = 0; i < view.byteLength / sizeof(float); ++i) {
            if (i % stride == 3) continue; // the last column of a matrix
            unsigned char* const place = &model.buffers[0].data[view.byteOffset + i * sizeof(float)];
            float number;
            std::memcpy(&number, place, sizeof(number));
            number *= 100;
            std::memcpy(place, &number, sizeof(number));
        }
    };
    model.nodes[0].scale = {0.01, 0.01, 0.01};
    // Each joint needs a mesh of its own here: -1 would be no valid index, and a shared mesh would
    // grow twice.
    for (const int joint : model.skins[0].joints) {
        const tinygltf::Node& node = model.nodes[std::size_t(joint)];
        for (double& number : model.nodes[std::size_t(joint)].translation) number *= 100;
        enlarge(model.meshes[std::size_t(node.mesh)].primitives[0].attributes.at("POSITION"), 3);
    }
    // The rotation part grows along with the translation, because it has to undo the hundredth
    // above the joints. The vertices of the skinned meshes can therefore stay in metres.
    enlarge(model.skins[0].inverseBindMatrices, 4);
    // Rotations have no unit, so their keys are left alone.
    for (const auto& channel : model.animations[0].channels)
        if (channel.target_path == "translation")
            enlarge(model.animations[0].samplers[std::size_t(channel.sampler)].output, 3);
    return model;
}

// Also what hangs on its bones does.
TEST_F(FigureTest, KeepsItsSizeWhileItsAnimationsAreBlended) {
    const std::string place = *folder / "small";
    std::filesystem::create_directory(place);
    const tinygltf::Model model = inCentimetres();
    ASSERT_TRUE(
        tinygltf::TinyGLTF().WriteGltfSceneToFile(&model, place + "/figure.glb", true, true, false, true));
    exportFigure(place);

    R_File::setArchiveHandling(0);
    const R_FileDirectoryChange current(place.c_str());
    QM2::QM_VertexAnimation figure("figure.qm", "bones", "skin");
    // The yardstick is the figure in metres at frame 10. Both temporaries live until the end of
    // the statement, so the mesh may come from the second.
    const std::vector<M_Vector3> expected = verticesAt(buildFigure(), buildFigure().meshes[0], 10 / 30.0f);
    const auto expectWalking = [&](const char* way) {
        figure.updateBoneMatrices();
        for (const Drawn& vertex : drawn(figure, 0)) {
            // Any scene vertex at this place will do; no pairing is kept as in the test above.
            const auto isThere = [&](const M_Vector3& other) {
                return (other - vertex.place).maxNorm() < 2e-3f;
            };
            ASSERT_TRUE(std::ranges::any_of(expected, isThere)) << way << ", " << vertex.place.x;
        }
    };
    ASSERT_TRUE(figure.animateObjectFrame(1, 10, nullptr));
    expectWalking("played");
    // Blending frame 10 half and half with itself must give the same pose again, so a size lost in
    // the blending would show.
    ASSERT_TRUE(figure.crossAnimateObjectFrame(1, 10, 0.5f, 1, 10, nullptr));
    expectWalking("blended");

    const QM2::QM_ObjectAnimation metres((sample / "bones.qm2").c_str(), (sample / "walk.qm2").c_str(),
                                         nullptr, false);
    ASSERT_EQ(figure.getTotalMeshes(), metres.getTotalMeshes());
    for (unsigned bone = 0; bone < figure.getTotalMeshes(); ++bone) {
        // Within the loop, expected is the bone from the sample in metres and hides the list of
        // vertices.
        P_VirtualObject &own = *figure.getMesh(bone), &expected = *metres.getMesh(bone);
        // A hundredth left in the matrix would make this length 0.01 instead of 1.
        EXPECT_NEAR(own.getObjectToWorldMatrix().rotation[0].length(), 1, 1e-3f) << own.getName();
        EXPECT_LT((own.getBoundingBoxMax() - expected.getBoundingBoxMax()).maxNorm(), 1e-3f) << own.getName();
    }
}

} // namespace
