/*
 * Runs a program that draws frames into a window through a Direct3D device. Creation makes the
 * session, the window and the device in that order, each needing the one before, and then calls
 * the hooks of the derived class. The loop takes turns between Qt's events and a frame until
 * something calls close(). Creation and each frame run inside attempt(), which turns an exception
 * into a message and the end of the loop. A lost device is noted at the end of one frame and
 * brought back at the start of a later one.
 */
#include "render/d3dapplication/D3DApplication.h"

#include "bedrock/System.h"
#include "platform/services/MessageBox.h"
#include "platform/windows/DC.h"
#include "platform/windows/Session.h"
#include "platform/windows/Wnd.h"
#include "render/dxshim/Direct3D.h"
#include "render/frameview/FrameView.h"

#include <QCoreApplication>
#include <QWidget>
#include <chrono>
#include <cstdlib>
#include <optional>
#include <thread>
#include <utility>

using namespace std::chrono_literals;

// Qt ends a program that finds no display, unless it has been told that it may do without.
static void allowForNoDisplay() {
    ::setenv("QT_QPA_PLATFORM", std::getenv("DISPLAY") ? "xcb;offscreen" : "offscreen", 0);
}

// Owns the Qt side of the program. It is made first and, as the first of the three pointers in the
// class, destroyed last, after the device and the window.
struct CD3DApplication::Session {
    Session(int& argc, char** argv) {
        if (QCoreApplication::instance()) return; // a test's
        // Setting an empty hook is the way to get hold of the present one. It is put back once the
        // session has been made.
        const platform::MessageBoxHook hook = platform::setMessageBoxHook({});
        // Has to come before the session, since Qt reads the variable when its application object
        // is made. A platform that is already set stays as it is.
        allowForNoDisplay();
        m_session.emplace(argc, argv);
        platform::setMessageBoxHook(hook); // instead of boxes
    }

private:
    std::optional<WindowSession> m_session;
};

class CD3DApplication::Window : public CWnd {
public:
    explicit Window(CD3DApplication& application) : m_application(application) {}

    BOOL create() {
        if (!CreateEx(0, nullptr, m_application.m_title.c_str(), WS_OVERLAPPEDWINDOW,
                      {CW_USEDEFAULT, CW_USEDEFAULT, 0, 0}, nullptr, 0))
            return FALSE;
        // Made after the window it belongs to. Messages that arrive during CreateEx find it empty,
        // which is why WindowProc asks for it.
        m_frames.emplace(this);
        ShowWindow(SW_SHOWNOACTIVATE);
        m_frames->waitUntilShown(); // or nobody sees what is painted while the program starts
        return TRUE;
    }

protected:
    // create() passes a size of 0 by 0, and the real one is filled in here.
    BOOL PreCreateWindow(CREATESTRUCT& create) override {
        create.cx = m_application.m_width;
        create.cy = m_application.m_height;
        return TRUE;
    }

    // The application sees each message first but cannot stop it. Painting shows the latest
    // picture, or is left to CWnd while there is none. WM_CLOSE destroys nothing: it ends the
    // loop, so the window and the device outlive the current frame and the release of the
    // resources.
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
        m_application.handleWindowMessage(*this, message, wParam, lParam);
        if (message == WM_PAINT && m_frames && !m_frames->getPicture().isNull()) {
            CPaintDC dc(this);
            m_frames->takeNew();
            m_frames->paint(dc, dc.GetWindowExt());
            return 0;
        }
        if (message == WM_CLOSE) {
            m_application.close();
            return 0;
        }
        return CWnd::WindowProc(message, wParam, lParam);
    }

private:
    CD3DApplication& m_application;
    std::optional<FrameView> m_frames;
};

CD3DApplication::CD3DApplication(const char* title, int width, int height)
    : m_title(title), m_width(width), m_height(height) {}

// Defined here because the header knows Session, Window and Direct3D by name only, and the
// pointers need the whole types to delete them.
CD3DApplication::~CD3DApplication() = default;

void CD3DApplication::handleWindowMessage(CWnd&, UINT, WPARAM, LPARAM) {}

D::Device& CD3DApplication::device() const { return *D::Device::getInstance(); }

// Valid once createApplication has made the window.
CWnd& CD3DApplication::window() const { return *m_window; }

bool CD3DApplication::isActive() const { return CWnd::GetActiveWindow() == m_window.get(); }

// What a step throws is the error of the run.
template <class Step> bool CD3DApplication::attempt(Step&& step) {
    // R_Exception is thrown as a pointer and the standard ones as objects, so each needs a catch
    // of its own. Other types pass through.
    try {
        step();
        return true;
    } catch (const R_Exception* error) {
        displayError(error->getErrorMessage());
    } catch (const std::exception& error) {
        displayError(error.what());
    }
    return false;
}

void CD3DApplication::displayError(const char* text) {
    // Closes even when the message is left out, so a second error ends the loop too.
    close();
    if (std::exchange(m_hasFailed, true)) return;
    Sys->verbose("%s\n", text);
    platform::messageBox({text, m_title, platform::Buttons::Ok, platform::Icon::Error});
}

bool CD3DApplication::createApplication(int& argc, char** argv) {
    return attempt([&] {
        m_session = std::make_unique<Session>(argc, argv);
        m_window = std::make_unique<Window>(*this);
        if (!m_window->create()) R_throw<D::Exception_Direct3DInitFailed>("there is no window");
        m_direct3D = std::make_unique<D::Direct3D>();
        m_direct3D->createDevice(m_window->GetSafeHwnd(), m_width, m_height, D::Direct3D::Windowed);
        checkDevice(*m_direct3D->getD3D());
        initApplication();
        createDeviceResources();
        restoreDeviceResources();
    });
}

int CD3DApplication::runLoop() {
    // Starts the clock here, so that the first frame is not charged with the time that loading
    // took.
    m_lastFrame = Sys->getAppAge();
    while (!m_isClosing) {
        QCoreApplication::processEvents();
        // The events may have closed the window just now, and then no further frame is drawn.
        if (!m_isClosing) attempt([this] { frame(); });
    }
    // Comes after an error as well, when a frame may have stopped halfway.
    releaseDeviceResources();
    destroyDeviceResources();
    return m_hasFailed ? 1 : 0;
}

void CD3DApplication::frame() {
    // Resources go before the reset, as Direct3D 9 refuses it while some of them exist. If it
    // fails, the frame ends after 50 ms and the next one tries again, releasing once more.
    if (m_isLost) {
        releaseDeviceResources();
        if (!device().reset()) return std::this_thread::sleep_for(50ms);
        restoreDeviceResources();
        m_isLost = false;
    }
    const double now = Sys->getAppAge();
    // With the last frame at 10.0 and now at 10.5, the program advances by 0.5 seconds. Time spent
    // on a lost device is part of the difference.
    advanceFrame(float(now - std::exchange(m_lastFrame, now)));
    drawFrame();
    try {
        device().swapScreen();
    } catch (const D::Exception_DeviceLost*) {
        // Just noted here; the next frame does the reset.
        m_isLost = true;
    }
}
