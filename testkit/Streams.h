#pragma once

#include "bedrock/MemoryFile.h"

#include <string>
#include <string_view>

namespace testkit {

inline std::string bytesOf(const R_MemoryFile& file) {
    return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
}

// What `write` leaves in a stream of its own.
template <class Write> std::string written(Write&& write) {
    R_MemoryFile file(256);
    write(file);
    return bytesOf(file);
}

// A stream that reads bytes which outlive it.
struct Reading : R_MemoryFile {
    explicit Reading(std::string_view bytes, const char* name = "test")
        : R_MemoryFile(bytes.data(), static_cast<unsigned>(bytes.size()), false) {
        setFilename(name);
    }
};

} // namespace testkit
