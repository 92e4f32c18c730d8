/*
 * Runs random prefab commands on a small level and checks that undo restores both the level and
 * the prefab files exactly. Before each command the test records the state, and keeps it if the
 * command left a new undo step, so its lists run parallel to the undo stack. Now and then it
 * undoes some steps and compares each result with the newest record. All choices come from one
 * seeded generator, so a failing run can be repeated with its seed.
 */
#include "kavro/commands/prefabs/EditPrefabCommands.h"
#include "kavro/commands/prefabs/InstanceCommands.h"
#include "kavro/commands/prefabs/PlacePrefabCommand.h"
#include "kavro/commands/selection/DeleteCommand.h"
#include "kavro/commands/selection/HideCommands.h"
#include "kavro/commands/transform/SelectionCommands.h"
#include "kavro/edits/MaterialStep.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/edits/tests/Prefabs.h"
#include "kavro/framework/TextDialogs.h"

#include <QTimer>
#include <cstdlib>
#include <random>

namespace {

// Prefab files hold copies of materials, and follow them.
class RenameMaterial : public KV_Command {
public:
    RenameMaterial() : KV_Command("Rename Material") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams*) override {
        MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
        // Needs a material in the category Stone, which the fixture puts there.
        KV_Material* const material = document.accessMaterials()->find("Stone")->accessList().back();
        KV_MaterialStep step;
        if (!step.begin({material}, this)) return KV_NOT_EXECUTED;
        // The undo step is made while the material still has its old name, so it has to come
        // before the renaming.
        document.getUndoStack()->push(R_new<KV_ChangeMaterialNameUndo>(material));
        // The counter gives a new name each time, Brick 1, then Brick 2, so a renaming is a real
        // change.
        material->editName() = ("Brick " + std::to_string(++m_number)).c_str();
        step.end();
        return KV_DOCUMENT_CHANGED;
    }

private:
    int m_number = 0;
};

// Whatever is done to prefabs, undo brings back the level and the files. RANDOM_COMMANDS runs it longer, and
// RANDOM_SEED from another beginning.
class RandomPrefabsTest : public PrefabTest {
protected:
    RandomPrefabsTest() {
        KV_addTextDialogs();
        useSampleDatabase();
        document.accessMaterials()->addCategory("Default")->add();
        document.accessMaterials()->addCategory("Stone")->add()->editName() = "Brick";
        for (const char* name : {"One", "Two", "Three"}) addLamp(name, somewhere());
        write("Lamp.pre", "::One");
        static_cast<KV_LevelEntityPrefab*>(find("::Three"))->setPrefabType((folder / "Post.pre").c_str());
        write("Post.pre", "::Three");
        auto* const warden = add<KV_LevelEntityFSM>(hall, "Warden", {1, 1, 1});
        // Somebody outside speaks to a bulb in each lamp, so commands that replace, dissolve or
        // delete a prefab also touch names that others refer to.
        for (const char* name : {"One", "Two", "Three"})
            say(warden, ("::" + std::string(name) + "::prefab::Post::Bulb->FSM_Switch( lit );").c_str());
        // The undoing in the test stops at an empty stack, so this level is the earliest state
        // that it can return to.
        document.getUndoStack()->clear();

        // Somebody answers the question for the tolerance.
        QObject::connect(&hand, &QTimer::timeout, [this] {
            // Ticks also arrive in the event loop of an open dialog. A number is drawn only if
            // there is one, so idle ticks do not disturb the random sequence.
            if (QWidget* const dialog = QApplication::activeModalWidget())
                QTest::keyClick(dialog, upTo(2) ? Qt::Key_Return : Qt::Key_Escape);
        });
        hand.start(0);
    }

    // A text that is no number counts as 0, as atoi returns it.
    static int setting(const char* name, int usual) {
        const char* const text = std::getenv(name);
        return text ? std::atoi(text) : usual;
    }
    // Gives 0 to count - 1, so as a condition upTo(4) holds three times out of four. The count
    // must be above 0.
    int upTo(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    // Steps of a tenth: 57, 12 and 3 give (5.7, 1.2, 0.3). The largest values are 18.9, 1.9 and
    // 18.9.
    Vector somewhere() { return Vector(upTo(190), upTo(20), upTo(190)) / 10; }
    void write(const char* file, const char* prefab) {
        document.getPrefabState()->savePrefab(static_cast<KV_LevelEntityPrefab*>(find(prefab)),
                                              (folder / file).c_str(), false, 0);
    }
    std::map<std::string, std::string> prefabFiles() const {
        std::map<std::string, std::string> all = files();
        std::erase_if(all, [](const auto& file) { return !file.first.ends_with(".pre"); });
        return all;
    }

    // A prefab, or something that is none or lies in one.
    KV_LevelEntity* anyEntity() {
        std::vector<KV_LevelEntity*> prefabs, others;
        for (KV_PreIterator i = root->createIterator(); !i.end(); ++i)
            ((*i)->getEntityId() == KV_TYPE_PREFAB ? prefabs : others).push_back(*i);
        // Three picks in four fall on a prefab, as long as the level has one.
        const std::vector<KV_LevelEntity*>& some = upTo(4) && !prefabs.empty() ? prefabs : others;
        return some[std::size_t(upTo(int(some.size())))];
    }
    void runAny() {
        static KV_StartPrefabEditingCommand openMaster(true), openThis(false);
        static KV_StopPrefabEditingCommand close(false);
        static KV_RefreshPrefabCommand refreshAll(0), refreshTypes(1), refreshThese(2);
        static KV_RemovePrefabsCommand dissolve;
        static KV_PlacePrefabCommand place(false);
        static KV_DeleteCommand deletion;
        static KV_HideCommand hide;
        static KV_MoveSelectionCommand move(0);
        static RenameMaterial rename;
        // A command is as likely as it is often listed: of 17 entries, closing and placing have
        // three each and openThis has two.
        static const std::vector<KV_Command*> commands = {
            &openMaster, &openThis,     &openThis,     &close,    &close, &close,
            &refreshAll, &refreshTypes, &refreshThese, &dissolve, &place, &place,
            &place,      &deletion,     &hide,         &move,     &rename};

        document.accessSelection()->clear();
        // Mostly a single entity. Only if the first draw is 0, one time in three, does the second
        // decide, and a 2 there makes three picks, among which the same entity may occur twice.
        for (int i = upTo(3) ? 0 : upTo(3); i >= 0; --i) document.accessSelection()->add(anyEntity());
        const std::vector<CString> files(std::size_t(1 + upTo(2)),
                                         (folder / (upTo(2) ? "Lamp.pre" : "Post.pre")).c_str());
        const Vector at = somewhere();
        KV_CommandParams params;
        params.files = &files;
        params.position = &at;
        KV_Command* const command = commands[std::size_t(upTo(int(commands.size())))];
        last = command->getName();
        if (command->canExecute()) command->execute(&params);
        document.endStep(true); // as after each command
    }

    std::mt19937 random{static_cast<unsigned>(setting("RANDOM_SEED", 1))};
    std::string last;
    // Declared last and so destroyed first, before the generator that its callback draws from.
    QTimer hand;
};

TEST_F(RandomPrefabsTest, UndoBringsLevelAndFilesBack) {
    const testkit::Messages yes;
    std::vector<std::pair<LevelState, std::map<std::string, std::string>>> states; // before each step
    std::vector<std::string> names;
    const int count = setting("RANDOM_COMMANDS", 300);
    for (int i = 0; i < count; ++i) {
        const auto before = std::pair(level(), prefabFiles());
        const KV_UndoOperation* newest = document.getUndoStack()->getLast();
        // The number tells a new step from one that was merely continued; 0 stands for an empty
        // stack.
        const std::uint64_t number = newest ? newest->number : 0;
        runAny();
        ASSERT_EQ(document.getUndoStack()->getMacroDepth(), 0);
        // Nothing that a command took out of the level may stay selected.
        for (const KV_LevelEntity* entity : document.accessSelection()->getEntities())
            ASSERT_TRUE(entity->isParent(root)) << last;
        newest = document.getUndoStack()->getLast();
        // A move that continues the step before gets no record of its own, since one undo takes
        // back both and has to reach the state recorded first.
        if (newest && newest->number != number) {
            states.push_back(before);
            names.push_back(last);
        } else if (last != "Move Selection") { // which goes on with the step before
            ASSERT_EQ(differences(level(), before.first), "") << last << " left no step";
        }
        // Undoes after about one command in six, and after each one once the level has 20
        // children, which keeps it from growing on and on.
        if (upTo(6) && root->getChildren().size() < 20) continue;
        // A draw of 3 makes four undos, as the loop includes 0; so it is one to ten, or fewer if
        // the stack runs out.
        for (int undos = upTo(10); undos >= 0 && !document.getUndoStack()->isEmpty(); --undos) {
            undo();
            ASSERT_EQ(differences(level(), states.back().first), "")
                << "command " << i << ", " << names.back();
            ASSERT_EQ(prefabFiles(), states.back().second) << "command " << i << ", " << names.back();
            states.pop_back();
            names.pop_back();
        }
    }
}

} // namespace
