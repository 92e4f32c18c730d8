// States, events, timers and handlers of one machine.

#include "scenedoc/fsm/tests/Level.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

// The names come in the order of the map, which the tests rely on when they compare whole lists.
std::vector<std::string> handlersOf(const E_FSM& fsm) {
    std::vector<std::string> names;
    for (const auto& [name, handler] : fsm.getHandlers()) names.push_back(name.c_str());
    return names;
}

std::vector<std::string> textsOf(const E_FSM::Messages& messages) {
    std::vector<std::string> texts;
    for (const E_FSM::Message& message : messages) texts.push_back(message.m_text.c_str());
    return texts;
}

} // namespace

// States, custom events and timers own handlers that come and go with them: one for a state or an
// event, two for a timer. Names are compared without regard to letter case, and adding a name
// again changes nothing.
TEST(FSM, ItemsBringTheirHandlersAndTakeThemAway) {
    E_FSM fsm(nullptr, true, true);
    EXPECT_THAT(handlersOf(fsm), ElementsAre("Startup"));
    fsm.addState("Idle");
    fsm.addState("Attack");
    fsm.addState("IDLE"); // the same
    fsm.addCustomEvent("Alarm");
    fsm.addTimer("Fuse", true, 3);
    fsm.addTimer("fuse", false, 5); // keeps what it has
    EXPECT_THAT(handlersOf(fsm), ElementsAre("FSM_Send(Alarm)", "FSM_Switch(Attack)", "FSM_Switch(Idle)",
                                             "OnEndTimer(Fuse)", "OnStartTimer(Fuse)", "Startup"));
    EXPECT_EQ(fsm.getDefaultState(), "Idle");
    EXPECT_TRUE(fsm.getTimerData("FUSE")->looping);

    // Filed under "idle", yet it belongs to the state Idle. This is the one message in the
    // machine.
    fsm.createMessageHandler("Startup")->sendOnState["idle"].push_back(makeMessage("# wait"));
    EXPECT_FALSE(fsm.isEmpty());
    // Takes along the messages that other handlers keep for this state. Hence the machine counts
    // as empty below, although handlers without messages are left. The name passed in is the
    // machine's own, which the call clears.
    fsm.deleteState(fsm.getDefaultState());
    EXPECT_EQ(fsm.getDefaultState(), ""); // though another state remains
    EXPECT_TRUE(fsm.isEmpty());
    fsm.deleteCustomEvent("alarm");
    fsm.deleteCustomEvent("Startup"); // no event
    fsm.deleteTimer("Fuse");
    EXPECT_THAT(handlersOf(fsm), ElementsAre("FSM_Switch(Attack)", "Startup"));
}

// A rename has to reach the state or timer, its handlers, the messages filed under the state, the
// default state, and the arguments of messages that the machine sends to itself.
TEST(FSM, RenamingKeepsEverythingAndRenamesOwnMessages) {
    Level level;
    auto* door = level.add("Door");
    auto* lamp = level.add("Lamp");
    E_FSM& fsm = *door->accessFSM();
    fsm.addState("Shut");
    fsm.addState("Open");
    fsm.addTimer("Fuse", true, 3);
    // Of these four only the first and the last may change: the second goes to another entity,
    // whose states are its own, and the third is a comment.
    fsm.createMessageHandler("FSM_Switch(Shut)")->sendAfter = {
        makeMessage("this->FSM_Switch( shut );", door), makeMessage("Lamp->FSM_Switch( shut );", lamp),
        makeMessage("# this->FSM_Switch( shut );"), makeMessage("this->FSM_StartTimer( Fuse );", door)};
    fsm.createMessageHandler("Startup")->sendOnState["Shut"] = {makeMessage("# first")};
    // No state is called Closed yet, so these messages are filed under a name that the rename
    // below will take.
    fsm.createMessageHandler("Startup")->sendOnState["Closed"] = {makeMessage("# left by an old state")};

    EXPECT_FALSE(fsm.renameState("Shut", "open")); // both would lose what they have
    // There is no state Ajar to rename.
    EXPECT_FALSE(fsm.renameState("Ajar", "Closed"));
    EXPECT_FALSE(fsm.renameMessageHandler("Startup", "FSM_Switch(Open)"));
    // The new name matches an existing one, but that is the state itself, so the rename must not
    // be refused as a clash.
    EXPECT_TRUE(fsm.renameState("Shut", "SHUT")); // the letter case alone
    EXPECT_STREQ(fsm.getStates().rbegin()->c_str(), "SHUT");
    // Again the argument is the machine's own string, which changes during the call.
    EXPECT_TRUE(fsm.renameState(fsm.getDefaultState(), "Closed"));
    EXPECT_TRUE(fsm.renameTimer("Fuse", "Delay"));

    EXPECT_EQ(fsm.getDefaultState(), "Closed");
    EXPECT_EQ(fsm.getTimerData("Delay")->duration, 3);
    EXPECT_THAT(handlersOf(fsm), ElementsAre("FSM_Switch(Closed)", "FSM_Switch(Open)", "OnEndTimer(Delay)",
                                             "OnStartTimer(Delay)", "Startup"));
    EXPECT_THAT(textsOf(fsm.getMessageHandler("FSM_Switch(Closed)")->sendAfter),
                ElementsAre("this->FSM_Switch( Closed );", "Lamp->FSM_Switch( shut );",
                            "# this->FSM_Switch( shut );", "this->FSM_StartTimer( Delay );"));
    // Messages already filed under the new name are kept, behind those of the renamed state.
    EXPECT_THAT(textsOf(fsm.accessMessageHandler("Startup")->sendOnState["Closed"]),
                ElementsAre("# first", "# left by an old state"));
}

// Merging appends to handlers that the target has, and turns what it adds into comments so that
// none of it gets sent.
TEST(FSM, MergesItsMessagesAsComments) {
    E_FSM from(nullptr, true, true), to(nullptr, true, true);
    from.addState("Idle"); // which the other one lacks
    // The target has no FSM_Switch(Idle) handler, since it lacks the state, and merging makes
    // none: this message is left out.
    from.createMessageHandler("FSM_Switch(Idle)")->sendBefore = {makeMessage("# lost")};
    from.createMessageHandler("Startup")->sendBefore = {makeMessage("player->C_Foo( 1 );")};
    // Does arrive, because the target has a Startup handler; the missing state is no obstacle
    // here.
    from.createMessageHandler("Startup")->sendOnState["Idle"] = {makeMessage("# note")};
    to.createMessageHandler("Startup")->sendBefore = {makeMessage("# own")};
    from.mergeFsm(&to);
    EXPECT_THAT(handlersOf(to), ElementsAre("Startup"));
    E_FSM::MessageHandler* merged = to.accessMessageHandler("Startup");
    EXPECT_THAT(textsOf(merged->sendBefore), ElementsAre("# own", "# merged: player->C_Foo( 1 );"));
    // A comment gets the prefix as well, so it carries two marks.
    EXPECT_THAT(textsOf(merged->sendOnState["idle"]), ElementsAre("# merged: # note"));
    // The result points to the name of the handler that holds the message, and is null for a
    // message of another machine.
    EXPECT_EQ(*to.getHandlerForMessage(merged->sendBefore[1]), "Startup");
    EXPECT_EQ(to.getHandlerForMessage(from.getMessageHandler("Startup")->sendBefore[0]), nullptr);
}
