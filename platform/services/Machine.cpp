/*
 * Asks the system and, on x86, the processor itself about the machine. The processor is questioned
 * once, at the first call of processor(), while memory is read anew at each call. What cannot be
 * found out stays zero or empty.
 */
#include "platform/services/Machine.h"

#include <unistd.h>

#include <cstring>
#include <fstream>

#if defined(__x86_64__) || defined(__i386__)
#include <cpuid.h>
#include <x86intrin.h>
#define HAS_CPUID
#endif

namespace platform {

std::string computerName() {
    // The last byte is held back, so that a name cut short still ends in a zero.
    char name[256] = {};
    ::gethostname(name, sizeof name - 1);
    return std::string(name, std::strcspn(name, "."));
}

Memory physicalMemory() {
    Memory memory;
    std::ifstream file("/proc/meminfo");
    std::string field, unit;
    // Takes the label and the number, then getline drops the unit: "MemTotal: 2048 kB" gives
    // 2097152 bytes.
    for (std::uint64_t kilobytes; file >> field >> kilobytes; std::getline(file, unit)) {
        if (field == "MemTotal:") memory.total = kilobytes * 1024;
        if (field == "MemAvailable:") memory.available = kilobytes * 1024;
    }
    return memory;
}

namespace {

unsigned cacheSize(int name) {
    const long size = ::sysconf(name);
    return size > 0 ? static_cast<unsigned>(size) : 0;
}

Processor readProcessor() {
    Processor processor;
    processor.l1Code = cacheSize(_SC_LEVEL1_ICACHE_SIZE);
    processor.l1Data = cacheSize(_SC_LEVEL1_DCACHE_SIZE);
    processor.l2 = cacheSize(_SC_LEVEL2_CACHE_SIZE);
    processor.l3 = cacheSize(_SC_LEVEL3_CACHE_SIZE);
#ifdef HAS_CPUID
    // Each register holds four characters. The length is bounded because a text that fills all of
    // them has no final zero.
    const auto text = [](auto... registers) {
        const unsigned words[] = {registers...};
        const char* characters = reinterpret_cast<const char*>(words);
        return std::string(characters, ::strnlen(characters, sizeof words));
    };
    unsigned a, b, c, d;
    if (__get_cpuid(0, &a, &b, &c, &d)) processor.vendor = text(b, d, c);
    if (__get_cpuid(1, &a, &b, &c, &d)) {
        // With a = 0x906EA the family is 6 and the model 0xE, which the extension 0x90 turns into
        // 0x9E.
        processor.family = a >> 8 & 0xF;
        processor.model = a >> 4 & 0xF;
        // Newer processors continue both numbers in fields of their own.
        if (processor.family == 6 || processor.family == 15) processor.model += a >> 12 & 0xF0;
        // Must follow the model's extension, which tests the bare family: 15 plus an extension of
        // 8 makes 23.
        if (processor.family == 15) processor.family += a >> 20 & 0xFF;
        processor.timeStampCounter = d >> 4 & 1;
        processor.mmx = d >> 23 & 1;
        processor.sse = d >> 25 & 1;
        processor.sse2 = d >> 26 & 1;
    }
    if (__get_cpuid(0x80000001, &a, &b, &c, &d)) {
        processor.threeDNow = d >> 31 & 1;
        processor.threeDNowExtended = d >> 30 & 1;
    }
    for (unsigned part = 0x80000002; part <= 0x80000004; ++part)
        if (__get_cpuid(part, &a, &b, &c, &d)) processor.name += text(a, b, c, d);
    // A name of blanks alone is erased here; the next line then finds nothing, and npos + 1 wraps
    // to 0.
    processor.name.erase(0, processor.name.find_first_not_of(' '));
    processor.name.erase(processor.name.find_last_not_of(' ') + 1);
#endif
    return processor;
}

} // namespace

const Processor& processor() {
    static const Processor processor = readProcessor();
    return processor;
}

std::uint64_t cycleCount() {
#ifdef HAS_CPUID
    return __rdtsc();
#else
    return 0;
#endif
}

} // namespace platform
