// Renaming, deleting and asking over the machines of a level.

#include "scenedoc/fsm/FSMFunctors.h"

#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/fsm/tests/Level.h"
#include "testkit/Messages.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

// "Sender" talks to "Door" and to "Lamp".
struct FSMFunctors : testing::Test {
    // Messages gather in one handler in the order sent, which the index and list comparisons below
    // count on.
    E_FSM::Message& send(const E_FSM::Message& message) {
        E_FSM::Messages& messages = sender->accessFSM()->createMessageHandler("OnUse")->sendBefore;
        messages.push_back(message);
        return messages.back();
    }
    std::vector<std::string> sent() {
        std::vector<std::string> texts;
        sender->getFSM()->forEachMessage(
            [&](const E_FSM::Message& message) { texts.push_back(message.m_text.c_str()); });
        return texts;
    }
    // The functor is a copy that visits the entities by pointer and is then handed back, so a
    // caller can read results such as found from it.
    template <class Functor> Functor run(Functor functor) {
        level.accessLevel()->forEachEntity(&functor);
        return functor;
    }

    Level level;
    KV_LevelEntity* door = level.add("Door");
    KV_LevelEntity* lamp = level.add("Lamp");
    KV_LevelEntity* sender = level.add("Sender");
};

} // namespace

TEST_F(FSMFunctors, RenamingFollowsInTheMessagesToTheOwner) {
    // State and message names match in any case, while the target's "OldDoor" must not be touched.
    // Renamed custom sends lose their spaces: "FSM_Send( Old )" becomes "FSM_Send(New)". The other
    // renamings keep them.
    const struct {
        std::function<void(const char* from, const char* to)> rename;
        const char* before;
        const char* after;
    } cases[] = {
        {[&](auto from, auto to) { run(ForEach_FSMRenameStates(door, from, to)); }, //
         "OldDoor->fsm_switch( OLD );", "OldDoor->fsm_switch( New );"},
        {[&](auto from, auto to) { run(ForEach_FSMRenameTimer(door, from, to)); }, //
         "Door->FSM_PauseTimer(Old);", "Door->FSM_PauseTimer(New);"},
        {[&](auto from, auto to) { run(ForEach_FSMRenameAnimations(door, from, to)); }, //
         "Door->DO_Animate( Old, 1 );", "Door->DO_Animate( New, 1 );"},
        {[&](auto from, auto to) { run(ForEach_FSMRenameCustomSends(door, from, to)); }, //
         "Door->FSM_Send( Old );", "Door->FSM_Send(New);"},
        {[&](auto from, auto to) { run(ForEach_FSMRenameCustomSends(door, from, to)); },
         "Door->AI_PushCommand( FSMSEND, Lamp, Old );", "Door->AI_PushCommand(FSMSEND,Lamp,New);"},
    };
    for (const auto& c : cases) {
        sender->accessFSM()->accessHandlers().clear();
        // The same line goes to Door, to Lamp and into a comment. Just the first may change, since
        // the renaming belongs to Door.
        send(makeMessage(c.before, door));
        send(makeMessage(c.before, lamp));
        send(makeMessage((std::string("#") + c.before).c_str(), door));
        c.rename("Old", "New");
        // No message uses this name, so nothing may change any more.
        c.rename("Older", "Newer");
        EXPECT_THAT(sent(), ElementsAre(c.after, c.before, std::string("#") + c.before));
    }
}

TEST_F(FSMFunctors, RenamingReachesTheOwnersMachine) {
    door->accessFSM()->addState("Shut");
    door->accessFSM()->addTimer("Fuse", false, 1);
    // The renaming covers the owner's own list of states and timers as well as the messages sent
    // to it.
    run(ForEach_FSMRenameStates(door, "Shut", "Closed"));
    run(ForEach_FSMRenameTimer(door, "Fuse", "Delay"));
    EXPECT_TRUE(door->getFSM()->hasState("Closed"));
    EXPECT_TRUE(door->getFSM()->hasTimer("Delay"));
}

TEST_F(FSMFunctors, ExitsAreNamedByPathsToo) {
    send(makeMessage("Door->EnableExit( 1, Exit0 );", door));
    send(makeMessage("Door->EnableExitAIActivation( 0, ::Door::Exit0 );", door));
    send(makeMessage("Door->EnableExit( 1, Exit1 );", door));
    // An empty name matches no exit here: had it renamed anything, the next line would not find
    // its Exit0.
    run(ForEach_FSMRenameExits(door, "", "Named"));
    run(ForEach_FSMRenameExits(door, "exit0", "Gate"));
    E_FSM::Messages& messages = sender->accessFSM()->createMessageHandler("OnUse")->sendBefore;
    EXPECT_EQ(messages[0].m_arguments[1], "Gate");
    // Only the last part of the path is exchanged.
    EXPECT_EQ(messages[1].m_arguments[1], "::Door::Gate");
    EXPECT_EQ(messages[0].m_text, "Door->EnableExit( 1, Exit0 );"); // follows with the next update
    // Goes by the arguments, since the texts still say Exit0, and removes the message with the
    // path too.
    run(ForEach_FSMDeleteExitSends(door, "Gate"));
    EXPECT_THAT(sent(), ElementsAre("Door->EnableExit( 1, Exit1 );"));
    // Unlike in renaming, an empty name here takes in the exit sends of Door whatever exit they
    // name.
    run(ForEach_FSMDeleteExitSends(door, ""));
    EXPECT_THAT(sent(), ElementsAre());
}

TEST_F(FSMFunctors, AMessageIsRenamedWithItsLineUnlessTheFilterDeclines) {
    for (const char* text : {"Door->Old( 1, \"a b\" );", "Old(2);", "Door->Old();", "# Door->Old();"})
        send(makeMessage(text, door));
    // The name would match, but a filter that returns false keeps the message as it is.
    run(ForEach_FSMRenameMessage("OLD", "Never", [](E_FSM::Message&) { return false; }));
    // What the filter does to the arguments shows in the rewritten line: "Old(2);" comes out as
    // "New( 3 );". One message has no arguments, hence the check.
    run(ForEach_FSMRenameMessage("OLD", "New", [](E_FSM::Message& message) {
        if (!message.m_arguments.empty()) message.m_arguments[0] = "3";
        return true;
    }));
    EXPECT_THAT(sent(),
                ElementsAre("Door->New( 3, \"a b\" );", "New( 3 );", "Door->New();", "# Door->Old();"));
}

TEST_F(FSMFunctors, DeletesAndFindsWhatRefersToSomething) {
    send(makeMessage("Door->FSM_Send( Alarm );", door));
    send(makeMessage("Door->FSM_Send( Alarm, 2 );", door));
    send(makeMessage("Door->DO_Animate( Open );", door));
    send(makeMessage("Door->FSM_Switch( Shut );", door));
    send(makeMessage("Door->FSM_ResumeTimer( Fuse );", door));
    send(makeMessage("Door->AI_SetTarget( Lamp );", door, {lamp}));
    send(makeMessage("# Lamp"));

    EXPECT_TRUE(run(ForEach_FSMStateReferred(door, "shut")).found);
    EXPECT_TRUE(run(ForEach_FSMTimerReferred(door, "Fuse")).found);
    EXPECT_TRUE(run(ForEach_FSMCustomReferred(door, "Alarm")).found);
    // The same name sent to another entity does not count.
    EXPECT_FALSE(run(ForEach_FSMCustomReferred(lamp, "Alarm")).found);
    EXPECT_TRUE(run(ForEach_FSMAnimationReferred(door, "Open")).found);
    EXPECT_TRUE(run(ForEach_FSMObjectReferenced(lamp)).found);
    EXPECT_TRUE(lamp->getFSM()->isReferenced(&level));
    EXPECT_FALSE(sender->getFSM()->isReferenced(&level));
    // Arguments are compared from the first on, so "Alarm", "2" fits but "2" alone does not.
    EXPECT_TRUE(sender->getFSM()->sendsTo(door, "FSM_Send", {"Alarm", "2"}));
    EXPECT_FALSE(sender->getFSM()->sendsTo(door, "FSM_Send", {"2"}));

    // Takes both sends of "Alarm", the one with a further argument included.
    run(ForEach_FSMDeleteCustomSends(door, "Alarm"));
    run(ForEach_FSMDeleteAnimationSends(door, "Open"));
    // Lamp is an argument here, not the target, and that is enough for deletion. The commented
    // line stays.
    run(ForEach_FSMDeleteObject(lamp));
    EXPECT_THAT(sent(), ElementsAre("Door->FSM_Switch( Shut );", "Door->FSM_ResumeTimer( Fuse );", "# Lamp"));
}

TEST_F(FSMFunctors, FindsTargetsAnewAndTellsOfMissingOnes) {
    // Below Sender, so "Bolt" is found from the sender itself, while Door is reached through
    // "parent".
    KV_LevelEntity* bolt = level.add("Bolt", sender);
    for (const char* text :
         {"Bolt->C_Foo();", "parent::Door->C_Foo();", "player->C_Foo();", "Gone->C_Foo();"})
        send(makeMessage(text)).m_bGlobal = false;
    send(makeMessage("Game->C_Foo( Bolt, 3 );"));
    // Has to exist before the functor runs, as it collects the texts shown meanwhile.
    const testkit::Messages box;
    run(ForEach_FSMUpdateTargetPointers());

    std::vector<const KV_LevelEntity*> targets;
    sender->getFSM()->forEachMessage(
        [&](const E_FSM::Message& message) { targets.push_back(message.m_pTarget); });
    // Two messages end without a target, but just "Gone" is complained about: the one to "Game" is
    // still global.
    EXPECT_THAT(targets, ElementsAre(bolt, door, level.getPlayer(), nullptr, nullptr));
    EXPECT_THAT(box.texts, ElementsAre("Invalid FSM message target 'Gone->C_Foo();'!"));
    // The "3" names no entity and keeps a null place, so the indices still match the arguments.
    EXPECT_THAT(sender->getFSM()->getMessageHandler("OnUse")->sendBefore[4].m_argumentEntities,
                ElementsAre(bolt, nullptr));
    std::string invalid;
    run(ForEach_FSMProcessInvalidSends(ForEach_FSMProcessInvalidSends::List, &invalid));
    EXPECT_EQ(invalid, "::Sender, OnUse: Gone->C_Foo();\n");
}

TEST_F(FSMFunctors, KnowsWhatLeavesASubtree) {
    KV_LevelEntity* bolt = level.add("Bolt", sender);
    send(makeMessage("Bolt->C_Foo( this );", bolt, {sender}));
    // Passed by pointer instead of through run(), so that the result stays in this object over
    // both visits.
    ForEach_FSMIsLocal isLocal(sender);
    level.getLevel()->forEachEntity(&isLocal);
    EXPECT_TRUE(isLocal.local);
    EXPECT_FALSE(run(ForEach_FSMNonlocalNameReference(sender)).found);
    // Target and owner are within the subtree; the argument Door alone makes the machine nonlocal.
    send(makeMessage("Bolt->C_Foo( ::Door );", bolt, {door}));
    level.getLevel()->forEachEntity(&isLocal);
    EXPECT_FALSE(isLocal.local);
    EXPECT_TRUE(run(ForEach_FSMNonlocalNameReference(sender)).found);
}

TEST_F(FSMFunctors, GathersThePrefabsThatMessagesReferTo) {
    auto* target = level.add<KV_LevelEntityPrefab>("Crate");
    auto* argument = level.add<KV_LevelEntityPrefab>("Box");
    auto* commented = level.add<KV_LevelEntityPrefab>("Barrel");
    send(makeMessage("Crate->FSM_Send( a );", target));
    send(makeMessage("Crate->C_Foo( Box, Door );", target, {argument, door}));
    send(makeMessage("# Barrel->FSM_Send( a );", commented));
    // Starts with an entity that is not a prefab, although a message names it as an argument. It
    // must be gone at the end.
    std::set<const KV_LevelEntity*> prefabs = {door};
    // Works on the caller's set, which therefore has to outlive it. Targets and arguments both
    // count, but a commented line does not, so Barrel stays out.
    GatherReferencedPrefabs gather(&prefabs);
    level.getLevel()->forEachEntity(&gather);
    EXPECT_THAT(prefabs, UnorderedElementsAre(target, argument));
}
