#pragma once

#include "platform/windows/Types.h"

#include <memory>
#include <string>

class CWnd;
class IDirect3D9;
namespace D {
class Device;
class Direct3D;
} // namespace D

// A program that draws one frame after the other into its window until that is closed:
//
//     int main(int argc, char** argv) {
//         Viewer viewer;
//         return viewer.createApplication(argc, argv) ? viewer.runLoop() : 1;
//     }
//
// It runs without a display too, and waits for nobody: messages are printed. A derived class fills in the
// operations below. What they throw ends the program, after a message.
class CD3DApplication {
public:
    CD3DApplication(const char* title, int width, int height);
    virtual ~CD3DApplication();
    CD3DApplication(const CD3DApplication&) = delete;
    CD3DApplication& operator=(const CD3DApplication&) = delete;

    // Makes the window, the device and what the program draws with. False when one of them failed.
    virtual bool createApplication(int& argc, char** argv);
    virtual int runLoop(); // the exit code: 1 after an error

    // Comes before what the window itself does with the message.
    virtual void handleWindowMessage(CWnd& window, UINT message, WPARAM wParam, LPARAM lParam);

protected:
    // In the order in which they are called.
    virtual void checkDevice(const IDirect3D9&) {} // whether it can do what the program needs
    virtual void initApplication() {}
    virtual void createDeviceResources() {}
    virtual void restoreDeviceResources() {} // what a lost device forgets, render states among them
    virtual void advanceFrame(float /*seconds*/) {}
    virtual void drawFrame() {}
    // These two must bear that what they release was never made.
    virtual void releaseDeviceResources() {}
    virtual void destroyDeviceResources() {}

    // Tells the first error of a run, and ends it.
    void displayError(const char* text);
    void close() { m_isClosing = true; } // after this frame

    D::Device& device() const;
    CWnd& window() const;
    bool isActive() const; // the user's keys are for this window

private:
    class Window;
    struct Session;

    template <class Step> bool attempt(Step&& step);
    void frame();

    std::string m_title;
    int m_width, m_height;
    bool m_isClosing = false, m_hasFailed = false, m_isLost = false;
    double m_lastFrame = 0; // in seconds
    std::unique_ptr<Session> m_session;
    std::unique_ptr<Window> m_window;
    std::unique_ptr<D::Direct3D> m_direct3D;
};
