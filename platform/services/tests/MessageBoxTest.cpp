#include "platform/services/MessageBox.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(MessageBox, TakesTheDefaultAnswerWhereNobodyCanBeAsked) {
    const Message question = {"Overwrite?", "Export", Buttons::YesNo, Icon::Question, Answer::No};
    testing::internal::CaptureStderr();
    EXPECT_EQ(messageBox(question), Answer::No);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Export: Overwrite? [No]\n");

    // The system's own text and a name from the disk; what would steer the terminal does not reach it.
    testing::internal::CaptureStderr();
    messageBox({"T\xFCr \x80, T\xC3\xBCr, \x9D\xC2\x9B", ""});
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Tür €, Tür, ??\n");

    setMessageBoxHook([](const Message&) { return Answer::Yes; });
    EXPECT_EQ(messageBox(question), Answer::Yes);
    EXPECT_TRUE(setMessageBoxHook({}));
}
