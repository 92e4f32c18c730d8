// All messages of a large level are read whenever it is opened: 10,000 machines with 50,000 messages.

#include "bedrock/File.h"
#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/fsm/tests/Level.h"
#include "testkit/TemporaryFolder.h"

#include <benchmark/benchmark.h>

// Building the level lies before the timed loop, so the time measured is that of reading and
// judging the messages alone.
static void validateMessages(benchmark::State& state) {
    const testkit::TemporaryFolder folder;
    folder.write("messages.txt", R"(
        [FSM_Switch] { [Msg] Name = "FSM_Switch";
            [Argument] { [General] Format = "%s"; Type = 14; Description = "state"; }
            [Receiver] Type = 3; }
        [Give] { [Msg] Name = "Give";
            [Argument] { [General] Format = "%s"; Type = 35; Description = "item"; }
            [Argument] { [General] Format = "%i"; Type = 28; Description = "count"; }
            [Receiver] Type = 0; Name = "activator"; })");
    R_File::setFileSystemRoot(folder.path().c_str());
    Level level;
    for (int i = 0; i < 10'000; ++i) {
        // The names run from Trigger0 to Trigger9999, so the Trigger5 and Trigger7 named in the
        // lines exist by the time validation starts.
        E_FSM& fsm = *level.add<KV_LevelEntityTrigger>(("Trigger" + std::to_string(i)).c_str())->accessFSM();
        fsm.addState("up");
        E_FSM::Messages& messages = fsm.createMessageHandler("T_Activate")->sendBefore;
        // Five lines for each of 10,000 machines make the 50,000. Just the text is set here; no
        // target or argument is filled in beforehand.
        for (const char* line : {"this->FSM_Switch( up );", "::Trigger5->FSM_Switch( up );",
                                 "parent::Trigger7->FSM_Switch( \"up\" );", "# a comment",
                                 "activator->Give( \"Rifle Ammo\", 2 );"})
            messages.emplace_back().m_text = line;
    }
    CString report;
    for (auto _ : state)
        KV_FSMMsgEditorController::instance().validateFSMs(level.accessLevel(), nullptr, report);
    // A report that is not empty marks the run as failed, because the time would then be that of
    // handling errors.
    if (!report.IsEmpty()) state.SkipWithError("These messages are right.");
}
BENCHMARK(validateMessages)->Unit(benchmark::kMillisecond);
