/*
 * Checks how messages are found that refer to an entity or to its states, events and timers, and
 * that deleting them can be undone. The first test asks each predicate about messages made by
 * hand; the second collects by such a predicate, saves copies, deletes and restores. Both use a
 * level with a door and a lamp.
 */
#include "kavro/fsmeditor/FSMReferences.h"

#include "scenedoc/fsm/tests/Level.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct FSMReferencesTest : testing::Test {
    // The texts of the lamp's messages in the order of forEachMessage, so that comparing two
    // results also compares places.
    std::vector<std::string> lines() const {
        std::vector<std::string> texts;
        lamp->getFSM()->forEachMessage(
            [&](const E_FSM::Message& message) { texts.push_back(message.m_text.c_str()); });
        return texts;
    }

    Level level;
    KV_LevelEntity* door = level.add("Door");
    KV_LevelEntity* lamp = level.add("Lamp");
};

TEST_F(FSMReferencesTest, KnowsWhatAMessageRefersTo) {
    const E_FSM::Names names{"open"};
    const std::set<const KV_LevelEntity*> doors{door};
    // The last two cases part e from d: with Door as the one entity among the arguments both
    // match, but behind Lamp just e does.
    const struct {
        E_FSM::Message message;
        const char* matches; // s state, c custom event, t timer, e entity, d the entities that get deleted
    } cases[] = {
        {makeMessage("Door->FSM_Switch( OPEN );", door), "sed"},
        {makeMessage("Door->fsm_send( open, x );", door), "ced"},
        {makeMessage("Door->AI_AddCommand( FSMSEND, NOTHING, open );", door), "ed"},
        {makeMessage("Door->FSM_PauseTimer( open );", door), "ted"},
        {makeMessage("Door->FSM_Switch();", door), "ed"},
        {makeMessage("# Door->FSM_Switch( open );", door), ""},
        {makeMessage("Lamp->FSM_Switch( open );", lamp), ""},
        {makeMessage("Lamp->Watch( x, Door );", lamp, {nullptr, door}), "ed"},
        {makeMessage("Lamp->Watch( Lamp, Door );", lamp, {lamp, door}), "e"},
    };
    // The letters are added in the order s, c, t, e, d, so the expected strings have to keep it.
    for (const auto& test : cases) {
        std::string matches;
        if (FSMPred_EntityStateReferenced(door, names)(test.message)) matches += 's';
        if (FSMPred_EntityCustomEventReferenced(door, names)(test.message)) matches += 'c';
        if (FSMPred_EntityTimerReferenced(door, names)(test.message)) matches += 't';
        if (FSMPred_EntityReferencedViaTargetOrArgument(door)(test.message)) matches += 'e';
        if (EntitySetMember_ReferencedViaTargetOrArgument(doors)(test.message)) matches += 'd';
        EXPECT_EQ(matches, test.matches) << test.message.m_text.c_str();
    }
}

TEST_F(FSMReferencesTest, DeletedMessagesComeBackInTheirPlaces) {
    E_FSM::MessageHandler& handler = *lamp->accessFSM()->createMessageHandler("OnUse");
    const E_FSM::Message toDoor = makeMessage("Door->Open();", door),
                         toLamp = makeMessage("this->On();", lamp);
    handler.sendBefore = {toLamp, toDoor, toDoor, toLamp};
    handler.sendOnState["dark"] = {toDoor};
    const std::vector<std::string> before = lines();

    KV_ReferringMessages messages(FSMPred_EntityReferencedViaTargetOrArgument(door));
    messages.collectLevel(level.accessLevel());
    KV_FSMEditUndo undo;
    // The copies must be taken before anything is deleted, as they are all that restore() can go
    // back to.
    messages.saveFSMCopies(undo);
    messages.deleteMessages();
    // Of five messages the three to the door are gone, the one for the state "dark" included.
    EXPECT_THAT(lines(), ElementsAre("this->On();", "this->On();"));
    undo.saveCopy(lamp->getFSM()); // changed already: the first copy counts
    undo.restore();
    EXPECT_EQ(lines(), before);

    // A machine that the change has taken away comes back too.
    undo.saveCopy(lamp->getFSM());
    lamp->deleteFSM();
    undo.restore();
    EXPECT_EQ(lines(), before);
}

} // namespace
