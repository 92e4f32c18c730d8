/*
 * Plays the effect in its own scene and draws it. Both start and update go through Scene::build,
 * which writes the runtime set to memory and makes a particle system from it, and then through
 * reset. After that step drives everything: it waits until a frame is due, advances stage, lights
 * and particles by the time passed, and draws. Time arrives from a steady clock and is scaled
 * once, in PSE_Preview::advance; Scene::advance and `age` are in the effect's time.
 */
#include "particles/sparkedit/preview/Preview.h"

#include "bedrock/MemoryFile.h"
#include "bedrock/Timer.h"
#include "outside/enginecore/driver/Driver.h"
#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/preview/Counters.h"
#include "particles/sparkedit/preview/ModelImport.h"
#include "particles/sparkedit/preview/Pace.h"
#include "particles/sparkedit/preview/Stage.h"
#include "particles/sparklib/ParticleMaterialManager.h"
#include "particles/sparklib/ParticleSystem.h"

#include <algorithm>
#include <chrono>
#include <tuple>

namespace {

double now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Frames in a second, as far as a person can read them.
class FrameRate {
public:
    // Counts frames for at least half a second and then sets the rate: 30 frames in 0.5 seconds
    // give 60. In between get returns the last one. The first call has no start to measure from
    // and gives 0.
    void count(double seconds) {
        constexpr double interval = 0.5;
        ++m_frames;
        if (seconds < m_start + interval) return;
        m_rate = m_start > 0 ? float(m_frames / (seconds - m_start)) : 0;
        m_start = seconds;
        m_frames = 0;
    }
    float get() const { return m_rate; }

private:
    double m_start = 0;
    int m_frames = 0;
    float m_rate = 0;
};

// A tuple of references, so that the four names can be compared, and also assigned, in one go.
auto getModelNames(PSE_PreviewSettings& settings) {
    return std::tie(settings.objectScript, settings.objectBlock, settings.sceneScript, settings.sceneBlock);
}

// The models around the effect, as far as the settings name any. Importing them may change the names.
struct Models {
    Models(PSE_Stage& stage, PSE_PreviewSettings& settings)
        : object(PSE_importModel(settings.objectScript, settings.objectBlock, stage.object, environment)),
          scene(PSE_importModel(settings.sceneScript, settings.sceneBlock, stage.surroundings, environment)),
          settings(settings) {}

    // Declared before the models because both imports write to it. The scene is imported after the
    // object, so its ambient colour wins if both bring one.
    EnvironmentCallback environment;
    std::unique_ptr<PSE_ImportedModel> object, scene;
    // Copied after the imports, with the names as these left them. Otherwise build would see a
    // difference next time and load everything again.
    PSE_PreviewSettings settings;
};

} // namespace

struct PSE_Preview::Scene {
    explicit Scene(PSE_Configuration& effect) : effect(effect), counters(stage.scene) {}

    bool standsStill() const { return isPaused || isClockPaused; }
    int countParticles() const { return particles ? int(particles->getAliveParticles()) : 0; }
    bool build();
    void advance(float seconds); // of the effect's own time

    PSE_Configuration& effect;
    // Counters, models and particles hang in the stage, so it is declared before them and
    // destroyed after them.
    PSE_Stage stage;
    PSE_Counters counters;
    std::unique_ptr<Models> models;
    std::unique_ptr<PS_ParticleSystem> particles; // null when there is nothing to play

    PSE_Pace pace;
    FrameRate frameRate;
    double lastStep = 0;
    float age = 0; // of the effect, in its own time
    int maximum = 0;
    bool isPaused = false, isClockPaused = false, overridesAmbient = false;
};

PSE_Preview::PSE_Preview(PSE_Configuration& effect) : m_scene(std::make_unique<Scene>(effect)) {}
PSE_Preview::~PSE_Preview() = default;

// ---------------------------------------------------------------------------------------------------- effect

bool PSE_Preview::start() {
    m_scene->models.reset(); // their files may have changed
    m_scene->particles.reset();
    const bool changed = m_scene->build();
    reset();
    return changed;
}

bool PSE_Preview::Scene::build() {
    // This leaves `particles` null until the end, so nothing plays if a step below throws.
    auto before = std::move(particles); // whose textures serve again when their pictures are the same
    R_MemoryFile set(8192);
    effect.writeRuntimeSet(set);
    // Writing left the position at the end; reading has to begin at the front.
    set.seek(0, R_MemoryFile::SeekAbsolute);
    auto built = std::make_unique<PS_ParticleSystem>(set, effect.preview.gravity);
    // The old system goes only now, and the unused pictures after it, so those that the new system
    // shares are not loaded again.
    before.reset();
    PS_ParticleMaterialManager::forgetUnusedPictures();
    // Time comes from Scene::advance alone, which lets the preview pause and scale it.
    built->setManualUpdate(true);
    built->addTo(&stage.system);

    const auto names = getModelNames(effect.preview);
    bool changed = false;
    if (!models || getModelNames(models->settings) != names) {
        models.reset();
        PSE_PreviewSettings found = effect.preview; // the effect changes only when all went well
        models = std::make_unique<Models>(stage, found);
        // Must come before the assignment: `names` refers to the effect's own texts, which equal
        // `found` afterwards.
        changed = names != getModelNames(found);
        getModelNames(effect.preview) = getModelNames(found);
    }
    particles = std::move(built);
    return changed;
}

bool PSE_Preview::update() {
    Scene& scene = *m_scene;
    const bool wasPaused = scene.isPaused;
    // Catching up is limited: an age of 2 seconds takes about 60 steps, and one of a minute stops
    // at 10 seconds, after about 300.
    constexpr float longest = 10, frame = 1 / 30.f;
    const float age = std::min(scene.age, longest);
    const bool changed = scene.build();
    reset();
    // reset has cleared the user's pause. It has to be back before the loop, which runs only while
    // the effect stands still; a playing one starts from zero.
    scene.isPaused = wasPaused;
    while (scene.standsStill() && scene.age < age) scene.advance(frame);
    return changed;
}

void PSE_Preview::reset() {
    Scene& scene = *m_scene;
    scene.stage.reset(scene.effect.preview);
    scene.age = 0;
    scene.maximum = 0;
    scene.isPaused = false;
    // Time spent before the reset is not played. isClockPaused stays as it is, since the window's
    // state does not change with the effect.
    scene.lastStep = now();
    if (scene.particles) scene.particles->reset(); // where the stage has put it
}

// ----------------------------------------------------------------------------------------------------- clock

bool PSE_Preview::step() {
    Scene& scene = *m_scene;
    const double time = now();
    // The pause is asked first, because isDue also sets the time of the next frame when it says
    // yes.
    if (scene.standsStill() || !scene.pace.isDue(time, scene.effect.preview.maximumFrameRate)) return false;
    scene.frameRate.count(time);
    // What the program did meanwhile, such as showing a dialog, is not caught up.
    constexpr double longest = 0.25;
    // After 3 seconds in a dialog this moves on by 0.25; lastStep then takes the full time, so the
    // other 2.75 are dropped.
    advance(float(std::min(time - scene.lastStep, longest)));
    scene.lastStep = time;
    draw();
    return true;
}

// With a time scale of 0.5, a tenth of a second on the wall is 0.05 for the effect.
void PSE_Preview::advance(float seconds) { m_scene->advance(seconds * m_scene->effect.preview.timeScale); }

void PSE_Preview::Scene::advance(float seconds) {
    age += seconds;
    stage.advance(effect.preview, seconds);
    // The lights take the whole age, while stage and particles take the step.
    if (models && models->object) models->object->lights.animate(age);
    if (models && models->scene) models->scene->lights.animate(age);
    if (!particles) return;
    // Particles that move with the object have its velocity already.
    const bool inWorld = effect.runtime.space == PSE_RuntimeSettings::WORLD_SPACE;
    particles->update(seconds, inWorld ? stage.getVelocity() : M_Vector3());
    maximum = std::max(maximum, countParticles());
}

void PSE_Preview::setPause(bool paused) {
    m_scene->isPaused = paused;
    // Set when the pause ends too, so that the time it lasted is not played afterwards.
    m_scene->lastStep = now();
}

bool PSE_Preview::isPaused() const { return m_scene->isPaused; }

// Kept apart from the user's pause, so that a window coming back does not start an effect that the
// user has stopped.
void PSE_Preview::setClockPause(bool paused) {
    m_scene->isClockPaused = paused;
    m_scene->lastStep = now();
}

// --------------------------------------------------------------------------------------------------- picture

void PSE_Preview::setAmbientOverride(bool override) { m_scene->overridesAmbient = override; }

int PSE_Preview::getParticleCount() const { return m_scene->countParticles(); }

int PSE_Preview::getMaximumParticleCount() const { return m_scene->maximum; }

void PSE_Preview::draw() {
    Scene& scene = *m_scene;
    const PSE_PreviewSettings& settings = scene.effect.preview;
    PSE_Counters::Figures figures{scene.frameRate.get(), scene.countParticles(), scene.maximum};
    if (PS_ParticleSystem* const particles = scene.particles.get()) {
        // Compares the most since the last reset, so the mark stays after particles have died.
        figures.isFull = scene.maximum >= int(particles->getMaximumParticles());
        // Without valid bounds the radius is shown as 0.
        if (particles->hasFlag(P_BaseObject::BOUNDS_VALID)) figures.radius = particles->getBoundingRadius();
    }
    scene.counters.show(figures);
    const EnvironmentCallback environment = scene.models ? scene.models->environment : EnvironmentCallback();
    scene.stage.scene.setAmbientColor(scene.overridesAmbient ? settings.ambient : environment.ambient);

    P_Driver& driver = *P_Driver::m_initializedDriver;
    driver.clear(settings.background, P_Driver::CLEAR_ALL);
    driver.beginScene();
    try {
        scene.stage.scene.render(&scene.stage.camera);
    } catch (...) {
        // Each beginScene needs its endScene, even when rendering throws. The unfinished picture
        // is not swapped to the screen, and the exception goes on to the caller.
        driver.endScene();
        throw;
    }
    driver.endScene();
    driver.swapScreen();
}
