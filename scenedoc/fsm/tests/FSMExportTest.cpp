// Machines as game script and as XML.

#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/fsm/tests/Level.h"
#include "scenedoc/geometry/Polygon.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <sstream>

namespace {

// The string starts filled, so a test fails if exportScript() appends to it or leaves it alone
// where the result should be empty.
std::string scriptOf(const E_FSM::Message& message) {
    std::string script = "what was there before";
    message.exportScript(script);
    return script;
}

// Two rooms with an exit between them.
struct RoomsWithExit : Level {
    // The members below are built before this body runs. The two polygons lead to each other, and
    // each gets the portal of its own room. Both portals are called "Gate", so only the mesh tells
    // them apart.
    RoomsWithExit() {
        KV_Polygon* here = room->addPolygon();
        KV_Polygon* there = other->addPolygon();
        here->m_pExitDestination = there;
        there->m_pExitDestination = here;
        portal->setPortalPolygon(here);
        otherPortal->setPortalPolygon(there);
    }
    KV_LevelEntityMesh* room = add<KV_LevelEntityMesh>("Room");
    KV_LevelEntityMesh* other = add<KV_LevelEntityMesh>("Other");
    KV_LevelEntityPortal* portal = add<KV_LevelEntityPortal>("Gate", room);
    KV_LevelEntityPortal* otherPortal = add<KV_LevelEntityPortal>("Gate", other);
};

// Enemies make their groups known as targets.
void addGroup(Level& level, const char* group) {
    // The group must be set before the caching, which is what makes it known as a target.
    level.add<KV_LevelEntityEnemy>("Enemy")->setGroup(group);
    KV_Scenedoc::instance()->cacheTargetGroups(&level, false);
}

} // namespace

TEST(FSMExport, WritesALineOfScript) {
    Level level;
    // With "Guards" known, the unknown X beside it is replaced by the known group. Where neither
    // group is known, both stay as written.
    addGroup(level, "Guards");
    auto* room = level.add("Room");
    auto* lamp = level.add("Lamp", room);
    // Begins like the player's name, but must still be exported as an entity of its own.
    auto* gate = level.add("player_gate");
    KV_LevelEntity* player = level.accessPlayer();
    // A target becomes its full path, and AI messages go to its ".AI" part. Patrol commands turn
    // into general ones: the points a and b are joined to "a&b" behind PATROL and NOTHING. The
    // player is recognised without regard to case, even with a null target. Lines to
    // Vantor_GameMode keep their spacing.
    const struct {
        const char* text;
        KV_LevelEntity* target;
        const char* script;
    } cases[] = {
        {"Lamp->FSM_Send( on );", lamp, "::Room::Lamp->FSM_Send(on);"},
        {"Lamp->AI_SetTarget( player );", lamp, "::Room::Lamp.AI->AI_SetTarget(player);"},
        {"Lamp->AI_PushPatrolCommand( a, b );", lamp,
         "::Room::Lamp.AI->AI_PushCommand(PATROL, NOTHING, \"a&b\");"},
        {"Lamp->AI_SetTargetGroups( guards, X );", lamp,
         "::Room::Lamp.AI->AI_SetTargetGroups(guards, guards);"},
        {"Lamp->AI_SetTargetGroups( X, Y );", lamp, "::Room::Lamp.AI->AI_SetTargetGroups(X, Y);"},
        {"Player->C_Heal(5,1);", player, "player->C_Heal(5, 1);"},
        {"::PLAYER->AI_Stop();", nullptr, "player.AI->AI_Stop();"},
        {"activator->C_Heal( 5 );", nullptr, "activator->C_Heal(5);"},
        {"player_gate->FSM_Send( on );", gate, "::player_gate->FSM_Send(on);"},
        {"Vantor_GameMode->GM_End( 1,2 );", nullptr, "Vantor_GameMode->GM_End( 1,2 );"},
    };
    for (const auto& c : cases) EXPECT_EQ(scriptOf(makeMessage(c.text, c.target)), c.script);

    E_FSM::Message say = makeMessage("player->Say();", player);
    // The comma would split this argument in two, so it is quoted when another follows. As the
    // sole argument it goes out without quotes.
    say.m_arguments = {"Go left, then up", "3"};
    EXPECT_EQ(scriptOf(say), "player->Say(\"Go left, then up\", 3);");
    say.m_arguments = {"Go left, then up"};
    EXPECT_EQ(scriptOf(say), "player->Say(Go left, then up);");

    // The script says "player" whatever the entity is called, both as target and as argument.
    player->setName("Hero", false);
    EXPECT_EQ(scriptOf(makeMessage("::Hero->AI_SetTarget( ::Hero );", player, {player})),
              "player.AI->AI_SetTarget(player);");
    // Just the entity's name is exchanged here; the spacing and the quotes around "a b" stay.
    EXPECT_EQ(scriptOf(makeMessage("Vantor_GameMode->GM_Follow( ::Hero, \"a b\" );", nullptr, {player})),
              "Vantor_GameMode->GM_Follow( player, \"a b\" );");

    E_FSM::Message patrol = makeMessage("guard1->AI_AddPatrolCommand( wp1, wp2 );", lamp);
    // The script names guard1, not the path of the lamp that the pointer leads to.
    patrol.m_targetName = "guard1";
    EXPECT_EQ(scriptOf(patrol), "guard1.AI->AI_AddCommand(PATROL, NOTHING, \"wp1&wp2\");");
}

TEST(FSMExport, ExitsAreNamedByTheirMesh) {
    RoomsWithExit level;
    // The exit may be given by its bare name in any case or by its full path. The message is
    // turned round: ( 1, gate ) to the room becomes ( ::Room::Gate, 1 ) to the game mode.
    for (const char* text : {"::Room->EnableExit( 1, gate );", "::Room->EnableExit( 1, ::Room::Gate );"}) {
        const E_FSM::Message message = makeMessage(text, level.room);
        EXPECT_TRUE(message.isToBeExported(false));
        EXPECT_EQ(scriptOf(message), "Vantor_GameMode->GM_EnableExit( ::Room::Gate, 1 );");
    }
    // Room has no exit of this name, so the message is held back and its script is empty.
    const E_FSM::Message lost = makeMessage("::Room->EnableExitAIActivation( 1, Door );", level.room);
    EXPECT_FALSE(lost.isToBeExported(false));
    EXPECT_EQ(scriptOf(lost), "");

    // The exit itself is still in the game, but the room behind it is not. That holds back
    // messages naming the exit by text as well as those holding the portal as an argument entity.
    level.other->accessGeneralProperties()->excludedFromGame = true; // and the exit leads nowhere
    EXPECT_FALSE(makeMessage("::Room->EnableExit( 1, gate );", level.room).isToBeExported(false));
    EXPECT_FALSE(makeMessage("::Room->C_Foo( gate );", level.room, {level.portal}).isToBeExported(false));
}

TEST(FSMExport, LeavesOutWhatTheGameCannotUse) {
    RoomsWithExit level;
    addGroup(level, "Guards");
    auto* lamp = level.add("Lamp");
    auto* shown = level.add("Shown");
    auto* hidden = level.add("Hidden");
    auto* below = level.add("Below", hidden);
    // Below is not marked itself; it is left out because of its parent.
    hidden->accessGeneralProperties()->excludedFromGame = true;
    // A braced list in a range-based for needs one element type, hence the casts. Shown and Other
    // stay unselected.
    for (KV_LevelEntity* entity :
         {static_cast<KV_LevelEntity*>(lamp), static_cast<KV_LevelEntity*>(level.portal),
          static_cast<KV_LevelEntity*>(level.otherPortal), static_cast<KV_LevelEntity*>(level.room)})
        level.accessSelection()->add(entity);

    // The flags are the answers for the whole level and for the selection. Player and game need
    // not be selected, but other entities named as target or argument must be. A portal counts
    // with the room it leads to: level.portal fails for the unselected Other, level.otherPortal
    // passes for the selected Room. With one known and one unknown group a message passes for a
    // selection but not for the whole level; with none known it fails for both.
    const struct {
        E_FSM::Message message;
        bool wholeLevel, selection;
    } cases[] = {
        {makeMessage("", lamp), false, false},
        {makeMessage(" \t# Lamp->C_Foo();", lamp), false, false},
        {makeMessage("Lamp->C_Foo();", lamp), true, true},
        {makeMessage("Shown->C_Foo();", shown), true, false},
        {makeMessage("player->C_Foo();", level.accessPlayer()), true, true},
        {makeMessage("Hidden::Below->C_Foo();", below), false, false},
        {makeMessage("Lamp->C_Foo( Below );", lamp, {below}), false, false},
        {makeMessage("Lamp->C_Foo( Shown );", lamp, {shown}), true, false},
        {makeMessage("Lamp->C_Foo( Gate );", lamp, {level.portal}), true,
         false}, // leads to an unselected room
        {makeMessage("Lamp->C_Foo( Gate );", lamp, {level.otherPortal}), true, true},
        {makeMessage("Lamp->AI_SetTarget( Enemies );", lamp), true, true},
        {makeMessage("Lamp->AI_SetTarget( guards );", lamp), true, true},
        {makeMessage("Lamp->AI_SetTarget( Nobody );", lamp), false, false},
        {makeMessage("Lamp->AI_SetTarget( Lamp );", lamp, {lamp}), true, true},
        {makeMessage("Lamp->AI_SetTargetGroups( Guards, Nobody );", lamp), false, true},
        {makeMessage("Lamp->AI_SetTargetGroups( Nobody, None );", lamp), false, false},
        {makeMessage("Game->REM( Shown );"), false, false},
        {makeMessage("Game->C_Foo( Shown );", nullptr, {shown}), true, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.message.isToBeExported(false), c.wholeLevel) << c.message.m_text.c_str();
        EXPECT_EQ(c.message.isToBeExported(true), c.selection) << c.message.m_text.c_str();
    }
    E_FSM::Message lost = makeMessage("Gone->C_Foo();");
    // A message without a target passes when it is global, as the "Game" row shows. Without that
    // flag it is lost.
    lost.m_bGlobal = false;
    EXPECT_FALSE(lost.isToBeExported(false));
}

TEST(FSMDump, WritesTheWholeMachineOrWhatMatches) {
    Level level;
    auto* door = level.add("Door");
    auto* lamp = level.add("Lamp");
    E_FSM& fsm = *door->accessFSM();
    fsm.addState("a<b");
    // Adding a state or a timer brings handlers along. These two are deleted to keep the expected
    // text short, while OnEndTimer(t1) stays and appears in it.
    fsm.deleteMessageHandler("FSM_Switch(a<b)");
    fsm.addTimer("t1", false, 1);
    fsm.deleteMessageHandler("OnStartTimer(t1)");
    // The "<" in the state and the "&" in the argument must come out escaped. The second
    // createMessageHandler() call below reaches this same handler.
    fsm.createMessageHandler("OnUse")->sendOnState["a<b"] = {
        makeMessage("Lamp->FSM_Send( \"x & y\" );", lamp), makeMessage("# note")};
    fsm.createMessageHandler("OnUse")->sendAfter = {makeMessage("Game->C_Foo(1);")};
    // The pieces are put together per case. The one named send leaves its sendonstate open,
    // because the whole dump has a comment after it and the filtered ones do not.
    const std::string
        start = "<FSM name=\"::Door\" parent_type=\"Floating FSM\">\n",
        use = "<handler name=\"OnUse\" sortkey=\"\">\n",
        sendAfter = "<sendafter>\n<message>\n<target>Game</target>\n<message_name>C_Foo</message_name>\n"
                    "<argument>1</argument>\n<global>1</global>\n</message>\n</sendafter>\n",
        send = "<sendonstate state=\"a&lt;b\">\n<message>\n<target>Lamp</target>\n"
               "<message_name>FSM_Send</message_name>\n<argument>x &amp; y</argument>\n"
               "<global>0</global>\n</message>\n",
        timer = "<handler name=\"OnEndTimer(t1)\" sortkey=\"t1\">\n</handler>\n";
    const std::string whole = start + "<default_state>a&lt;b</default_state>\n<state>a&lt;b</state>\n" +
                              timer + use + sendAfter + send +
                              "<comment># note</comment>\n</sendonstate>\n</handler>\n</FSM>\n";
    const std::set<const KV_LevelEntity*> lamps = {lamp}, doors = {door};
    // A filter that matches the owner's name, like "OOR" in "Door", gives the whole machine.
    // Otherwise just matching handlers or messages remain, without the states. Filter and entities
    // must both fit: "foo" finds C_Foo, but that message has nothing to do with the lamp. The door
    // owns the machine, yet no message refers to it, so nothing is written.
    const struct {
        const char* filter;
        const std::set<const KV_LevelEntity*>* entities;
        std::string xml;
    } cases[] = {
        {"", nullptr, whole},
        {"OOR", nullptr, whole},
        {"T1", nullptr, start + timer + "</FSM>\n"},
        {"fsm_send", nullptr, start + use + send + "</sendonstate>\n</handler>\n</FSM>\n"},
        {"", &lamps, start + use + send + "</sendonstate>\n</handler>\n</FSM>\n"},
        {"foo", &lamps, ""},
        {"", &doors, ""},
    };
    for (const auto& c : cases) {
        std::ostringstream xml;
        // The result tells whether anything was written.
        EXPECT_EQ(fsm.dumpXML(xml, c.filter, c.entities), !c.xml.empty());
        EXPECT_EQ(xml.str(), c.xml) << c.filter;
    }
}

TEST(FSMDump, IsWellFormed) {
    Level level;
    // The name mixes XML's special characters with a control character, which XML 1.0 forbids even
    // when escaped, and a byte beyond ASCII.
    auto* door = level.add("D<\">&'\x01\xE4");
    // "]]>" may not stand unescaped in XML text, and the handler's name brings quotes and brackets
    // into an attribute.
    door->accessFSM()->createMessageHandler("\"<&>\"")->sendBefore = {
        makeMessage("# a && b < c \x02"), makeMessage("x->y( \"]]>\", \xE4 );", door)};
    // Read by somebody else's parser.
    std::FILE* parser =
        popen("python3 -c 'import sys, xml.dom.minidom as d; d.parse(sys.stdin.buffer)'", "w");
    ASSERT_NE(parser, nullptr);
    std::ostringstream xml;
    // The declaration is added here because the byte E4 followed by a space or a tag is not valid
    // UTF-8.
    xml << "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>\n";
    door->getFSM()->dumpXML(xml, "");
    std::fputs(xml.str().c_str(), parser);
    // pclose() waits for the interpreter, which ends with a status other than 0 when parsing
    // throws.
    EXPECT_EQ(pclose(parser), 0);
}
