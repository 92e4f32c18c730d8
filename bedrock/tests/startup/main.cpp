// A program whose start and end StartupTest watches from outside. The argument says what it does.
#include "bedrock/Assert.h"
#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/services/Files.h"
#include "testkit/FullDisk.h"

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <thread>
#include <vector>

static void never() { std::puts("never"); }
static void first() { std::puts("first"); }
static void second() { std::puts("second"); }
// Changes the list while it is being worked through: it takes out a routine that is still to come,
// and itself.
static void third() {
    std::puts("third");
    Sys->remove(never);
    Sys->remove(third);
}
// A literal is never null, so its negation is false and the assertion fails whenever this runs,
// which is while the first failure is already ending the program.
static void failing() {
    std::puts("failing");
    R_ASSERT(!"a second failure must stay silent");
}

static void logFromThreads() {
    std::vector<std::thread> threads;
    // StartupTest counts on 4 times 500, that is 2000 lines.
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([] {
            for (int i = 0; i < 500; ++i) Sys->verbose("%s\n", "a line that stays in one piece");
        });
    // A thread that is still joinable when the vector goes would terminate the program.
    for (std::thread& thread : threads) thread.join();
}

int main(int argc, char** argv) {
    const auto asked = [&](const char* what) { return argc > 1 && std::strcmp(argv[1], what) == 0; };

    { const R_ZorvelInit another; }
    // The initialiser above has come and gone with its block; the global objects must outlast it.
    if (!Sys || !File) return 2;

    for (const auto routine : {first, second, never, third}) Sys->add(routine, "routine");
    if (asked("log")) {
        Sys->verbose("lost\n");
        std::filesystem::current_path("/"); // the log must not move with it
        Sys->clearVerbose();
        // The ü is a single byte, FC, while ł is the UTF-8 pair C5 82; the test expects both as
        // UTF-8. The d is written as \x64 because a plain d after \xB3 would count as one more
        // hexadecimal digit.
        Sys->verbose("T\xFCr, \xC5\x82\xC3\xB3\x64\xC5\xBA\n"); // a text of the system, a name from the disk
        Sys->verbose("%s\n", std::string(2000, 'x').c_str());
        logFromThreads();
    }
    if (asked("save")) std::puts(platform::writableFolder("saved").c_str());
    if (asked("wait")) { // for a line that it logs
        Sys->clearVerbose();
        char line[100] = "";
        if (std::fgets(line, sizeof line, stdin)) Sys->verbose("%s", line);
    }
    if (asked("cease")) {
        Sys->verbose("lost\n");
        Sys->ceaseVerbose(1);
        Sys->verbose("lost\n");
    }
    if (asked("full")) {
        Sys->verbose("before\n");
        {
            // The disk is full only until this block ends.
            const testkit::FullDisk disk(1);
            Sys->verbose("lost\n");
        }
        Sys->verbose("after\n");
    }
    if (asked("mute")) Sys->ceaseVerbose(1);
    if (asked("assert")) {
        Sys->add(failing, "failing");
        R_ASSERT(argc == 0, "100%s sure");
    }
    return 0;
}
