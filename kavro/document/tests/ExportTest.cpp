#include "kavro/document/ExportCommand.h"
#include "kavro/framework/tests/Editor.h"
#include "platform/services/Files.h"
#include "scenedoc/entities/KavroLevel.h"

#include <gmock/gmock.h>

#include <QDialog>
#include <QLineEdit>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

// Stands in for the library that writes the files.
struct Exporter {
    static inline std::vector<std::string> arguments;
    static inline void (*say)(const char*);
    static inline bool (*isAborted)();
    static inline int result;

    static int exportLevel(KV_Document* document, int count, const char* const* texts, const char*) {
        EXPECT_EQ(document, MFC_KavroDoc::getActiveLevelDocument());
        arguments.assign(texts, texts + count);
        say("Calculating AI network...");
        EXPECT_FALSE(isAborted());
        return result;
    }
    static constexpr KV_Exporter functions = {exportLevel, [](auto* callback) { say = callback; },
                                              [](auto* callback) { isAborted = callback; }};
};

class ExportTest : public EditorTest {
protected:
    ExportTest() {
        KV_ExportLDBCommand::exporter = &Exporter::functions;
        Exporter::arguments.clear();
        Exporter::result = 0;
    }
    ~ExportTest() override { KV_ExportLDBCommand::exporter = nullptr; }

    static KV_CommandResult run(KV_ExportLDBCommand& command, const std::string& name) {
        EXPECT_TRUE(command.canExecute()) << command.getShortHelp().GetString();
        gui::whenModal([name](QWidget& widget) {
            auto* const field = widget.findChild<QLineEdit*>("fileNameEdit");
            if (name.empty()) return dynamic_cast<QDialog&>(widget).reject();
            field->setText(QString::fromStdString(name));
            QTest::keyClick(field, Qt::Key_Return);
        });
        return command.execute(nullptr);
    }
};

TEST_F(ExportTest, HandsTheLevelToTheExporter) {
    document()->accessPreferences()->setExportParamValues("-x -P 5 -c");
    const std::string current = platform::currentFolder();
    KV_ExportLevelAsLDBCommand level;
    EXPECT_EQ(run(level, folder / "level"), KV_DONE);
    EXPECT_THAT(Exporter::arguments, ElementsAre(EndsWith("level.ldb"), "-v", "-x", "5"));
    EXPECT_EQ(platform::currentFolder(), current);
    EXPECT_TRUE(document()->getRenderingContext()->isEnabled());
    EXPECT_FALSE(document()->IsModified());

    KV_ExportSelectionGPCriticalCommand selection;
    document()->accessSelection()->clear();
    EXPECT_FALSE(selection.canExecute());
    EXPECT_EQ(selection.getShortHelp(), "Can't export an empty selection!");
    document()->accessSelection()->addSubTrees(true, document()->accessLevel()->hasChildNamed("Hall"));
    Exporter::result = 0x1f;
    KV_OutputWindowController::instance().clear();
    EXPECT_EQ(run(selection, folder / "part.ldb"), KV_DONE);
    EXPECT_THAT(Exporter::arguments, ElementsAre(EndsWith("part.ldb"), "-v", "-p", "-c", "-x", "5"));

    Exporter::arguments.clear();
    EXPECT_EQ(run(level, ""), KV_NOT_EXECUTED);
    EXPECT_THAT(Exporter::arguments, ElementsAre());
}

TEST_F(ExportTest, SaysWhyALevelCannotGo) {
    document()->accessLevel()->addNew(KV_TYPE_WAYPOINT, "lost");
    KV_ExportLevelAsLDBCommand level;
    const testkit::Messages messages;
    EXPECT_EQ(level.execute(nullptr), KV_NOT_EXECUTED);
    EXPECT_THAT(messages.texts,
                ElementsAre(HasSubstr("There are 1 top level entities that are not grouped")));
}

} // namespace
