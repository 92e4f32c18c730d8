/*
 * Times complete exports of two made-up scenes with Google Benchmark: a hundred nodes in chains,
 * most of them moving, and one large mesh. Each benchmark builds its scene once and gives it to
 * exportScene, which writes the settings before the timed loop and then exports to the same file
 * in every round.
 */
#include "bedrock/File.h"
#include "maxplugins/qmexport/ExportSettings.h"
#include "maxplugins/qmexport/SceneExport.h"
#include "maxplugins/qmmaterial/Material.h"
#include "testkit/TemporaryFolder.h"

#include <benchmark/benchmark.h>

#include <cmath>

using namespace max;

static void exportScene(benchmark::State& state, Interface& scene) {
    R_File::setArchiveHandling(0);
    const testkit::TemporaryFolder folder;
    // The settings file goes into the folder that the scene names as its configuration folder.
    scene.plugCfgDir = folder.path();
    ExportSettings settings;
    settings.dumpInfo = settings.loop = 0;
    settings.write(folder / "QMExport.cfg");
    for (auto _ : state) {
        // An exporter gathers names and counts in its members, so every round starts with a new
        // one.
        QMSceneExport exporter;
        if (!exporter.DoExport((folder / "a.qm2").c_str(), nullptr, &scene, TRUE, 0))
            state.SkipWithError("The export failed.");
    }
}

// Ten limbs of ten bones each. Some stand still, as fingers do.
static void walk(benchmark::State& state) {
    Interface scene;
    // Times are in ticks, 160 to a frame at 30 frames a second: this is 1000 frames.
    scene.animRange = {0, 999 * 160};
    auto* const material = new QMMaterial;
    for (int limb = 0; limb < 10; ++limb) {
        INode* parent = &scene.root;
        for (int bone = 0; bone < 10; ++bone) {
            parent = &parent->AddChild(std::to_string(10 * limb + bone));
            parent->SetObjectRef(new TriObject);
            parent->SetMtl(material);
            parent->transform = [=](TimeValue t) {
                // Bones 7 to 9 of each limb, 30 of the 100, keep one place.
                if (bone > 6) return Matrix3({}, {0, 10, 0});
                // The phase differs along a limb, so neighbouring bones do not turn alike.
                Matrix3 m = RotateXMatrix(0.5 * std::sin(double(t) / 700 + limb + bone));
                m.translation = {0, 10, 0};
                return m;
            };
        }
    }
    exportScene(state, scene);
}
BENCHMARK(walk)->Unit(benchmark::kMillisecond);

// Hills with a picture over them.
static void mesh(benchmark::State& state) {
    // 224 * 224 squares of two triangles are 100,352, over 225 * 225 vertices.
    constexpr DWORD size = 224; // which gives 100,000 triangles
    auto* const object = new TriObject;
    Mesh& mesh = object->mesh;
    for (DWORD y = 0; y <= size; ++y)
        for (DWORD x = 0; x <= size; ++x) {
            mesh.verts.emplace_back(float(x), float(y), float(std::sin(x * 0.1) * std::cos(y * 0.1)));
            mesh.tVerts.emplace_back(float(x) / size, float(y) / size, 0.0f);
        }
    for (DWORD y = 0; y < size; ++y)
        for (DWORD x = 0; x < size; ++x) {
            // A row has size + 1 vertices, so b lies one row above a. The first square has a = 0
            // and b = 225 and gives the triangles 0, 1, 225 and 225, 1, 226, which turn the same
            // way round.
            const DWORD a = y * (size + 1) + x, b = a + size + 1;
            for (const auto& corners : {std::array{a, a + 1, b}, std::array{b, a + 1, b + 1}}) {
                mesh.faces.push_back({corners, 1, 0});
                mesh.tvFace.push_back({corners});
            }
        }
    Interface scene;
    // A single frame, which leaves the time to the mesh.
    scene.animRange = {0, 0};
    INode& node = scene.root.AddChild("Hills");
    node.SetObjectRef(object);
    node.SetMtl(new QMMaterial);
    exportScene(state, scene);
}
BENCHMARK(mesh)->Unit(benchmark::kMillisecond);
