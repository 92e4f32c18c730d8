/*
 * Builds a small 3ds Max scene in memory, runs the exporter on it and reads the files back as
 * chunks that a test can compare. A test hangs nodes into the scene with add(), changes the
 * settings and calls exported(). That goes through exportTo(), which writes the settings to the
 * folder that the scene names for configuration, where the exporter finds them. Scene, settings
 * and folder last as long as the fixture, so a later export in the same test sees what earlier
 * steps left there.
 */
#pragma once

#include "bedrock/File.h"
#include "maxplugins/qmexport/ExportSettings.h"
#include "maxplugins/qmexport/SceneExport.h"
#include "maxplugins/qmmaterial/Material.h"
#include "maxplugins/qmmaterial/Texture.h"
#include "models/records/ChunkId.h"
#include "platform/max/Physique.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <fstream>

// A scene that a test fills by hand, and what becomes of it.
struct ExportedScene : testing::Test {
    testkit::TemporaryFolder folder;
    max::Interface scene;
    ExportSettings settings;
    std::string messages; // of the last export

    ExportedScene() {
        R_File::setArchiveHandling(0); // names are those of the disk
        max::SetFrameRate(30);
        scene.plugCfgDir = folder.path();
        // Max counts 4800 ticks a second, so at 30 frames a second one frame takes 160 ticks and
        // the range ends at frame 10.
        scene.animRange = {0, 10 * 160};
        settings.dumpInfo = settings.environment = settings.loop = 0;
    }

    // Without a parent the node goes under the root. The first call makes the material and later
    // calls share it, so nodes differ in material just where a test sets another one or clears the
    // member.
    max::INode& add(const char* name, max::Object* object, max::INode* parent = nullptr) {
        max::INode& node = (parent ? *parent : scene.root).AddChild(name);
        node.SetObjectRef(object);
        if (!material) material = makeMaterial("Plain");
        node.SetMtl(material);
        return node;
    }
    QMMaterial* material = nullptr; // of new nodes

    static QMMaterial* makeMaterial(const char* name) {
        auto* const made = new QMMaterial;
        made->SetName(name);
        return made;
    }

    // A square of two triangles.
    static max::TriObject* square() {
        auto* const object = new max::TriObject;
        object->mesh.verts = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
        object->mesh.faces = {{{0, 1, 2}, 1, 0}, {{0, 2, 3}, 1, 0}};
        return object;
    }
    static max::TriObject* nothing() { return new max::TriObject; } // a bone

    // Gives 1 for success and 0 after an error. The settings are written anew each time, so a
    // change between two exports takes effect. With TRUE no dialog opens and errors arrive on
    // stderr, from where they go into messages.
    int exportTo(const std::string& name = "model.qm2") {
        settings.write(folder / "QMExport.cfg");
        testing::internal::CaptureStderr();
        QMSceneExport exporter;
        const int result = exporter.DoExport((folder / name).c_str(), nullptr, &scene, TRUE, 0);
        messages = testing::internal::GetCapturedStderr();
        return result;
    }

    // A file that does not exist gives an empty string, which tests use to show that nothing was
    // written.
    std::string bytes(const std::string& name) const {
        std::ifstream file(folder / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    struct Model {
        std::vector<unsigned> chunks; // their ids, in the file's order
        std::vector<QM2::MeshChunk> meshes;
        std::vector<QM2::MaterialListChunk> materials;
        std::vector<QM2::KeyframeAnimationChunk> animations;
        std::vector<QM2::CameraChunk> cameras;
        std::vector<QM2::HelperChunk> helpers;
        std::vector<QM2::EnvironmentChunk> environments;
        std::vector<QM2::PointLightChunk> pointLights;
        std::vector<QM2::SpotLightChunk> spotLights;
        std::vector<QM2::DirectionalLightChunk> directionalLights;
        std::vector<QM2::PointLightAnimationChunk> pointLightAnimations;
        std::vector<QM2::SpotLightAnimationChunk> spotLightAnimations;
        std::vector<QM2::DirectionalLightAnimationChunk> directionalLightAnimations;

        // The reference points into this Model, which must therefore outlive it. A missing target
        // ends the test with an exception that carries its name.
        const QM2::KeyframeAnimationChunk& animation(std::string_view target) const {
            for (const auto& animation : animations)
                if (animation.header.target == target) return animation;
            throw std::out_of_range(std::string(target));
        }
    };

    // A failed export is recorded but does not stop the reading, which then sees an earlier
    // model.qm2 or nothing. The check is an EXPECT because ASSERT returns without a value and so
    // needs a void function.
    Model exported() {
        Model model;
        EXPECT_EQ(exportTo(), 1) << messages;
        const std::string content = bytes("model.qm2");
        R_MemoryFile file(content.data(), unsigned(content.size()), false);
        const auto take = [&file](auto& list) { file >> list.emplace_back(); };
        while (file.getRemaining()) {
            model.chunks.push_back(file.peekChunk().getID());
            switch (model.chunks.back()) {
            case QM2::MeshId:
                take(model.meshes);
                break;
            case QM2::MaterialListId:
                take(model.materials);
                break;
            case QM2::KeyframeAnimationId:
                take(model.animations);
                break;
            case QM2::CameraId:
                take(model.cameras);
                break;
            case QM2::HelperId:
                take(model.helpers);
                break;
            case QM2::EnvironmentId:
                take(model.environments);
                break;
            case QM2::PointLightId:
                take(model.pointLights);
                break;
            case QM2::SpotLightId:
                take(model.spotLights);
                break;
            case QM2::DirectionalLightId:
                take(model.directionalLights);
                break;
            case QM2::PointLightAnimationId:
                take(model.pointLightAnimations);
                break;
            case QM2::SpotLightAnimationId:
                take(model.spotLightAnimations);
                break;
            case QM2::DirectionalLightAnimationId:
                take(model.directionalLightAnimations);
                break;
            default:
                // Peeking did not consume the unknown chunk, so going on would meet it again
                // without end.
                ADD_FAILURE() << "chunk " << model.chunks.back();
                return model;
            }
        }
        return model;
    }

    // Exports nothing itself: an export to the default name has to come first, as it writes
    // model.skd beside model.qm2.
    QM2::SkinChunk exportedSkin() const {
        const std::string content = bytes("model.skd");
        R_MemoryFile file(content.data(), unsigned(content.size()), false);
        QM2::SkinChunk skin;
        file >> skin;
        return skin;
    }
};
