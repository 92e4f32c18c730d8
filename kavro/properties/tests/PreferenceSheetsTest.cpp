/*
 * Checks the sheets for document and system preferences: what is typed has to be stored, and what
 * is left alone has to stay exactly as it was. Both sheets are handed the preferences they edit
 * before the viewer shows them, and apply() writes into that same object. Some changes must also
 * be seen outside the sheet, in the picture of the view or in the shared database, which is loaded
 * anew when its folder or its scripts change. Tests that use the application's own preferences put
 * them back at the end.
 */
#include "SheetTest.h"
#include "kavro/properties/DocPreferencesDlg.h"
#include "kavro/properties/SystemPreferencesDlg.h"
#include "scenedoc/document/DocumentPreferences.h"
#include "scenedoc/document/SharedDB.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <QScreen>
#include <filesystem>

namespace {

class DocPreferencesTest : public SheetTest {
protected:
    DocPreferencesTest() {
        preferences.setPreferences(document()->accessPreferences());
        viewer.show(preferences, false);
        gui::settle();
    }
    ~DocPreferencesTest() override { viewer.close(); } // before its sheet goes
    KV_DocPreferencesDlg preferences;
};

TEST_F(DocPreferencesTest, KeepsWhatItCannotReadAndTakesTheRest) {
    enum { AngleSnap = 207, GridScale = 209, UVScale, StopAtEnergy = 218 };
    // Refers to the stored preferences themselves, so the checks below see what apply() has
    // written without asking again.
    const KV_DocumentPreferences& stored = *document()->getPreferences();
    gui::picture(viewer.accessDialog(), "document preferences");
    const std::string before = levelBytes();
    EXPECT_TRUE(viewer.apply());
    EXPECT_TRUE(levelBytes() == before);

    const CString angles = stored.getAngleSnapStepsText();
    // A blank between 2 and 5 is no separator, so this one field is refused. The grid steps beside
    // it show what is allowed: a decimal comma and blanks around the numbers give 0.5, 1 and 2.
    type(AngleSnap, "1;2 5");
    type(GridScale, "0,5; 1; 2 ");
    type(UVScale, "64");
    type(StopAtEnergy, "0.1"); // the lowest that is allowed
    const testkit::Messages messages;
    // Unlike the sheets for materials and entities, this one stores the valid fields even though
    // it reports an error for another.
    EXPECT_FALSE(viewer.apply());
    EXPECT_EQ(messages.texts, std::vector<std::string>{"Following error(s) occurred in saving values\n"
                                                       "- Not valid angle snap values\n"
                                                       "Write rising numbers with \";\" between them, "
                                                       "one of which is 1."});
    EXPECT_EQ(stored.getAngleSnapStepsText(), angles);
    EXPECT_EQ(stored.getGridScaleSteps(), (std::vector{0.5, 1.0, 2.0}));
    EXPECT_EQ(stored.getDefaultUVScale(), 64u);
    EXPECT_EQ(stored.getBNCStopAtEnergy(), 0.1f);
    viewer.show(preferences, false);
    EXPECT_EQ(text(StopAtEnergy), "0.10");
    EXPECT_TRUE(document()->IsModified());
}

// All sheets do, since their window does it.
TEST_F(DocPreferencesTest, TheViewShowsWhatHasBeenApplied) {
    constexpr int fieldOfView = 202;
    const QImage before = picture();
    type(fieldOfView, "30");
    // Lets the painting caused by typing finish before the counting starts, so that the pictures
    // counted belong to the apply.
    gui::settle();
    Pictures pictures(view());
    EXPECT_TRUE(viewer.apply());
    gui::settle();
    EXPECT_GT(pictures.shown, 0);
    EXPECT_NE(picture(), before);
}

TEST_F(SheetTest, SystemPreferencesKeepWhatIsNotEdited) {
    enum { EdgeThickness = 303, LevelFolder = 306, FontScale = 311 };
    KV_SystemPreferences edited;
    edited.levelDir.current = "last\\used";
    const KV_SystemPreferences before = edited;
    KV_SystemPreferencesDlg preferences;
    preferences.setPreferences(&edited);
    // Plants a stored position far to the right of an ordinary screen; the window must come up on
    // one that exists.
    AfxGetApp()->WriteProfileInt("Local preferences\\Property Views\\System", "Xpos", 5000);
    viewer.show(preferences, false);
    gui::settle();
    const QWidget& window = *viewer.accessDialog().widget();
    EXPECT_TRUE(window.screen()->geometry().contains(window.pos())) << "though it was on one that is gone";
    gui::picture(viewer.accessDialog(), "system preferences");
    EXPECT_EQ(text(EdgeThickness), "0.00010") << "and not as a float has it";
    EXPECT_TRUE(viewer.apply());
    EXPECT_TRUE(edited == before);
    type(FontScale, "0.1");
    type(LevelFolder, "levels");
    EXPECT_TRUE(viewer.apply());
    EXPECT_EQ(edited.fontScale, 0.1);
    // The field shows this value rounded to five decimals. As it was not edited, it must not be
    // read back from that text.
    EXPECT_EQ(edited.edgeThickness, before.edgeThickness);
    EXPECT_EQ(edited.levelDir.current, "levels");

    // Where the window stands is no edit.
    viewer.accessDialog().MoveWindow(40, 60, 520, 400);
    viewer.cancel();
    viewer.show(preferences, false);
    gui::settle();
    CRect place;
    viewer.accessDialog().GetWindowRect(place);
    // The window was given a width and a height, the rectangle holds edges: 40 + 520 is 560 and 60
    // + 400 is 460. Cancel drops edits but keeps the place.
    EXPECT_TRUE(place == CRect(40, 60, 560, 460)) << place.left << " " << place.top;
    viewer.close();
}

TEST_F(SheetTest, AnotherGameDatabaseIsThereAtOnce) {
    enum { DatabaseFolder = 307 };
    const testkit::TemporaryFolder folder;
    std::filesystem::copy(testkit::source("samples/shareddb"), folder / "db");
    folder.write("db/LevelItem.txt", "[LevelItem] name = \"Medkit\";");
    // Writes one surface for each material category, told not to draw its polygons, so that a
    // change of database can be seen in the picture.
    std::string surfaces;
    for (const KV_MaterialsCategory& category : document()->getMaterials()->categories())
        surfaces += "[SurfaceMaterial] name = \"" + std::string(category.name()) + "\"; drawPolygons = no;\n";
    folder.write("db/SurfaceMaterial.txt", surfaces);
    gui::key(view(), Qt::Key_7, Qt::KeypadModifier); // hides what is not drawn
    const QImage drawn = picture();
    // These are the preferences in use, not a copy, hence the copy kept for putting them back.
    KV_SystemPreferences& used = MFC_KavroApp::accessPreferences();
    const KV_SystemPreferences before = used;
    KV_SystemPreferencesDlg preferences;
    preferences.setPreferences(&used);
    viewer.show(preferences, false);
    // Goes to the new database and back again. Only in the first round may the Medkit exist and
    // the picture differ.
    for (const CString& chosen : {CString((folder / "db").c_str()), before.sharedDBPath.current}) {
        type(DatabaseFolder, chosen);
        EXPECT_TRUE(viewer.apply());
        EXPECT_EQ(KV_SharedDB::instance()->levelItems.count("Medkit"), chosen != before.sharedDBPath.current);
        EXPECT_EQ(picture() != drawn, chosen != before.sharedDBPath.current);
    }

    // Somebody may change it while it is open.
    type(DatabaseFolder, (folder / "db").c_str());
    EXPECT_TRUE(viewer.apply());
    // The source path is joined from two parts: "samples/shared" and "db/LevelItem.txt" make
    // "samples/shareddb/LevelItem.txt". The folder thus gets the original scripts back while it is
    // in use.
    for (const char* const script : {"db/LevelItem.txt", "db/SurfaceMaterial.txt"})
        folder.write(script, testkit::readFile(testkit::source("samples/shared" + std::string(script))));
    // Nothing is applied here; opening a sheet is enough for the changed scripts to be read.
    open({entity("::Store")});
    EXPECT_EQ(KV_SharedDB::instance()->levelItems.count("Medkit"), 0u);
    EXPECT_EQ(picture(), drawn);
    viewer.show(preferences, false);
    type(DatabaseFolder, before.sharedDBPath.current);
    EXPECT_TRUE(viewer.apply());
    gui::key(view(), Qt::Key_7, Qt::KeypadModifier);
    const testkit::Messages messages;
    // The folder above the database holds no database itself, so it is refused and the setting in
    // use stays.
    type(DatabaseFolder, folder.path().c_str());
    EXPECT_FALSE(viewer.apply()) << "there is none";
    EXPECT_EQ(used.sharedDBPath.setting, before.sharedDBPath.setting);
    used = before;
    viewer.close();
}

} // namespace
