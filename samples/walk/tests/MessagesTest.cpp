// What machines say to each other in a level that a designer made.

#include "samples/walk/Messages.h"

#include "runtime/zonert/LevelObjects.h"
#include "samples/levels/RoomBuilder.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/fsm/FSM.h"
#include "zoneforge/export/tests/ExportedLevel.h"

#include <gmock/gmock.h>

#include <cmath>
#include <optional>
#include <sstream>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// A lift in a room, with a button that goes in, and a machine that belongs to nothing.
struct MessagesTest : ExportedLevel {
    // The button is a child of the lift, so its path is ::Shaft::Lift::Button and it goes along
    // when the lift moves. Up is 3 above the lift's place, and pressed is 0.1 along x from the
    // button's own.
    MessagesTest() {
        RoomBuilder builder(document);
        const Doorway doorway = {{0, 0, 4}, M_Vector3d::unitX()};
        KV_LevelEntityMesh& room = *builder.addRoom("Shaft", {-4, 0, -4}, {4, 8, 4}, {doorway});
        builder.connect(room, *builder.addRoom("Yard", {-4, 0, 4}, {4, 3, 8}, {doorway}), doorway);
        KV_LevelEntityMesh& lift = *builder.addBox(room, "Lift", {-1, 0, -1}, {1, 0.2, 1}, builder.planks);
        KV_LevelEntityMesh& button =
            *builder.addBox(lift, "Button", {1, 1, 0}, {1.2, 1.2, 0.2}, builder.planks);
        const auto moved = [](const KV_LevelEntity& entity, const M_Vector3d& way) {
            return M_Matrix4x3d({}, entity.getPosition() + way);
        };
        builder.letMove(lift, "Above", moved(lift, {0, 3, 0}), "up", "down");
        builder.letMove(button, "Pressed", moved(button, {0.1, 0, 0}), "press", "release");
        room.addNew<KV_LevelEntity>(KV_TYPE_FSM, "Clock")->createFSM();
    }

    // The lines are game script, as the exporter leaves it.
    static E_FSM::Messages written(const std::vector<std::string>& lines) {
        E_FSM::Messages messages(lines.size());
        for (std::size_t i = 0; i < lines.size(); ++i) {
            messages[i].m_text = lines[i].c_str();
            messages[i].m_bGlobal = true;
        }
        return messages;
    }
    E_FSM& machine(const char* path) { return *find(path)->accessFSM(); }
    // The lines become what the handler sends before any change of state. The path must name an
    // entity that has a machine, and the call must come before begin, which exports the document.
    void on(const char* path, const char* event, const std::vector<std::string>& lines) {
        machine(path).createMessageHandler(event)->sendBefore = written(lines);
    }

    // What the console shows meanwhile, without who sends it.
    template <class Action> std::vector<std::string> toldBy(Action&& action) {
        // Each line is cut behind the word "sends", which with its blank takes 6 characters: of "X
        // sends Y" only Y is left.
        testing::internal::CaptureStdout();
        action();
        std::istringstream told(testing::internal::GetCapturedStdout());
        std::vector<std::string> lines;
        for (std::string line; std::getline(told, line);)
            lines.push_back(line.substr(line.find("sends ") + 6));
        return lines;
    }
    // Exports the document as it is now, so what a test adds later does not reach the running
    // level. The result is what the Startup handlers tell.
    std::vector<std::string> begin() {
        game.emplace(exportLevel());
        messages.emplace(game->level);
        return toldBy([&] { messages->begin(); });
    }
    // Time goes by in steps of a hundredth of a second. The half that is added rounds the number
    // of steps, so that 0.85 gives 85 even if the product falls just short of it.
    std::vector<std::string> pass(float seconds) {
        return toldBy([&] {
            for (int i = 0; i < int(seconds * 100 + 0.5f); ++i) messages->pass(0.01f);
        });
    }
    void raise(const char* path, const char* event) { messages->raise(*messages->find(path), event); }
    M_Vector3 placeOf(const char* path) const {
        return messages->getPlace(*messages->find(path)).translation;
    }

    std::optional<Game> game;
    std::optional<Messages> messages; // goes before the game
};

} // namespace

TEST_F(MessagesTest, ComeBeforeAndAfterTheStateChanges) {
    E_FSM& clock = machine("::Shaft::Clock");
    clock.addState("Off");
    clock.addState("On");
    clock.setDefaultState("Off");
    clock.addCustomEvent("Ask");
    // The answer to Ask depends on the state at the moment of sending, so each Ask tells whether
    // the switch has happened yet.
    clock.createMessageHandler("FSM_Send(Ask)")->sendOnState = {{"Off", written({"it->isOff();"})},
                                                                {"On", written({"it->isOn();"})}};
    E_FSM::MessageHandler& handler = *clock.createMessageHandler("FSM_Switch(On)");
    handler.sendBefore = written({"it->before();", "::Shaft::Clock->FSM_Send(Ask);"});
    handler.sendOnState["Off"] = written({"it->leavesOff();"});
    handler.sendOnState["On"] = written({"it->leavesOn();"});
    // By now the machine is in On, so this Ask gives it->isOn(). The other case of the letters
    // must not matter.
    handler.sendAfter = written({"::shaft::CLOCK->fsm_send(ask);"});
    // What nobody understands goes to the console, too, and nothing goes there twice for one event.
    on("::Shaft::Clock", "Pull", {"it->isPulled();", "it->isPulled();"});
    // The two names that the machine does not have are told as they stand. The last Ask is
    // understood and answers it->isOn() once more, which this event has told already, so it does
    // not appear again below.
    on("::Shaft::Clock", "Startup",
       {"::Shaft::Clock->FSM_Switch(On);", "::Shaft::Clock->FSM_Switch(Nowhere);",
        "::Shaft::Clock->FSM_Send(Nothing);", "::Shaft::Clock->FSM_Send(Ask);"});
    // On a switch, sendOnState goes by the state that is left: the line for Off comes, and the one
    // for On, the new state, does not.
    EXPECT_THAT(begin(),
                ElementsAre("it->before();", "it->isOff();", "it->leavesOff();", "it->isOn();",
                            "::Shaft::Clock->FSM_Switch(Nowhere);", "::Shaft::Clock->FSM_Send(Nothing);"));
    // Each event begins a new count of what was told, so the second Pull tells its line again.
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(toldBy([&] { raise("::Shaft::Clock", "Pull"); }), ElementsAre("it->isPulled();"));
}

TEST_F(MessagesTest, TimersStartEndAndPause) {
    E_FSM& clock = machine("::Shaft::Clock");
    // The flag says whether the timer begins again by itself: Once ends after a second, Always
    // every second.
    clock.addTimer("Once", false, 1);
    clock.addTimer("Always", true, 1);
    on("::Shaft::Clock", "OnStartTimer(Once)", {"once->starts();"});
    on("::Shaft::Clock", "OnEndTimer(Once)", {"once->ends();", "::Shaft::Clock->FSM_StartTimer(Always);"});
    on("::Shaft::Clock", "OnStartTimer(Always)", {"always->starts();"});
    on("::Shaft::Clock", "OnEndTimer(Always)", {"::Shaft::Lift->DO_Animate(up);"});
    on("::Shaft::Clock", "Startup", {"::Shaft::Clock->FSM_StartTimer(Once);"});
    on("::Shaft::Clock", "Wait", {"::Shaft::Clock->FSM_PauseTimer(Once);"});
    on("::Shaft::Clock", "GoOn", {"::Shaft::Clock->FSM_ResumeTimer(Once);"});

    EXPECT_THAT(begin(), ElementsAre("once->starts();"));
    EXPECT_THAT(pass(0.5f), IsEmpty());
    // Half a second has gone by. The 3 seconds of the pause do not count, 0.4 more make 0.9, and
    // the next 0.2 pass the end at 1 with 0.1 left over for Always.
    raise("::Shaft::Clock", "Wait");
    EXPECT_THAT(pass(3), IsEmpty());
    raise("::Shaft::Clock", "GoOn");
    EXPECT_THAT(pass(0.4f), IsEmpty());
    EXPECT_THAT(pass(0.2f), ElementsAre("once->ends();", "always->starts();"));
    for (int round = 0; round < 2; ++round) { // each sends the lift up anew, from below
        pass(0.85f);
        // Always is at 0.95 here. In the first round the lift still rests at 0.1; in the second it
        // has gone up for 0.95 seconds. The 0.15 that follow go past the end of the timer, and the
        // lift is near the bottom again.
        EXPECT_NEAR(placeOf("::Shaft::Lift").y, round ? 1.9f : 0.1f, 0.2f);
        pass(0.15f);
        EXPECT_LT(placeOf("::Shaft::Lift").y, 0.3f);
    }
}

TEST_F(MessagesTest, MeshesGoTheirWaysWithWhatTheyCarry) {
    // The 1st end of the way is the lower one and the 2nd the upper one, as the heights below
    // show.
    machine("::Shaft::Lift").createMessageHandler("Animation(up)")->sendOnState = {
        {"Leave1st", written({"lift->leaves();"})},
        {"Enter1st", written({"lift->isBack();"})},
        {"Enter2nd", written({"lift->isUp();"})}};
    on("::Shaft::Clock", "Up", {"::Shaft::Lift->DO_Animate(up);"});
    on("::Shaft::Clock", "Turn", {"::Shaft::Lift->DO_InvertAnimation();"});
    on("::Shaft::Clock", "Press", {"::Shaft::Lift::Button->DO_Animate(press);"});
    begin();
    const M_Vector3 below = placeOf("::Shaft::Lift"), button = placeOf("::Shaft::Lift::Button");
    EXPECT_EQ(button, messages->find("::Shaft::Lift::Button")->getMatrix().translation);
    // The button gets the height of the lift that carries it, and its own push along x on top.
    const auto expectAt = [&](float height, float pressed) {
        EXPECT_LT((placeOf("::Shaft::Lift") - below - M_Vector3(0, height, 0)).length(), 1e-3f);
        EXPECT_LT((placeOf("::Shaft::Lift::Button") - button - M_Vector3(pressed, height, 0)).length(),
                  1e-3f);
    };

    raise("::Shaft::Clock", "Turn"); // nothing has played yet
    expectAt(0, 0);
    raise("::Shaft::Clock", "Up");
    EXPECT_THAT(toldBy([&] { messages->pass(0); }), IsEmpty()); // it has not left yet
    EXPECT_THAT(pass(0.1f), ElementsAre("lift->leaves();"));
    EXPECT_THAT(pass(2), ElementsAre("lift->isUp();"));
    expectAt(3, 0);
    raise("::Shaft::Clock", "Press");
    pass(2);
    expectAt(3, 0.1f);
    raise("::Shaft::Clock", "Turn");
    pass(0.5f);
    const float half = placeOf("::Shaft::Lift").y;
    raise("::Shaft::Clock", "Turn"); // up again, from where it is
    pass(0.01f);
    EXPECT_NEAR(placeOf("::Shaft::Lift").y, half, 0.1f);
    pass(1);
    expectAt(3, 0.1f);
    raise("::Shaft::Clock", "Turn");
    EXPECT_THAT(pass(2), ElementsAre("lift->isBack();"));
    expectAt(0, 0.1f);
}

TEST_F(MessagesTest, ACircleIsStoppedAndNamed) {
    for (const char* machineName : {"::Shaft::Clock", "::Shaft::Lift"})
        machine(machineName).addCustomEvent("Call");
    on("::Shaft::Clock", "FSM_Send(Call)",
       {"::Shaft::Lift->FSM_Send(Call);", "::Shaft::Lift->FSM_Send(Call);"});
    on("::Shaft::Lift", "FSM_Send(Call)", {"::Shaft::Clock->FSM_Send(Call);"});
    // The button only starts the circle and is no part of it, so its name must not be told.
    on("::Shaft::Lift::Button", "Startup", {"::Shaft::Lift->FSM_Send(Call);"});
    EXPECT_THAT(begin(),
                ElementsAre(AllOf(HasSubstr("::Shaft::Clock ::Shaft::Lift"), Not(HasSubstr("Button")))));
    // Clock has no handler for Startup, so silence shows that nothing of the circle is still under
    // way.
    EXPECT_THAT(toldBy([&] { raise("::Shaft::Clock", "Startup"); }), IsEmpty());
}

TEST_F(MessagesTest, FindTheirReceivers) {
    buildTwoRooms(document);
    EXPECT_THAT(begin(), ElementsAre(HasSubstr("guard1.AI->AI_AddCommand(PATROL, NOTHING, ")));
    // Names are found in either case, with or without .AI behind them, and as nothing has
    // activated anything yet, the activator is the player.
    const std::pair<const char*, const char*> names[] = {{"::hall::GUARD1.ai", "FSM::Hall::guard1"},
                                                         {"::Hall::guard1", "FSM::Hall::guard1"},
                                                         {"player", "FSMPlayer"},
                                                         {"Activator", "FSMPlayer"},
                                                         {"::Store::Door", "::Store::Door"}};
    for (const auto& [called, name] : names) {
        ASSERT_NE(messages->find(called), nullptr) << called;
        EXPECT_STREQ(messages->find(called)->getName(), name);
    }
    EXPECT_EQ(messages->find("::Hall::guard2"), nullptr);
}

TEST_F(MessagesTest, TheSampleDoorTurnsRoundWhereItIs) {
    buildTwoRooms(document);
    begin();
    const auto openness = [&] { // 0 to nearly 1, since it turns by nearly a right angle
        // The sine of the angle about the upright axis.
        return std::abs(messages->getPlace(*messages->find("::Store::Door")).rotation[0].z);
    };
    const auto use = [&] { raise("::Hall::DoorTrigger", "T_Activate"); };
    use();
    pass(0.4f);
    const float half = openness();
    EXPECT_GT(half, 0.1f);
    // Used halfway, the door turns round where it is: just after, it is near the same angle, and 2
    // seconds later it is closed. Each use after that takes it to the other end.
    use();
    pass(0.02f);
    EXPECT_NEAR(openness(), half, 0.1f);
    for (const float end : {0.0f, 1.0f, 0.0f}) {
        pass(2);
        EXPECT_NEAR(openness(), end, 5e-3f);
        use();
    }
}
