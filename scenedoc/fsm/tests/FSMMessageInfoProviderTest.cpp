// The catalogue of messages.

#include "scenedoc/fsm/FSMMessageInfoProvider.h"

#include "bedrock/tests/TreeTest.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

using FSMMessageInfoProvider = TreeTest;

// The block Broken has no [Receiver], and that is the error the provider must report, both on
// stdout and through getError(). Reading ends there: Broken itself is not kept, and After is not
// reached although it is well formed.
TEST_F(FSMMessageInfoProvider, KeepsWhatItReadBeforeAnError) {
    // The heading is in lower case while Name is not, which shows below which spelling is kept.
    // The second argument leaves out Type and the first receiver leaves out Name, so their
    // defaults, 0 and "", can be checked.
    const std::string first = R"(
        [fsm_send] {
            [Msg] Name = "FSM_Send";
            [Argument] {
                [General] Format = "%s"; Type = 29; Description = "event name";
                [Value] String = "Any"; DependentType = 13;
                [Value] String = "None";
            }
            [Argument] { [General] Format = "%i"; Description = "times"; }
            [Receiver] Type = 2;
            [Receiver] Type = 0; Name = "activator";
        })";
    folder.write("messages.txt",
                 first + "[Broken] { [Msg] Name = \"Broken\"; } [After] { [Receiver] Type = 1; }");
    // The constructor reads the catalogue and prints its errors, so the capture has to start
    // before it.
    testing::internal::CaptureStdout();
    KV_FSMMessageInfoProvider provider;
    EXPECT_NE(testing::internal::GetCapturedStdout().find("\"Receiver\""), std::string::npos);
    EXPECT_THAT(provider.getError(), testing::HasSubstr("\"Receiver\""));
    EXPECT_EQ(provider.getMessageInfo("After"), nullptr);
    EXPECT_THAT(provider.getMessages(), testing::ElementsAre(testing::Key("FSM_Send")));
    // Found under a third spelling, since lookup ignores letter case; the entry keeps the spelling
    // of Name.
    const auto* info = provider.getMessageInfo("FSM_SEND");
    ASSERT_NE(info, nullptr);
    EXPECT_STREQ(info->name.c_str(), "FSM_Send");
    ASSERT_EQ(info->arguments.size(), 2u);
    EXPECT_EQ(info->arguments[0].type, 29u);
    EXPECT_EQ(info->arguments[0].description, "event name");
    ASSERT_EQ(info->arguments[0].values.size(), 2u);
    EXPECT_EQ(info->arguments[0].values[0].dependentType, 13u);
    EXPECT_EQ(info->arguments[0].values[1].string, "None");
    EXPECT_EQ(info->arguments[1].type, 0u);
    EXPECT_TRUE(info->arguments[1].values.empty());
    ASSERT_EQ(info->receivers.size(), 2u);
    EXPECT_EQ(info->receivers[0].name, "");
    EXPECT_EQ(info->receivers[1].name, "activator");

    // Without a file, reset() must complain and also drop what the earlier reading had left.
    std::filesystem::remove(folder / "messages.txt");
    testing::internal::CaptureStdout();
    provider.reset();
    EXPECT_NE(testing::internal::GetCapturedStdout(), "");
    EXPECT_EQ(provider.getMessageInfo("FSM_Send"), nullptr);

    // A clean reading clears the error of the one before.
    folder.write("messages.txt", first);
    provider.reset();
    EXPECT_EQ(provider.getError(), "");
}

TEST_F(FSMMessageInfoProvider, TheSampleIsComplete) {
    // Has to come before the constructor, which reads from this root.
    File->setFileSystemRoot(testkit::source("samples"));
    testing::internal::CaptureStdout();
    KV_FSMMessageInfoProvider provider;
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    for (const char* name :
         {"FSM_Switch", "FSM_Send", "FSM_StartTimer", "FSM_PauseTimer", "FSM_ResumeTimer", "AI_SetTarget",
          "AI_SetTargetGroups", "AI_AddCommand", "AI_PushCommand", "AI_AddPatrolCommand",
          "AI_PushPatrolCommand", "DO_Animate", "DO_InvertAnimation", "LI_CreateLevelItemToBone",
          "EnableExit", "EnableExitAIActivation", "REM"})
        EXPECT_NE(provider.getMessageInfo(name), nullptr) << name;
}
