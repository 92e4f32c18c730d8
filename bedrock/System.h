#pragma once

#include "bedrock/List.h"
#include "bedrock/String.h"

#include <cstdint>
#include <fstream>
#include <mutex>

// What every deliverable shares: the verbose log, the shutdown list, what is known of the processor.
// The one instance is `Sys`; it exists from before main until the program's statics are gone.
class R_System {
public:
    enum ProcessorVendor { VendorUnknown, Intel, UMC, AMD, Cyrix, NexGen, Centaur };
    enum ProcessorType { TypeUnknown, Type486, TypePentium, TypePentiumPro, TypeNewer };
    enum ProcessorCaps : unsigned {
        MMX = 1,
        ThreeDNow = 2,
        SSE = 4,
        ThreeDNowExtended = 8,
        TimeStampCounter = 16,
        SSE2 = 32
    };
    using Routine = void (*)();
    using VerboseCallback = void (*)(const char*);

    R_System(const R_System&) = delete;
    R_System& operator=(const R_System&) = delete;

    // Writes to the log in the folder where the program began, or to platform::writableFolder when its user
    // may not write there, flushed at once so that it survives a crash, and to the callback, which is called
    // for one message at a time. Any thread may log. Lines end with the caller's own "\n"; a message keeps at
    // most 1023 characters.
    void verbose(const char* format, ...) __attribute__((format(printf, 2, 3)));
    VerboseCallback setVerboseCallback(VerboseCallback callback);
    void ceaseVerbose(int removeLog); // for the rest of the process
    void clearVerbose();              // starts the log anew
    void dump();

    // Routines that run when the program ends, the last added first. 0 when it was listed already.
    int add(Routine routine, const char* name);
    int remove(Routine routine);

    // A failed assertion throws instead of ending the program.
    void setAssertionCreatesException(bool creates) { m_bAssertionCreatesException = creates; }
    int cleanupAllocations() { return 0; }

    unsigned getProcessorCaps() const { return m_caps; }
    ProcessorVendor getProcessorVendor() const { return m_vendor; }
    ProcessorType getProcessorType() const { return m_type; }
    const char* getProcessorModel() const { return m_model.c_str(); }
    unsigned getL1CodeCacheSize() const { return m_cacheSizes.l1Code; }
    unsigned getL1DataCacheSize() const { return m_cacheSizes.l1Data; }
    unsigned getL1CacheSize() const { return m_cacheSizes.l1Code + m_cacheSizes.l1Data; }
    unsigned getL1TraceCacheSize() const { return m_cacheSizes.l1Trace; }
    unsigned getL2CacheSize() const { return m_cacheSizes.l2; }
    unsigned getL3CacheSize() const { return m_cacheSizes.l3; }
    unsigned getTLBCodeCacheSize() const { return m_cacheSizes.tlbCode; }
    unsigned getTLBDataCacheSize() const { return m_cacheSizes.tlbData; }

    std::uint64_t getTotalPhysicalMemory() const;
    std::uint64_t getAvailablePhysicalMemory() const;

    std::int64_t getPerformanceFrequency() const;
    std::int64_t getPerformanceCounter() const;
    double getAppAge() const;   // seconds since the system object was made
    double getProcessorSpeed(); // cycles per second; the first call measures for half a second
    bool processorSpeedDetermined() const { return m_speedDetermined; }

    static bool m_bAssertionCreatesException;
    static bool m_bSuppressErrors;

private:
    friend class R_ZorvelInit;
    friend struct R_AssertionReport;

    struct DEINIT {
        Routine routine;
        R_String name;
        bool running = false;
    };
    struct CacheSizes {
        unsigned l1Code = 0, l1Data = 0, l1Trace = 0, l2 = 0, l3 = 0, tlbCode = 0, tlbData = 0;
    };

    explicit R_System(std::string logFileName);
    ~R_System();

    void write(const char* text);
    void openLog(std::ios::openmode mode);
    void deinits();
    [[noreturn]] void terminate(const char* title, const char* text);
    void determineProcessorCaps();
    void determineProcessorSpeed();
    double processorSpeedTest();

    std::recursive_mutex m_logLock; // taken again by a callback that logs
    std::ofstream m_log;
    std::string m_logFileName;
    VerboseCallback m_verboseCallback = nullptr;
    bool m_verboseCeased = false;
    bool m_headerWritten = false;
    R_DLList<DEINIT> m_deinits;

    ProcessorVendor m_vendor = VendorUnknown;
    ProcessorType m_type = TypeUnknown;
    unsigned m_caps = 0;
    std::string m_model;
    CacheSizes m_cacheSizes;
    double m_speed = 1.0;
    bool m_speedDetermined = false;
    std::int64_t m_start = 0;
};

extern R_System* Sys;

// Formats into one of this thread's 32 rotating buffers of 2048 characters: use the result at once or copy
// it.
const char* R_STR(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Starts the library before anything else of a program runs and takes it down after everything else.
// The first one makes `Sys` and `File`, the last one removes them.
class R_ZorvelInit {
public:
    R_ZorvelInit();
    ~R_ZorvelInit();
    R_ZorvelInit(const R_ZorvelInit&) = delete;
    R_ZorvelInit& operator=(const R_ZorvelInit&) = delete;

    static int count;
};

// Every source file that includes this header may use `Sys` and `File` in its own static objects.
inline const R_ZorvelInit g_bedrockStartup;
