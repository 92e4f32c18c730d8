#pragma once

#include "outside/enginecore/scene/Font.h"
#include "outside/enginecore/scene/Text.h"

// The figures over the picture, at its right edge.
class PSE_Counters {
public:
    struct Figures {
        float frameRate = 0;
        int particles = 0, maximum = 0;
        bool isFull = false; // there was no room for more particles
        float radius = 0;
    };

    explicit PSE_Counters(P_Scene& scene);
    void show(const Figures& figures);

private:
    P_Font m_font;
    P_Text m_frameRate, m_particles, m_maximum, m_radius;
};
