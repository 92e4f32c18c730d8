// Messages that stay in step with the tree.

#include "scenedoc/fsm/FSMChangeManager.h"

#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/fsm/tests/Level.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

// Room holds Lever and Door, and Lever holds Bolt. The manager is one instance shared by the
// tests, so the fixture attaches it to its own level and detaches it afterwards.
struct FSMChangeManager : testing::Test {
    FSMChangeManager() { manager->documentChangedNotification(nullptr, &level, nullptr); }
    ~FSMChangeManager() override {
        // Runs before the level member is destroyed, so the manager does not keep its address.
        manager->documentChangedNotification(nullptr, nullptr, nullptr);
        manager->g_mapLevelEntityDeSerialisationMap.clear();
    }
    E_FSM::Message& send(const E_FSM::Message& message) {
        // Repeated calls must give the same handler, since the tests let messages pile up here.
        // Adding to the list may move its elements, so use a returned reference before the next
        // send().
        E_FSM::Messages& messages = lever->accessFSM()->createMessageHandler("OnUse")->sendBefore;
        messages.push_back(message);
        return messages.back();
    }

    KV_FSMChangeManager* manager = KV_FSMChangeManager::instance();
    Level level;
    KV_LevelEntity* room = level.add("Room");
    KV_LevelEntity* lever = level.add("Lever", room);
    KV_LevelEntity* door = level.add("Door", room);
    KV_LevelEntity* bolt = level.add("Bolt", lever);
};

} // namespace

// The target pointer decides what a line says, not the name written in it: "Old" becomes "Bolt"
// or, for the owner itself, "this". A name that still fits stays as written, and so do lines
// without a target or behind a "#".
TEST_F(FSMChangeManager, TextsFollowRenamedAndMovedEntities) {
    const struct {
        const char* text;
        KV_LevelEntity* target;
        const char *renamed, *moved; // Door to Gate; then Lever out of the room
    } cases[] = {
        {"parent::Door->C_Foo();", door, "parent::Gate->C_Foo();", "parent::Room::Gate->C_Foo();"},
        {" ::room::Door->C_Foo();", door, " ::Room::Gate->C_Foo();", " ::Room::Gate->C_Foo();"},
        {"bolt->C_Foo();", bolt, "bolt->C_Foo();", "bolt->C_Foo();"}, // as written
        {"Old->C_Foo();", bolt, "Bolt->C_Foo();", "Bolt->C_Foo();"},
        {"Old->C_Foo();", lever, "this->C_Foo();", "this->C_Foo();"},
        {"parent->C_Foo();", room, "parent->C_Foo();", "parent::Room->C_Foo();"},
        {"player->C_Foo();", level.accessPlayer(), "player->C_Foo();", "player->C_Foo();"},
        {"activator->C_Foo();", nullptr, "activator->C_Foo();", "activator->C_Foo();"},
        {"# parent::Door->C_Foo();", door, "# parent::Door->C_Foo();", "# parent::Door->C_Foo();"},
    };
    for (const auto& c : cases) send(makeMessage(c.text, c.target));
    const E_FSM::Messages& messages = lever->getFSM()->getMessageHandler("OnUse")->sendBefore;
    door->setName("Gate", false);
    manager->updateMessages();
    for (std::size_t i = 0; i < messages.size(); ++i) EXPECT_EQ(messages[i].m_text, cases[i].renamed);
    // The stored name is the full path even where the text is relative.
    EXPECT_EQ(messages[0].m_targetName, "::Room::Gate");
    // Lever now hangs directly below the level, so "parent" no longer means Room and the paths
    // have to pass through Room by name.
    level.accessLevel()->add(lever, true);
    manager->setHierarchyHasChanged();
    // This time the update comes through the notification instead of a direct call.
    manager->documentUpdatedNotification(nullptr);
    for (std::size_t i = 0; i < messages.size(); ++i) EXPECT_EQ(messages[i].m_text, cases[i].moved);
}

TEST_F(FSMChangeManager, PrefabContentFindsItsOwnWhereverItIsPlaced) {
    send(makeMessage("::Room::Door->C_Foo();", door));
    send(makeMessage("::Room->C_Foo();", room));
    KV_LevelEntity* const content = level.add<KV_LevelEntityPrefab>("Prefab", room)->createPrefabContent();
    const E_FSM::Messages& messages = lever->getFSM()->getMessageHandler("OnUse")->sendBefore;
    // The moves build on each other: first into the prefab's content, then back to the room.
    // Inside the content a full path would depend on where the prefab stands, so Door is named
    // relative to the parent. Room lies outside and keeps its full path.
    const std::pair<KV_LevelEntity*, const char*> moves[] = {{content, "parent::Door->C_Foo();"},
                                                             {room, "::Room::Door->C_Foo();"}};
    for (const auto& [parent, text] : moves) {
        // Both move before the update, so that Lever finds Door beside it.
        for (KV_LevelEntity* entity : {lever, door}) parent->add(entity, true);
        manager->setHierarchyHasChanged();
        manager->documentUpdatedNotification(nullptr);
        EXPECT_EQ(messages[0].m_text, text);
        EXPECT_EQ(messages[1].m_text, "::Room->C_Foo();");
    }
}

TEST_F(FSMChangeManager, ArgumentsFollowAndKeepTheirQuotes) {
    E_FSM::Message& message =
        send(makeMessage("Door->C_Foo(Door, a b, -0.5, say \"hi\", Horn.wav );", door, {door}));
    // Set by hand, so that the argument surely contains quotes whatever makeMessage() made of the
    // text.
    message.m_arguments[3] = "say \"hi\"";
    // Its arguments name no entity, so just the target is rewritten and the spacing "( 1,2 )"
    // survives.
    E_FSM::Message untouched = makeMessage("Door->C_Foo( 1,2 );", door);
    send(untouched);
    manager->setNameHasChanged();
    manager->updateMessages();
    const E_FSM::Messages& messages = lever->getFSM()->getMessageHandler("OnUse")->sendBefore;
    // An argument with a space or a file name gets quotes, a number does not, and one that has
    // quotes already is not wrapped again.
    EXPECT_EQ(messages[0].m_text,
              "parent::Door->C_Foo( ::Room::Door, \"a b\", -0.5, say \"hi\", \"Horn.wav\" );");
    EXPECT_EQ(messages[1].m_text, "parent::Door->C_Foo( 1,2 );");

    room->remove(door); // and undo may bring it back
    manager->setNameHasChanged();
    manager->updateMessages();
    // The last path remains although Door is out of the tree.
    EXPECT_EQ(messages[0].m_arguments[0], "::Room::Door");
    room->add(door, false);
}

TEST_F(FSMChangeManager, StoredReferencesBecomeEntities) {
    auto& read = KV_FSMChangeManager::g_mapLevelEntityDeSerialisationMap;
    // Number 5 is the only one known; 6 and 9 below stand for entities that were not read.
    read = {{5, door}};
    struct {
        const char* text;
        std::uint32_t key;
        const char* targetName;
        // A known key wins over both names. With the unknown key 6, a plain load goes by the
        // stored "::Room::Door", while a prefab load goes by the "Bolt" in the text. A commented
        // line gets no target even with a known key.
        const KV_LevelEntity *target, *targetInPrefab;
    } cases[] = {
        {"Any->C_Foo();", 5, "::Other", door, door},
        {"Bolt->C_Foo();", 6, "::Room::Door", door, bolt}, // not read: by its name
        {"player->C_Foo();", 0, "::player", level.getPlayer(), level.getPlayer()},
        {"Gone->C_Foo();", 0, "", nullptr, nullptr}, // nobody, not the owner
        {"# Bolt->C_Foo();", 5, "", nullptr, nullptr},
    };
    for (bool prefab : {false, true}) {
        // Each pass needs fresh messages, because the one before has resolved and may have
        // rewritten them.
        lever->accessFSM()->accessHandlers().clear();
        for (const auto& c : cases) {
            E_FSM::Message& message = send(makeMessage(c.text));
            message.m_targetKey = c.key;
            message.m_targetName = c.targetName;
        }
        prefab ? manager->startPrefabDeSerialisation() : manager->stopPrefabDeSerialisation();
        manager->deserializeFSMs(level.accessLevel(), false);
        // The prefab mode belongs to the shared manager and must not reach into what follows.
        manager->stopPrefabDeSerialisation();
        const E_FSM::Messages& messages = lever->getFSM()->getMessageHandler("OnUse")->sendBefore;
        for (std::size_t i = 0; i < messages.size(); ++i)
            EXPECT_EQ(messages[i].m_pTarget, prefab ? cases[i].targetInPrefab : cases[i].target)
                << cases[i].text;
    }

    lever->accessFSM()->accessHandlers().clear();
    E_FSM::Message& message = send(makeMessage("Door->C_Foo( Door, Bolt, Bolt, Gone, ::Room::Door );", door));
    message.m_argumentKeys = {5, 9, 0, 9, 0}; // read; found by name; never an entity; gone; named in full
    manager->deserializeFSMs(level.accessLevel(), false);
    EXPECT_THAT(message.m_argumentEntities, ElementsAre(door, bolt, nullptr, nullptr, door));
    // Arguments that found an entity are written with their full path. The third keeps its bare
    // "Bolt", since key 0 and a name that is not a full path leave it plain text.
    const char* const text =
        "parent::Door->C_Foo( ::Room::Door, ::Room::Lever::Bolt, Bolt, Gone, ::Room::Door );";
    EXPECT_EQ(message.m_text, text);
    // With true the call lets go of the entities but leaves the text as it was.
    manager->deserializeFSMs(level.accessLevel(), true);
    EXPECT_EQ(message.m_pTarget, nullptr);
    EXPECT_THAT(message.m_argumentEntities, ElementsAre(nullptr, nullptr, nullptr, nullptr, nullptr));
    EXPECT_EQ(message.m_text, text);
}
