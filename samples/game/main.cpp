/*
 * Shows a level in a window, seen by a camera that turns on the spot. GameApp opens the
 * GameWindow, which creates its FrameView and then the Game, whose constructor loads level.ldb and
 * puts the rooms into a scene. From then on a timer calls Game::pass to draw the next picture, and
 * OnPaint brings new pictures into the window through the FrameView.
 */
#include "bedrock/MemoryFile.h"
#include "outside/commonstore/SharedDB.h"
#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/App.h"
#include "platform/windows/MessageMap.h"
#include "render/frameview/FrameView.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/zonert/Level.h"
#include "runtime/zonert/LevelObjects.h"
#include "runtime/zonert/LevelRoom.h"

#include <memory>

constexpr CSize PictureSize(1280, 720);

// Looks round in a level, from where its player begins.
class Game {
public:
    // The members have already looked for a driver when this body runs, so a null m_driver means
    // that none was found. The level must be constructed before its rooms can join the scene.
    // Without a jump point the camera stays at its default position; with three, index 2 is taken,
    // and the camera stands 1.6 above it.
    explicit Game(HWND window) {
        if (!m_driver) R_throw<P_DriverException_Failed>("There is no driver that can draw here.");
        m_driver->init();
        m_device.getFirstCPUDriver()->init();
        m_driver->setWindowMode(window, PictureSize.cx, PictureSize.cy, P_DisplayMode::MULTISAMPLE_NONE);

        R_MemoryFile file("level.ldb", R_MemoryFile::MemoryMethod);
        m_level.construct(file, &m_database);
        for (int i = 0; i < m_level.getRoomCount(); ++i) m_level.getRoom(i)->getMesh()->addTo(&m_scene);
        if (const int count = m_level.getJumppointCount()) // files begin with the last one
            m_camera.setPosition(m_level.getJumppoint(count - 1)->getMatrix().translation +
                                 M_Vector3(0, 1.6f, 0));
        m_camera.addTo(&m_scene);
    }

    void pass(float seconds) {
        constexpr float speed = 0.25f;
        m_angle += speed * seconds;
        // Builds the rotation anew from the whole angle, so rounding errors do not pile up in the
        // matrix, and hands back the old position, which the new matrix would otherwise replace.
        m_camera.setObjectMatrix({M_Matrix3().makeRotation({0, 1, 0}, m_angle), m_camera.getPosition()});
        m_driver->clear({0, 0, 0}, P_Driver::CLEAR_ALL);
        m_driver->beginScene();
        m_scene.render(&m_camera);
        m_driver->endScene();
        m_driver->swapScreen();
    }

private:
    // Ties setup and cleanup to the life of a member. As the first member of Game it is set up
    // before the others and cleaned up after they are gone, also when the constructor throws.
    struct Simulation {
        Simulation() { X_PhysicalSimulation::setup(); }
        ~Simulation() { X_PhysicalSimulation::cleanup(); }
    };
    // Each goes before what it is made of.
    const Simulation m_simulation;
    const X_SharedDB m_database{"shareddb", true};
    const P_Device m_device;
    P_Driver* const m_driver = m_device.getFirstDriver();
    // Comes after the database, to which construct gets a pointer, so that the level is destroyed
    // first. The scene and camera below go before the level for the same reason.
    X_Level m_level;
    P_Scene m_scene;
    P_Camera m_camera;
    float m_angle = 0;
};

class GameWindow : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    void open() {
        CreateEx(0, nullptr, "Game", WS_OVERLAPPEDWINDOW, CRect({0, 0}, PictureSize), nullptr, 0);
        // Has to exist before the window is shown, because OnPaint uses it without a check and may
        // run while the level loads.
        m_frames = std::make_unique<FrameView>(this);
        ShowWindow(SW_SHOW); // now, so that an X_ProgressBar is seen while the level loads
        m_game = std::make_unique<Game>(GetSafeHwnd());
        // Started last, as OnTimer uses m_game without a check.
        SetTimer(1, Milliseconds);
    }

private:
    static constexpr UINT Milliseconds = 15;

    void OnTimer(UINT_PTR timer) {
        try {
            // Passes the nominal interval, not the time measured: each tick adds 0.25 * 0.015 =
            // 0.00375 to the angle, so late ticks slow the turn down but never make it jump.
            m_game->pass(Milliseconds / 1000.0f);
        } catch (...) {
            KillTimer(timer); // each frame would tell the same error
            throw;
        }
    }
    void OnPaint() {
        m_frames->takeNew();
        m_frames->paint(PictureSize);
    }

    // Declared before the game, so that the game and its driver are destroyed first.
    std::unique_ptr<FrameView> m_frames;
    std::unique_ptr<Game> m_game;
};

BEGIN_MESSAGE_MAP(GameWindow, CWnd)
ON_WM_TIMER()
ON_WM_PAINT()
END_MESSAGE_MAP()

class GameApp : public CWinApp {
    BOOL InitInstance() override {
        m_pMainWnd = &m_window;
        // Loading errors are thrown as pointers. Here they become a message, and FALSE ends the
        // program before its message loop starts.
        try {
            m_window.open();
        } catch (R_Exception* error) {
            AfxMessageBox(error->getErrorMessage(), MB_ICONERROR);
            return FALSE;
        }
        return TRUE;
    }

    GameWindow m_window;
};

int main(int argc, char** argv) { return GameApp().start(argc, argv); }
