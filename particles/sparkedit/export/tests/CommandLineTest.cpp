// The command line as a build machine uses it: without a display, from a folder that is not the program's.

#include "particles/sparkedit/export/Export.h"
#include "particles/sparkedit/model/tests/Effects.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Has to equal what the test program returns when PSE_runCommandLine gives no value. It differs
// from 0 and 1, so a start of the editor cannot pass for a finished export.
constexpr int EditorStarts = 99;

struct SparkEdit : testing::Test {
    SparkEdit() {
        fs::create_directory(folder / "out");
        writeEffect("Fire.PSE");
        writeEffect("fires.pse");
        writeEffect("smoke.pse");
    }

    // The name's length goes to fillAtRandom, so names of equal length hand it the same number.
    // With a picture, every particle gets a single container that names just this picture; without
    // one the bitmaps stay as they were filled.
    void writeEffect(const std::string& name, const char* picture = nullptr) {
        PSE_Configuration effect;
        fillAtRandom(effect, unsigned(name.size()));
        for (const auto& particle : effect.particles) {
            if (!picture) continue;
            particle->bitmaps = {};
            particle->bitmaps.containers = {{picture}};
        }
        // Puts the first particle and the first emitter to use. Both lists must have been filled
        // by then, as front() needs an element.
        effect.addEmission(0, *effect.particles.front(), *effect.emitters.front());
        const Bytes bytes = PSE_store(effect);
        folder.write(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    }

    // What the program prints, with the folder's path as "~"; its exit status goes into `status`.
    std::string run(const std::string& arguments) {
        // The program starts in the temporary folder, so relative names count from there, and its
        // settings are kept in there too. Both output streams go into the one pipe, so messages
        // are seen whichever stream they take.
        const std::string path = folder.path().string();
        const std::string command = "cd '" + path + "'; env -u DISPLAY XDG_CONFIG_HOME='" + path +
                                    "/settings' '" PROGRAM "' " + arguments + " 2>&1";
        std::FILE* pipe = ::popen(command.c_str(), "r");
        std::string output;
        // An int, because EOF could not be told from a byte of 255 in a char.
        for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
        // pclose waits for the program to end, so files and log are complete when run() returns.
        status = WEXITSTATUS(::pclose(pipe));
        return shorten(output);
    }
    std::string shorten(std::string text) const {
        const std::string path = folder.path().string();
        // Each round starts again from the front and takes out one path. It ends because the "~"
        // put in does not bring the path back.
        for (std::size_t at; (at = text.find(path)) != text.npos;) text.replace(at, path.size(), "~");
        return text;
    }
    // Removes the log as well: the program appends to it, and the next comparison would otherwise
    // see earlier runs too.
    std::string takeLog() {
        const std::string text = shorten(testkit::readFile(folder / "export-log.txt"));
        fs::remove(folder / "export-log.txt");
        return text;
    }

    testkit::TemporaryFolder folder;
    int status = -1;
};

// The last line on the screen after a failure. The log closes with a shorter one of its own.
constexpr char someFailed[] = "Some files could not be exported.For details see the export-log.txt\n";

TEST_F(SparkEdit, ExportsBesideTheEffectsOrIntoAFolder) {
    // The quotes keep the shell from expanding the pattern, so the program has to find the files
    // itself. Fire.PSE matches although its ending is in capitals, and its set gets a name in
    // small letters.
    EXPECT_EQ(run("-e 'fire*.pse' smoke.pse -d out"), "");
    EXPECT_EQ(status, 0);
    EXPECT_EQ(takeLog(), "\n\nFiles succesfully exported (to directory ~/out):\n"
                         "~/Fire.PSE\n~/fires.pse\n~/smoke.pse\nAll files succesfully exported.\n");
    for (const char* name : {"out/fire.rps", "out/fires.rps", "out/smoke.rps"})
        EXPECT_TRUE(fs::exists(folder / name)) << name;

    EXPECT_EQ(run("-e smoke.pse"), "");
    EXPECT_EQ(run("/E fires.pse"), "");
    // Two runs without a look at the log between them leave two reports, one after the other.
    EXPECT_EQ(takeLog(), "\n\nFiles succesfully exported:\n~/smoke.pse\nAll files succesfully exported.\n"
                         "\n\nFiles succesfully exported:\n~/fires.pse\nAll files succesfully exported.\n");
    // The same effect must give the same bytes, whether its set went beside it or into a folder.
    EXPECT_EQ(testkit::readFile(folder / "smoke.rps"), testkit::readFile(folder / "out/smoke.rps"));
    EXPECT_THAT(testkit::readFile(folder / "settings/zorvel-tools/sparkedit.ini"),
                HasSubstr("Last runtime data export path"));
}

TEST_F(SparkEdit, ReplacesFilesOnlyWhenTold) {
    const std::string old = folder.write("smoke.rps", "old");
    // Permission to replace read-only files does not include permission to replace files at all,
    // so -r alone fails at the first check.
    EXPECT_EQ(run("-e smoke.pse -r"), "File ~/smoke.rps\nnot exported!\n"
                                      "The file already exists! Use command line flag to override.\n" +
                                          std::string(someFailed));
    EXPECT_EQ(status, 1);
    EXPECT_EQ(takeLog(), "~/smoke.pse:\nFile ~/smoke.rps\nnot exported!\n"
                         "The file already exists! Use command line flag to override.\n"
                         "Some files could not be exported.\n");

    fs::permissions(old, fs::perms::owner_read);
    // With -y the first check passes and the one for read-only files refuses, hence the other
    // message. Only both flags together replace the file.
    EXPECT_EQ(run("-y -e smoke.pse"),
              "File ~/smoke.rps\nnot exported!\n"
              "An existing file of the same name is readonly! Use command line flag to override.\n" +
                  std::string(someFailed));
    EXPECT_EQ(testkit::readFile(old), "old");
    EXPECT_EQ(run("-y -r -e smoke.pse"), "");
    EXPECT_EQ(status, 0);
    EXPECT_NE(testkit::readFile(old), "old");
}

// However they were given, and whatever letters are in them.
TEST_F(SparkEdit, WritesNamesAsPeopleReadThem) {
    writeEffect("Glüh.pse");
    EXPECT_EQ(run("-e 'Gl*.pse'"), "");
    EXPECT_EQ(takeLog(), "\n\nFiles succesfully exported:\n~/Glüh.pse\nAll files succesfully exported.\n");
    EXPECT_TRUE(fs::exists(folder / "glüh.rps"));
    // The set exists by now and -y is missing, so both runs are refused. Pattern and plain name
    // must lead to the same text in the message.
    for (const char* name : {"'Gl*.pse'", "Glüh.pse"})
        EXPECT_THAT(run(std::string("-e ") + name), StartsWith("File ~/glüh.rps\nnot exported!\n"));
    // Clears away what the two refused runs have logged.
    fs::remove(folder / "export-log.txt");
    // A name that leads to no file is shown as it was typed, not with its full path.
    EXPECT_THAT(run("-e out/kühl.pse"), StartsWith("Filename error, file : \nout/kühl.pse\n"));
    EXPECT_THAT(takeLog(), StartsWith("Filename error, file : \nout/kühl.pse\n"));
}

TEST_F(SparkEdit, ReportsEachFileThatFails) {
    folder.write("bad.pse", testkit::readFile(folder / "smoke.pse").substr(0, 500));
    writeEffect("bare.pse", "gone");
    writeEffect("cut.pse", "cut");
    // This picture exists but breaks off after 30 bytes, whereas "gone" has no file at all. The
    // two fail with different messages.
    folder.write("cut.tga", makeTga(1).substr(0, 30));
    // The ending is not ".pse", so the name of the set is that of the effect, and the export would
    // overwrite its own source.
    fs::copy(folder / "smoke.pse", folder / "smoke.dat");
    fs::create_directory(folder / "more");
    fs::copy(folder / "fires.pse", folder / "more/SMOKE.pse");
    const std::string output = run("-y -e bad.pse smoke.pse more/smoke.pse bare.pse cut.pse smoke.dat");
    EXPECT_EQ(status, 1);
    EXPECT_THAT(output, HasSubstr("\"~/bad.pse\" is damaged"));
    EXPECT_THAT(output, HasSubstr("Unable to load data \"gone"));
    EXPECT_THAT(output, HasSubstr("File ~/cut.rps\nnot exported!\nUnable to read \"~/cut.TGA\": "));
    EXPECT_THAT(output, HasSubstr("File ~/smoke.dat\nnot exported!\nIt is the effect itself."));
    EXPECT_THAT(output, testing::EndsWith(someFailed));
    const std::string log = takeLog();
    // Successes come first in the log even though bad.pse was the first argument; the failures
    // follow, each under the name of its effect.
    EXPECT_THAT(log,
                StartsWith("\n\nFiles succesfully exported:\n~/smoke.pse\n~/more/smoke.pse\n~/bad.pse:\n"));
    EXPECT_THAT(log, HasSubstr("\n~/bare.pse:\nUnable to load data \"gone"));
    EXPECT_THAT(log, testing::EndsWith("\nSome files could not be exported.\n"));
    for (const char* name : {"bad.rps", "bare.rps", "cut.rps"})
        EXPECT_FALSE(fs::exists(folder / name)) << name;
    // Even -y must not let an effect be replaced by its own set.
    EXPECT_EQ(testkit::readFile(folder / "smoke.dat"), testkit::readFile(folder / "smoke.pse"));

    // Neither takes the place of the other.
    EXPECT_THAT(run("-y -d out -e smoke.pse more/smoke.pse"),
                StartsWith("File ~/out/smoke.rps\nnot exported!\n"));
    EXPECT_EQ(testkit::readFile(folder / "out/smoke.rps"), testkit::readFile(folder / "smoke.rps"));
}

TEST_F(SparkEdit, RefusesArgumentsThatMakeNoSense) {
    const std::string noFile = "Filename error, file : \nnone*.pse\nNo such file or directory\n";
    // Arguments, then what is printed, then what is logged. Flags that are wrong are only printed;
    // a file that is not found is reported in both places.
    const std::tuple<const char*, std::string, std::string> cases[] = {
        {"-e", "The flag '-e' requires a file name to be given!\n", ""},
        {"-e -y smoke.pse", "The flag '-e' requires a file name to be given!\n", ""},
        {"-e smoke.pse -d", "The flag '-d' requires a directory name to be given!\n", ""},
        {"-d 'ou*' -e smoke.pse", "Wildcards not allowed in a directory name!\n", ""},
        {"-d smoke.pse -e smoke.pse",
         "Was expecting a directory name! The name:\nsmoke.pse\ndoes not specify a directory!\n", ""},
        {"-e smoke.pse 'none*.pse' -d out", noFile + someFailed,
         noFile + "Some files could not be exported.\n"},
    };
    for (const auto& [arguments, output, log] : cases) {
        EXPECT_EQ(run(arguments), output) << arguments;
        EXPECT_EQ(status, 1) << arguments;
        EXPECT_EQ(takeLog(), log) << arguments;
    }
    // Had a run with a refused flag gone on to export, the set would have landed here, beside the
    // effect.
    EXPECT_FALSE(fs::exists(folder / "smoke.rps"));

    // Help wins over the missing file name after -e.
    EXPECT_THAT(run("-h -e"), HasSubstr("Usage:\nsparkedit [-h]"));
    EXPECT_THAT(run("--help"), HasSubstr("Usage:\nsparkedit [-h]"));
    EXPECT_EQ(status, 0);
    // Without -e there is nothing to export, so even a file name or -y alone starts the editor.
    for (const char* arguments : {"", "smoke.pse", "-y"}) {
        EXPECT_EQ(run(arguments), "");
        EXPECT_EQ(status, EditorStarts) << arguments;
    }
}

TEST(RuntimeSetName, ChangesOnlyTheLastEnding) {
    EXPECT_EQ(PSE_getRuntimeSetName(""), "untitled.rps");
    // The folder is cut off first, so the ".pse" within its name does not matter.
    EXPECT_EQ(PSE_getRuntimeSetName("\\My.pse effects\\Fire.PSE"), "fire.rps");
    // The last dot is at 8, so the first eight letters, "fire.pse", stay and ".rps" follows.
    EXPECT_EQ(PSE_getRuntimeSetName("/art/fire.pse.pse"), "fire.pse.rps");
    EXPECT_EQ(PSE_getRuntimeSetName("Fire.old"), "fire.old");
}

} // namespace
