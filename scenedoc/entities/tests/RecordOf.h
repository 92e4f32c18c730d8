#pragma once

#include "bedrock/MemoryFile.h"

#include <gtest/gtest.h>

#include <string>

// What an object writes, and an object made of that.
template <class Object> std::string recordOf(const Object& object) {
    R_MemoryFile file(1024u);
    object.save(file);
    return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
}

template <class Object> void readRecord(Object& into, const std::string& record) {
    R_MemoryFile file(record.data(), static_cast<unsigned>(record.size()), false);
    into.load(file);
    EXPECT_EQ(file.getRemaining(), 0u);
}
