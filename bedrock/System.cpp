#include "bedrock/System.h"

#include "bedrock/File.h"
#include "bedrock/Maths.h"
#include "bedrock/Profile.h"
#include "platform/services/Files.h"
#include "platform/services/Machine.h"
#include "platform/services/MessageBox.h"
#include "platform/services/Mutex.h"
#include "platform/services/Text.h"
#include "platform/services/Time.h"

#include <algorithm>
#include <cinttypes>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <memory>

R_System* Sys = nullptr;
R_File* File = nullptr;
int R_ZorvelInit::count = 0;
bool R_System::m_bAssertionCreatesException = false;
bool R_System::m_bSuppressErrors = false;

R_ZorvelInit::R_ZorvelInit() {
    if (count++) return;
    const std::string computer = platform::computerName();
    Sys = new R_System(computer.empty() ? "verbose.txt" : "verbose_" + computer + ".txt");
    R_Memory::countNew();
    static const M_MathInit maths;
    try {
        File = R_new<R_File>();
    } catch (const R_Exception* error) {
        // Nobody can catch this: the program's own code has not begun.
        Sys->verbose("%s\n", error->getErrorMessage());
        std::fprintf(stderr, "%s\n", platform::readable(error->getErrorMessage()).c_str());
        std::exit(EXIT_FAILURE);
    }
}

R_ZorvelInit::~R_ZorvelInit() {
    if (--count) return;
    R_delete(File);
    File = nullptr;
    R_Profile::deinit();
    delete Sys;
    Sys = nullptr;
    R_Memory::countDelete();
}

R_System::R_System(std::string logFileName)
    : m_logFileName(std::move(logFileName)), m_start(platform::nanoseconds()) {
    determineProcessorCaps();
}

R_System::~R_System() {
    verbose("%s\n\n", std::string(78, '=').c_str());
    deinits();
}

void R_System::verbose(const char* format, ...) {
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    write(text);
}

void R_System::write(const char* text) {
    const std::lock_guard lock(m_logLock);
    if (m_verboseCeased) return;
    if (!m_log.is_open()) openLog(std::ios::app);
    if (!m_log.is_open()) return;
    if (!m_headerWritten) {
        m_headerWritten = true;
        const std::time_t now = std::time(nullptr);
        char time[26];
        verbose("\n %s", ctime_r(&now, time)); // ends its line itself
        write(std::string(78, '=').c_str());
        write("\n\n");
    }
    m_log.clear(); // a disk that was full may have room again
    m_log << platform::readable(text) << std::flush;
    if (m_verboseCallback) m_verboseCallback(text);
}

void R_System::openLog(std::ios::openmode mode) {
    // Programs change their folder while they run; the log stays where it began.
    std::error_code ignored;
    const std::filesystem::path file = std::filesystem::absolute(m_logFileName, ignored);
    if (!file.empty()) m_logFileName = file;
    m_log.open(m_logFileName, std::ios::out | mode);
    if (m_log.is_open()) return;
    // Installed programs may run where their users may not write.
    const std::filesystem::path folder = platform::writableFolder();
    if (folder.empty()) return;
    m_logFileName = folder / file.filename();
    m_log.open(m_logFileName, std::ios::out | mode);
}

R_System::VerboseCallback R_System::setVerboseCallback(VerboseCallback callback) {
    const std::lock_guard lock(m_logLock);
    return std::exchange(m_verboseCallback, callback);
}

void R_System::ceaseVerbose(int removeLog) {
    const std::lock_guard lock(m_logLock);
    // Where this program has written nothing, what lies there is the log of another.
    if (removeLog && m_log.is_open()) std::remove(m_logFileName.c_str());
    m_log.close();
    m_verboseCeased = true;
}

// Two programs that start the same log anew would empty each other's: while the first runs, the second takes
// another name.
static std::string claimLog(const std::string& name) {
    static std::unique_ptr<platform::Mutex> claimed;
    std::error_code ignored;
    const std::filesystem::path usual = std::filesystem::absolute(name, ignored);
    std::filesystem::path log = usual;
    for (int number = 2;; ++number) {
        auto owner = std::make_unique<platform::Mutex>("log " + log.string());
        if (owner->try_lock()) {
            claimed = std::move(owner);
            return log;
        }
        log.replace_filename(usual.stem().string() + "_" + std::to_string(number) +
                             usual.extension().string());
    }
}

void R_System::clearVerbose() {
    const std::lock_guard lock(m_logLock);
    if (m_verboseCeased) return;
    m_log.close();
    m_logFileName = claimLog(m_logFileName);
    openLog(std::ios::trunc);
    m_headerWritten = false;
}

void R_System::dump() {
    const std::lock_guard lock(m_logLock); // keeps the table in one piece
    const std::string line(78, '-');
    verbose("System Object\n%s\n Deinit routines:  ", line.c_str());
    if (m_deinits.empty()) write("-\n");
    const char* indent = "";
    for (const DEINIT& entry : m_deinits) {
        verbose("%s%8" PRIxPTR " - \"%s\"\n", indent, reinterpret_cast<std::uintptr_t>(entry.routine),
                entry.name.c_str());
        indent = "                   "; // below the first
    }
    verbose("%s\n\n\n", line.c_str());
}

int R_System::add(Routine routine, const char* name) {
    for (const DEINIT& entry : m_deinits)
        if (entry.routine == routine) return 0;
    m_deinits.append(routine, name ? name : "");
    return 1;
}

int R_System::remove(Routine routine) {
    for (const DEINIT& entry : m_deinits) {
        if (entry.routine != routine) continue;
        m_deinits.remove(entry);
        return 1;
    }
    return 0;
}

// A routine stays listed while it runs, so that it can be asked for and is not added again. It may remove
// itself and others, and when it fails an assertion this runs once more inside it, for the rest of the list.
void R_System::deinits() {
    for (;;) {
        auto entry = m_deinits.end();
        do {
            if (entry == m_deinits.begin()) return;
            --entry;
        } while (entry->running);

        entry->running = true;
        const Routine routine = entry->routine;
        try {
            routine();
        } catch (const R_Exception* error) {
            verbose("%s\n", error->getErrorMessage());
        }
        remove(routine);
    }
}

void R_System::terminate(const char* title, const char* text) {
    deinits();
    platform::messageBox({text, title, platform::Buttons::Ok, platform::Icon::Error, platform::Answer::Ok});
    // After a failed assertion the program is in no state to run its destructors.
    std::fflush(stdout);
    std::_Exit(-1);
}

void R_System::determineProcessorCaps() {
    const platform::Processor& processor = platform::processor();

    static constexpr struct {
        const char *id, *name;
        ProcessorVendor vendor;
    } vendors[] = {
        {"GenuineIntel", "Intel", Intel},   {"UMC UMC UMC", "UMC", UMC},
        {"AuthenticAMD", "AMD", AMD},       {"CyrixInstead", "Cyrix", Cyrix},
        {"NexGenDriven", "NexGen", NexGen}, {"CentaurHauls", "Centaur", Centaur},
    };
    m_model = processor.vendor.empty() ? "No CPUID !!" : "Unknown";
    for (const auto& known : vendors) {
        if (processor.vendor != known.id) continue;
        m_vendor = known.vendor;
        m_model = known.name + std::string(" unknown");
    }
    // Processors have long been telling their own names.
    if (!processor.name.empty()) m_model = processor.name;

    // Families are numbered from the 486, which is 4.
    if (processor.family >= 4) m_type = static_cast<ProcessorType>(std::min(processor.family - 3, 4u));

    m_caps = processor.mmx * MMX | processor.threeDNow * ThreeDNow | processor.sse * SSE |
             processor.threeDNowExtended * ThreeDNowExtended | processor.timeStampCounter * TimeStampCounter |
             processor.sse2 * SSE2;
    m_cacheSizes.l1Code = processor.l1Code;
    m_cacheSizes.l1Data = processor.l1Data;
    m_cacheSizes.l2 = processor.l2;
    m_cacheSizes.l3 = processor.l3;
}

std::uint64_t R_System::getTotalPhysicalMemory() const { return platform::physicalMemory().total; }
std::uint64_t R_System::getAvailablePhysicalMemory() const { return platform::physicalMemory().available; }

std::int64_t R_System::getPerformanceFrequency() const { return 1'000'000'000; }
std::int64_t R_System::getPerformanceCounter() const { return platform::nanoseconds(); }
double R_System::getAppAge() const { return (platform::nanoseconds() - m_start) * 1e-9; }

double R_System::getProcessorSpeed() {
    if (!m_speedDetermined && (m_caps & TimeStampCounter)) determineProcessorSpeed();
    return m_speed;
}

void R_System::determineProcessorSpeed() {
    // In a profile of its own: the program's results and open scopes survive the measurement.
    R_Profile::State* const profile = std::exchange(R_Profile::sm_pState, nullptr);
    const bool enabled = R_Profile::isProfilingEnabled();
    R_Profile::enableProfiling(true);

    R_Profile::startFrame();
    const double seconds = processorSpeedTest();
    R_Profile::endFrame();
    m_speed = R_Profile::getCycleCount("Processor speed") / seconds;
    m_speedDetermined = true;

    R_Profile::deinit();
    R_Profile::enableProfiling(enabled);
    R_Profile::sm_pState = profile;
}

double R_System::processorSpeedTest() {
    const R_Profile profile("Processor speed");
    const double start = getAppAge();
    double seconds;
    do seconds = getAppAge() - start;
    while (seconds < 0.5);
    return seconds;
}

const char* R_STR(const char* format, ...) {
    static constexpr unsigned bufferCount = 32, bufferSize = 2048;
    // Each thread has its own, so that none takes a text away from another.
    static thread_local char buffers[bufferCount][bufferSize];
    static thread_local unsigned next;

    // Formatted aside, because the arguments may hold the text that is about to be overwritten.
    char text[bufferSize];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, bufferSize, format, arguments);
    va_end(arguments);
    return std::strcpy(buffers[next++ % bufferCount], text);
}
