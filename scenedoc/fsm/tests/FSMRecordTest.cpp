// The stored form of a machine.

#include "scenedoc/fsm/tests/Level.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testkit::bytesOf;

namespace {

// The parts of the record, value by value.
void writeNames(R_MemoryFile& file, std::initializer_list<const char*> names,
                R_MemoryFile::BasicType type = R_MemoryFile::TypeSet) {
    // A set and a list have the same form: the type tag, the count, then the strings. The order of
    // the names counts here, as the bytes get compared.
    file.writeTag(type);
    file << static_cast<int>(names.size());
    for (const char* name : names) file << std::string(name);
}

// Writes the head of a container alone. The caller must let exactly that many entries follow.
void writeCount(R_MemoryFile& file, R_MemoryFile::BasicType type, int count) {
    file.writeTag(type);
    file << count;
}

// One handler, OnUse, with its three groups of messages in the order of the record: before, by
// state, after. The groups without messages still take a head with the count 0.
void writeHandlers(R_MemoryFile& file) {
    writeCount(file, R_MemoryFile::TypeMap, 1);
    file << std::string("OnUse");
    writeCount(file, R_MemoryFile::TypeList, 0); // before
    writeCount(file, R_MemoryFile::TypeMap, 1);  // on state
    file << std::string("Idle");
    writeCount(file, R_MemoryFile::TypeList, 1);
    // A message has a chunk of its own, unlike the handler around it.
    file.createChunk(0, 1);
    file << std::string("Guard->AI_SetTarget( Lamp, 1 );") << std::string("AI_SetTarget")
         << std::string("::Guard");
    writeNames(file, {"Lamp", "1"}, R_MemoryFile::TypeList);
    // 7 is the saved identity that the test gives to Guard, the target.
    file << false << 7u;
    writeCount(file, R_MemoryFile::TypeList, 2);
    // One key for each argument, in the same order: 300 is the identity of Lamp, and 0 stands for
    // the argument "1", which refers to no entity.
    file << 300u << 0u;
    file.closeChunk();
    writeCount(file, R_MemoryFile::TypeList, 0); // after
}

} // namespace

// Writes the expected bytes by hand and compares them with what save() makes, so that a change of
// the layout shows even if load() were changed along with it. Then it reads the saved bytes back.
TEST(FSMRecord, HasTheLayoutOfLevelFiles) {
    Level level;
    auto* guard = level.add("Guard");
    auto* lamp = level.add("Lamp");
    guard->setSavedIdentity(7);
    lamp->setSavedIdentity(300);
    E_FSM fsm(guard, true, false);
    fsm.addState("Idle");
    fsm.addState("attack");
    fsm.addTimer("Fuse", true, 2.5f);
    // A new machine has a Startup handler, and the state and the timer have brought theirs. They
    // go, so that the record holds OnUse alone.
    fsm.accessHandlers().clear();
    fsm.createMessageHandler("OnUse")->sendOnState["Idle"] = {
        makeMessage("Guard->AI_SetTarget( Lamp, 1 );", guard, {lamp})};

    R_MemoryFile expected(512u), written(512u);
    expected.createChunk(0, 1);
    // The states are sorted without regard to letter case, so "attack" comes first though Idle was
    // added earlier. By plain character codes "Idle" would come first, as capitals precede small
    // letters.
    writeNames(expected, {"attack", "Idle"});
    // The default state, which is the one added first.
    expected << std::string("Idle");
    writeNames(expected, {});
    writeHandlers(expected);
    expected << true << false;
    writeCount(expected, R_MemoryFile::TypeMap, 1);
    expected << std::string("Fuse");
    // The data of a timer, looping and duration, have a chunk of their own after the name.
    expected.createChunk(0, 1);
    expected << true << 2.5f;
    expected.closeChunk();
    expected.closeChunk();
    fsm.save(written);
    EXPECT_EQ(bytesOf(written), bytesOf(expected));

    written.toRead();
    // Made with true where the saved machine had false, to show below which of the two counts
    // after loading.
    E_FSM read(guard, true, true);
    read.load(written);
    EXPECT_TRUE(read.userCanAddCustomStrings()); // whatever the file says
    EXPECT_EQ(read.getDefaultState(), "Idle");
    EXPECT_EQ(read.getTimerData("fuse")->duration, 2.5f);
    // Loading replaces the handlers: the Startup that the constructor made is gone, since the
    // record has none.
    EXPECT_EQ(read.getMessageHandler("Startup"), nullptr);
    const E_FSM::Message& message = read.getMessageHandler("OnUse")->sendOnState.at("idle").at(0);
    EXPECT_EQ(message.m_text, "Guard->AI_SetTarget( Lamp, 1 );");
    EXPECT_EQ(message.m_targetKey, 7u);
    EXPECT_THAT(message.m_argumentKeys, ElementsAre(300u, 0u));
}

// A message that refers to an entity outside the level must be stored with the key 0, or a later
// reader could tie it to whatever entity has that number then.
TEST(FSMRecord, HoldsNoNumberOfWhatWasDeleted) {
    Level level;
    auto* owner = level.add("Owner");
    auto* door = level.add("Door");
    owner->accessFSM()->createMessageHandler("OnUse")->sendAfter = {
        makeMessage("Door->C_Foo( Door );", door, {door})};
    level.accessLevel()->assignSavedIdentities();
    // Saves and reads into a separate machine, so that the keys come from the record and not from
    // the live messages.
    const auto storedKeys = [owner] {
        R_MemoryFile file(512u);
        owner->getFSM()->save(file);
        file.toRead();
        E_FSM read(owner, true, true);
        read.load(file);
        const E_FSM::Message& message = read.getMessageHandler("OnUse")->sendAfter.at(0);
        return std::vector<unsigned>{message.m_targetKey, message.m_argumentKeys.at(0)};
    };
    // Fetched now, as the door can't be asked once it is deleted.
    const unsigned identity = door->getSavedIdentity();
    EXPECT_THAT(storedKeys(), ElementsAre(identity, identity));
    level.accessLevel()->remove(door); // an undo step keeps it
    EXPECT_THAT(storedKeys(), ElementsAre(0u, 0u));
    // The messages still have their references to the door. Saving must find these empty instead
    // of reaching into the freed object.
    delete door;
    EXPECT_THAT(storedKeys(), ElementsAre(0u, 0u));
}

// These blocks have no chunk around them and end after the two flags, without timers. The default
// state "Gone" is in neither list of states, so it is cleared both times. It is reported as broken
// when there are other states, and passed over when the machine has none.
TEST(FSMRecord, ReadsTheOldestBlocksAndReportsALostDefaultState) {
    for (bool withStates : {true, false}) {
        Level level;
        R_MemoryFile file(512u);
        withStates ? writeNames(file, {"Idle"}) : writeNames(file, {});
        file << std::string("Gone");
        writeNames(file, {});
        writeHandlers(file);
        file << false << false;
        file.toRead();
        auto* owner = level.add("Owner");
        owner->accessFSM()->load(file);
        EXPECT_EQ(owner->getFSM()->getDefaultState(), "");
        EXPECT_NE(owner->getFSM()->getMessageHandler("OnUse"), nullptr);
        EXPECT_EQ(level.getBrokenFSMDefaultStateEntityList().size(), withStates ? 1u : 0u);
    }
}

TEST(FSMRecord, BringsOldEventsAndMessagesUpToDate) {
    Level level;
    auto* door = level.add("Door");
    E_FSM old(door, true, true);
    // Activate is an old name of T_Activate, which exists as well here. Both lists must survive,
    // with the message from Activate behind the one that T_Activate had.
    old.createMessageHandler("Activate")->sendBefore = {makeMessage("Door->DO_AbortAnimation();", door)};
    // The text mixes two encodings: the lone byte FC has to stay, while the pair C3 BC becomes FC.
    old.createMessageHandler("T_Activate")->sendBefore = {makeMessage("# T\xFCr: \"Schl\xC3\xBCssel\"")};
    // An old event that named a state becomes Animation(open), with its messages filed under the
    // state Enter1st. The old message name is replaced too, and its first argument loses "enemy_"
    // and gains quotes.
    old.createMessageHandler("enter1st(open)")->sendBefore = {
        makeMessage("Door->P_CreateProjectileToBone( enemy_m\xC3\xB6rser, hand );", door)};
    // Begins much like an old event with a state, but must come through unchanged.
    old.createMessageHandler("Leave1stly(open)");
    // Has no counterpart among the expected lines: loading drops it.
    old.createMessageHandler("DO_CharacterCollides");
    R_MemoryFile file(512u);
    old.save(file);
    file.toRead();

    E_FSM& fsm = *door->accessFSM();
    fsm.load(file);
    // The message finds its target only later.
    std::vector<std::string> lines;
    for (const auto& [name, handler] : fsm.getHandlers()) {
        lines.push_back(name.c_str());
        handler.forEachMessage(
            [&](const E_FSM::Message& message) { lines.push_back(message.m_text.c_str()); });
    }
    EXPECT_THAT(lines,
                ElementsAre("Animation(open)", "Door->LI_CreateLevelItemToBone( \"m\xF6rser\", hand );",
                            "Leave1stly(open)", "Startup", "T_Activate", "# T\xFCr: \"Schl\xFCssel\"",
                            "Door->DO_InvertAnimation();"));
    EXPECT_EQ(fsm.getMessageHandler("Animation(open)")->sendOnState.count("Enter1st"), 1u);
}

// Tries the record with one byte changed and cut short, at each position in turn. Loading may
// succeed or throw an R_Exception pointer; anything else, such as a failed allocation for a huge
// count, ends the test.
TEST(FSMRecord, RefusesDamageWithoutTakingMemory) {
    Level level;
    auto* owner = level.add("Owner");
    owner->accessFSM()->addState("Idle");
    owner->accessFSM()->createMessageHandler("OnUse")->sendAfter = {
        makeMessage("Owner->FSM_Switch( Idle );", owner)};
    const std::string whole = testkit::written([&](R_MemoryFile& file) { owner->getFSM()->save(file); });
    for (std::size_t i = 0; i < whole.size(); ++i) {
        std::string damaged = whole;
        // Turns a small count into a huge one: 1 becomes 0x7F000001 when the highest byte of four
        // is hit, more than two billion entries. A reader that reserves memory by the count alone
        // would fail here.
        damaged[i] ^= 0x7F;
        for (const std::string& bytes : {damaged, whole.substr(0, i)}) {
            testkit::Reading stream(bytes);
            try {
                E_FSM(owner, true, true).load(stream);
            } catch (const R_Exception*) {
            }
        }
    }
}
