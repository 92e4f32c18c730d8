#pragma once

#include <cstdint>
#include <cstring>
#include <string>

// A level or prefab as an editor would write it that knows one more number of entities: the record of the one
// with this name has a higher version, and the number at its end.
inline std::string withNewerRecord(std::string file, const char* entity) {
    const std::string header("\x0c\0\0\0\0\4\0\0\0", 9); // of a chunk: its number and version, then its size
    const std::string number("\x03\x2a\0\0\0", 5);
    const std::string name = char(std::strlen(entity)) + std::string(entity);
    const std::size_t record = file.rfind(header, file.find(name));
    std::uint32_t size;
    std::size_t end = 0;
    for (std::size_t chunk = record; chunk != std::string::npos; chunk = file.rfind(header, chunk - 1)) {
        std::memcpy(&size, &file[chunk + header.size()], sizeof size);
        if (chunk == record) end = record + size;
        if (chunk + size >= end) { // the record, and what it lies in
            size += static_cast<std::uint32_t>(number.size());
            std::memcpy(&file[chunk + header.size()], &size, sizeof size);
        }
        if (chunk == 0) break;
    }
    ++file[record + 5];
    return file.insert(end, number);
}
