/*
 * Checks that a string pool numbers distinct texts from 0 in the order in which they first arrive,
 * and answers a known text with its old number, even when full.
 */
#include "bedrock/SharedString.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(SharedString, eachTextKeepsItsNumber) {
    R_SharedStringPool pool(4);
    const struct {
        const char* text;
        int id;
    } cases[] = {{"B", 0}, {"A", 1}, {"B", 0}, {"", 2}, {"AB", 3}, {"A", 1}, {"", 2}};
    for (const auto& c : cases) {
        EXPECT_EQ(pool.getSharedString(c.text).getID(), c.id);
        EXPECT_STREQ(pool.getStringByID(c.id), c.text);
    }

    R_SharedStringPool copy = pool;
    // The pool holds numbers 0 to 3, so the copy gives 4 next; the original must not learn of it.
    EXPECT_EQ(copy.getSharedString("new").getID(), 4);
    EXPECT_EQ(copy.getSharedString("AB").getID(), 3);
    EXPECT_STREQ(pool.getString(4), "");
    EXPECT_STREQ(pool.getString(-1), "");
}

TEST(SharedString, fullPoolRefusesNewTextsOnly) {
    R_SharedStringPool pool(32768);
    // Uses up the numbers 0 to 32767.
    for (int i = 0; i < 32768; ++i) pool.getSharedString(std::to_string(i).c_str());
    EXPECT_THROW(pool.getSharedString("one more"), R_SharedStringException_PoolFull*);
    EXPECT_EQ(pool.getSharedString("32767").getID(), 32767);
}

} // namespace
