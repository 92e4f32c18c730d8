/*
 * Checks the ways in which export options reach the exporter: the settings file, the script and
 * the dialog. The three meet in one folder, where QMExport.cfg carries values from one dialog or
 * export to the next and QMExportAdditional.cfg can override them. Dialog tests run the real
 * windows: a handler is registered first, because the call that opens a window does not return
 * until that handler has closed it. The last two tests go through the whole exporter with prompts
 * turned on.
 */
#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "maxplugins/qmexport/ExportOptions.h"
#include "maxplugins/qmexport/MessageDialogs.h"
#include "maxplugins/qmexport/SceneExport.h"
#include "platform/max/Time.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/tests/Modal.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct OptionsTest : testing::Test {
    testkit::TemporaryFolder folder;
    OptionsTest() {
        R_File::setArchiveHandling(0);
        max::SetFrameRate(30);
    }

    // The beginning of a file as older versions wrote it.
    std::string oldFile(int version, unsigned length = 0) {
        R_MemoryFile file(256);
        file << version;
        // Seventeen zeros for the whole numbers after the version. They differ from defaults such
        // as geometry = 1, so a test can tell a value that was read from one that was left alone.
        for (int i = 2; i <= 18; ++i) file << 0;
        file << 0.5f << 2.0f << 1 << CString("old");
        const std::string path = folder / "QMExport.cfg";
        file.save(path.c_str());
        // Cuts the file short; 0 stands for the whole file.
        if (length) std::filesystem::resize_file(path, length);
        return path;
    }
};

TEST_F(OptionsTest, SettingsComeBackAndPathsAreRemembered) {
    ExportSettings settings;
    settings.skinning = settings.geometry = 0;
    settings.interpolation = QM2::Interpolation::Orthonormalized;
    settings.positionDelta = 0.25f;
    settings.texturePaths = {"first", "second", "third"};
    settings.texturePath = "second";
    const std::string file = folder / "a.cfg";
    ASSERT_TRUE(settings.write(file));
    ExportSettings read;
    ASSERT_TRUE(read.read(file));
    EXPECT_EQ(read.skinning, 0);
    EXPECT_EQ(read.interpolation, settings.interpolation);
    EXPECT_EQ(read.positionDelta, 0.25f);
    // The path in use moves to the front and the others keep their order.
    EXPECT_THAT(read.texturePaths, ElementsAre("second", "first", "third"));
    EXPECT_EQ(read.texturePath, "second");
    read.texturePath = "";
    ASSERT_TRUE(read.write(file));
    ExportSettings again;
    ASSERT_TRUE(again.read(file));
    EXPECT_EQ(again.texturePath, ".");
}

TEST_F(OptionsTest, OldAndDamagedFilesLeaveTheRest) {
    ExportSettings old;
    EXPECT_TRUE(old.read(oldFile(1)));
    EXPECT_EQ(old.geometry, 0);
    EXPECT_EQ(old.rescaleValue, 2);
    EXPECT_EQ(old.texturePath, "old");
    // A file of version 1 has no value for this or for the position delta, so both keep their
    // defaults.
    EXPECT_EQ(old.skinning, 1);
    EXPECT_EQ(old.positionDelta, 0.001f);
    ExportSettings newer;
    EXPECT_FALSE(newer.read(oldFile(11)));
    // A refused file changes nothing: its zero for geometry has not arrived.
    EXPECT_EQ(newer.geometry, 1);
    // The size is taken from a complete file first, as each later call overwrites the same path
    // with a shorter one.
    const auto size = unsigned(std::filesystem::file_size(oldFile(1)));
    for (unsigned length = 1; length < size; ++length)
        EXPECT_FALSE(ExportSettings().read(oldFile(1, length)));
}

TEST_F(OptionsTest, AScriptChangesThem) {
    const struct {
        const char* script;
        const char* problem;
        // The dialog ends at frame 100, and a loop leaves out its last frame, hence 99. If the
        // script asks for the decrease itself, the 50 given to readScript() counts instead: 50 - 1
        // = 49. loopToFrame without a start and end gives -1 for all three, and an end that is too
        // large is brought down to 400000.
        int start, end, loopTo;
        bool loops;
    } cases[] = {
        {"[animation] positionDelta = 0.5; ", "", 0, 99, 0, true},
        {"[animation] loopToFrame = 10; startFrame = 5; endFrame = 20; ", "", 5, 20, 10, true},
        {"[animation] loopToFrame = 10; ", "", -1, -1, -1, true},
        {"[animation] loopToFrame = 10; startFrame = 0; endFrame = 2000000000; ", "", 0, 400000, 10, true},
        {"[animation] loop = 0; ", "", 0, 100, 0, false}, // which has its last frame, as without the script
        {"[animation] loop = 0; loopToFrame = 10; startFrame = 5; endFrame = 20; ", "", 5, 20, 10, false},
        {"[animation] decreaseEndFrameByOne = 1; ", "", 0, 49, 0, true},
        {"[animation] frameToFrameInterpolation = \"Normalized\"; ", "method not valid(Normalized)", 0, 99, 0,
         true},
        {"[animation] what = 1; ", "Unknown variable", 0, 99, 0, true},
        {"[other] loop = 1; ", "animation", 0, 99, 0, true},
    };
    for (const auto& test : cases) {
        QMExportDialog dialog(folder.path().string());
        dialog.endFrame = 100;
        QMExportOptions options;
        options.take(dialog);
        const std::string problem =
            options.readScript(folder.write("QMExportAdditional.cfg", test.script), 50);
        EXPECT_THAT(problem, HasSubstr(test.problem)) << test.script;
        // HasSubstr("") matches any text, so this line is what shows that the scripts without an
        // expected problem report none.
        EXPECT_EQ(problem.empty(), !*test.problem) << problem;
        EXPECT_EQ(options.m_iStartFrame, test.start) << test.script;
        EXPECT_EQ(options.m_iEndFrame, test.end) << test.script;
        EXPECT_EQ(options.m_iLoopToFrame, test.loopTo) << test.script;
        EXPECT_EQ(options.m_bLoop, test.loops);
        EXPECT_EQ(options.m_bLoopInterpolation, test.loops);
    }
    QMExportOptions options;
    // A script that does not exist is no problem, since it is optional.
    EXPECT_EQ(options.readScript(folder / "none.cfg", 50), "");
}

TEST_F(OptionsTest, TheDialogIsFilledInAndKeepsItsValues) {
    // Each call makes a new dialog, so what one leaves for the next has to go through the file in
    // the folder. The action must close the window, or run() would not come back.
    const auto open = [this](std::function<void(QMExportDialog&)> act) {
        QMExportDialog dialog(folder.path().string());
        dialog.endFrame = 100;
        // Switches MFC to the module of the plugin until the end of the scope, so that the
        // dialog's resources are looked up there.
        AFX_MANAGE_STATE(&qmExportModule);
        return gui::run(dialog, [&] {
            gui::picture(dialog, "export");
            act(dialog);
        });
    };
    const auto text = [](CWnd& dialog, int id) {
        CString text;
        dialog.GetDlgItemText(id, text);
        return std::string(text);
    };
    const auto isOn = [](CWnd& dialog, int id) { return dialog.GetDlgItem(id)->IsWindowEnabled() != FALSE; };

    EXPECT_EQ(open([&](QMExportDialog& dialog) {
                  CString caption;
                  dialog.GetWindowText(caption);
                  EXPECT_THAT(std::string(caption), HasSubstr("Export ["));
                  EXPECT_EQ(text(dialog, EndField), "100");
                  EXPECT_EQ(text(dialog, PositionField), "0.0010");
                  EXPECT_EQ(text(dialog, SampleRateField), "30");
                  EXPECT_EQ(text(dialog, TexturePathList), ".");
                  EXPECT_TRUE(isOn(dialog, SkinningBox) && isOn(dialog, LoopInterpolationBox));
                  EXPECT_FALSE(isOn(dialog, RescaleField) || isOn(dialog, MaintainScalingBox));
                  // Geometry and loop start out on and are switched off here, which disables the
                  // boxes that depend on them. Rescaling starts out off, so the same press enables
                  // its field.
                  gui::press(dialog, GeometryBox);
                  gui::press(dialog, LoopBox);
                  gui::press(dialog, RescaleBox);
                  EXPECT_FALSE(isOn(dialog, SkinningBox) || isOn(dialog, LoopInterpolationBox) ||
                               isOn(dialog, DecreaseEndBox));
                  EXPECT_TRUE(isOn(dialog, RescaleField));
                  // A decimal comma is accepted too: the next dialog shows 2.500.
                  gui::enter(dialog, RescaleField, "2,5");
                  gui::enter(dialog, LoopToField, "90");
                  gui::enter(dialog, EndField, "40");   // takes the loop along
                  gui::enter(dialog, StartField, "60"); // and the start takes the end
                  gui::enter(dialog, TexturePathList, "art");
                  EXPECT_EQ(text(dialog, EndField), "60");
                  EXPECT_EQ(text(dialog, LoopToField), "60");
                  gui::enter(dialog, PositionField, "0.5");
                  // Return accepts the dialog while the cursor is still in the field, so the value
                  // just typed has to count.
                  gui::key(*dialog.GetDlgItem(PositionField), Qt::Key_Return);
              }),
              IDOK);
    EXPECT_EQ(open([&](QMExportDialog& dialog) {
                  EXPECT_FALSE(isOn(dialog, SkinningBox));
                  EXPECT_EQ(text(dialog, RescaleField), "2.500");
                  EXPECT_EQ(text(dialog, PositionField), "0.5000");
                  EXPECT_EQ(text(dialog, TexturePathList), "art");
                  // Switches geometry back on, but cancelling must drop that, so the file still
                  // says 0 at the end.
                  gui::press(dialog, GeometryBox);
                  gui::press(dialog, IDCANCEL);
              }),
              IDCANCEL);
    ExportSettings kept;
    ASSERT_TRUE(kept.read(folder / "QMExport.cfg"));
    EXPECT_EQ(kept.geometry, 0);
}

// Sampling at another rate gives more or fewer frames, not another speed.
TEST_F(OptionsTest, TheSampleRateCountsForTheExport) {
    max::Interface scene;
    scene.plugCfgDir = folder.path();
    scene.animRange = {0, 4800};
    // Moves one unit along x in 4800 ticks, which is one second, so the position in a key tells
    // the time it was taken at.
    scene.root.AddChild("Node").transform = [](max::TimeValue t) {
        return max::Matrix3({}, {t / 4800.0, 0, 0});
    };
    ExportSettings settings;
    settings.loop = settings.environment = settings.dumpInfo = 0;
    settings.write(folder / "QMExport.cfg");
    // Has to be set before DoExport(), which stays in its dialog until the handler presses OK.
    gui::whenModal([](QWidget& widget) {
        CWnd& dialog = *CWnd::fromWidget(&widget);
        gui::enter(dialog, SampleRateField, "7"); // which no number of ticks fits
        gui::press(dialog, IDOK);
    });
    QMSceneExport exporter;
    ASSERT_EQ(exporter.DoExport((folder / "a.qm2").c_str(), nullptr, &scene, FALSE, 0), 1);
    // The rate of the scene is back after the export, although it was sampled at 7.
    EXPECT_EQ(max::GetFrameRate(), 30);
    R_MemoryFile file((folder / "a.qm2").c_str(), R_MemoryFile::MemoryMethod);
    QM2::KeyframeAnimationChunk animation;
    file >> animation;
    EXPECT_EQ(animation.header.frameRate, 7);
    // One second at 7 frames has the frames 0 to 7, with both ends included. The last lies at the
    // full second, so x is 1 there even though 4800 / 7 is no whole number of ticks.
    EXPECT_EQ(animation.totalFrames, 8);
    EXPECT_EQ(animation.transformKeys.back().frame, 7);
    EXPECT_EQ(animation.transformKeys.back().value.translation.x, 1);

    // A loop of a second stays one.
    settings.loop = 1;
    settings.write(folder / "QMExport.cfg");
    gui::whenModal([](QWidget& widget) {
        CWnd& dialog = *CWnd::fromWidget(&widget);
        gui::enter(dialog, SampleRateField, "60");
        gui::press(dialog, IDOK);
    });
    ASSERT_EQ(exporter.DoExport((folder / "b.qm2").c_str(), nullptr, &scene, FALSE, 0), 1);
    R_MemoryFile loop((folder / "b.qm2").c_str(), R_MemoryFile::MemoryMethod);
    QM2::KeyframeAnimationChunk looping;
    loop >> looping;
    // The loop leaves out its last frame, which would repeat the first: 0 to 59 instead of 0 to
    // 60. The last key therefore lies at 59/60 of the way.
    EXPECT_EQ(looping.totalFrames, 60);
    EXPECT_FLOAT_EQ(looping.transformKeys.back().value.translation.x, 59 / 60.0f);

    // Without prompts it is that of the last time.
    ASSERT_EQ(exporter.DoExport((folder / "c.qm2").c_str(), nullptr, &scene, TRUE, 0), 1);
    // The rate of 60 was typed into the dialog and never set in this test's settings, so equal
    // files show that the exporter stored it.
    EXPECT_EQ(testkit::readFile(folder / "c.qm2"), testkit::readFile(folder / "b.qm2"));
}

TEST_F(OptionsTest, TellsWithPromptsWhatWentWrong) {
    max::Interface scene;
    scene.plugCfgDir = folder.path();
    scene.root.AddChild("Twin");
    scene.root.AddChild("Twin");
    QMSceneExport exporter;
    gui::whenModal([](QWidget& dialog) {
        gui::press(*CWnd::fromWidget(&dialog), IDOK);
        // Set from within the first handler, as the info window opens only after the options have
        // been accepted.
        gui::whenModal([](QWidget& info) {
            CString text;
            CWnd& window = *CWnd::fromWidget(&info);
            gui::picture(window, "info");
            window.GetDlgItemText(ExportInfoText, text);
            EXPECT_EQ(std::string(text), "ERROR: Two objects have a same name: Twin\r\n"
                                         "Export process canceled due to error(s) encountered.\r\n");
            gui::press(window, IDOK);
        });
    });
    EXPECT_EQ(exporter.DoExport((folder / "a.qm2").c_str(), nullptr, &scene, FALSE, 0), 0);
    gui::whenModal([](QWidget& dialog) { gui::press(*CWnd::fromWidget(&dialog), IDCANCEL); });
    // Cancelling is not an error, so the result is 1 even though the scene still has its two
    // twins.
    EXPECT_EQ(exporter.DoExport((folder / "a.qm2").c_str(), nullptr, &scene, FALSE, 0), 1);
    gui::whenModal([](QWidget& about) { gui::press(*CWnd::fromWidget(&about), IDOK); });
    exporter.ShowAbout(nullptr);
}

} // namespace
