#pragma once

#include <memory>

class PSE_Configuration;

// The effect as the game will show it: its runtime set is written, read back and played by the particle
// library, in a scene with a camera, counters, and the models that the effect names.
//
// It draws through the drivers that run while it lives; whoever owns the window starts and stops them.
//
//     Preview.cpp        the effect, the clock, and what is drawn
//     Stage.h            where everything stands: the effect on its object, the scene, the camera
//     Counters.h         the figures over the picture
//     ModelImport.h      models, their lights and the colour of their surroundings
class PSE_Preview {
public:
    explicit PSE_Preview(PSE_Configuration& effect);
    ~PSE_Preview();
    PSE_Preview(const PSE_Preview&) = delete;
    PSE_Preview& operator=(const PSE_Preview&) = delete;

    // Loads the models and builds the effect anew from the configuration as it is now, and plays it from its
    // start. True when the configuration changed on the way: a script that is gone was taken out, or a block
    // of one was chosen. Throws R_Exception when the effect cannot be built; then nothing plays.
    bool start();
    // The same after an edit, with the models that are there. While it stands still it is shown as old as it
    // was, else nobody would see the change.
    bool update();
    void reset(); // from its start, with the camera at its first place

    // Moves everything on by the time that has passed, but no more often than the configuration's frame rate
    // allows, and draws. False when it was too early for a frame.
    bool step();
    void advance(float seconds); // of the clock on the wall, without drawing
    void draw();                 // a frame, without moving on

    void setPause(bool paused); // by the user
    bool isPaused() const;
    void setClockPause(bool paused); // while the window cannot be seen or is being moved

    // The scene's own ambient colour, or the configuration's in its place.
    void setAmbientOverride(bool override);

    int getParticleCount() const;
    int getMaximumParticleCount() const; // the most that lived at once since the last reset

private:
    struct Scene;
    std::unique_ptr<Scene> m_scene;
};
