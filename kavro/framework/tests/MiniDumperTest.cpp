/*
 * Plays the helper that writes a crash dump against a living child process, which only pauses and
 * stands in for the crashed program. The helper runs twice, with the user answering No and then
 * Yes, and the dump file must be missing after the first and complete after the second.
 */
#include "kavro/framework/MiniDumper.h"

#include "platform/services/DiskPath.h"
#include "testkit/Messages.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

using platform::Answer;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;

// The other half, in which a program crashes, is tested with the editor itself.
TEST(MiniDumperTest, TheUserDecidesOnTheDump) {
    const pid_t program = fork();
    ASSERT_GE(program, 0); // a signal to -1 would reach every program
    if (program == 0)
        for (;;) pause();
    // The process id in the name keeps the dump file apart from that of another run. The id also
    // goes in twice below, since the only thread of a Linux process has the id of the process.
    const std::string name = "Test" + std::to_string(program), id = std::to_string(program);
    const std::string file = platform::diskPath(MiniDumper::getDumpPath(name.c_str()));
    const auto help = [&] {
        const std::string done = std::to_string(dup(1)), signal = std::to_string(SIGSEGV);
        std::string arguments[] = {"test", "--write-crash-dump", name, id, id, signal, "0", done};
        // One more than the eight arguments, so that the list ends with a null pointer like that
        // of main().
        char* pointers[9] = {};
        for (int i = 0; i < 8; ++i) pointers[i] = arguments[i].data();
        return MiniDumper::helpCrashedProgram(8, pointers);
    };
    {
        const testkit::Messages messages{Answer::No};
        EXPECT_EQ(help(), 0);
        EXPECT_THAT(messages.texts, ElementsAre("Something bad happened in your program, would you like to "
                                                "save a diagnostic file?"));
        EXPECT_FALSE(std::filesystem::exists(file));
    }
    const testkit::Messages messages{Answer::Yes};
    EXPECT_EQ(help(), 0);
    EXPECT_THAT(messages.texts.back(), HasSubstr("Saved dump file to"));
    const std::string dump = testkit::readFile(file);
    EXPECT_THAT(dump, HasSubstr("Thread " + id + ", which crashed"));
    EXPECT_THAT(dump, HasSubstr("pause")) << "the calls have names";
    EXPECT_THAT(dump, ContainsRegex("kavro_framework.so [0-9a-f]+\n"))
        << "the loaded files and their builds are listed";
    std::filesystem::remove(file);
    kill(program, SIGKILL);
    // Collects the killed child, which would otherwise stay as a zombie until the test program
    // ends.
    waitpid(program, nullptr, 0);
}
