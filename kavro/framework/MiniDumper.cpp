/*
 * Connects a crash to a report through two processes. The constructor installs a signal handler;
 * the handler forks, and the child executes the same program again with the ids, the signal and
 * the address of the saved registers as decimal arguments. The new process collects registers,
 * calls, modules and log as one text while the crashed one waits at a pipe. Closing that pipe lets
 * the crashed process end by its own signal, and only then is the user asked whether to save the
 * text.
 */
#include "kavro/framework/MiniDumper.h"

#include "bedrock/System.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/MessageBox.h"
#include "platform/windows/Session.h"

#include <elfutils/libdwfl.h>
#include <sys/prctl.h>
#include <sys/ucontext.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>

static constexpr char helperFlag[] = "--write-crash-dump";

// --- in the crashed program: nothing here may allocate or lock

namespace {

constexpr int fatalSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
char applicationName[261];
// Set by the first thread that gets into the handler, and never reset: one helper is started at
// most.
std::atomic<bool> isCrashing = false;

// Digits in a fixed buffer, without allocation. The largest 64-bit value has 20 digits, and at
// most 23 are written, so the zeros that fill the buffer end the text.
struct Number {
    char text[24] = {};
    explicit Number(std::uint64_t value) { std::to_chars(text, text + sizeof text - 1, value); }
};

void onCrash(int signal, siginfo_t*, void* context) {
    // A second crash, here or in another thread, ends the program as if nobody listened.
    for (const int fatal : fatalSignals) std::signal(fatal, SIG_DFL);
    int ready[2];
    if (!isCrashing.exchange(true) && pipe(ready) == 0) {
        // Where the kernel lets a process trace only its descendants, a child could not attach to
        // its parent without this permission.
        prctl(PR_SET_PTRACER, PR_SET_PTRACER_ANY);
        // The address of the registers stays good only while this thread remains in the handler,
        // which is one more reason to wait below.
        const Number process(static_cast<std::uint64_t>(getpid())),
            thread(static_cast<std::uint64_t>(gettid())), number(static_cast<std::uint64_t>(signal)),
            registers(reinterpret_cast<std::uintptr_t>(context)), done(static_cast<std::uint64_t>(ready[1]));
        // Unlike fork(), this runs no pthread_atfork handlers, which could wait for a lock that
        // the crashed thread holds.
        const pid_t helper = _Fork();
        if (helper == 0) {
            // A signal is blocked while its handler runs, and the mask survives fork and exec.
            // Without this the helper would start with, say, SIGSEGV blocked.
            sigset_t none;
            sigemptyset(&none);
            sigprocmask(SIG_SETMASK, &none, nullptr);
            // helpCrashedProgram() reads these by position: with the name in front they make up
            // argc 8, and the pipe's number is argv[7]. The descriptor itself stays open across
            // the exec.
            execl("/proc/self/exe", applicationName, helperFlag, applicationName, process.text, thread.text,
                  number.text, registers.text, done.text, nullptr);
            // Not exit(), which would run the exit handlers and flush the stream buffers copied
            // from the crashed program. The pipe closes here too, so a failed exec does not leave
            // the parent waiting.
            _exit(1);
        }
        // Until it has read everything. Its question waits until this program is gone, which may hold the
        // mouse.
        close(ready[1]);
        // No byte is ever written. The read returns 0 when the last write end is closed, by the
        // helper on purpose or by its end, which is why this process had to close its own first.
        // Only an interruption by a signal repeats it; after a failed fork there is no wait.
        char byte;
        while (helper > 0 && read(ready[0], &byte, 1) < 0 && errno == EINTR) {
        }
    }
    // The default action is back in force, so the program ends by the original signal and whoever
    // started it sees that. While the handler runs the signal is blocked and strikes on return.
    raise(signal);
}

} // namespace

MiniDumper::MiniDumper(const char* appName) {
    std::snprintf(applicationName, sizeof applicationName, "%s", appName ? appName : "Application");
    // A stack that has overflown is no place for the handler.
    static char stack[64 * 1024];
    // It counts for the thread that constructs the dumper, and is static because it must outlive
    // the constructor.
    const stack_t alternative{stack, 0, sizeof stack};
    sigaltstack(&alternative, nullptr);
    struct sigaction action = {};
    action.sa_sigaction = onCrash;
    // SA_SIGINFO brings the handler the context with the saved registers; SA_ONSTACK moves it to
    // the stack above.
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (const int fatal : fatalSignals) sigaction(fatal, &action, nullptr);
}

// The name has no time or number in it: for "Kavro" it ends in crash-dump-Kavro.dmp, each time the
// same.
CString MiniDumper::getDumpPath(const char* appName) {
    const std::string folder = platform::writableFolder();
    return CString(platform::storedName(folder.empty() ? platform::temporaryFolder() : folder)) +
           "\\crash-dump-" + appName + ".dmp";
}

// --- in the helper

namespace {

struct Crash {
    std::string application;
    pid_t process, thread;
    int signal;
    std::uint64_t registers; // where the crashed program keeps them
};

std::string readRegisters(const Crash& crash) {
    std::string text = "Registers\n";
#ifdef __x86_64__
    // An offset in /proc/<pid>/mem is an address in that process. The bytes can be read straight
    // into the structure because both processes run the same executable. The names follow the
    // order of gregs, 18 of them, three to a line.
    ucontext_t context;
    std::ifstream memory(R_STR("/proc/%d/mem", crash.process), std::ios::binary);
    memory.seekg(static_cast<std::streamoff>(crash.registers));
    if (!memory.read(reinterpret_cast<char*>(&context), sizeof context)) return text + "  not readable\n";
    static constexpr const char* names[] = {"r8",  "r9",  "r10", "r11", "r12", "r13", "r14", "r15", "rdi",
                                            "rsi", "rbp", "rbx", "rdx", "rax", "rcx", "rsp", "rip", "flags"};
    for (std::size_t i = 0; i < std::size(names); ++i)
        text += R_STR("  %-5s %016llx%s", names[i], context.uc_mcontext.gregs[i], i % 3 == 2 ? "\n" : "");
#endif
    return text;
}

int addFrame(Dwfl_Frame* frame, void* to) {
    std::string& text = *static_cast<std::string*>(to);
    Dwarf_Addr address;
    bool isActivation;
    if (!dwfl_frame_pc(frame, &address, &isActivation)) return DWARF_CB_ABORT;
    // In a calling frame the address is where the call returns to, and after a call at the very
    // end of a function that may already belong to the next one. For a return to 0x1005 the lookup
    // uses 0x1004, still within the call, while the text shows 0x1005. An activation, such as the
    // innermost frame, is taken as it is.
    const Dwarf_Addr call = isActivation ? address : address - 1; // the call, not what follows it
    Dwfl* const program = dwfl_thread_dwfl(dwfl_frame_thread(frame));
    Dwfl_Module* const module = dwfl_addrmodule(program, call);
    const char *file = "?", *name = nullptr, *source = nullptr;
    Dwarf_Addr start = 0;
    int line = 0;
    // After a jump to a wild address there is no module: the file stays "?" and, with a start of
    // 0, the offset equals the address.
    if (module) {
        file = dwfl_module_info(module, nullptr, &start, nullptr, nullptr, nullptr, nullptr, nullptr);
        name = dwfl_module_addrname(module, call);
        if (Dwfl_Line* const place = dwfl_module_getsrc(module, call))
            source = dwfl_lineinfo(place, nullptr, &line, nullptr, nullptr, nullptr);
    }
    text += R_STR("  %016llx %s+%llx %s", static_cast<unsigned long long>(address),
                  std::filesystem::path(file).filename().c_str(),
                  static_cast<unsigned long long>(address - start), name ? name : "");
    text += source ? R_STR(" (%s:%d)\n", source, line) : "\n";
    return DWARF_CB_OK;
}

int addThread(Dwfl_Thread* thread, void* to) {
    auto& [crash, text] = *static_cast<std::pair<const Crash&, std::string&>*>(to);
    const pid_t id = dwfl_thread_tid(thread);
    text += R_STR("\nThread %d%s\n", id, id == crash.thread ? ", which crashed" : "");
    // The result is ignored, so a stack that cannot be unwound to its end does not keep the other
    // threads out of the report.
    dwfl_thread_getframes(thread, addFrame, &text);
    return DWARF_CB_OK;
}

// With the id of its build, without which nobody knows what the addresses belong to.
int addModule(Dwfl_Module* module, void**, const char* name, Dwarf_Addr start, void* to) {
    std::string& text = *static_cast<std::string*>(to);
    Dwarf_Addr end = 0, place;
    dwfl_module_info(module, nullptr, nullptr, &end, nullptr, nullptr, nullptr, nullptr);
    // Called for its effect, since the address is not used: it opens the module's file, where the
    // build id is found.
    dwfl_module_getelf(module, &place);
    text += R_STR("  %llx-%llx %s ", static_cast<unsigned long long>(start),
                  static_cast<unsigned long long>(end), name);
    const unsigned char* id = nullptr;
    const int length = dwfl_module_build_id(module, &id, &place);
    for (int i = 0; i < length; ++i) text += R_STR("%02x", id[i]);
    text += "\n";
    return DWARF_CB_OK;
}

std::string readCalls(const Crash& crash) {
    ::unsetenv("DEBUGINFOD_URLS"); // only what is on this machine
    static char* debugPath = nullptr;
    // The session keeps a pointer to these callbacks, so they are declared before it and go after
    // it.
    const Dwfl_Callbacks callbacks{dwfl_linux_proc_find_elf, dwfl_standard_find_debuginfo, nullptr,
                                   &debugPath};
    const std::unique_ptr<Dwfl, void (*)(Dwfl*)> program(dwfl_begin(&callbacks), dwfl_end);
    std::string text;
    std::pair<const Crash&, std::string&> to(crash, text);
    // The order is fixed: report the mappings, finish the report, attach, then walk the threads.
    // The first failure skips the rest. The false says that the threads are not stopped yet, so
    // the library does that itself; dwfl_end lets them go.
    if (!program || dwfl_linux_proc_report(program.get(), crash.process) != 0 ||
        dwfl_report_end(program.get(), nullptr, nullptr) != 0 ||
        dwfl_linux_proc_attach(program.get(), crash.process, false) != 0 ||
        dwfl_getthreads(program.get(), addThread, &to) == -1)
        text += R_STR("\nThe calls are not readable: %s\n", dwfl_errmsg(-1));
    text += "\nModules\n";
    dwfl_getmodules(program.get(), addModule, &text, 0);
    return text;
}

// The log that the program has open.
std::string readLog(const Crash& crash) {
    constexpr std::streamoff most = 64 * 1024;
    std::string text = "\nEnd of the log\n";
    std::error_code none;
    // The open descriptors are links to their files, which finds the log without knowing its
    // folder. If the listing cannot be opened, only the heading remains.
    for (const auto& entry : std::filesystem::directory_iterator(R_STR("/proc/%d/fd", crash.process), none)) {
        const std::filesystem::path file = std::filesystem::read_symlink(entry, none);
        if (!file.filename().string().starts_with("verbose") || file.extension() != ".txt") continue;
        std::ifstream log(file, std::ios::binary | std::ios::ate);
        const std::streamoff size = log.tellg();
        // A log of 100 KB is read from byte 36864 on, one shorter than 64 KB from its start.
        log.seekg(std::max<std::streamoff>(size - most, 0));
        text += std::string(std::istreambuf_iterator<char>(log), {});
    }
    return text;
}

void offerDump(const Crash& crash, const std::string& dump) {
    using namespace platform;
    const auto tell = [&](const std::string& text) { messageBox({text, crash.application}); };
    const Message question{
        "Something bad happened in your program, would you like to save a diagnostic file?",
        crash.application, Buttons::YesNo, Icon::Error, Answer::Yes};
    // Up to here the dump exists in memory alone, so any other answer leaves no file behind.
    if (messageBox(question) != Answer::Yes) return;
    const CString path = MiniDumper::getDumpPath(crash.application.c_str());
    const std::string shown = shownName(path);
    ReplacingFile file;
    if (!file.open(path))
        tell("Failed to create dump file '" + shown + "' (error " + lastError() + ")");
    else if (!file.write(dump.data(), dump.size()) || !file.commit())
        tell("Failed to save dump file to '" + shown + "' (error " + lastError() + ")");
    else
        tell("Saved dump file to '" + shown + "'");
}

} // namespace

// Tells by the argument count and the flag whether this process is a helper. An empty result sends
// main() on to the normal start; a number is the exit code.
std::optional<int> MiniDumper::helpCrashedProgram(int argc, char** argv) {
    if (argc != 8 || std::strcmp(argv[1], helperFlag) != 0) return std::nullopt;
    const Crash crash{argv[2], std::atoi(argv[3]), std::atoi(argv[4]), std::atoi(argv[5]),
                      std::strtoull(argv[6], nullptr, 10)};
    const std::string dump = crash.application + " ended by signal " + std::to_string(crash.signal) + " (" +
                             strsignal(crash.signal) + ")\n\n" + readRegisters(crash) + readCalls(crash) +
                             readLog(crash);
    // Must follow the last read: once the crashed program is gone, so are its memory and its
    // entries in /proc.
    close(std::atoi(argv[7])); // the crashed program may end now

    // Without a display the question is printed, and answered with Yes.
    std::optional<WindowSession> windows;
    const char* const platform = std::getenv("QT_QPA_PLATFORM");
    if (std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY"))
        if (!platform || std::strcmp(platform, "offscreen") != 0) windows.emplace(argc, argv);
    offerDump(crash, dump);
    return 0;
}
