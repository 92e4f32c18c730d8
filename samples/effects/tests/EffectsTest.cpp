// The effects and pictures that lie in the repository are what the program makes, and the container scripts
// name them all.

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "bedrock/Script.h"
#include "particles/sparkedit/model/Configuration.h"
#include "platform/mfc/Archive.h"
#include "platform/services/Process.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <set>

// Gives the names without their extension, as the container scripts use them. A set makes the
// order in which the folder lists its files irrelevant.
static std::set<std::string> picturesIn(const std::filesystem::path& folder) {
    std::set<std::string> names;
    for (const auto& file : std::filesystem::directory_iterator(folder))
        if (file.path().extension() == ".tga") names.insert(file.path().stem());
    return names;
}

// Runs the real program in a fresh folder and compares its output byte for byte with the samples.
// Any change to a painter or an effect therefore needs the sample files to be made again.
TEST(SampleEffects, AreMadeAgain) {
    const std::filesystem::path samples = std::filesystem::path(testkit::source("samples/effects"));
    const testkit::TemporaryFolder folder;
    // The effects import their pictures through these scripts, so the program needs them in its
    // folder before it starts.
    for (const char* script : {"fire.pml", "smoke.pml", "sparks.pml"})
        std::filesystem::copy(samples / script, folder / script);
    platform::Process program;
    ASSERT_TRUE(program.start(PROGRAM, {folder.path().string()}));
    ASSERT_TRUE(program.wait(std::chrono::minutes(1)));
    EXPECT_EQ(program.exitCode(), 0);
    const std::set<std::string> pictures = picturesIn(samples);
    // Comparing the sets finds both missing and surplus pictures; the loop below then compares the
    // contents.
    EXPECT_EQ(picturesIn(folder.path()), pictures);
    // Compares inside EXPECT_TRUE, so that a failure prints the name of the picture and not its
    // bytes.
    for (const std::string& name : pictures)
        EXPECT_TRUE(testkit::readFile(folder / (name + ".tga")) ==
                    testkit::readFile(samples / (name + ".tga")))
            << name;
    for (const char* effect : {"fire.pse", "smoke.pse", "sparks.pse"})
        EXPECT_TRUE(testkit::readFile(folder / effect) == testkit::readFile(samples / effect)) << effect;

    std::set<std::string> named;
    File->setArchiveHandling(0); // names are ordinary paths
    for (const char* file : {"fire.pml", "smoke.pml", "sparks.pml"}) {
        R_Script script((samples / file).c_str());
        for (unsigned i = 0; i < script.count("container"); ++i) {
            const R_ScriptLock container(script, "container", i);
            for (unsigned j = 0; j < script.countLvalues(); ++j) {
                named.insert(script.getLvalue(j));
                // The smoke script names just the colour picture, and the alpha picture goes with
                // it: smoke0 stands for smoke0_alpha too.
                if (file == std::string("smoke.pml"))
                    named.insert(script.getLvalue(j) + std::string("_alpha"));
            }
        }
    }
    EXPECT_EQ(named, pictures);
}

// Loads each effect by its full path without entering its folder, so the pictures must be found
// from where the document lies.
TEST(SampleEffects, AreOpenedAndExportedWhereverTheyLie) {
    File->setArchiveHandling(0);
    for (const char* name : {"fire.pse", "smoke.pse", "sparks.pse"}) {
        const std::string path = (std::filesystem::path(testkit::source("samples/effects")) / name).string();
        CFile file(path.c_str(), CFile::modeRead);
        CArchive archive(&file, CArchive::load);
        PSE_Configuration effect;
        CString errors;
        effect.load(archive, true, &errors);
        EXPECT_EQ(errors, "") << name;
        R_MemoryFile set(8192);
        effect.writeRuntimeSet(set);
        // A rough lower bound, which shows that more than an empty set was written. The contents
        // are not compared.
        EXPECT_GT(set.getSize(), 1000u) << name;
    }
}
