#pragma once

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/SceneView.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/windows/tests/Modal.h"
#include "testkit/Messages.h"
#include "testkit/Source.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <QLabel>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

// The whole editor for tests, as a new user finds it: the sample level is open. It is started once for a test
// program, since commands and modes live as long as that; each test gets a level of its own, on the disk.
class EditorTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        if (MFC_KavroApp::getInstance()) return;
        static MFC_KavroApp app;
        const testkit::Messages messages;
        ASSERT_TRUE(app.InitInstance());
        ASSERT_EQ(messages.texts, std::vector<std::string>());
        atSessionEnd([] {
            const testkit::Messages ignored;
            app.ExitInstance();
        });
        KV_DirectoryPreference& database = app.accessPreferences().sharedDBPath;
        database.set(CString(database.current)); // that of the sample serves all levels here
        gui::show(*app.m_pMainWnd);
    }

    EditorTest() {
        file = folder / "level.lv2";
        std::filesystem::copy_file(testkit::source("samples/tworooms.lv2"), file);
        open(file);
    }
    ~EditorTest() override {
        if (document()) close();
    }

    void open(const std::string& path) {
        if (document()) close();
        frame().widget()->activateWindow(); // no desktop does it here after a dialog
        MFC_KavroApp::getInstance()->OpenDocumentFile(path.c_str());
        gui::settle();
    }
    void close() {
        document()->SetModifiedFlag(FALSE);
        document()->OnCloseDocument();
        gui::settle();
    }

    static MFC_KavroDoc* document() { return MFC_KavroDoc::getActive(); }
    static MFC_MainFrame& frame() { return *MFC_MainFrame::getInstance(); }
    static MFC_SceneView& view() {
        POSITION position = document()->GetFirstViewPosition();
        return dynamic_cast<MFC_SceneView&>(*document()->GetNextView(position));
    }
    static KV_ModeMgr& modes() { return KV_ModeMgr::instance(); }
    static const std::string& modeName() { return modes().getCurrentMode()->getName(); }
    static std::string statusText() {
        gui::settle();
        return std::string(
            dynamic_cast<CStatusBar&>(*frame().GetControlBar(AFX_IDW_STATUS_BAR)).GetPaneText(0));
    }

    static std::vector<CWnd*> openSheets() { // of properties
        constexpr int apply = 3;
        std::vector<CWnd*> sheets;
        for (QWidget* const widget : QApplication::topLevelWidgets())
            if (CWnd* const window = CWnd::fromWidget(widget);
                window && widget->isVisible() && window->GetDlgItem(apply))
                sheets.push_back(window);
        return sheets;
    }
    static CWnd* openSheet() { // null without one
        const std::vector<CWnd*> sheets = openSheets();
        return sheets.empty() ? nullptr : sheets.front();
    }

    static int shownCount() { // of what is selected, in the state bar
        for (const QLabel* const label : frame().widget()->findChildren<QLabel*>())
            if (const QString text = label->text(); text.contains("Sel: "))
                return text.section("Sel: ", 1).section(' ', 0, 0).toInt();
        return -1;
    }

    // Clicks an entry of the next context menu. Call it right before the mouse opens that.
    static void whenMenu(const char* entry) {
        QTimer::singleShot(0, [entry] {
            auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            if (!menu) return whenMenu(entry);
            if (const char* folder = std::getenv("GUI_PICTURES"))
                menu->grab().save(QString(folder) + "/menu with " + entry + ".png");
            for (QAction* action : menu->actions())
                if (action->text().section('\t', 0, 0) == entry && action->isEnabled())
                    return QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
            ADD_FAILURE() << "cannot choose " << entry;
            menu->close();
        });
    }

    // Where the view shows a place in the world.
    static CPoint placeOf(const M_Vector3d& point) {
        KV_RenderingContext& context = *document()->getRenderingContext();
        const M_Vector2 at = context.getCamera()->getViewportCoordinate(M_Vector3(point));
        return {static_cast<int>(at.x * static_cast<float>(context.getArea().cx)),
                static_cast<int>(at.y * static_cast<float>(context.getArea().cy))};
    }

    // The next frame, as the view shows it.
    static QImage picture(const std::string& name = {}) {
        view().InvalidateRect(nullptr, FALSE);
        gui::settle();
        return gui::picture(view(), name);
    }

    testkit::TemporaryFolder folder;
    std::string file;
};
