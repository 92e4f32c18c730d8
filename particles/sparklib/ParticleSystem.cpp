/*
 * Plays a particle set in a scene. Each construct that is given a source empties the system first;
 * then it loads a configuration or shares that of another system, and setUp allocates the
 * particles, makes the runtime system and resets all to the start. From then on update moves the
 * living particles, lets the emitters add new ones, and sets the bounding sphere from the largest
 * distance that extendBounds was told meanwhile. A system without a configuration is empty, and
 * update and reset then do nothing.
 */
#include "particles/sparklib/ParticleSystem.h"

#include "outside/enginecore/driver/Driver.h"
#include "outside/mathgfx/FastInverseSqrt.h"
#include "particles/sparklib/Exceptions.h"

#include <algorithm>
#include <utility>

// Construction

void PS_ParticleSystem::construct(const char* fileName, float gravity) {
    destruct();
    if (platform::matchesWildcard("*.pse", fileName)) R_throw<PS_NotExportedException>(fileName);
    R_MemoryFile file(fileName, R_MemoryFile::DefaultMethod);
    load(file, gravity);
}

void PS_ParticleSystem::construct(const R_MemoryFile& stream, float gravity) {
    destruct();
    if (!stream.getAddress()) {
        R_MemoryFile copy(stream);
        return load(copy, gravity);
    }
    // What lies in memory is not copied with all its pictures.
    R_MemoryFile view(stream.getAddress(), stream.getSize(), false);
    // The name is needed for error messages, and the tags and the position decide how and from
    // where the set is read, so they are carried over before the load.
    view.setFilename(stream.getFilename());
    view.enableTags(stream.areTagsEnabled());
    view.seek(int(stream.getPosition()), R_MemoryFile::SeekAbsolute);
    load(view, gravity);
}

void PS_ParticleSystem::construct(const PS_ParticleSystem& other) {
    // Otherwise destruct would drop the very configuration that is to be shared.
    if (&other == this) return;
    destruct();
    if (!other.m_configuration) return;
    // Copied before setUp, whose reset then puts activity, reference space and emission position
    // back to the start. Settings such as gravity, pause and parent velocity stay as copied.
    m_state = other.m_state;
    setUp(other.m_configuration);
}

void PS_ParticleSystem::load(R_MemoryFile& file, float gravity) {
    const R_MemoryScope scope("Particles Realtime System");
    const auto configuration = std::make_shared<PS_Configuration>();
    // The configuration becomes the system's own only after it was read completely, so an
    // exception here leaves the system empty.
    configuration->load(file);
    setUp(configuration);
    m_state.gravity = gravity;
}

void PS_ParticleSystem::setUp(std::shared_ptr<const PS_Configuration> configuration) {
    m_configuration = std::move(configuration);
    try {
        baseallocate(m_configuration->maxParticles, m_configuration->materials);
        m_particles.resize(m_configuration->maxParticles);
        m_rtSystem = std::make_unique<PS_RTSystem>(m_configuration->system);
    } catch (...) { // the device has no memory left
        // Leaves the system either complete or empty, never with only some of its parts.
        destruct();
        throw;
    }
    setRenderMode(m_configuration->renderMode);
    reset();
}

void PS_ParticleSystem::destruct() {
    static constexpr std::vector<P_ParticleMaterial> none;
    // The runtime system was made from the configuration's data, so it goes first and the
    // configuration after all that uses it.
    m_rtSystem.reset();
    baseallocate(0, none); // what is drawn refers to the set's materials
    m_particles.clear();
    m_configuration.reset();
    m_state = {};
}

// Playing

bool PS_ParticleSystem::executeAlways() {
    if (!m_configuration) return false;
    if (m_state.manualUpdate) return true;
    // A frame may hold several pictures of the scene, such as those in mirrors. The first one takes its time.
    const R_Timer& timer = P_Driver::m_initializedDriver->getFrameTimer();
    // The exchange stores the frame's age and returns the one before. If the age is 2.5, the first
    // call finds another value and passes the time step on; a second call finds 2.5 and updates
    // with 0, which moves the matrix and bounds along but takes no time.
    const bool isFirst = std::exchange(m_lastFrame, timer.getSampledAge()) != timer.getSampledAge();
    update(isFirst ? timer.getDelta() : 0);
    return true;
}

void PS_ParticleSystem::update(float dt, const M_Vector3& parentVelocity) {
    m_state.parentVelocity = parentVelocity;
    update(dt);
}

void PS_ParticleSystem::update(float dt) {
    if (!m_configuration || m_state.paused) return;
    // Written this way round, the test turns NaN into 0 as well as negative steps.
    if (!(dt > 0)) dt = 0;
    updateReferenceMatrix();
    m_radiusSquared = 0;
    beginParticleDump();
    for (int i = getFirstAliveParticle(), next; i != -1; i = next) {
        // Taken before the particle may be killed, since killing takes it out of the list that is
        // walked here.
        next = getNextAliveParticle(i);
        if (!m_particles[i].advance(*this, dt, m_state.gravity)) killParticle(i);
    }
    m_state.active = getAliveParticles() > 0;

    m_state.currentPosition = getPosition();
    // With equal positions the difference vector is zero, and new particles start at the object.
    // With interpolation the old position must last until the emitters have run: if the object
    // went from x = 0 to x = 3, the difference is -3, and a particle emitted at the beginning of
    // the step starts back at 0.
    if (!m_state.interpolateEmission) m_state.previousEmissionPosition = m_state.currentPosition;
    PS_RTSystem::Step step;
    if (!m_rtSystem->areEmissionsStopped()) step = m_rtSystem->update(*this, dt, m_state.gravity);
    m_state.previousEmissionPosition = m_state.currentPosition;
    // The count above was taken before the emitters ran, so new particles are added to the answer
    // here.
    m_state.active |= step.spawned;
    m_state.emitting = step.emitting;
    m_state.lightsActive = step.lightsActive;
    m_state.lastUpdateEmissionLength = step.emissionLength;

    endParticleDump();
    setBounds(M_fastSqrt(m_radiusSquared));
}

void PS_ParticleSystem::reset() {
    if (!m_configuration) return;
    P_ParticleSystemBase::reset();
    resetEmitters();
    m_state.active = m_state.lightsActive = false;
    // The bounds are a sphere, which each update tells.
    setFlag(BOX_TEST, false);
    setFlag(BOUNDS_CALCULATED, false);
    setFlag(SPHERE_TEST, true);
    setBounds(0);
    // Near the particles, so that small steps count far away from the world's origin too.
    m_state.referenceSpace = {};
    if (!m_configuration->localSpace) m_state.referenceSpace.translation = getPosition();
    // Marks that there is no earlier place, so that the first step after a reset does not spread
    // particles over a jump of the object.
    m_state.previousEmissionPosition = NoPosition;
}

void PS_ParticleSystem::resetEmitters() {
    if (!m_configuration) return;
    m_rtSystem->reset();
    // Set before any update, so that an effect counts as active from its start.
    m_state.emitting = true;
}

void PS_ParticleSystem::stopEmissions(bool stop) {
    if (m_rtSystem) m_rtSystem->stopEmissions(stop);
}

float PS_ParticleSystem::getMinimumTotalEmissionLength() const {
    float length = 0;
    if (!m_rtSystem) return length;
    for (const PS_RTParticleEmitter& playing : m_rtSystem->getEmitterList()) {
        const PS_Emitter& emitter = playing.getEmission().emitter;
        // Each emitter lasts at least its duration less the variation, and the longest of these
        // counts. Emitters of 3 with variation 1 and of 2.5 without give max(2, 2.5) = 2.5.
        length = std::max(length, emitter.duration - emitter.durationVariation);
    }
    return length;
}

// Space

void PS_ParticleSystem::updateReferenceMatrix() {
    const bool moves = !m_configuration || m_configuration->localSpace;
    // In local space particles move with the object. Otherwise the matrix leads from the reference
    // space through the world into the object's space, and must be renewed whenever the object
    // moves, so that particles keep their place in the world.
    setReferenceMatrix(moves ? M_Matrix4x3() : m_state.referenceSpace * getWorldToObjectMatrix());
}

void PS_ParticleSystem::setReferenceSpace(const M_Matrix4x3& space) {
    m_state.referenceSpace = space;
    updateReferenceMatrix();
}

void PS_ParticleSystem::enableEmissionPositionInterpolation(bool enable) {
    m_state.interpolateEmission = enable;
    m_state.previousEmissionPosition = NoPosition;
    m_state.currentPosition = getPosition();
}

void PS_ParticleSystem::getPositionDifferenceVector(M_Vector3& difference) const {
    const M_Vector3& previous = m_state.previousEmissionPosition;
    difference = previous == NoPosition ? M_Vector3() : previous - m_state.currentPosition;
}

void PS_ParticleSystem::setBounds(float radius) {
    setBoundingRadius(radius);
    setBoundingBox({}, {});
    setFlag(BOUNDS_VALID, true);
}

// Needs a loaded set. If the box is in use it alone decides, even where a radius is set too, and a
// place exactly on the border is still inside.
bool PS_ParticleSystem::isOutside(const M_Vector3& place) const {
    const PS_Configuration& set = *m_configuration;
    if (set.useKillBox) {
        const M_Vector3 &minimum = set.killBoxMin, &maximum = set.killBoxMax;
        return place.x < minimum.x || place.y < minimum.y || place.z < minimum.z || place.x > maximum.x ||
               place.y > maximum.y || place.z > maximum.z;
    }
    return set.useKillRadius && M_fastSqrt(place.lengthSquared()) > set.killRadius;
}

void PS_ParticleSystem::getKillBoxVectors(M_Vector3& minimum, M_Vector3& maximum) const {
    minimum = m_configuration ? m_configuration->killBoxMin : M_Vector3();
    maximum = m_configuration ? m_configuration->killBoxMax : M_Vector3();
}

void PS_ParticleSystem::getKillRadius(float& radius) const {
    radius = m_configuration ? m_configuration->killRadius : 0;
}

void PS_ParticleSystem::setLightsCollisionGroup(int group) {
    // This is not part of m_state, so it has to be set again after a construct, which makes a new
    // runtime system; a copy does not take it over either.
    if (m_rtSystem) m_rtSystem->setLightsCollisionGroup(group);
}

void PS_ParticleSystem::setLightsAttenuation(const M_Vector3& attenuation) {
    if (m_rtSystem) m_rtSystem->setLightsAttenuation(attenuation);
}
