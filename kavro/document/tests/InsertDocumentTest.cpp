/*
 * Merges a level saved to disk into the open one through insertDocument, and checks what becomes
 * of players, machines, character groups and materials. A test usually fills the document with
 * build, writes it to other.lv2 with saveLevel, changes or clears the open level and then inserts
 * the file. The order matters, because the file is written from the open document. Whether undo
 * restores everything is checked on the bytes of a save into memory, on the level state that the
 * base fixture delivers, or on both.
 */
#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "kavro/document/CharacterGroups.h"
#include "kavro/document/InsertDocumentCommand.h"
#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPlayer.h"
#include "scenedoc/fsm/FSMChangeManager.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <random>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;

namespace {

class InsertDocumentTest : public LevelTest {
protected:
    InsertDocumentTest() {
        R_File::setArchiveHandling(0);
        useSampleDatabase();
    }
    // Runs after the body of a test, so a message that nobody expected fails even a test that does
    // not look at messages. The member is still alive here, as members are destroyed after the
    // destructor's body.
    ~InsertDocumentTest() override { EXPECT_THAT(messages.texts, ElementsAre()); }

    KV_LevelEntity* player() { return document.getDocument()->accessPlayer(); }
    // The size is passed along with the address, so zero bytes inside the saved level do not end
    // the string.
    std::string bytes() {
        R_MemoryFile file(1u << 16);
        document.getDocument()->save(file);
        return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
    }
    // Two joined rooms, a player with a machine, and what sends to him.
    void build(const char* state) {
        // Both boxes have a wall at x = 4, where join can connect them.
        KV_LevelEntityMesh* const left = addBox(document.accessLevel(), "Left", {0, 0, 0}, {4, 4, 4});
        join(left, addBox(document.accessLevel(), "Right", {4, 0, 0}, {8, 4, 4}));
        document.accessMaterials()->addCategory("Default")->add(); // for exits that are closed
        KV_Material* const material = document.accessMaterials()->addCategory("Stone")->add();
        // The state's name is used for the material as well, so build("Idle") leaves a material
        // Idle in Stone that a test can look up.
        material->editName() = state;
        for (KV_Polygon& polygon : left->m_polygons) polygon.setMaterial(material);
        player()->createFSM();
        E_FSM& machine = *player()->accessFSM();
        machine.addState(state);
        machine.addCustomEvent("knock");
        machine.addTimer("clock", true, 2.5f);
        tell(player(), left);
        add<KV_LevelEntityEnemy>(left, "Guard")->setGroup(state);
        auto* const lever = add<KV_LevelEntityFSM>(left, "Lever");
        tell(lever, player());
        // The message is written by hand, so its text and its separate fields have to agree.
        // Arguments and argument entities run in parallel; a state is no entity, hence the null
        // pointer in its slot.
        E_FSM::Message& message = lever->accessFSM()->accessMessageHandler("Event")->sendAfter.front();
        message.m_text = "player->FSM_Switch( " + E_FSM::Name(state) + " );";
        message.m_name = "FSM_Switch";
        message.m_arguments = {state};
        message.m_argumentEntities = {nullptr};
        // Here the argument is an entity. After a merge, the pointer among the arguments must lead
        // to the remaining player, not just the target of a message.
        E_FSM::Message aim;
        aim.m_text = "Left->AI_SetTarget( player );";
        aim.m_name = "AI_SetTarget";
        aim.m_pTarget = left;
        aim.m_arguments = {"player"};
        aim.m_argumentEntities = {player()};
        lever->accessFSM()->accessMessageHandler("Event")->sendAfter.push_back(aim);
        // The machines were filled directly, so the change manager is told before the observers
        // are notified.
        KV_FSMChangeManager::instance()->setNameHasChanged();
        document.notifyDocObservers(nullptr);
    }
    void saveLevel() { folder.write("other.lv2", bytes()); }
    int countPlayers() {
        int players = 0;
        // The comparison adds 0 or 1 per entity. The whole tree is visited, so a player inside a
        // room would count too.
        document.accessLevel()->visitTree(
            [&](const KV_LevelEntity* entity) { players += entity->getEntityId() == KV_TYPE_PLAYER; });
        return players;
    }

    const testkit::Messages messages;
    testkit::TemporaryFolder folder;
    // Built from folder, so it has to be declared after it: members are initialised in the order
    // of their declaration.
    const std::string other = folder / "other.lv2";
    KV_InsertDocumentCommand command{false};
};

TEST_F(InsertDocumentTest, AMergedLevelHasOnePlayer) {
    build("Idle");
    saveLevel();
    // Set after the file was written, so 33 must survive the insertion: the preferences of the
    // open level win.
    document.accessPreferences()->setFOV(33);
    // Takes the name that the incoming state Idle would get. That one therefore has to move on to
    // merged_Idle_01, and messages that name it have to follow.
    player()->accessFSM()->addState("merged_Idle");
    select({player()});
    // Identities are assigned before the bytes are taken, so that the save after undo is compared
    // with one that already has them.
    document.getDocument()->accessLevel()->assignSavedIdentities();
    const std::string before = bytes();
    const LevelState levelBefore = level();

    ASSERT_TRUE(insertDocument(other.c_str(), false, &command));
    document.endStep(true); // as after each command
    EXPECT_EQ(countPlayers(), 1);
    EXPECT_EQ(document.getPreferences()->getFOV(), 33);
    const E_FSM& machine = *player()->getFSM();
    EXPECT_THAT(machine.getStates(), IsSupersetOf({"Idle", "merged_Idle", "merged_Idle_01"}));
    EXPECT_TRUE(machine.hasCustomEvent("merged_knock"));
    ASSERT_TRUE(machine.hasTimer("merged_clock"));
    EXPECT_TRUE(machine.getTimers().at("merged_clock").looping);
    EXPECT_EQ(machine.getTimers().at("merged_clock").duration, 2.5f);
    std::string lines;
    machine.forEachMessage(
        [&](const E_FSM::Message& line) { lines += std::string(line.m_text.c_str()) + "\n"; });
    EXPECT_THAT(lines, HasSubstr("# merged: "));

    // Left is taken in the open level, so the inserted room arrives as Left01 and its lever is
    // found below that.
    const KV_LevelEntity* const lever = document.accessLevel()->mapNameToObject("::Left01::Lever");
    ASSERT_NE(lever, nullptr);
    const E_FSM::Messages& sent = lever->getFSM()->getMessageHandler("Event")->sendAfter;
    // build puts FSM_Switch first and appends AI_SetTarget, so front and back tell the two apart.
    const E_FSM::Message &message = sent.front(), &aim = sent.back();
    EXPECT_EQ(aim.m_argumentEntities.front(), player());
    // The lever lies in the room it addresses, so the renamed room is written as parent and the
    // text does not depend on the new name.
    EXPECT_EQ(aim.m_text, "parent->AI_SetTarget( ::player );");
    EXPECT_EQ(message.m_pTarget, player());
    EXPECT_EQ(message.m_text, "player->FSM_Switch( merged_Idle_01 );");
    // One guard from each of the two levels: 1 + 1 = 2.
    EXPECT_EQ(document.getDocument()->getAICharacterGroups().at("Idle"), 2);

    // The insertion with all its renaming is a single step, so one undo has to bring back both the
    // state and the bytes.
    EXPECT_EQ(document.getUndoStack()->getStepCount(), 1);
    undo();
    EXPECT_EQ(differences(level(), levelBefore), "");
    EXPECT_TRUE(bytes() == before);
}

// Levels in which it was forgotten to merge them are about.
TEST_F(InsertDocumentTest, TheLevelsOwnPlayerTakesInAllOthers) {
    build("Idle");
    add<KV_LevelEntityPlayer>(document.accessLevel(), "Second")->accessFSM()->addState("Lost");
    saveLevel();
    clearLevel();
    // With another name than the incoming players, the level's own player cannot be recognised by
    // name.
    player()->setName("hero", true);
    const KV_LevelEntity* const hero = player();
    ASSERT_TRUE(insertDocument(other.c_str(), false, &command));
    EXPECT_EQ(countPlayers(), 1);
    // Compares pointers: the object itself has to stay, not be replaced by an equal one.
    ASSERT_EQ(player(), hero);
    EXPECT_THAT(hero->getFSM()->getStates(), IsSupersetOf({"merged_Idle", "merged_Lost"}));
}

TEST_F(InsertDocumentTest, AHandlerOfATimerThatIsGoneIsNotInTheWay) {
    build("Idle");
    // The handler goes into the file and is then deleted from the open level, and neither level
    // has a timer merged_clock. The incoming clock would get just that name and meet the leftover
    // handler, so merged_clock_01 is expected.
    player()->accessFSM()->createMessageHandler("OnEndTimer(merged_clock)");
    saveLevel();
    player()->accessFSM()->deleteMessageHandler("OnEndTimer(merged_clock)");
    ASSERT_TRUE(insertDocument(other.c_str(), false, &command));
    EXPECT_TRUE(player()->getFSM()->hasTimer("merged_clock_01"));
    undo();
}

TEST_F(InsertDocumentTest, MaterialsComeAlone) {
    build("Idle");
    saveLevel();
    clearLevel();
    KV_MaterialWrapper& materials = *document.accessMaterials();
    // Without this the open document would still have the material, and the insertion would have
    // nothing to bring.
    materials.find("Stone")->remove(materials.find("Stone", "Idle"), true);
    const LevelState before = level();
    // With true, materials are taken over and entities are not, so the level state must stay
    // equal.
    ASSERT_TRUE(insertDocument(other.c_str(), true, &command));
    EXPECT_EQ(differences(level(), before), "");
    EXPECT_NE(materials.find("Stone", "Idle"), nullptr);
    // The second insertion succeeds but adds no undo step, so the count below is still 1.
    EXPECT_EQ(insertDocument(other.c_str(), true, &command), KV_DONE) << "there is nothing new";
    EXPECT_EQ(document.getUndoStack()->getStepCount(), 1);
    undo();
    EXPECT_EQ(materials.find("Stone", "Idle"), nullptr);
}

TEST_F(InsertDocumentTest, ADamagedLevelChangesNothing) {
    build("Other");
    const std::string whole = bytes();
    clearLevel();
    // Materials and the group Other are removed separately, so that the level built next starts
    // without traces of the one that was saved.
    document.accessMaterials()->clear();
    document.getDocument()->accessAICharacterGroups().erase("Other");
    build("Idle");
    select({player()});
    const std::string before = bytes();
    for (std::size_t part = 1; part < 40; ++part) {
        // Keeps part/41 of the bytes, from about 2% for part 1 to about 95% for part 39, so the
        // file is cut short in every pass.
        const std::string damaged = folder.write("damaged.lv2", whole.substr(0, whole.size() * part / 41));
        try {
            if (insertDocument(damaged.c_str(), false, &command))
                undo(); // only what follows the level is missing
        } catch (const R_Exception* error) {
            // A file exception would mean that the damaged file was not read at all, and the pass
            // would prove nothing. After any other exception there is no undo: the document must
            // already be as before.
            ASSERT_EQ(dynamic_cast<const R_FileException*>(error), nullptr) << "it was not even found";
        }
        ASSERT_TRUE(bytes() == before) << part;
        ASSERT_TRUE(document.getUndoStack()->isEmpty());
    }
}

// As many steps as undo keeps, in any order, and the level is what it was.
TEST_F(InsertDocumentTest, AnySequenceIsUndone) {
    build("Idle");
    saveLevel();
    // The fixed seed gives the same sequence in every run, so a failing round can be repeated.
    std::mt19937 random(3);
    const std::string before = bytes();
    const auto groups = [&]() -> const std::map<R_StringI, int>& {
        return document.getDocument()->getAICharacterGroups();
    };
    for (int round = 0; round < 30; ++round) {
        for (int step = 0; step < 10; ++step) {
            const unsigned kind = random() % 5;
            // 0 inserts the whole level, 1 its materials alone, 2 adds a group, 3 renames one and
            // 4 deletes one.
            if (kind < 2) {
                ASSERT_TRUE(insertDocument(other.c_str(), kind == 1, &command));
                continue;
            }
            // Copied, not referenced, because renaming or deleting changes the map that holds the
            // name. The map must not be empty here, as the remainder would divide by zero.
            const R_StringI group =
                std::next(groups().begin(), std::ptrdiff_t(random() % groups().size()))->first;
            const R_StringI name = ("g" + std::to_string(random())).c_str();
            // Opened after the branch for insertions, which make a step of their own. The records
            // pushed below belong to this one step.
            const KV_UndoScope scope(document.getUndoStack(), &command);
            KV_UndoRecords records;
            // An empty group name leads to adding as well, so that entry is neither renamed nor
            // deleted.
            if (kind == 2 || group.empty())
                addCharacterGroup(*document.getDocument(), name, records);
            else if (kind == 3)
                renameCharacterGroup(*document.getDocument(), group, name, records);
            else
                deleteCharacterGroup(*document.getDocument(), group, records);
            for (KV_UndoOperation* record : records) document.getUndoStack()->push(record);
        }
        while (!document.getUndoStack()->isEmpty()) undo();
        ASSERT_TRUE(bytes() == before) << round;
    }
    ASSERT_TRUE(insertDocument(other.c_str(), false, &command));
    document.getUndoStack()->clear(); // with the player that went
}

} // namespace
