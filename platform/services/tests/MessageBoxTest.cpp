#include "platform/services/MessageBox.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(MessageBox, TakesTheDefaultAnswerWhereNobodyCanBeAsked) {
    const Message question = {"Overwrite?", "Export", Buttons::YesNo, Icon::Question, Answer::No};
    testing::internal::CaptureStderr();
    EXPECT_EQ(messageBox(question), Answer::No);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Export: Overwrite? [No]\n");

    setMessageBoxHook([](const Message&) { return Answer::Yes; });
    EXPECT_EQ(messageBox(question), Answer::Yes);
    EXPECT_TRUE(setMessageBoxHook({}));
}
