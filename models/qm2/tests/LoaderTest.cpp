#include "models/qm2/tests/Files.h"

using namespace qm2test;
using testing::ElementsAre;
using testkit::errorOf;

namespace {

// Writes down what it is handed.
struct Listener : QM_HelperCallback, QM_LightCallback, QM_CameraCallback, QM_UnknownChunkCallback {
    using QM_LightCallback::operator();
    void operator()(const HelperChunk& helper) override { heard.push_back(helper.text.c_str()); }
    void operator()(const SpotLightChunk& light) override { heard.push_back(light.node.name.c_str()); }
    void operator()(const M_Matrix4x3&, float nearClipping, float, float) override {
        heard.push_back("camera from " + std::to_string(int(nearClipping)));
    }
    void operator()(R_MemoryFile& file) override {
        heard.push_back("skin at " + std::to_string(file.getPosition()));
    }

    std::vector<std::string> heard;
};

struct Loader : Files {
    Loader() {
        save("scene.qm2", SkinChunk(), HelperChunk{{}, "first"}, SpotLightChunk{node("Lamp")},
             CameraChunk{{}, 1, 2, 3}, HelperChunk{{}, "last"});
        QM_Loader::setHelperCallback(&listener);
        QM_Loader::setLightCallback(&listener);
        QM_Loader::setCameraCallback(&listener);
        QM_Loader::setUnknownChunkCallback(&listener);
    }
    ~Loader() override {
        QM_Loader::clearAll();
        QM_Loader::freeCachedFile();
    }

    std::vector<std::string> load(const char* name, bool free = true) {
        listener.heard.clear();
        QM_Loader::load(name, free);
        return listener.heard;
    }

    Listener listener;
};

TEST_F(Loader, HandsEachRecordToWhoWantsIt) {
    EXPECT_THAT(load("scene.qm2"), ElementsAre("skin at 0", "first", "Lamp", "camera from 2", "last"));
    {
        const QM_LoaderState state;
        EXPECT_EQ(QM_Loader::getHelperCallback(), nullptr);
        EXPECT_THAT(load("scene.qm2"), ElementsAre());
    }
    QM_Loader::setLightCallback(nullptr);
    QM_Loader::setUnknownChunkCallback(nullptr);
    EXPECT_THAT(load("scene.qm2"), ElementsAre("first", "camera from 2", "last"));
    QM_Loader::popState(); // without a push
    EXPECT_EQ(QM_Loader::getHelperCallback(), &listener);
}

TEST_F(Loader, KeepsAFileByItsFullName) {
    load("scene.qm2", false);
    save("scene.qm2", HelperChunk{{}, "changed"});
    EXPECT_EQ(load("SCENE.QM2", true).size(), 5);
    EXPECT_THAT(load("scene.qm2", false), ElementsAre("changed"));

    folder.write("other/empty.txt", "");
    const R_FileDirectoryChange other("other");
    save("scene.qm2", HelperChunk{{}, "another"});
    EXPECT_THAT(load("scene.qm2", false), ElementsAre("another"));
}

TEST_F(Loader, RefusesWhatIsMissingOrNoModel) {
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(errorOf([&] { load("missing.qm2"); }), testing::HasSubstr("missing.qm2"));
    folder.write("text.qm2", "This is no model.");
    EXPECT_THROW(load("text.qm2"), R_MemoryFileException*);
}

} // namespace
