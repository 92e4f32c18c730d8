#pragma once

#include "testkit/Streams.h"

#include <gtest/gtest.h>

#include <string>

// What an object writes, and an object made of that.
template <class Object> std::string recordOf(const Object& object) {
    return testkit::written([&](R_MemoryFile& file) { object.save(file); });
}

template <class Object> void readRecord(Object& into, const std::string& record) {
    testkit::Reading file(record);
    into.load(file);
    EXPECT_EQ(file.getRemaining(), 0u);
}
