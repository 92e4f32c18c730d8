/*
 * Checks the reading of message lines against the definitions in messages.txt and the names in a
 * level, and what builds on it: completions, the storing of a handler's text, renames and the
 * validation of whole levels. The fixture writes the definitions, resets the reader so that it
 * takes them in, and sets up a small level whose lever is the usual sender. Lines are either just
 * judged, through isRight(), or read into a handler, through write(). The later tests take a copy
 * of a machine into an edit session and look at what the session stores, renames or refuses.
 */
#include "kavro/fsmeditor/MessageReader.h"

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/fsmeditor/FSMEditSession.h"
#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "scenedoc/fsm/tests/Level.h"
#include "testkit/Messages.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <fstream>

using testing::ElementsAre;
using testing::HasSubstr;
using Rename = KV_FSMEditUndo::SRename;

namespace {

// The messages of the samples and a few more; a lever and a guard beside each other in a hall.
struct MessageReaderTest : testing::Test {
    MessageReaderTest() {
        R_File::setFileSystemRoot(folder.path().c_str());
        // Both streams are temporaries that end with the statement, so the file is written out and
        // closed before the reader is reset below.
        std::ofstream("messages.txt") << std::ifstream(testkit::source("samples/messages.txt")).rdbuf() << R"(
            [Play] { [Msg] Name = "Play";
                [Argument] { [General] Format = "%s"; Type = 1; Description = "category"; }
                [Argument] { [General] Format = "%s"; Type = 2; Description = "sound"; }
                [Receiver] Type = 2; }
            [Set] { [Msg] Name = "Set";
                [Argument] { [General] Format = "%b"; Type = 28; Description = "enabled"; }
                [Argument] { [General] Format = "%i"; Type = 28; Description = "count"; }
                [Argument] { [General] Format = "%f"; Type = 28; Description = "speed"; }
                [Receiver] Type = 2; }
            [Give] { [Msg] Name = "Give";
                [Argument] { [General] Format = "%s"; Type = 0; Description = "kind";
                    [Value] String = "ITEM"; }
                [Argument] { [General] Format = "%s"; Type = 29; Description = "name";
                    [Value] String = "ITEM"; DependentType = 35; }
                [Receiver] Type = 5; }
            [Kill] { [Msg] Name = "Kill"; [Receiver] Type = 5; })";
        // Makes the reader take in the definitions just written; define() does the same after it
        // has replaced them.
        reader.reset();
        lever->accessFSM()->addState("up");
        lever->accessFSM()->createMessageHandler("T_Activate");
        guard->accessFSM()->addState("asleep");
        // The colon means that messages have to write this name in quotation marks.
        guard->accessFSM()->addState("a:b");
        guard->accessFSM()->addTimer("nap", false, 3);
    }

    // Replaces the whole file, the sample definitions included.
    void define(const char* definitions) {
        std::ofstream("messages.txt") << definitions;
        reader.reset();
    }
    // Without a message to fill, read() merely judges the line. The handler matters because some
    // receivers exist in certain handlers only.
    bool isRight(const char* line, const char* handler = "OnUse") {
        return reader.read(*lever->getFSM(), handler, line, nullptr);
    }
    // Reads the line into a new message at the end of sendBefore. The handler is made if it is
    // missing, and an existing one keeps its messages.
    E_FSM::Message& write(KV_LevelEntity* entity, const char* handler, const char* line) {
        E_FSM::Messages& messages = entity->accessFSM()->createMessageHandler(handler)->sendBefore;
        EXPECT_TRUE(reader.read(*entity->getFSM(), handler, line, &messages.emplace_back())) << line;
        return messages.back();
    }

    // Shows every handler and stores the text.
    void expectStoringKeeps(const E_FSM& fsm) {
        // The session changes its own copy, so fsm stays as it was and serves for comparison.
        KV_FSMEditSession session(fsm, reader);
        for (const auto& [name, before] : fsm.getHandlers()) {
            const KV_HandlerText text(session.accessFSM(), name);
            // The same KV_HandlerText that writes the text is handed over to read it back. An
            // assertion ends the comparison here if the text is refused.
            ASSERT_TRUE(session.storeText(name, text, text.write(before))) << name.c_str();
            const E_FSM::MessageHandler& after = *session.accessFSM().getMessageHandler(name);
            EXPECT_EQ(after.getNumMessageLines(), before.getNumMessageLines());
            EXPECT_EQ(after.sendOnState.size(), before.sendOnState.size());
            // The sections are flattened into one list, since forEachMessage goes through them in
            // the same order before and after.
            std::vector<E_FSM::Message> old;
            before.forEachMessage([&](const E_FSM::Message& message) { old.push_back(message); });
            std::size_t i = 0;
            after.forEachMessage([&](const E_FSM::Message& message) {
                EXPECT_STREQ(message.m_text.c_str(), old[i].m_text.c_str());
                EXPECT_EQ(message.m_pTarget, old[i].m_pTarget);
                EXPECT_EQ(message.m_memo, old[i].m_memo);
                // The index moves on here, so this has to stay the last comparison for a message.
                EXPECT_EQ(message.m_arguments, old[i++].m_arguments);
            });
        }
    }

    testkit::TemporaryFolder folder;
    Level level;
    // Lever, Guard and wp stand beside each other in the hall, and Machine below the lever. From
    // the lever they are thus "parent::Guard", "parent::wp" and plain "Machine".
    KV_LevelEntity* hall = level.add("Hall");
    KV_LevelEntity* lever = level.add<KV_LevelEntityTrigger>("Lever", hall);
    KV_LevelEntity* machine = level.add("Machine", lever);
    KV_LevelEntityEnemy* guard = level.add<KV_LevelEntityEnemy>("Guard", hall);
    KV_LevelEntity* waypoint = level.add<KV_LevelEntityWaypoint>("wp", hall);
    KV_MessageReader reader;
};

TEST_F(MessageReaderTest, ChecksReceiversMessagesAndArguments) {
    // Of the formats in Set, %b takes yes, no and 1 but not 2, %i takes -12 but not 1.5, and %f
    // takes 3 as well as 1.5. Names of entities and messages may differ in case.
    const struct {
        const char* line;
        bool isRight;
    } cases[] = {
        {"this->FSM_Switch( up );", true},
        {"this->FSM_Switch( asleep );", false},
        {"parent::Guard->FSM_Switch( asleep );", true},
        {"parent::guard->fsm_switch( \"ASLEEP\" );", true},
        {"::Hall::Guard->FSM_StartTimer(nap);", true},
        {"Guard->FSM_Switch( asleep );", false}, // no child of the lever
        {"player->FSM_Switch( x );", false},
        {"parent::parent::parent->Kill();", false}, // above the level
        {"parent::Guard->Kill();", true},
        {"this->Kill();", false}, // only for enemies
        {"parent::Guard->Kil();", false},
        {"Vantor_GameMode->REM( \"any text\" );", true},
        {"Vantor_GameMode->Kill();", false},
        {"parent::Guard->AI_SetTarget( player );", true},
        {"parent::Guard->AI_SetTarget( ::Hall::Lever );", true},
        {"parent::Guard->AI_SetTarget( ::Hall::wp );", false},
        {"parent::Guard->AI_AddPatrolCommand( ::Hall::wp, ::Hall::wp );", true},
        {"parent::Guard->AI_AddPatrolCommand( ::Hall::wp, ::Hall::Lever );", false},
        {"Machine->Set( yes, 12, 1.5 );", true},
        {"Machine->Set( 1, -12, 3 );", true},
        {"Machine->Set( 2, 12, 1 );", false},
        {"Machine->Set( no, 1.5, 1 );", false},
        {"Machine->Set( no, 1, fast );", false},
        {"Machine->Play( anything, goes );", true}, // there is no database
    };
    for (const auto& test : cases) EXPECT_EQ(isRight(test.line), test.isRight) << test.line;
    // An activator is no entity that can be looked up. So the expected answer comes from the
    // definitions: the line is right just when FSM_Switch lists no receivers.
    EXPECT_TRUE(isRight("activator->FSM_Switch( whatever );", "T_Activate") ==
                reader.getMessages().at("FSM_Switch").receivers.empty()); // not among its receivers
    EXPECT_TRUE(isRight("activator->LI_CreateLevelItemToBone( x, y );", "T_Activate"));
    // The same line as above; OnUse has no activator.
    EXPECT_FALSE(isRight("activator->LI_CreateLevelItemToBone( x, y );", "OnUse"));
}

TEST_F(MessageReaderTest, FillsTheMessageOnlyWhenItIsRight) {
    E_FSM::Message message;
    // There is no Machine_ in the hall, so the argument fails although receiver and message are
    // right.
    const char* const line = "parent::Guard->AI_SetTarget( ::Hall::Machine_ );";
    int bad = -1;
    EXPECT_FALSE(reader.read(*lever->getFSM(), "OnUse", line, &message, &bad));
    EXPECT_TRUE(message.m_text.empty());
    EXPECT_FALSE(reader.read(*lever->getFSM(), "OnUse", "Machine->Set( no, 1, x );", &message, &bad));
    // The place of the wrong argument counts from zero: "x" is the third, where a number is
    // wanted.
    EXPECT_EQ(bad, 2);
    ASSERT_TRUE(reader.read(*lever->getFSM(), "OnUse",
                            "parent::Guard->AI_AddPatrolCommand( ::Hall::wp, \"parent::wp\" );", &message));
    EXPECT_EQ(message.m_pTarget, guard);
    // Relative names are resolved from the lever and kept in full, for the target as for the
    // arguments. Quotation marks are dropped.
    EXPECT_EQ(message.m_targetName, "::Hall::Guard");
    EXPECT_EQ(message.m_name, "AI_AddPatrolCommand");
    EXPECT_THAT(message.m_arguments, ElementsAre("::Hall::wp", "::Hall::wp"));
    EXPECT_THAT(message.m_argumentEntities, ElementsAre(waypoint, waypoint));
    EXPECT_FALSE(message.m_bGlobal);

    // Where anything may stand, an entity counts as one when it is named in full.
    guard->accessFSM()->addCustomEvent("calm");
    for (const auto& [name, named] :
         {std::pair<std::string, KV_LevelEntity*>{"::Hall::wp", waypoint}, {"Machine", nullptr}}) {
        const std::string order = "parent::Guard->AI_AddCommand( FSMSEND, " + name + ", calm );";
        ASSERT_TRUE(reader.read(*lever->getFSM(), "OnUse", order.c_str(), &message));
        // There is one slot for each argument, null where it is no entity. The lever does have a
        // child called Machine, but its short name is taken as mere text.
        EXPECT_THAT(message.m_argumentEntities, ElementsAre(nullptr, named, nullptr)) << name;
    }
}

// With definitions missing, an unknown message may still be right, so it is let through. Its form
// is judged all the same.
TEST_F(MessageReaderTest, WithoutAllDefinitionsItJudgesWhatItCan) {
    // First a file without definitions, then one whose second definition is misspelt, so that Kill
    // is known and Whatever is not.
    for (const char* definitions :
         {"", "[Kill] { [Msg] Name = \"Kill\"; [Receiver] Type = 5; } [Whatever] { [Msg] Nam = \"x\"; }"}) {
        SCOPED_TRACE(definitions);
        define(definitions);
        EXPECT_TRUE(isRight("parent::Guard->Whatever( 1, ::Hall::wp );"));
        EXPECT_TRUE(isRight("Vantor_GameMode->REM( x );"));
        // The parenthesis is not closed, which is wrong for whatever message.
        EXPECT_FALSE(isRight("parent::Guard->Whatever( 1"));
        EXPECT_FALSE(isRight("::Hall::Nobody->Whatever( 1 ;"));
    }
    // The second definitions are still in force after the loop, and in them Kill takes no
    // argument.
    EXPECT_FALSE(isRight("parent::Guard->Kill( 1 );")) << "what stands before the mistake is known";
}

// Definitions are read again and again, so a mistake that has been told must not fill the output
// window each time.
TEST_F(MessageReaderTest, EachMistakeInTheDefinitionsIsToldOnce) {
    CWnd around;
    MFC_OutputWindow window;
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    ASSERT_TRUE(around.Create(nullptr, "", WS_POPUP, CRect(0, 0, 400, 200), nullptr, 0));
    ASSERT_TRUE(window.Create("Output", &around, {400, 120}, TRUE, 108));
    output.setWindow(&window);
    // Clears the window, reads the definitions and gives back the first row, or "nothing" if no
    // row was added.
    const auto tellsOf = [&](const char* definitions) {
        output.clear();
        define(definitions);
        const CListCtrl& rows = window.accessList();
        return std::string(rows.GetItemCount() ? rows.GetItemText(0, 0) : CString("nothing"));
    };
    const char* const misspelt = "[Kill] { [Msg] Nam = \"Kill\"; [Receiver] Type = 5; }";
    EXPECT_THAT(tellsOf(misspelt), HasSubstr("\"nam\""));
    // The same mistake as before is kept quiet.
    EXPECT_EQ(tellsOf(misspelt), "nothing");
    EXPECT_THAT(tellsOf("[Kill] { [Msg] Name = \"Kill\"; }"), HasSubstr("\"Receiver\""));
    EXPECT_THAT(tellsOf("// none yet"), HasSubstr("defines no message"));
    EXPECT_EQ(tellsOf("[Kill] { [Msg] Name = \"Kill\"; [Receiver] Type = 5; }"), "nothing");
    // Right definitions have come in between, so the mistake counts as new and is told again.
    EXPECT_THAT(tellsOf(misspelt), HasSubstr("\"nam\""));
    // The controller is shared and outlives this test, so it has to let go of the window before
    // the window is destroyed.
    output.setWindow(nullptr);
}

// Messages inside a prefab may name what is in the prefab and nothing beyond it; completions have
// to follow the same rule.
TEST_F(MessageReaderTest, PrefabContentStaysInside) {
    auto* const prefab = level.add<KV_LevelEntityPrefab>("Prefab", hall);
    KV_LevelEntity* const content = prefab->createPrefabContent();
    KV_LevelEntity* const inner = level.add<KV_LevelEntityTrigger>("Inner", content);
    KV_LevelEntity* const enemy = level.add<KV_LevelEntityEnemy>("Enemy", content);
    // For a wrong line the hint holds the error, wherever the caret is.
    const auto errorOf = [&](const char* line) {
        return std::string(reader.help(*inner->getFSM(), "OnUse", line, 0).hint.GetString());
    };
    // A receiver is refused for being named in full, before it matters where it stands.
    EXPECT_THAT(errorOf("::Hall::Guard->Kill();"),
                HasSubstr("Prefab content cannot refer to anything with a fully qualified name!"));
    EXPECT_THAT(errorOf("parent::parent::Guard->Kill();"),
                HasSubstr("Prefab content cannot refer to anything outside the prefab!"));
    EXPECT_TRUE(reader.read(*inner->getFSM(), "OnUse", "parent::Enemy->Kill();", nullptr));
    // Arguments are written in full wherever entities are renamed.
    const E_FSM::Name target = enemy->getQualifiedName();
    EXPECT_TRUE(reader.read(*inner->getFSM(), "OnUse",
                            ("parent::Enemy->AI_SetTarget( " + target + " );").c_str(), nullptr));
    // As an argument a full name is allowed, but not one that leads out of the prefab.
    EXPECT_FALSE(
        reader.read(*inner->getFSM(), "OnUse", "parent::Enemy->AI_SetTarget( ::Hall::Guard );", nullptr));
    EXPECT_TRUE(reader.read(*inner->getFSM(), "OnUse", "Vantor_GameMode->REM( ::Hall::Guard );", nullptr))
        << "which may be anything";
    const char* const begun = "parent::Enemy->AI_SetTarget( ";
    // The caret is given as 99 while the line has 29 characters; it then counts as standing at the
    // end.
    const std::vector<CString> offered = reader.help(*inner->getFSM(), "OnUse", begun, 99).completions;
    EXPECT_THAT(offered, testing::Contains(target.c_str()));
    EXPECT_THAT(offered, testing::Not(testing::Contains("::Hall::Guard"))) << "which would be refused";
}

// What is offered depends on the place of the caret: receivers, messages, or values for the
// argument it stands in.
TEST_F(MessageReaderTest, OffersWhatFitsAtTheCaret) {
    // The caret stands at the "|".
    const auto offer = [&](std::string line) {
        // The mark has to occur in the line. It is taken out again, and its index becomes the
        // place of the caret.
        const std::size_t caret = line.find('|');
        line.erase(caret, 1);
        const KV_LineHelp help =
            reader.help(*lever->getFSM(), "OnUse", line.c_str(), static_cast<int>(caret));
        // Gives the text that a completion would replace, a colon, and then the completions in
        // their order.
        std::string text = line.substr(static_cast<std::size_t>(help.start),
                                       static_cast<std::size_t>(help.end - help.start)) +
                           ":";
        for (const CString& completion : help.completions) text += " " + std::string(completion);
        return text;
    };
    EXPECT_EQ(offer("p|"), "p: parent player");
    EXPECT_EQ(offer("parent::|"), ": Guard Lever"); // no waypoint
    // Just the "gu" before the caret decides what fits, but the whole word "gux" would be
    // replaced.
    EXPECT_EQ(offer("parent::gu|x->Kill();"), "gux: Guard");
    EXPECT_EQ(offer("parent::Guard->FSM_S|"), "FSM_S: FSM_Send FSM_StartTimer FSM_Switch");
    // Plain, these names would be read as a keyword and as a path.
    for (const char* state : {"this", "x::y"}) guard->accessFSM()->addState(state);
    // Names that need quotation marks are offered with them, while the order goes by the bare
    // names.
    EXPECT_EQ(offer("parent::Guard->FSM_Switch( |"), ": \"a:b\" asleep \"this\" \"x::y\"");
    // The first argument must be a waypoint, and it is offered by its full name although "w"
    // matches just the last part.
    EXPECT_EQ(offer("parent::Guard->AI_AddPatrolCommand( w|, x );"), "w: ::Hall::wp");
    EXPECT_EQ(offer("parent::Guard->Kill();|"), ":");
    // The line has 18 characters up to and including the comma, so the caret stands in the second
    // argument, called "count".
    EXPECT_EQ(reader.help(*lever->getFSM(), "OnUse", "Machine->Set( yes,", 18).hint, "count");
    // Place 10 lies within "Set", and on the name of a message the hint shows all its arguments.
    EXPECT_EQ(reader.help(*lever->getFSM(), "OnUse", "Machine->Set( yes, 1, 1 );", 10).hint,
              "Set( enabled, count, speed );");
}

// Showing a handler and storing it unchanged must lose nothing, not even messages for a state that
// no longer exists.
TEST_F(MessageReaderTest, StoringWhatWasShownChangesNothing) {
    E_FSM& fsm = *guard->accessFSM();
    write(guard, "OnUse", "this->FSM_Switch( \"a:b\" );");
    E_FSM::MessageHandler& handler = *fsm.createMessageHandler("OnUse");
    // The messages for OnDeath are read there just to be copied. The comment has leading blanks,
    // quotation marks and a percent sign, which headlines use too.
    handler.sendOnState["a:b"] = {write(guard, "OnDeath", "  # a comment: with \"%\"")};
    handler.sendOnState["gone"] = handler.sendBefore; // of a state that is no more
    handler.sendAfter = {write(guard, "OnDeath", "this->FSM_StartTimer( nap );")};
    // The memo must come through the storing along with the text.
    handler.sendAfter[0].m_memo = "kept";
    fsm.createMessageHandler("Animation(open)")->sendOnState["Enter2nd"] = handler.sendAfter;

    expectStoringKeeps(fsm);

    // A wrong line anywhere, and nothing is stored; what begins like a headline is none.
    KV_FSMEditSession session(fsm, reader);
    const KV_HandlerText text(session.accessFSM(), "OnUse");
    for (const char* wrong : {"this->Nothing();", "%%  Send Always After:", "%"}) {
        CString lines = text.write(handler);
        // Puts a right comment and the wrong line in front of the first message.
        lines.Insert(lines.Find("this->"), CString("# new\r\n") + wrong + "\r\n");
        EXPECT_FALSE(session.storeText("OnUse", text, lines)) << wrong;
        // Still one message: the comment, right as it is, has not been stored either.
        EXPECT_EQ(session.accessFSM().getMessageHandler("OnUse")->sendBefore.size(), 1u);
    }
}

// A session may rename an item several times, but the level knows just the name from before the
// session. The list of renames therefore leads from that name straight to the last one.
TEST_F(MessageReaderTest, FollowsNamesToWhatTheLevelKnows) {
    KV_FSMEditSession session(*guard->getFSM(), reader);
    const auto renames = [&] {
        std::vector<std::string> texts;
        for (const Rename& rename : session.getRenames())
            texts.push_back(std::string(rename.oldName.c_str()) + ">" + rename.newName.c_str());
        return texts;
    };
    EXPECT_EQ(session.add(Rename::State), "state_0");
    EXPECT_TRUE(session.rename(Rename::State, "state_0", "state_2"));
    // The number is the lowest free one: state_0 became free through the rename, and after state_1
    // the taken state_2 is passed over.
    EXPECT_EQ(session.add(Rename::State), "state_0");
    EXPECT_EQ(session.add(Rename::State), "state_1");
    EXPECT_EQ(session.add(Rename::State), "state_3");
    EXPECT_TRUE(session.remove(Rename::State, "state_2"));
    // A name that another state has is refused, as is an empty one.
    EXPECT_FALSE(session.rename(Rename::State, "asleep", "a:b"));
    EXPECT_FALSE(session.rename(Rename::State, "asleep", ""));
    // The renamed and removed state was added in this session, so nothing in the level can refer
    // to it.
    EXPECT_TRUE(renames().empty());

    // Two names are swapped by way of a third.
    EXPECT_TRUE(session.rename(Rename::State, "asleep", "x"));
    EXPECT_TRUE(session.rename(Rename::State, "a:b", "asleep"));
    EXPECT_TRUE(session.rename(Rename::State, "x", "a:b"));
    EXPECT_TRUE(session.rename(Rename::Timer, "nap", "sleep"));
    // The name "x" from the middle of the swap does not show: asleep to x to a:b has become one
    // step.
    EXPECT_THAT(renames(), ElementsAre("asleep>a:b", "a:b>asleep", "nap>sleep"));

    // Others know the timer by its old name.
    write(lever, "OnUse", "parent::Guard->FSM_StartTimer( nap );");
    // Stands in for the user: the first question is answered with No, the second with Yes.
    testkit::Messages messages{platform::Answer::No, platform::Answer::Yes};
    EXPECT_FALSE(session.remove(Rename::Timer, "sleep"));
    // After No the timer is still there, under its new name.
    EXPECT_TRUE(session.accessFSM().hasTimer("sleep"));
    EXPECT_TRUE(session.remove(Rename::Timer, "sleep"));
    EXPECT_EQ(messages.texts.size(), 2u);
    // The removed timer is listed as "nap", the name that the lever's message uses, and not as
    // "sleep".
    EXPECT_THAT(renames(), ElementsAre("asleep>a:b", "a:b>asleep", "nap>"));
}

// Whatever name an item gets, the messages that use it must be written so that they read back as
// the same name, with quotation marks where needed.
TEST_F(MessageReaderTest, MessagesAreReadAgainWhateverAnItemIsNamed) {
    guard->accessFSM()->addCustomEvent("call");
    const struct {
        int kind;
        const char *name, *message;
    } items[] = {{Rename::State, "asleep", "FSM_Switch( asleep );"},
                 {Rename::Timer, "nap", "FSM_StartTimer(nap);"},
                 {Rename::CustomEvent, "call", "FSM_Send( \"call\" );"}};
    // Among these are names with blanks and colons, the two keywords, numbers, parentheses and the
    // sign that begins a comment.
    const E_FSM::Name names[] = {"all shut", "b:c",   "a::b", "this",    "parent", "_x",
                                 "-5",       "1.2.3", "a(b)", "# \xe4;", "1.5",    "plain-2"};
    for (const auto& item : items) {
        write(guard, "OnUse", (std::string("this->") + item.message).c_str());
        write(lever, "OnUse", (std::string("parent::Guard->") + item.message).c_str());
        E_FSM::Name old = item.name;
        for (const E_FSM::Name& name : names) {
            // A new session for each name, since takeFSM() hands its machine over.
            KV_FSMEditSession session(*guard->getFSM(), reader);
            ASSERT_TRUE(session.rename(item.kind, old, name));
            KV_FSMEditUndo undo;
            // Messages in other machines get the new name here. The guard's own were changed in
            // the session and arrive with its machine.
            renameReferences(level.accessLevel(), session.getRenames(), &undo);
            *guard->accessFSM() = *session.takeFSM();
            CString report;
            KV_FSMMsgEditorController::instance().validateFSMs(level.accessLevel(), nullptr, report);
            EXPECT_EQ(report, "") << name.c_str();
            // Each rename starts from the name before, so the quotation marks also have to go
            // again when a plain name follows.
            old = name;
        }
        KV_FSMEditSession session(*guard->getFSM(), reader);
        for (const char* name : {"say \"hi\"", "::Hall"}) // which no message could name
            EXPECT_FALSE(session.rename(item.kind, old, name)) << name;
    }
    // After the last rename the argument stands without quotation marks, as a hyphen inside a name
    // needs none.
    EXPECT_STREQ(lever->getFSM()->getMessageHandler("OnUse")->sendBefore[0].m_text.c_str(),
                 "parent::Guard->FSM_Switch( plain-2 );");
}

// The items of a prefab that is not editable can be neither removed nor renamed. In an editable
// one the new name has to keep the prefix.
TEST_F(MessageReaderTest, PrefabsKeepTheNamesOfTheirFile) {
    auto* const prefab = level.add<KV_LevelEntityPrefab>("Prefab", hall);
    prefab->setEditable(false);
    prefab->accessFSM()->addState("PRE_open");
    KV_FSMEditSession session(*prefab->getFSM(), reader);
    const testkit::Messages messages;
    // The state was added as "PRE_open"; case does not matter in finding it.
    EXPECT_FALSE(session.remove(Rename::State, "pre_open"));
    EXPECT_FALSE(session.rename(Rename::State, "pre_open", "pre_shut"));
    // Both are refused without asking the user anything.
    EXPECT_TRUE(messages.texts.empty());
    prefab->setEditable(true);
    // Without "pre_" the name is refused; "pre_shut" below keeps it.
    EXPECT_FALSE(session.rename(Rename::State, "pre_open", "shut"));
    EXPECT_TRUE(session.rename(Rename::State, "pre_open", "pre_shut"));
}

TEST_F(MessageReaderTest, ReportsMessagesThatAreWrong) {
    write(lever, "OnUse", "parent::Guard->FSM_Switch( asleep );");
    CString report;
    KV_FSMMsgEditorController& controller = KV_FSMMsgEditorController::instance();
    controller.validateFSMs(level.accessLevel(), nullptr, report);
    EXPECT_EQ(report, "");
    // Deleted directly in the machine and not through a session, so the lever's message goes on
    // naming a state that is gone.
    guard->accessFSM()->deleteState("asleep");
    controller.validateFSMs(level.accessLevel(), nullptr, report);
    // Each wrong message takes one line: the full name of the entity, the handler and the text,
    // ended by CR and LF.
    EXPECT_EQ(report,
              "INVALID MSG in ::Hall::Lever, handler OnUse: parent::Guard->FSM_Switch( asleep );\r\n");
}

// With the names of its own game database.
TEST_F(MessageReaderTest, TheSampleLevelIsRight) {
    // The callback returns a reference, so the path must outlive the call and is static. It is set
    // before the database is created.
    KV_Scenedoc::instance()->setSharedDBPathCallback([]() -> CString& {
        static CString path = testkit::source("samples/shareddb");
        return path;
    });
    ASSERT_NE(KV_SharedDB::createInstance(), nullptr);
    KV_Document document;
    R_MemoryFile file(testkit::source("samples/tworooms.lv2"), R_MemoryFile::DefaultMethod);
    document.load(file);
    CString report;
    KV_FSMMsgEditorController::instance().validateFSMs(document.accessLevel(), nullptr, report);
    EXPECT_EQ(report, "");
    // Each machine of the level goes through the storing check, which tries it on handlers written
    // for real use.
    document.accessLevel()->visitTree([&](const KV_LevelEntity* entity) {
        if (entity->hasFSM()) expectStoringKeeps(*entity->getFSM());
    });
    // The door can tell that it has opened, and a room is offered its own exits.
    const E_FSM& door = *document.accessLevel()->mapNameToObject("::Store::Door")->getFSM();
    EXPECT_NE(KV_FSMEditSession(door, reader).accessFSM().getMessageHandler("Animation(open)"), nullptr);
    const char* const line = "::Hall->EnableExit( no, ";
    // 24 is the length of the line, so the caret stands at the second argument.
    EXPECT_THAT(reader.help(door, "Startup", line, 24).completions, ElementsAre("::Hall::Exit0"));
    // The word ITEM in the first argument decides what the second one may be, so "P" is completed
    // from the items in the database.
    EXPECT_THAT(reader.help(*guard->getFSM(), "Startup", "this->Give( ITEM, P", 19).completions,
                ElementsAre("Pistol"));

    // The name has to be in the database for the line to be read. Text and argument are then
    // changed together to a name it does not have.
    E_FSM::Message& message = write(guard, "OnUse", "this->LI_CreateLevelItemToBone( \"First Aid\", Hip );");
    message.m_text = "this->LI_CreateLevelItemToBone( Second, Hip );";
    message.m_arguments[0] = "Second";
    ArgumentReplacementMap unknown;
    // Given a map, the validation collects in it the arguments it cannot find, each by name and
    // type.
    KV_FSMMsgEditorController::instance().validateFSMs(level.accessLevel(), &unknown, report);
    ASSERT_EQ(unknown.size(), 1u);
    EXPECT_EQ(unknown.begin()->first.name, "Second");
    EXPECT_EQ(unknown.begin()->first.type, KV_ARG_LEVEL_ITEM);
    // The instance is shared by all tests, and the one with Machine->Play counts on there being no
    // database.
    KV_SharedDB::deleteInstance();
}

} // namespace
