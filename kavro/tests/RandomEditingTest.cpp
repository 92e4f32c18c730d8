/*
 * Runs random clicks, drags, tools and commands in the whole editor and checks after each action
 * that view, panes and undo agree with the level. act() does one thing and notes its name in
 * m_last, which the failure messages show. The main test keeps the level from before each undo
 * step under the step's number and compares it after undoing. A timer meanwhile closes menus and
 * dialogs, so that no action waits for a user. The shared database is a copy in the test's folder,
 * which may change or vanish between actions.
 */
#include "kavro/edits/MaterialController.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/panes/HierarchyView.h"
#include "kavro/panes/MaterialView.h"
#include "kavro/tests/RandomUser.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"

#include <QKeySequence>
#include <QMenu>
#include <QTimer>
#include <algorithm>
#include <map>
#include <set>

namespace {

// Whatever is done in the whole editor, it goes on drawing, the view shows the level as it is now, and undo
// brings back what was there.
class RandomEditingTest : public RandomUserTest {
protected:
    // The timer also fires inside the loop of an open dialog, which is how a command that waits
    // for one gets to return. A dialog that stays open after one answer gets another kind at the
    // next tick: from m_answer = 1 they are Return, Escape, close, and so on.
    RandomEditingTest() {
        // Somebody ends all dialogs in one way or another, and opens menus in vain.
        QObject::connect(&m_hand, &QTimer::timeout, [this] {
            if (QWidget* const menu = QApplication::activePopupWidget()) menu->close();
            QWidget* const dialog = QApplication::activeModalWidget();
            if (!dialog) return;
            if (const int way = m_answer++ % 3; way == 0)
                dialog->close();
            else
                QTest::keyClick(dialog, way == 1 ? Qt::Key_Return : Qt::Key_Escape);
        });
        m_hand.start(0);
        useDatabase((folder / "db").c_str());
    }
    // The preference belongs to the program and would outlast the test, so the path saved before
    // the constructor's body ran is set again.
    ~RandomEditingTest() override { useDatabase(m_usualDatabase); }

    // The level is closed before its database is replaced. The shared instance is dropped after
    // the new path is set and before the level is opened, so that nothing read from the former
    // folder is used again.
    void useDatabase(const CString& path) {
        close();
        restoreDatabase();
        MFC_KavroApp::accessPreferences().sharedDBPath.set(path);
        KV_SharedDB::deleteInstance();
        open(file);
    }
    void restoreDatabase() {
        // The old folder has to go first, since copy() fails on files that exist already. Without
        // further options it copies the files of the folder itself, but no subfolders.
        std::filesystem::remove_all(folder / "db");
        std::filesystem::copy(testkit::source("samples/shareddb"), folder / "db");
    }
    // As somebody else does meanwhile, whose editor may have written only a part, or nothing yet.
    void changeDatabase() {
        // Starts from the intact sample, so that changes of several calls do not add up. If none
        // of the cases applies, the text is written back as it was.
        restoreDatabase();
        std::string surfaces = testkit::readFile(folder / "db/SurfaceMaterial.txt");
        switch (upTo(4)) {
        case 0:
            std::filesystem::remove_all(folder / "db");
            // Returns early, as there is no folder left to write the file to.
            return;
        case 1:
            // Cuts the file at a random length, which may be in the middle of a word or leave it
            // empty.
            surfaces.resize(static_cast<std::size_t>(upTo(static_cast<int>(surfaces.size()))));
            break;
        case 2:
            surfaces.insert(0, "[SurfaceMaterial] name = \"Air\"; drawPolygons = no;\n");
            for (const std::string name : {"\"Concrete\";", "\"Wood\";"})
                if (upTo(2)) surfaces.insert(surfaces.find(name) + name.size(), " drawPolygons = no;");
        }
        folder.write("db/SurfaceMaterial.txt", surfaces);
    }

    // Everything that keys and menus can run in the current mode, and what other commands run by its name.
    static std::vector<KV_Command*> runnable() {
        // They reach out to other machines, or leave the level.
        static const std::set<std::string> away = {"KV_RenderLightingCommand", "KV_MainModeSwitchCmd",
                                                   "KV_UndoCommand", "KV_CameraMoveMode"};
        std::vector<KV_Command*> all;
        // Looks up 1000 ids in the current mode, so the result holds only until the mode changes.
        // A command that is bound to several ids is listed as often and gets picked more often.
        for (unsigned id = KV_CommandsMgr::FirstId; id < KV_CommandsMgr::FirstId + 1000; ++id)
            if (KV_CommandItem* const item = modes().findItem(id))
                if (!away.contains(KV_className(typeid(*item->getCommand()))))
                    all.push_back(item->getCommand());
        return all;
    }
    CPoint somewhere() { // mostly where something stands
        const CSize area = document()->getRenderingContext()->getArea();
        // The random point comes first, so there is a place to return even if no entity lies in
        // the view.
        std::vector<CPoint> places = {{upTo(area.cx), upTo(area.cy)}};
        document()->accessLevel()->visitTree([&](const KV_LevelEntity* entity) {
            const CPoint at = placeOf(entity->getWorldPosition());
            if (CRect({}, area).PtInRect(at)) places.push_back(at);
        });
        return upTo(3) ? anyOf(places) : places.front();
    }
    void drag(CPoint from, Qt::MouseButton button, Qt::KeyboardModifiers held) {
        gui::press(view(), from, button, held);
        for (int i = 0; i < 3; ++i) {
            gui::move(view(), somewhere());
            // Escape may end the tool while the button is still down; the other moves and the
            // release follow all the same.
            if (upTo(10) == 0) gui::key(view(), Qt::Key_Escape);
        }
        gui::release(view(), somewhere(), button, held);
    }

    void act() {
        // F5 is listed twice and so comes up twice as often as each of the others.
        static constexpr Qt::Key mainModes[] = {Qt::Key_F3, Qt::Key_F4, Qt::Key_F5, Qt::Key_F5,
                                                Qt::Key_F6, Qt::Key_F7, Qt::Key_F12};
        if (upTo(4) == 0) gui::key(view(), anyOf(mainModes));
        if (upTo(3) == 0) selectSome();
        // Sets how the first dialog of this action is ended; further ones follow in turn.
        m_answer = upTo(3);
        const CPoint at = somewhere();
        gui::move(view(), at);
        const Qt::MouseButton button = upTo(3) ? Qt::LeftButton : Qt::RightButton;
        const Qt::KeyboardModifiers held = upTo(2) ? Qt::NoModifier : Qt::ControlModifier;
        switch (upTo(8)) {
        case 0:
            // The name is noted before the click, which may change the mode or fail halfway.
            m_last = "click in " + modeName();
            gui::click(view(), at, button, held);
            break;
        case 1:
            m_last = "drag in " + modeName();
            drag(at, button, held);
            break;
        case 2: { // by tools that stay while their key is held
            static constexpr Qt::Key tools[] = {Qt::Key_1, Qt::Key_2,   Qt::Key_3,
                                                Qt::Key_Z, Qt::Key_Tab, Qt::Key_Space};
            const Qt::Key tool = anyOf(tools);
            m_last = "drag with " + QKeySequence(tool).toString().toStdString() + " in " + modeName();
            // Press and release are sent separately, so that the key stays down during the drag.
            QTest::keyPress(view().widget(), tool);
            drag(at, button, held);
            QTest::keyRelease(view().widget(), tool);
            break;
        }
        default:
            // Commands in m_edits may have been found in another mode than the current one; they
            // are run by their id anyway.
            std::vector<KV_Command*> all = upTo(2) && !m_edits.empty() ? m_edits : runnable();
            KV_Command* const command = anyOf(all);
            m_last = KV_className(typeid(*command));
            KV_CommandParams params(0, 0, 0, &view());
            const std::uint64_t number = newestStep();
            modes().executeCommand(command->getId(), &params);
            // A higher number means that the command has left a new undo step. It is entered once,
            // however often it does so.
            if (newestStep() > number && !std::ranges::count(m_edits, command)) m_edits.push_back(command);
        }
        // Ends what the action left open, sheets first and then modes that lie over the main one,
        // so that the checks see an editor at rest.
        gui::settle();
        closeSheets();
        while (modes().isSubModeActive()) gui::key(view(), Qt::Key_Escape);
    }
    void closeSheets() {
        for (CWnd* const sheet : openSheets()) gui::press(*sheet, upTo(2) ? IDOK : IDCANCEL);
        // The next keys are meant for the main window, which may have lost the focus to a sheet.
        if (QApplication::activeWindow() != frame().widget()) gui::show(frame());
    }
    // But for what a coordinate that is rounded otherwise changes.
    static bool looksAlike(const QImage& a, const QImage& b) {
        // Counts pixels whose channels differ by more than 60 in sum. Grey 100 against grey 120
        // gives exactly 60 and does not count, while one step more in one channel does. The second
        // image has to be at least as large as the first.
        int different = 0;
        for (int y = 0; y < a.height(); ++y)
            for (int x = 0; x < a.width(); ++x) {
                const QRgb one = a.pixel(x, y), other = b.pixel(x, y);
                different += std::abs(qRed(one) - qRed(other)) + std::abs(qGreen(one) - qGreen(other)) +
                                 std::abs(qBlue(one) - qBlue(other)) >
                             60;
            }
        // Up to 19 such pixels pass.
        return different < 20;
    }
    void expectTheViewToBeUpToDate() {
        // The first picture uses whatever the view has kept. Then the whole level is invalidated
        // and drawn again, so a difference means that some change did not reach the view.
        const QImage shown = picture();
        ASSERT_TRUE(document()->getRenderingContext()->isEnabled()) << m_last;
        document()->accessLevel()->invalidateObject(true);
        if (looksAlike(picture(), shown)) return;
        gui::picture(view(), "anew");
        if (const char* const pictures = std::getenv("GUI_PICTURES"))
            shown.save((std::string(pictures) + "/shown.png").c_str());
        FAIL() << m_last;
    }

    // Each command and each tool has told them what it changed.
    void expectThePanesToBeUpToDate() {
        ASSERT_EQ(shownCount(), document()->accessSelection()->getCount()) << m_last;
        MFC_HierarchyTree& tree = MFC_HierarchyView::getInstance()->accessTree();
        int entities = 0;
        document()->accessLevel()->visitTree([&](KV_LevelEntity* entity) {
            ++entities;
            // Together with the count below this works both ways: each entity has an item under
            // that of its parent, and equal numbers leave no room for items of entities that are
            // gone.
            const HTREEITEM item = tree.findItem(entity);
            // An assertion in here leaves only the lambda, so the visit goes on with the next
            // entity.
            ASSERT_TRUE(item) << entity->getName() << " after " << m_last;
            ASSERT_EQ(tree.GetParentItem(item), tree.findItem(entity->getParent())) << m_last;
        });
        ASSERT_EQ(static_cast<int>(tree.GetCount()), entities) << m_last;
        MFC_MaterialView& materials = *MFC_MaterialView::getInstance();
        const KV_MaterialsCategory& category = *materials.getController()->getCurrentCategory();
        ASSERT_EQ(materials.accessList().GetItemCount(), category.numMaterials()) << m_last;
        // Equal counts could still hide rows of another category, so the parent of each material
        // is checked too.
        for (int row = 0; row != category.numMaterials(); ++row)
            ASSERT_EQ(materials.accessList().materialAt(row)->getParent(), &category) << m_last;
    }

    // The file holds the level as it is, and nothing that undo alone still knows.
    void save() {
        gui::key(view(), Qt::Key_S, Qt::ControlModifier);
        ASSERT_FALSE(document()->IsModified()) << m_last;
        // The file is read into a separate document, so that the open one and its undo steps stay
        // as they are.
        KV_Document copy;
        R_MemoryFile saved(file.c_str(), R_MemoryFile::FileMethod);
        copy.load(saved);
        // A texture or lightmap without references would have been written although nothing in the
        // level uses it.
        for (const KV_Texture& texture : copy.accessTextures()->list())
            ASSERT_TRUE(texture.isReferenced()) << texture.name() << " after " << m_last;
        for (const auto& [id, lightmap] : copy.accessLightmapPool()->lightmaps())
            ASSERT_GT(lightmap->getRefCount(), 0) << id << " after " << m_last;
        // Opening adds a missing player, so the two levels would differ without any fault of the
        // file.
        if (!document()->getDocument()->getPlayer()) return; // who is back when it is opened
        LevelState opened = stateOf(*copy.accessLevel()), shown = stateOf(*document());
        for (LevelState* const state : {&opened, &shown})
            for (auto& [path, entity] : *state) entity.properties.clear(); // some hold what nobody uses
        ASSERT_EQ(differences(opened, shown), "") << "when it is opened again after " << m_last;
    }

    std::vector<KV_Command*> m_edits; // those that have left a step, which are run more often
    std::string m_last;
    const testkit::Messages m_yes;

private:
    // Read while the members are set up, before the constructor's body puts the test's own path in
    // its place.
    const CString m_usualDatabase = MFC_KavroApp::accessPreferences().sharedDBPath.current;
    // Windows are painted while somebody reads a message.
    const struct Painter {
        Painter() {
            // Keeps the former hook, which still gives the answer after the view has been painted.
            // There may be no level open when a message comes, hence the check.
            inner = platform::setMessageBoxHook([this](const platform::Message& message) {
                if (document() && document()->getRenderingContext())
                    document()->getRenderingContext()->render();
                return inner(message);
            });
        }
        // The struct is declared after m_yes and so destroyed before it, which puts the former
        // hook back while m_yes still exists.
        ~Painter() { platform::setMessageBoxHook(inner); }
        platform::MessageBoxHook inner;
    } m_painter;
    QTimer m_hand;
    int m_answer = 0;
};

TEST_F(RandomEditingTest, TheWindowsFollowEachKey) {
    gui::key(view(), Qt::Key_F5);
    // Two undos follow the deletion, one for it and one for the paste before it; the last one
    // takes back the cut.
    constexpr std::pair<Qt::Key, Qt::KeyboardModifiers> keys[] = {
        {Qt::Key_A, Qt::ControlModifier}, {Qt::Key_Escape, {}},
        {Qt::Key_A, Qt::ControlModifier}, {Qt::Key_C, Qt::ControlModifier},
        {Qt::Key_V, Qt::ControlModifier}, {Qt::Key_Delete, {}},
        {Qt::Key_Z, Qt::ControlModifier}, {Qt::Key_Z, Qt::ControlModifier},
        {Qt::Key_X, Qt::ControlModifier}, {Qt::Key_Z, Qt::ControlModifier}};
    std::set<int> counts;
    for (const auto& [key, held] : keys) {
        gui::key(view(), key, held);
        gui::settle();
        m_last = QKeySequence(int(held) | key).toString().toStdString();
        // A failed assertion leaves only the function it is in, so without this macro the loop
        // would go on.
        ASSERT_NO_FATAL_FAILURE(expectThePanesToBeUpToDate());
        counts.insert(shownCount());
    }
    // If the keys did nothing, panes and selection would agree all the same. At least two
    // different counts show that the selection did change.
    EXPECT_GT(counts.size(), 1u);
}

// It has missed what the level was told in the meantime.
TEST_F(RandomEditingTest, WhatUndoBringsBackIsDrawnAnew) {
    // Finds a command by its displayed name among those of the current mode, which is why F5 comes
    // first. If there is none, the result differs from KV_DOCUMENT_CHANGED and the assertions
    // fail.
    const auto run = [](const char* name) {
        for (KV_Command* command : runnable())
            if (command->getName() == name) return modes().executeCommand(command->getId(), nullptr);
        return KV_NOT_EXECUTED;
    };
    gui::key(view(), Qt::Key_F5);
    (void)picture();
    document()->accessSelection()->add(
        const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject("::Hall::Lamp")));
    ASSERT_EQ(run("Delete Selection"), KV_DOCUMENT_CHANGED);
    ASSERT_EQ(run("Refresh All Materials"), KV_DOCUMENT_CHANGED); // whose former pictures are gone
    document()->setRenderingMode(RM_LIGHTMAP_ONLY);
    // The first undo takes back the refresh, the second the deletion. The lamp returns after both
    // the materials and the rendering mode have changed without it.
    for (int i = 0; i < 2; ++i) modes().executeCommand("KV_UndoCommand");
    expectTheViewToBeUpToDate();
}

// The others have been loaded anew when the user reads of the damaged one, and the view is painted behind
// that.
TEST_F(RandomEditingTest, ADamagedPictureLeavesTheFormerOne) {
    (void)picture();
    KV_Texture* const planks = document()->accessTextures()->get("textures\\planks.dds");
    ASSERT_TRUE(planks);
    const std::string source = testkit::readFile(testkit::source("samples/textures/planks.dds"));
    // The texture now points to a file that holds just the first 200 bytes of the picture, so
    // loading it anew must fail.
    planks->setName(folder.write("planks.dds", source.substr(0, 200)).c_str());
    for (KV_Command* command : runnable())
        if (command->getName() == "Refresh All Materials") modes().executeCommand(command->getId(), nullptr);
    // One message for the one damaged file; the other pictures have to load without any.
    ASSERT_EQ(m_yes.texts.size(), 1u);
    EXPECT_FALSE(planks->isPlaceholder());
    expectTheViewToBeUpToDate();
}

TEST_F(RandomEditingTest, TheWindowsAndUndoFollow) {
    std::map<std::uint64_t, std::pair<std::string, LevelState>> before; // by the number of the step
    const int count = commands(150);
    for (int i = 0; i < count; ++i) {
        SCOPED_TRACE(i);
        // Begins again with the untouched sample, at i = 0, 100 and so on. The recorded states
        // belong to the level just closed, so they are dropped with it.
        if (i % 100 == 0) {
            close();
            std::filesystem::copy_file(testkit::source("samples/tworooms.lv2"), file,
                                       std::filesystem::copy_options::overwrite_existing);
            open(file);
            before.clear();
        }
        if (upTo(8) == 0) changeDatabase();
        const LevelState state = stateOf(*document());
        const std::uint64_t number = newestStep();
        act();
        ASSERT_NO_FATAL_FAILURE(expectThePanesToBeUpToDate());
        ASSERT_NO_FATAL_FAILURE(expectTheViewToBeUpToDate());
        if (newestStep() > number) {
            // Stored under the number that the action has reached, with the level from before it.
            // One undo must lead back to that, so an action that left two steps would fail below.
            before[newestStep()] = {m_last, state};
        } else if (newestStep() == number && m_last != "KV_MoveSelectionCommand") { // which continues a step
            ASSERT_EQ(differences(stateOf(*document()), state), "") << m_last << " left no step";
        }
        if (upTo(4) == 0) save();
        // save() is called without the macro, so its failure is caught here.
        if (HasFatalFailure()) return;
        if (upTo(4)) continue;
        // With undos at 2 this runs three times, and with 0 once; it stops early when no step is
        // left.
        for (int undos = upTo(6); undos >= 0 && newestStep(); --undos) {
            const std::uint64_t step = newestStep();
            const auto& [name, former] = before[step];
            m_last = "undo of " + name;
            modes().executeCommand("KV_UndoCommand");
            // The number has not changed, so the step itself is still there and its former level
            // cannot be expected yet.
            if (newestStep() == step) continue; // it took back a corner of what is being drawn
            ASSERT_EQ(differences(stateOf(*document()), former), "") << m_last;
            ASSERT_NO_FATAL_FAILURE(expectThePanesToBeUpToDate());
            ASSERT_NO_FATAL_FAILURE(expectTheViewToBeUpToDate());
        }
    }
}

} // namespace
