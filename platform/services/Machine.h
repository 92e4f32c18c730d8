#pragma once

#include <cstdint>
#include <string>

namespace platform {

std::string computerName(); // as the network knows it, without its domain

struct Memory {
    std::uint64_t total = 0, available = 0; // bytes
};
Memory physicalMemory();

struct Processor {
    std::string vendor; // "GenuineIntel", "AuthenticAMD", ...; empty where the processor does not tell
    std::string name;
    unsigned family = 0, model = 0;
    bool timeStampCounter = false, mmx = false, sse = false, sse2 = false;
    bool threeDNow = false, threeDNowExtended = false;
    // Bytes; 0 where there is none or the processor does not tell.
    unsigned l1Code = 0, l1Data = 0, l2 = 0, l3 = 0;
};
const Processor& processor();

// The processor's cycle counter; 0 where there is none.
std::uint64_t cycleCount();

} // namespace platform
