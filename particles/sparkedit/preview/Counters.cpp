/*
 * Keeps four lines of text in the scene and rewrites them all with each call of show. They are
 * made with a pointer to m_font, which the class therefore declares before them, so that it is
 * built first and destroyed last.
 */
#include "particles/sparkedit/preview/Counters.h"

#include "bedrock/System.h"
#include "outside/enginecore/scene/Scene.h"
#include "platform/services/Files.h"

PSE_Counters::PSE_Counters(P_Scene& scene)
    : m_font((platform::programFolder() + "/Images/fixedsys.tga").c_str()),
      m_frameRate(&m_font, P_Text::TOP_LEFT), m_particles(&m_font, P_Text::TOP_LEFT),
      m_maximum(&m_font, P_Text::TOP_LEFT), m_radius(&m_font, P_Text::TOP_LEFT) {
    const auto place = [&scene](P_Text& text, float x, float y, const char* name) {
        text.setScreenPosition(x, y);
        text.setName(name);
        text.addTo(&scene);
    };
    place(m_frameRate, 560, 0, "FPS Rate");
    place(m_particles, 512, 20, "Particle Count");
    place(m_maximum, 560, 32, "Particle Maximum");
    place(m_radius, 536, 52, "Particles Radius");
    // Zeros stand there until the first real figures come.
    show({});
}

void PSE_Counters::show(const Figures& figures) {
    m_frameRate.setText(R_STR("FPS: %5.1f", figures.frameRate));
    m_particles.setText(R_STR("Particles:  %4d", figures.particles));
    m_maximum.setText(R_STR("Max:  %4d", figures.maximum));
    // The colour stays with the text, so white has to be set again too.
    m_maximum.setColor(figures.isFull ? G_FColor(255, 32, 32) : G_FColor(255, 255, 255));
    m_radius.setText(R_STR("Radius: %5.1f", figures.radius));
}
