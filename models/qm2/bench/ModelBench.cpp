#include "bedrock/File.h"
#include "models/qm2/VertexAnimation.h"
#include "models/records/AnimationChunks.h"
#include "models/records/MeshChunk.h"
#include "models/records/SkinChunk.h"
#include "testkit/TemporaryFolder.h"

#include <benchmark/benchmark.h>

#include <numeric>

using namespace QM2;

namespace {

M_Matrix4x3 turned(float radians) {
    M_Matrix4x3 matrix;
    matrix.makeRotation({1, 2, 3}, radians);
    matrix.translation = {0.1f, 0, 0};
    return matrix;
}

// A figure of many bones in chains of ten, which sway, and a skin on them.
struct Figure {
    Figure(int bones, int frames, int triangles) {
        R_File::setArchiveHandling(0);
        current.construct(folder.path().c_str());
        R_MemoryFile rest(1024), skin(1024), data(1024);
        for (int i = 0; i < bones; ++i) {
            MeshChunk bone;
            bone.node = {name(i), turned(0), i % 10 ? name(i - 1) : "", i % 10 != 0, ""};
            rest << bone;
        }
        saveAnimation("sway.qm2", bones, frames, 0.01f);
        saveAnimation("turn.qm2", bones, frames, 0.03f);

        MeshChunk body;
        body.node.name = "Body";
        SkinChunk weights;
        weights.names = {"Body"};
        for (int i = 0; i < bones; ++i) weights.boneNames.push_back(name(i));
        for (int left = triangles; left > 0; left -= 20000) addGroup(body, weights, std::min(left, 20000));
        weights.primitiveFirstVertex = {0};
        weights.primitiveVertexCount = {unsigned(weights.boneCount.size())};
        skin << body;
        data << weights;
        rest.save("rest.qm2");
        skin.save("skin.qm2");
        data.save("skin.skd");
        folder.write("figure.qm",
                     "[bones] { [geometry] exportdata = \"rest.qm2\";\n"
                     "[animation] index = 0; filename = \"sway.qm2\";\n"
                     "[animation] index = 1; filename = \"turn.qm2\"; }\n"
                     "[skin] { [geometry] exportdata = \"skin.qm2\"; skindata = \"skin.skd\"; }\n");
    }

    static R_String name(int bone) { return ("Bone" + std::to_string(bone)).c_str(); }

    static void saveAnimation(const char* fileName, int bones, int frames, float speed) {
        R_MemoryFile file(1024);
        for (int i = 0; i < bones; ++i) {
            KeyframeAnimationChunk record;
            record.header = {name(i), 25, true};
            record.totalFrames = unsigned(frames);
            for (int frame = 0; frame < frames; ++frame)
                record.transformKeys.push_back({unsigned(frame), turned(speed * float(frame + i))});
            file << record;
        }
        file.save(fileName);
    }

    static void addGroup(MeshChunk& body, SkinChunk& weights, int triangles) {
        MeshVertexChunk& vertices = body.vertices.fill();
        const int count = triangles + 2; // a strip
        for (int i = 0; i < count; ++i) {
            vertices.positions.push_back({float(i), float(i & 1), 0});
            vertices.normals.push_back({0, 0, 1});
            body.channels[0].fill().coordinates.push_back({float(i), 0, 0});
            for (const int bone : {0, 1}) {
                if (!bone) weights.firstInfluence.push_back(int(weights.weights.size()));
                weights.boneIndices.push_back((i + bone) % int(weights.boneNames.size()));
                weights.weights.push_back(0.5f);
            }
            weights.boneCount.push_back(2);
        }
        for (int i = 0; i < triangles; ++i)
            for (int corner = 0; corner < 3; ++corner)
                body.triangles.fill().indices.push_back(static_cast<unsigned short>(i + corner));
        appendRun(vertices.groups, unsigned(count));
        appendRun(body.channels[0].fill().groups, unsigned(count));
        appendRun(body.triangles.fill().groups, unsigned(triangles) * 3);
    }

    testkit::TemporaryFolder folder;
    R_FileDirectoryChange current;
};

void load(benchmark::State& state) {
    const Figure figure(100, 1000, 100000);
    for (auto _ : state) QM_VertexAnimation model("figure.qm", "bones", "skin");
}
BENCHMARK(load)->Unit(benchmark::kMillisecond);

constexpr int Figures = 100, Bones = 60, Frames = 50;

// 100 figures of 60 bones, from two animations each.
void pose(benchmark::State& state) {
    const Figure figure(Bones, Frames, 100);
    const QM_VertexAnimation first("figure.qm", "bones", "skin");
    std::vector<std::unique_ptr<QM_VertexAnimation>> models;
    for (int i = 0; i < Figures; ++i) models.push_back(std::make_unique<QM_VertexAnimation>(first));
    float frame = 0;
    for (auto _ : state) {
        for (const auto& model : models) {
            model->crossAnimateObjectFrame(0, frame, 0.4f, 1, frame, nullptr);
            model->updateBoneMatrices();
        }
        frame = frame > Frames ? 0 : frame + 0.4f;
    }
    state.SetItemsProcessed(state.iterations() * Figures * Bones);
}
BENCHMARK(pose)->Unit(benchmark::kMicrosecond);

// The same sums over the same keys, with nothing around them.
void posePlainly(benchmark::State& state) {
    struct Key {
        M_Vector3 translation;
        M_Quaternion rotation;
        M_Matrix4x3 toMatrix() const { return {rotation.toMatrix(), translation}; }
    };
    std::vector<Key> keys[2];
    for (int animation = 0; animation < 2; ++animation)
        for (int bone = 0; bone < Bones; ++bone)
            for (int frame = 0; frame <= Frames; ++frame) {
                const M_Matrix4x3 matrix = turned((animation ? 0.03f : 0.01f) * float(frame + bone));
                keys[animation].push_back({matrix.translation, M_Quaternion(matrix.rotation)});
            }
    std::vector<M_Matrix4x3> inverseBind(Bones), world(Bones), palette(Bones * Figures);
    float frame = 0;
    for (auto _ : state) {
        for (int figure = 0; figure < Figures; ++figure)
            for (int bone = 0; bone < Bones; ++bone) {
                const int key = bone * (Frames + 1) + int(frame) % Frames;
                const float factor = frame - float(int(frame));
                M_Matrix4x3 places[2];
                for (int animation = 0; animation < 2; ++animation) {
                    const M_Matrix4x3 from = keys[animation][key].toMatrix();
                    places[animation] = from + (keys[animation][key + 1].toMatrix() - from) * factor;
                }
                M_Matrix4x3 place = places[0] * 0.4f + places[1] * 0.6f;
                for (M_Vector3& row : place.rotation.rows) row.normalize();
                world[bone] = bone % 10 ? place * world[bone - 1] : place;
                palette[figure * Bones + bone] = inverseBind[bone] * world[bone];
            }
        benchmark::DoNotOptimize(palette.data());
        benchmark::ClobberMemory();
        frame = frame > Frames ? 0 : frame + 0.4f;
    }
    state.SetItemsProcessed(state.iterations() * Figures * Bones);
}
BENCHMARK(posePlainly)->Unit(benchmark::kMicrosecond);

} // namespace
