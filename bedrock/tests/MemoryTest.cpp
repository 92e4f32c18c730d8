#include "bedrock/Memory.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <string_view>
#include <vector>

namespace {

TEST(Memory, comparesWordsAsNumbersAndTheRestByteByByte) {
    using namespace std::literals;
    const struct {
        std::string_view a, b;
        int expected;
    } cases[] = {
        {"", "", 0},
        {"abcdefg", "abcdefg", 0},
        {"\1\0\0\2"sv, "\2\0\0\1"sv, 1}, // the last byte of a word weighs most
        {"\0\0\0\x80"sv, "\0\0\0\1"sv, 1},
        {"same\1\0\2"sv, "same\2\0\1"sv, -1}, // behind the last whole word the first byte does
        {"\x80"sv, "\1"sv, 1},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(R_Memory::compare(c.a.data(), c.b.data(), c.a.size()), c.expected);
        EXPECT_EQ(R_Memory::compare(c.b.data(), c.a.data(), c.a.size()), -c.expected);
    }
}

TEST(Memory, reallocationMovesWhatFitsAndCounts) {
    R_Memory::resetNewDeleteCounts();
    char* block = static_cast<char*>(R_REALLOCATE_implementation(nullptr, 0, 8));
    EXPECT_EQ(R_Memory::getNewCount(), 1);
    EXPECT_EQ(R_Memory::getDeleteCount(), 0);
    std::memcpy(block, "1234567", 8);
    block = static_cast<char*>(R_REALLOCATE_implementation(block, 8, 100));
    EXPECT_STREQ(block, "1234567");
    block = static_cast<char*>(R_REALLOCATE_implementation(block, 100, 3));
    EXPECT_EQ(std::memcmp(block, "123", 3), 0);
    R_REALLOCATE_DELETE_implementation(block);
    R_REALLOCATE_DELETE_implementation(nullptr);
    EXPECT_EQ(R_Memory::getNewCount(), 3);
    EXPECT_EQ(R_Memory::getDeleteCount(), 3);
}

TEST(Memory, containersCountAndReportExhaustion) {
    R_Memory::resetNewDeleteCounts();
    { std::vector<int, R_Allocator<int>> numbers(10); }
    EXPECT_EQ(R_Memory::getNewCount(), 1);
    EXPECT_EQ(R_Memory::getDeleteCount(), 1);

    EXPECT_THROW(R_Allocator<int>().allocate(SIZE_MAX / 2), R_MemoryException*);
}

} // namespace
