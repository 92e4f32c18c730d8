/*
 * Runs the packing program as a child process in a temporary folder and judges it from outside: by
 * its exit status, its printed text and the files it leaves behind. The fixture supplies the shell
 * call, fixed file times and snapshots of folder trees that can be compared. A status of 1 stands
 * for a run without warnings or errors, 0 for one that had some. Several tests pack a tree and
 * extract it again; those on damaged or odd archives build the bytes with ArchiveBuilder and write
 * them to disk first.
 */
#include "bedrock/Archive.h"
#include "bedrock/tests/ArchiveBuilder.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

namespace {

struct Packtool : testing::Test {
    testkit::TemporaryFolder folder;
    // Belongs to the latest run alone, so whatever is expected of it has to be checked before run
    // is called again.
    std::string output;

    // Runs the program in the folder, behind shell commands that set the scene; returns its exit status.
    int run(const std::string& arguments, const std::string& before = "") {
        // No semicolon is added behind `before`, because with an empty one the shell would meet
        // two in a row and refuse the line; callers bring their own, as in "ulimit -f 0;". The
        // shell has entered the folder by the time it expands the arguments, which makes $PWD in
        // them mean this folder.
        const std::string command =
            "cd '" + folder.path().string() + "'; " + before + " '" PROGRAM "' " + arguments + " 2>&1";
        std::FILE* pipe = ::popen(command.c_str(), "r");
        output.clear();
        // Reads to the end before pclose waits, else a program with much to say would block on a
        // full pipe. An int keeps the byte 0xFF apart from EOF.
        for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
        return WEXITSTATUS(::pclose(pipe));
    }

    // A fixed day in the past: a time that extraction fails to restore cannot pass by being the
    // present one.
    void date(const std::string& name, int milliseconds) {
        using namespace std::chrono;
        const sys_days day = year(2003) / October / 16;
        fs::last_write_time(folder / name,
                            file_clock::from_sys(day + std::chrono::milliseconds(milliseconds)));
    }

    // Everything below a folder with its time to the millisecond; directories have a slash for content.
    auto tree(const std::string& name) {
        // Sorted by relative path, so two trees compare equal in whatever order the disk lists
        // them. Times are cut to milliseconds because a disk may keep finer ones.
        std::map<std::string, std::pair<std::string, std::chrono::milliseconds>> all;
        for (const auto& entry : fs::recursive_directory_iterator(folder / name))
            all[entry.path().lexically_relative(folder / name)] = {
                entry.is_directory() ? "/" : testkit::readFile(entry.path()),
                std::chrono::floor<std::chrono::milliseconds>(entry.last_write_time().time_since_epoch())};
        return all;
    }
    // Counts files and folders at any depth. A link is one entry and is not followed.
    auto count(const std::string& name) {
        return std::distance(fs::recursive_directory_iterator(folder / name),
                             fs::recursive_directory_iterator());
    }
};

TEST_F(Packtool, GivesBackATreeWithItsTimes) {
    std::string text;
    // The numbers 0 to 976 over and over compress well, which the check for less than half the
    // size relies on.
    for (int i = 0; i < 30'000; ++i) text += std::to_string(i % 977) + " ";
    folder.write("data/readme.txt", "lower");
    folder.write("data/README.TXT", "upper"); // another file to this disk
    folder.write("data/K\xC3\xA4se.txt", "named in UTF-8");
    folder.write("data/sub/empty", "");
    folder.write("data/sub/deep/numbers", text);
    fs::create_directory(folder / "data/nothing");
    // Dated after everything is written, since a new entry renews the time of its folder. Steps of
    // 1001 ms give 1.001 s, 2.002 s and so on to 5.005 s, so lost milliseconds or times swapped
    // between entries would show.
    for (int time = 1; const char* name : {"data/readme.txt", "data/sub/deep/numbers", "data/sub/deep",
                                           "data/sub", "data/nothing"})
        date(name, 1001 * time++);

    EXPECT_EQ(run("-a -c data data.zas"), 1) << output;
    EXPECT_THAT(output, HasSubstr("Copying all files from \"data\" to archive \"data.zas\"\n"));
    // The folders data, sub, deep and nothing count as five, one more than there are; in the same
    // way the empty folder in UnderstandsItsArguments counts as two.
    EXPECT_THAT(output, HasSubstr("Found 5 directories and 5 files\n"));
    EXPECT_THAT(output, HasSubstr("\nArchiving completed.\n"));
    EXPECT_LT(fs::file_size(folder / "data.zas"), text.size() / 2);

    EXPECT_EQ(run("-v data.zas"), 1);
    EXPECT_THAT(output, HasSubstr("         5 /data/README.TXT\n         5 /data/readme.txt\n"));
    EXPECT_THAT(output, HasSubstr("/data/K\xC3\xA4se.txt\n"));
    EXPECT_THAT(output, HasSubstr(" bytes in 5 files and 5 dirs\n"));

    EXPECT_EQ(run("-x data.zas out"), 1) << output;
    EXPECT_THAT(output, HasSubstr("  Total 5 files extracted, 0 failed\n"));
    // Compares names, contents and times at once, including those of the folders, which must still
    // be right after files were written into them.
    EXPECT_TRUE(tree("out/data") == tree("data"));

    // Once more over what is there now, from an archive whose names start below the source directory.
    EXPECT_EQ(run("-A -p \"$PWD/data/\" below.zas"), 1) << output;
    // A slash introduces an option as well as a dash does. The absolute source path above is
    // accepted together with -p, while without it such a path is refused, as
    // UnderstandsItsArguments shows.
    EXPECT_EQ(run("/x below.zas out/data/"), 1) << output;
    EXPECT_TRUE(tree("out/data") == tree("data"));
}

TEST_F(Packtool, KeepsNamesBeyondAsciiApart) {
    folder.write("data/R\xC3\xA9sum\xC3\xA9", "upper");
    folder.write("data/r\xC3\xA9sum\xC3\xA9", "lower");
    folder.write("data/License", "a file");
    folder.write("data/license/text", "and a folder");
    // Taken before the move, which empties data, so there would be nothing left to compare with
    // later.
    const auto all = tree("data");
    // Already bears one of the names to be extracted, and the comparison below holds only if its
    // content is replaced.
    folder.write("out/R\xC3\xA9sum\xC3\xA9", "old");
    EXPECT_EQ(run("-m -p data data.zas"), 1) << output;
    EXPECT_EQ(run("-x data.zas out"), 1) << output;
    EXPECT_TRUE(tree("out") == all);

    // In an archive this would be the same name once more.
    const std::string twin = folder.write("out/r\xE9sum\xE9", "not in UTF-8");
    // The byte E9 alone is no UTF-8 but is é in Latin-1, so the odd name would become the one that
    // its neighbour has in proper UTF-8. It is left out with a warning, which makes the status 0,
    // and stays in the folder as the one file not moved.
    EXPECT_EQ(run("-m -p out data.zas"), 0);
    EXPECT_THAT(output, HasSubstr("Warning: Left out \"out/r\xC3\xA9sum\xC3\xA9\"\n"));
    EXPECT_EQ(testkit::readFile(twin), "not in UTF-8");
    EXPECT_EQ(count("out"), 1);
    EXPECT_EQ(run("-x data.zas data"), 1) << output;
    EXPECT_TRUE(tree("data") == all);
}

TEST_F(Packtool, WritesWhatTheLibraryReads) {
    folder.write("data/sub/hello.txt", "hello hello hello hello");
    ASSERT_EQ(run("-a -c data data.zas"), 1) << output;
    const R_ZASArchive archive(folder / "data.zas");
    // The library looks a file up by its folder, with backslashes at both ends, and its name. The
    // assertion has to end the test on null, as the member is dereferenced next.
    const R_ZASArchive::Member* member = archive.findMember("\\data\\sub\\", "hello.txt");
    ASSERT_TRUE(member);
    EXPECT_EQ(member->record.method, zas::Compressed);
    // The record holds the unpacked size, here 23 bytes, though the stored data is compressed.
    std::string content(member->record.size, '\0');
    archive.open(*member).load({reinterpret_cast<std::uint8_t*>(content.data()), content.size()});
    EXPECT_EQ(content, "hello hello hello hello");
}

TEST_F(Packtool, UnderstandsItsArguments) {
    folder.write("data/a.txt", "a");
    fs::create_directory(folder / "hollow");
    // Only parts of the messages are given, and each case searches for its part anywhere in the
    // output.
    const std::string usage = "Usage: packtool [options]", relative = "Error: Source path must be relative";
    const struct {
        std::string arguments;
        int status;
        std::string said;
    } cases[] = {
        {"", 1, usage},
        {"-a data", 1, usage},
        {"data data.zas", 1, usage},
        {"-? -a data data.zas", 1, usage},
        {"-v -x", 1, usage},
        {"-a ./data data.zas", 1, relative},
        {"-a c:data data.zas", 1, relative},
        {"-a \"$PWD/data\" data.zas", 1, relative},
        {"-a data/../data data.zas", 1, relative},
        {"-a hollow hollow.zas", 1, "Found 2 directories and 0 files"},
        {"-a missing data.zas", 0, "Warning: Could not read directory \"missing/\"\n  No such file"},
        {"-x missing.zas", 0, "Error: Could not open file \"missing.zas\"\n"},
        {"-ap data one.zas", 1, "the rest of \"-ap\" is not read"},
        {"-v -M data moved.zas", 1, "Moving all files"},
    };
    // The cases share one folder and run in their order. Those that do write an archive name it
    // one.zas or moved.zas, to leave the check below meaningful, and the move comes last because
    // it takes data away. It also shows that of two modes the later one counts.
    for (const auto& [arguments, status, said] : cases) {
        EXPECT_EQ(run(arguments), status) << arguments;
        EXPECT_THAT(output, HasSubstr(said)) << arguments;
    }
    // Neither the refused calls nor the folder without files may leave an archive.
    EXPECT_FALSE(fs::exists(folder / "data.zas") || fs::exists(folder / "hollow.zas"));
}

TEST_F(Packtool, MovesOnlyWhatItPacked) {
    folder.write("data/a.txt", "a");
    folder.write("data/sub/b.txt", "b");
    folder.write("elsewhere/c.txt", "c");
    // The target is relative to the folder that holds the link, hence the dots. What lies behind
    // the link is packed under the name of the link; the move then removes the link and leaves its
    // target alone.
    fs::create_directory_symlink("../elsewhere", folder / "data/link");
    EXPECT_EQ(run("-m -p data data.zas"), 1) << output;
    EXPECT_TRUE(fs::is_empty(folder / "data")) << "the source directory itself stays";
    EXPECT_TRUE(fs::exists(folder / "elsewhere/c.txt"));
    EXPECT_EQ(run("-x data.zas data"), 1);
    EXPECT_EQ(testkit::readFile(folder / "data/link/c.txt"), "c");

    // Beyond the size that an archive can store, and an archive that lies in its own source.
    fs::resize_file(folder.write("data/large", ""), std::uintmax_t(1) << 32);
    // Without -p the source directory is to go as well, but it still holds the file left out and
    // the new archive. These are the two entries counted below, and the reason for the second
    // warning.
    EXPECT_EQ(run("-m data data/data.zas"), 0);
    EXPECT_THAT(output, HasSubstr("Warning: Left out file \"data/large\"\n"));
    EXPECT_THAT(output, HasSubstr("Warning: Unable to remove directory \"data\"\n"));
    EXPECT_THAT(output, HasSubstr("Archiving completed with warnings.\n"));
    EXPECT_EQ(count("data"), 2);
    // With large left out and the archive not packing itself, no file remains to be found.
    EXPECT_EQ(run("-a data data/data.zas"), 0) << "large is still there";
    EXPECT_THAT(output, HasSubstr("and 0 files"));
}

// Each half of 2^31 bytes could be stored alone, but together they make 2^32, which is 4 GB. The
// limit of 0 lets no byte be written to a file, so the expected message proves that the sizes are
// added up before writing starts. The output is a pipe and not affected.
TEST_F(Packtool, WritesNothingOfWhatCannotBeOneArchive) {
    for (const char* half : {"data/a", "data/b"})
        fs::resize_file(folder.write(half, ""), std::uintmax_t(1) << 31);
    EXPECT_EQ(run("-m data data.zas", "ulimit -f 0;"), 0);
    EXPECT_THAT(output, HasSubstr("Error: Archive \"data.zas\" would exceed 4 GB\n"));
    EXPECT_EQ(count("data"), 2);
}

TEST_F(Packtool, KeepsWhatWasMovedBefore) {
    const std::string replaces = "Replacing archive \"data.zas\"\n";
    // Writes a file with its own name as content and moves it. As the move empties data, each
    // archive made this way holds a single file, which tells the archives apart later.
    const auto move = [&](const char* file) {
        folder.write(std::string("data/") + file, file);
        EXPECT_EQ(run("-m -p data data.zas"), 1) << output;
    };
    // Lists the archive, which replaces the output of the move before it.
    const auto holds = [&](const char* archive, const char* file) {
        EXPECT_EQ(run(std::string("-v ") + archive), 1);
        EXPECT_THAT(output, HasSubstr(file)) << archive;
    };
    // An empty file is no archive worth keeping, so the first move must not speak of replacing
    // one.
    folder.write("data.zas", ""); // as mktemp leaves it
    move("first");
    EXPECT_THAT(output, Not(HasSubstr(replaces)));
    move("second");
    EXPECT_THAT(output, HasSubstr(replaces));
    EXPECT_THAT(output, HasSubstr("The former archive is kept as \"data.zas.old\"\n"));
    // The second archive now lies behind a link. Replacing it by that name has to keep its content
    // all the same, as data.zas.old2, since data.zas.old is taken by the first.
    fs::rename(folder / "data.zas", folder / "real.zas");
    fs::create_symlink("real.zas", folder / "data.zas");
    move("third");
    holds("data.zas.old", "first");
    holds("data.zas.old2", "second");
    holds("data.zas", "third");

    // What is copied is still there, but what was moved before is not.
    folder.write("data/fourth", "");
    EXPECT_EQ(run("-a -p data data.zas"), 1);
    EXPECT_THAT(output, HasSubstr(replaces));
    // The new archive has only fourth in it and lacks third, so the former one is kept although
    // this run was a copy.
    holds("data.zas.old3", "third");
    folder.write("data/fourth", "renewed");
    // Now the new archive has every name that the former one had, if with other content, and
    // nothing needs to be kept.
    EXPECT_EQ(run("-a -p data data.zas"), 1);
    EXPECT_FALSE(fs::exists(folder / "data.zas.old4"));
}

TEST_F(Packtool, PacksNoFormerArchivesIntoTheNextOne) {
    folder.write("data/moved", "moved");
    folder.write("data/other.zas.old", "no former one");
    const std::string add = "-a -p data data/data.zas";
    EXPECT_EQ(run(add), 1);
    // Makes the second archive lack a file of the first, which is what causes the first to be
    // kept.
    fs::remove(folder / "data/moved");
    EXPECT_EQ(run(add), 1);
    EXPECT_THAT(output, HasSubstr("The former archive is kept as \"data/data.zas.old\"\n"));
    fs::copy(folder / "data/data.zas.old", folder / "data/data.zas.old12");
    // Beside data.zas lie data.zas.old and data.zas.old12, and none of the three is packed.
    // other.zas.old belongs to no archive of this name and is the one file found. The archive
    // replaced here held just that file, so it is not kept.
    EXPECT_EQ(run(add), 1);
    EXPECT_THAT(output, HasSubstr("and 1 files"));
    EXPECT_THAT(output, Not(HasSubstr("is kept")));
}

TEST_F(Packtool, ReplacesNothingButArchives) {
    folder.write("data/art/wall.dds", "wall");
    folder.write("data/hall.lv2", "a level");
    for (const char* mode : {"-a", "-m"}) {
        EXPECT_EQ(run(mode + std::string(" data/* data.zas")), 0);
        EXPECT_THAT(output, HasSubstr("Only two names count: \"data.zas\" and what follows is not read.\n"));
        EXPECT_THAT(output, HasSubstr("Error: Could not write archive \"data/hall.lv2\"\n"));
        EXPECT_EQ(testkit::readFile(folder / "data/hall.lv2"), "a level");
        EXPECT_EQ(testkit::readFile(folder / "data/art/wall.dds"), "wall");
    }
}

TEST_F(Packtool, TellsOfLinksThatLeadNowhere) {
    folder.write("data/b.txt", "b");
    fs::create_symlink("gone", folder / "data/a.dds");
    // Points to itself, so following it ends with an error other than that of a missing target.
    fs::create_symlink("self", folder / "data/self");
    EXPECT_EQ(run("-a data data.zas"), 0);
    EXPECT_THAT(output, HasSubstr("Warning: Left out file \"data/a.dds\"\n  No such file or directory\n"));
    EXPECT_THAT(output, HasSubstr("Warning: Left out file \"data/self\"\n  Too many levels"));
    EXPECT_THAT(output, HasSubstr("and 1 files"));
}

TEST_F(Packtool, LeavesEverythingAsItWasWhenTheDiskIsFull) {
    folder.write("data/a.txt", "a");
    folder.write("data/b.bin", std::string(200'000, 'b'));
    // The length is given because the text has a zero byte inside: 3 + 1 + 13 = 17. The limit
    // counts blocks of 512 or 1024 bytes, depending on the shell, so 64 of them are at most 64 KB
    // and the 200,000 bytes of b.bin exceed it.
    const std::string old("ZAS\0 of yesterday", 17), fullDisk = "ulimit -f 64;";
    folder.write("data.zas", old);
    EXPECT_EQ(run("-m data data.zas", fullDisk), 0);
    EXPECT_THAT(output, HasSubstr("Error: Could not write archive \"data.zas\"\n"));
    EXPECT_THAT(output, Not(HasSubstr("Archiving completed")));
    EXPECT_EQ(testkit::readFile(folder / "data.zas"), old);
    EXPECT_EQ(count("data"), 2);

    // Refused for the dots in its source path, with the same status 1 as in
    // UnderstandsItsArguments. In the next call it is the folder for the archive that is missing.
    // Both are moves, and the count shows that they delete nothing.
    EXPECT_EQ(run("-m missing/../data missing/data.zas"), 1);
    EXPECT_EQ(run("-m data missing/data.zas"), 0);
    EXPECT_THAT(output, HasSubstr("Error: Could not write archive \"missing/data.zas\"\n"));
    EXPECT_EQ(count("data"), 2);

    // Runs without the limit to get a proper archive. Under the limit a.txt still fits, while
    // b.bin fails and must leave both its former content and no partial file beside it.
    ASSERT_EQ(run("-a -p data data.zas"), 1);
    folder.write("out/b.bin", old);
    EXPECT_EQ(run("-x data.zas out", fullDisk), 0);
    EXPECT_THAT(output, HasSubstr("Total 1 files extracted, 1 failed\n"));
    EXPECT_EQ(testkit::readFile(folder / "out/b.bin"), old);
    EXPECT_EQ(count("out"), 2);
}

TEST_F(Packtool, ExtractsNothingOutsideOfItsTarget) {
    const std::string secret = folder.write("outside/secret", "secret");
    fs::create_directories(folder / "out/real");
    fs::create_directory_symlink("../outside", folder / "out/link");
    fs::create_symlink(secret, folder / "out/alias");
    ArchiveBuilder archive;
    // Leads out of the target by dots, by slashes mixed with backslashes, by a path without its
    // leading backslash, through a linked folder and through a linked file.
    for (const char* path : {"\\..\\evil", "\\real\\..\\..\\evil", "\\real/../../evil\\evil", "outside\\evil",
                             "\\link\\secret", "\\alias"})
        archive.add(path, "evil");
    // Changes the name after adding, so that the separators or dots stand in the name itself and
    // not in its folder; the last one is empty.
    for (const char* name : {"..", "../outside/evil", "..\\outside\\evil", ""})
        archive.add("\\x", "evil").files.back().name = name;
    archive.add("\\real\\good", "good");
    folder.write("evil.zas", archive.bytes());

    EXPECT_EQ(run("-x evil.zas out"), 0);
    // Six paths and four names make the ten failures, and the one proper file behind them is still
    // extracted.
    EXPECT_THAT(output, HasSubstr("Total 1 files extracted, 10 failed\n"));
    EXPECT_EQ(testkit::readFile(folder / "out/real/good"), "good");
    EXPECT_EQ(testkit::readFile(secret), "secret");
    EXPECT_EQ(count("outside"), 1);
    EXPECT_EQ(count("."), 8) << "evil.zas, outside with its secret, out with real/good, link and alias";
}

TEST_F(Packtool, GoesOnBehindAFileThatFails) {
    ArchiveBuilder archive;
    archive.add("\\locked", "new")
        .add("\\short", "1234")
        .add("\\garbled", "aaaaaaaaaaaaaaaa", zas::Compressed);
    archive.add("\\odd", "odd", zas::CompressedAndScrambled).add("\\last", "last").add("\\cut", "cut off");
    // The indices follow the order of adding: 1 is short, which claims 5 bytes but has 4, 2 is
    // garbled, with one bit of its compressed data flipped, and 4 is last, which loses its time.
    archive.files[1].record.size = 5;
    archive.files[2].stored[8] ^= 1;
    archive.files[4].record.written = {};
    const std::string bytes = archive.bytes();
    // The missing last byte belongs to cut, which was added last.
    folder.write("data.zas", bytes.substr(0, bytes.size() - 1));
    fs::permissions(folder.write("out/locked", "old"), fs::perms::owner_read);
    EXPECT_EQ(run("-v data.zas"), 0);
    EXPECT_THAT(output, HasSubstr("Warning: Incomplete archive \"data.zas\"\n"));

    EXPECT_EQ(run("-x data.zas out"), 0);
    EXPECT_THAT(output, HasSubstr("Warning: Could not write file \"out/locked\"\n"));
    // The five are locked, short, garbled, odd and cut. Only locked and last exist afterwards, so
    // the failed ones leave nothing half written.
    EXPECT_THAT(output, HasSubstr("Total 1 files extracted, 5 failed\n"));
    EXPECT_EQ(testkit::readFile(folder / "out/locked"), "old");
    EXPECT_EQ(testkit::readFile(folder / "out/last"), "last");
    EXPECT_EQ(count("out"), 2);
    // Without a time in the archive it is a file of today.
    EXPECT_LT(fs::file_time_type::clock::now() - fs::last_write_time(folder / "out/last"),
              std::chrono::hours(1));
}

TEST_F(Packtool, RefusesWhatIsNoArchiveOfItsOwn) {
    // Starts from a valid archive with one file and changes its header, so that a case is wrong in
    // one respect only.
    const auto with = [](auto change) {
        ArchiveBuilder archive;
        archive.add("\\a", "a");
        change(archive.header);
        return archive.bytes();
    };
    const std::string invalid = "Error: Archive \"data.zas\" is not a valid file\n";
    // The sum 1.2000001f + 1e-7f is the next float above 1.2f: it prints as 1.20 and still has to
    // be refused. The huge count and table size must be recognised as more than the few bytes of
    // the file can hold.
    const std::pair<std::string, std::string> cases[] = {
        {"", invalid},
        {"ZAS", invalid},
        {with([](zas::Header& h) { h.magic[0] = 'z'; }), invalid},
        {with([](zas::Header& h) { h.version = 1.3f; }),
         "Error: Archive \"data.zas\" version is 1.30, expected version 1.20\n"},
        {with([](zas::Header& h) { h.version = 1.2000001f + 1e-7f; }),
         "version is 1.20, expected version 1.20\n"},
        {with([](zas::Header& h) { ++h.archiverID; }), "Error: Incompatible archive \"data.zas\"\n"},
        {with([](zas::Header& h) { h.fileCount = 0x7FFFFFFF; }), invalid},
        {with([](zas::Header& h) { h.fileTableSize = 0xF0000000; }), invalid},
        {with([](zas::Header& h) { h.directoryCount = 2; }), invalid},
    };
    for (const auto& [bytes, said] : cases) {
        folder.write("data.zas", bytes);
        EXPECT_EQ(run("-x data.zas out"), 0) << said;
        EXPECT_THAT(output, HasSubstr(said));
        // The archive is checked before the target folder is created.
        EXPECT_FALSE(fs::exists(folder / "out"));
    }
}

} // namespace
