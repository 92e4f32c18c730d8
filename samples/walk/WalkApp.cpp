/*
 * Opens a window onto a level and turns time, keys and mouse into calls of Walk. InitInstance()
 * sorts what the command line names, loads it, and shows the window only when the level is there.
 * From then on a timer drives the frames: each hands the time since the last one and the keys
 * being held to the walk, then draws it. What happens once per key press comes by messages
 * instead, and the mouse turns the walk's eye directly. The saved game is only in memory and goes
 * with the window.
 */
#include "WalkApp.h"

#include "Export.h"
#include "Walk.h"
#include "bedrock/Exception.h"
#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/Keys.h"
#include "platform/windows/MessageMap.h"
#include "render/frameview/FrameView.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <string>
#include <vector>

namespace {

using Clock = std::chrono::steady_clock;

// Messages arrive as soon as the window is being created, before open() has made the walk.
// Handlers that can run so early have to test m_walk.
class WalkWindow : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    BOOL open(const std::string& level, const std::string& database) {
        // A screen 1080 high gives 768, and a width of 1024; one 800 high gives 720 and 960.
        const int height = std::min(768, GetSystemMetrics(SM_CYSCREEN) * 9 / 10); // its frame needs room, too
        if (!CreateEx(
                0, nullptr,
                "Walk: W A S D, a dragged mouse looks, Space jumps, E uses, F flies, F5 saves, F9 loads, "
                "F11 fills the screen",
                WS_OVERLAPPEDWINDOW, CRect(0, 0, height * 4 / 3, height), nullptr, 0))
            return FALSE;
        deleteWithWindow();
        CenterWindow();
        m_frames = std::make_unique<FrameView>(this);
        m_pictureSize = area();
        m_walk = std::make_unique<Walk>(exportLevel(level, database), database, GetSafeHwnd(),
                                        m_pictureSize.cx, m_pictureSize.cy);
        // So that there is a picture before the first tick.
        m_walk->draw();
        constexpr UINT_PTR frames = 1;
        constexpr UINT milliseconds = 15;
        // Without the timer nothing would move, so its failure is one of open(). Ticks can come
        // later than asked for, which is why passFrame() measures the time itself.
        return SetTimer(frames, milliseconds) != 0;
    }

    std::string show(const std::vector<std::string>& files) { return m_walk->show(files); }

private:
    CSize area() const { // the picture's
        CRect client;
        GetClientRect(&client);
        return client.Size();
    }

    void OnPaint() {
        if (!m_walk) return;
        m_frames->takeNew();
        m_frames->paint(area());
    }

    void OnSize(UINT, int, int) {
        // Each change of size starts the wait in fitPicture() again.
        m_sized = Clock::now();
        Invalidate(FALSE);
    }
    // While the window is being resized its picture is stretched: the device needs a moment for a new size.
    void fitPicture(Clock::time_point now) {
        // The size must have rested for 250 milliseconds. A minimized window has no area to draw
        // on, so the picture keeps its old size.
        const CSize size = area();
        if (size == m_pictureSize || IsIconic() || now - m_sized < std::chrono::milliseconds(250)) return;
        m_pictureSize = size;
        m_walk->resize(size.cx, size.cy, m_fillsScreen);
    }

    void OnTimer(UINT_PTR timer) {
        try {
            passFrame();
        } catch (...) {
            KillTimer(timer); // each frame would tell the same error
            throw;
        }
    }
    void passFrame() {
        const Clock::time_point now = Clock::now();
        fitPicture(now);
        // After a pause it goes on where it was.
        const float passed = std::min(std::chrono::duration<float>(now - m_last).count(), 0.1f);
        // Also set while minimized, so that this time is not made up for later. As a frame counts
        // 0.1 seconds at most, a pause of 5 seconds moves the walk by 0.1.
        m_last = now;
        if (IsIconic()) return; // nobody sees it
        // A negative state means that the key is down now. Opposite keys held together cancel out:
        // 1 - 1 = 0.
        const auto held = [](int key, int other) {
            return GetAsyncKeyState(key) < 0 || GetAsyncKeyState(other) < 0 ? 1.0f : 0.0f;
        };
        // E and Q matter only in flight, since Walk ignores the upward part on foot. E also uses
        // things, by OnKeyDown().
        m_walk->pass(passed,
                     {held('D', VK_RIGHT) - held('A', VK_LEFT), held('E', VK_PRIOR) - held('Q', VK_NEXT),
                      held('W', VK_UP) - held('S', VK_DOWN)});
        m_walk->draw();
    }

    void OnKeyDown(UINT key, UINT, UINT flags) {
        // Windows repeats the message while a key is held. Without this test a held F would switch
        // between flying and walking all the time.
        if (!m_walk || (flags & KF_REPEAT)) return;
        if (key == VK_SPACE) m_walk->jump();
        if (key == 'E') m_walk->use();
        if (key == 'F') m_walk->fly();
        if (key == VK_F5) {
            // Starts an empty file, so that a new saved game replaces the last one.
            m_saved.construct(8192);
            m_walk->save(m_saved);
        }
        // No size means that nothing was saved yet. Going back to the beginning lets the same game
        // be loaded again and again.
        if (key == VK_F9 && m_saved.getSize()) {
            m_saved.toRead();
            m_walk->load(m_saved);
        }
        if (key == VK_F11) {
            m_fillsScreen = !m_fillsScreen;
            // The picture keeps its size when it changes to the full screen or back.
            m_walk->resize(m_pictureSize.cx, m_pictureSize.cy, m_fillsScreen);
        }
    }

    void OnLButtonDown(UINT, CPoint point) {
        // With the capture the drag goes on outside the window, and OnMouseMove() needs no flag of
        // its own to know of it.
        SetCapture();
        m_held = point;
    }
    void OnLButtonUp(UINT, CPoint) { ReleaseCapture(); }
    void OnMouseMove(UINT, CPoint point) {
        if (GetCapture() != this) return;
        // 250 pixels turn by 1 radian. The limit of 1.5 is just short of straight up or down,
        // which is at 1.57. Yaw needs no limit, as movePlayer() takes whole turns out of it.
        constexpr float perPixel = 0.004f, steepest = 1.5f;
        Walk::Eye& eye = m_walk->eye;
        eye.pitch = std::clamp(eye.pitch + float(point.y - m_held.y) * perPixel, -steepest, steepest);
        eye.yaw += float(point.x - m_held.x) * perPixel;
        m_held = point;
    }

    // The window still exists here, but no longer when the members are destroyed.
    void OnDestroy() {
        m_walk.reset(); // it draws for this window
        m_frames.reset();
        CWnd::OnDestroy();
    }

    std::unique_ptr<FrameView> m_frames;
    std::unique_ptr<Walk> m_walk;
    R_MemoryFile m_saved; // what F5 saved last
    Clock::time_point m_last = Clock::now(), m_sized;
    CSize m_pictureSize;
    CPoint m_held;
    bool m_fillsScreen = false;
};

// A handler is called only if it is listed here.
BEGIN_MESSAGE_MAP(WalkWindow, CWnd)
ON_WM_PAINT()
ON_WM_SIZE()
ON_WM_TIMER()
ON_WM_KEYDOWN()
ON_WM_LBUTTONDOWN()
ON_WM_LBUTTONUP()
ON_WM_MOUSEMOVE()
ON_WM_DESTROY()
END_MESSAGE_MAP()

// What the command line names, from where the user stands.
struct Files : CCommandLineInfo {
    void ParseParam(const char* text, BOOL isFlag, BOOL) override {
        // Options are passed over, and the base class gets to see nothing. Of several levels or
        // folders the last one counts, while effects and models add up.
        if (isFlag) return;
        R_String path;
        R_File::relativeToAbsolutePath(path, text);
        const std::string name = path.c_str();
        const auto is = [&](const char* kind) { return platform::matchesWildcard(kind, name); };
        if (R_File::isDirectory(name.c_str()))
            database = name;
        else if (is("*.pse") || is("*.rps") || is("*.qm2") || is("*.qm"))
            shown.push_back(name);
        else
            level = name;
    }
    std::string level, database;
    std::vector<std::string> shown; // in the level
};

} // namespace

BOOL WalkApp::InitInstance() {
    R_File::setArchiveHandling(0);
    // Before the command line is read, because relative names are completed from the current
    // folder.
    R_File::changeDirectory(R_File::getStartupDirectory());
    Files files;
    ParseCommandLine(files);
    const std::string samples = platform::programFolder() + "/samples/";
    // The fire is shown only if neither a level nor anything to show was named. An effect named
    // alone appears in the sample level.
    if (files.level.empty()) {
        files.level = samples + "tworooms.lv2";
        if (files.shown.empty()) files.shown = {samples + "effects/fire.pse"};
    }
    if (files.database.empty()) files.database = samples + "shareddb";

    // Not deleted here, as the window goes by deleteWithWindow(). MFC ends the program when its
    // main window is closed.
    auto* const window = new WalkWindow;
    m_pMainWnd = window;
    std::string errors;
    try {
        if (!window->open(files.level, files.database)) return FALSE;
        // A file that cannot be shown only makes a warning, whereas without a level the program
        // ends.
        errors = window->show(files.shown);
    } catch (R_Exception* error) {
        const std::string text = platform::shownName(files.level) + " cannot be shown.\n\n" +
                                 error->getErrorMessage() +
                                 "\n\nGame database: " + platform::shownName(files.database);
        AfxMessageBox(text.c_str(), MB_ICONERROR);
        return FALSE;
    }
    // It was created hidden. Shown first, it stands behind the warning.
    window->ShowWindow(SW_SHOW);
    if (!errors.empty()) AfxMessageBox(errors.c_str(), MB_ICONWARNING);
    return TRUE;
}
