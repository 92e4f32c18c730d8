/*
 * Drives the material pane as a user would, with clicks, keys and drops sent to its widgets, and
 * checks the outcome in the list, the chosen materials, the messages and the undo stack. The
 * fixture's helpers find rows by their visible names, so the tests hardly depend on row numbers.
 * Tests that need materials call fill() first, which makes a small category current and tells the
 * pane to reload. Input is followed by gui::settle() where the pane has to catch up before it is
 * read.
 */
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/edits/tests/Materials.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/panes/MaterialView.h"
#include "kavro/panes/Panes.h"
#include "kavro/properties/PropertySheets.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <QClipboard>
#include <QComboBox>
#include <QDropEvent>
#include <QMimeData>
#include <QUrl>
#include <ctime>

using testing::ElementsAre;
using testing::SizeIs;

namespace {

// The comma expression runs both registrations while static objects are initialized, and yields
// true only so that there is a variable to initialize. The fixture asks the frame for a pane that
// has to be registered by then.
const bool added =
    (KV_addPanes(KV_Contributions::instance()), KV_addPropertySheets(KV_Contributions::instance()), true);

class MaterialPaneTest : public MaterialsTest {
protected:
    static MFC_MaterialView& pane() { return dynamic_cast<MFC_MaterialView&>(*frame().getMaterialPane()); }
    static MFC_MaterialList& list() { return pane().accessList(); }
    // Compares the text of column 0 from the top and gives the first match, or -1 when no row has
    // that name. The match is exact, case included.
    static int rowOf(const char* name) {
        for (int row = 0; row != list().GetItemCount(); ++row)
            if (list().GetItemText(row, 0) == name) return row;
        return -1;
    }
    // Gives a point 20 right of and 10 below the item's corner. The row is scrolled into view and
    // the pane settled before the rectangle is read, as scrolling moves it. The name must be in
    // the list, because a -1 from rowOf() is not caught here.
    static CPoint placeOf(const char* name) {
        list().EnsureVisible(rowOf(name));
        gui::settle();
        CRect place;
        list().GetItemRect(rowOf(name), place);
        return {place.left + 20, place.top + 10};
    }
    static void click(const char* name, Qt::KeyboardModifiers modifiers = {}) {
        gui::click(list(), placeOf(name), Qt::LeftButton, modifiers);
    }
    // The names are added out of order on purpose: the list sorts them as Ash, Brass, Clay, Dust,
    // and RenamesInPlace relies on Ash being row 0. Colours pair with names by index, so Ash is
    // {60, 160, 60}, which SelectsInBothViews looks for on the screen.
    void fill() {
        const G_Color colors[] = {{200, 60, 40}, {60, 160, 60}, {60, 80, 200}, {220, 200, 60}};
        const char* const letters[] = {"Clay", "Ash", "Brass", "Dust"};
        for (int i = 0; i != 4; ++i)
            add("Stone", letters[i], paint((std::string(letters[i]) + ".tga").c_str(), colors[i]));
        controller().setCurrentCategory(all().find("Stone"));
        document()->notifyDocObservers(nullptr);
        gui::settle();
    }
    static void rename(const char* from, const char* to) {
        choose({all().find("Stone", from)});
        gui::key(list(), Qt::Key_F2);
        gui::settle();
        CEdit* const field = list().GetEditControl();
        // A failed ASSERT leaves only this helper, not the test that called it, so the test's
        // later expectations still run.
        ASSERT_NE(field, nullptr);
        // Selects the old name so that the typed text replaces it instead of being added to it.
        gui::key(*field, Qt::Key_A, Qt::ControlModifier);
        gui::type(*field, to);
        gui::key(*field, Qt::Key_Return);
        gui::settle();
    }
    static void drop(const std::vector<std::string>& files) {
        QMimeData data;
        QList<QUrl> urls;
        for (const std::string& path : files) urls << QUrl::fromLocalFile(QString::fromStdString(path));
        data.setUrls(urls);
        QWidget* const target = pane().clientWidget();
        // Qt announces a drag before it drops, so the target gets both events in that order.
        // sendEvent() returns only after delivery, which lets the mime data and the events live on
        // the stack.
        QDragEnterEvent enter({5, 40}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(target, &enter);
        QDropEvent event({5, 40}, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(target, &event);
        gui::settle();
    }
};

TEST_F(MaterialPaneTest, SelectsInBothViews) {
    fill();
    for (const bool thumbnails : {true, false}) {
        pane().showThumbnails(thumbnails);
        gui::settle();
        click("Brass");
        EXPECT_THAT(chosen(), ElementsAre("Brass"));
        gui::picture(pane(), thumbnails ? "materials as thumbnails" : "materials as list");
        const QImage shown = list().clientWidget()->grab().toImage();
        const CPoint ash = placeOf("Ash");
        // Looks 15 below the item's top, a point that must lie within the picture both as a
        // thumbnail and as a list row.
        EXPECT_EQ(shown.pixelColor(ash.x, ash.y + 5), QColor(60, 160, 60)) << "the picture of Ash";
        click("Dust", Qt::ControlModifier);
        EXPECT_THAT(chosen(), ElementsAre("Brass", "Dust"));
        click("Brass", Qt::ControlModifier);
        EXPECT_THAT(chosen(), ElementsAre("Dust"));
        // The plain click sets the anchor from which Shift extends: Ash is row 0 and Brass row 1,
        // which makes two.
        click("Ash");
        click("Brass", Qt::ShiftModifier);
        EXPECT_THAT(chosen(), SizeIs(2));
        click("Ash");
        EXPECT_THAT(chosen(), ElementsAre("Ash")) << "a click on the selection leaves one";
        gui::key(list(), Qt::Key_Home);
        EXPECT_THAT(chosen(), ElementsAre("Ash"));
    }

    choose({all().find("Stone", "Dust")}); // by a command
    gui::settle();
    EXPECT_EQ(list().GetNextItem(-1, LVNI_SELECTED), rowOf("Dust"));
    auto* const box = static_cast<QComboBox*>(pane().accessCategories().widget());
    box->setCurrentIndex(box->findText("Default"));
    // QComboBox emits activated() only for a choice by the user, not for setCurrentIndex(), so the
    // test has to emit it.
    Q_EMIT box->activated(box->currentIndex());
    EXPECT_EQ(controller().getCurrentCategory()->name(), "Default");
    EXPECT_EQ(list().GetItemCount(), all().find("Default")->numMaterials());
    EXPECT_THAT(chosen(), SizeIs(1));
    close();
    EXPECT_EQ(list().GetItemCount(), 0);
    EXPECT_EQ(pane().accessCategories().GetCount(), 0);
}

TEST_F(MaterialPaneTest, RenamesInPlace) {
    fill();
    // Clears what fill() may have set, so that the flag tells about the renaming alone.
    document()->SetModifiedFlag(FALSE);
    {
        const testkit::Messages messages;
        // Differs from the existing Brass only in case and must still count as taken.
        rename("Ash", "brass");
        EXPECT_THAT(messages.texts, ElementsAre("Material name already exists in the category"));
        EXPECT_FALSE(document()->IsModified());
    }
    rename("Ash", "Zinc");
    EXPECT_TRUE(document()->IsModified());
    EXPECT_EQ(rowOf("Zinc"), 3) << "it goes where its new name belongs";
    EXPECT_THAT(chosen(), ElementsAre("Zinc"));
    undo();
    EXPECT_EQ(rowOf("Ash"), 0);
    // A single undo empties the stack, so the refused name left no step behind.
    EXPECT_TRUE(undoStack().isEmpty());
}

// What is selected stays so, although its content is read again.
TEST_F(MaterialPaneTest, PrefabsFollowANewName) {
    fill();
    auto* const crate = document()->accessLevel()->addNew<KV_LevelEntityPrefab>(KV_TYPE_PREFAB, "Crate");
    crate->setPrefabType(platform::storedName(folder / "Crate.pre").c_str());
    crate->createPrefabContent();
    auto* const box = crate->accessPrefabContent()->addNew<KV_LevelEntityMesh>(KV_TYPE_MESH, "Box");
    addRoom(*box, {}, {1, 1, 1});
    box->m_polygons[0].setMaterial(all().find("Stone", "Ash"));
    crate->setEditable(false);
    document()->getPrefabState()->savePrefab(crate, crate->getPrefabType().c_str(), false, 0);
    document()->accessSelection()->add(crate);

    const testkit::Messages messages({platform::Answer::Ok});
    // Has to be set up before rename(), which would otherwise wait inside the modal window with
    // nobody to close it.
    gui::whenModal([](QWidget& welding) { QTest::keyClick(&welding, Qt::Key_Escape); });
    rename("Ash", "Zinc");
    EXPECT_TRUE(crate->selected());
    EXPECT_EQ(shownCount(), document()->accessSelection()->getCount());
}

TEST_F(MaterialPaneTest, MakesMaterialsOfDroppedFiles) {
    fill();
    const std::string before = levelBytes();
    const CString one = paint("one.tga", {1, 2, 3}), two = paint("two.tga", {3, 2, 1});
    KV_OutputWindowController& output = KV_OutputWindowController::instance();
    output.clear();
    // Two readable pictures, one path without a file and one type that is not supported. The good
    // ones must arrive despite the others: 4 + 2 makes the 6 names below, in one undo step.
    drop({one.GetString(), two.GetString(), pictures / "missing.tga", folder.write("wall.png", "PNG")});
    output.copyToClipboard(true);
    const QString rows = QApplication::clipboard()->text();
    EXPECT_TRUE(rows.contains("missing.tga not found")) << qPrintable(rows);
    EXPECT_TRUE(rows.contains("TGA, BMP, PCX, JPEG and DDS")) << qPrintable(rows);
    EXPECT_EQ(names("Stone").size(), 6u);
    EXPECT_THAT(chosen(), SizeIs(2));
    EXPECT_EQ(undoStack().getStepCount(), 1);
    undo();
    EXPECT_TRUE(levelBytes() == before);

    add("Metal", "Rust", one);
    const std::string other = folder / "other.lv2";
    ASSERT_TRUE(document()->OnSaveDocument(other.c_str()));
    // Goes back to the level without Metal, so that the category can only come from the dropped
    // file.
    open(file);
    ASSERT_FALSE(all().listExists("Metal"));
    const testkit::Messages messages;
    drop({other, folder.write("damaged.lv2", "no level")});
    EXPECT_THAT(messages.texts, SizeIs(1));
    EXPECT_TRUE(document()->IsModified());
    EXPECT_THAT(names("Metal"), ElementsAre("Rust"));
    EXPECT_FALSE(all().find("Metal", "Rust")->getTexture()->isPlaceholder());
    undo();
    EXPECT_FALSE(all().listExists("Metal"));

    fill();
    const std::string whole = testkit::readFile(other);
    // Cuts the saved level just before the first "Rust", so it starts out valid and breaks off
    // midway. Nothing of it may remain. The message count is 2 because the same recorder already
    // holds the one for damaged.lv2.
    drop({folder.write("torn.lv2", whole.substr(0, whole.find("Rust")))});
    EXPECT_THAT(messages.texts, SizeIs(2));
    EXPECT_FALSE(all().listExists("Metal"));
    CString shown;
    pane().accessCategories().GetLBText(pane().accessCategories().GetCurSel(), shown);
    EXPECT_EQ(shown, controller().getCurrentCategory()->name());
}

TEST_F(MaterialPaneTest, ScrollsThroughThousandsOfMaterials) {
    const CString file = paint("one.tga", {100, 150, 200});
    constexpr int count = 5000;
    // Starting at 10000 gives every name five digits, so sorting by text equals sorting by number.
    // All share one picture file, and the pane is notified once, after the loop.
    for (int i = 0; i != count; ++i) add("Stone", std::to_string(10000 + i).c_str(), file);
    controller().setCurrentCategory(all().find("Stone"));
    pane().showThumbnails(true);
    document()->notifyDocObservers(nullptr);
    gui::settle();
    ASSERT_EQ(list().GetItemCount(), count);

    // The clock starts where the lambda is made, so adding the materials is not counted.
    // std::clock() measures processor time, not time spent waiting.
    const auto milliseconds = [start = std::clock()] {
        return double(std::clock() - start) * 1000 / CLOCKS_PER_SEC;
    };
    constexpr int steps = 50;
    for (int i = 0; i != steps; ++i) {
        list().Scroll({0, 300});
        // Grabbing forces the list to paint at each step; otherwise several scrolls could merge
        // into one repaint.
        list().clientWidget()->grab();
    }
    std::printf("a step of scrolling takes %.1f ms\n", milliseconds() / steps);
    // Index -1 addresses all items at once.
    list().SetItemState(-1, LVIS_SELECTED, LVIS_SELECTED);
    EXPECT_THAT(chosen(), SizeIs(count));
    click("12345");
    EXPECT_THAT(chosen(), ElementsAre("12345"));
    EXPECT_LT(milliseconds(), 5000);
}

} // namespace
