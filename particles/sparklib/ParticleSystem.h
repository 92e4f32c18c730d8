#pragma once

#include "particles/sparklib/Configuration.h"
#include "particles/sparklib/RTParticle.h"
#include "particles/sparklib/RTSystem.h"

#include <cfloat>

// An effect in a scene: it plays a particle set that the editor exported (".rps").
//
//     PS_ParticleSystem fire("Effects\\Fire.rps", 9.81f);
//     fire.addTo(scene); // which updates it each frame
//
// Copies share what was loaded. A set that cannot be read throws an R_Exception and leaves the system empty.
class PS_ParticleSystem : public P_ParticleSystemTemplate<PS_RTParticle> {
public:
    PS_ParticleSystem() = default; // empty: it does nothing
    PS_ParticleSystem(const char* fileName, float gravity) { construct(fileName, gravity); }
    // Reads from where the stream stands, and leaves it there.
    PS_ParticleSystem(const R_MemoryFile& stream, float gravity) { construct(stream, gravity); }
    // Plays the effect from its start, and is in no scene.
    PS_ParticleSystem(const PS_ParticleSystem& other) : P_ParticleSystemTemplate() { construct(other); }
    ~PS_ParticleSystem() override { destruct(); }

    void construct() { destruct(); }
    void construct(const char* fileName, float gravity);
    void construct(const R_MemoryFile& stream, float gravity);
    void construct(const PS_ParticleSystem& other);
    void destruct();

    // --- playing. The scene updates it each frame, unless the program does.
    void setManualUpdate(bool manual) { m_state.manualUpdate = manual; }
    bool doesManualUpdate() const { return m_state.manualUpdate; }
    void update(float dt);
    void update(float dt, const M_Vector3& parentVelocity);
    void reset();         // no particles, emitters at their start
    void resetEmitters(); // particles stay
    void setPause(bool pause) { m_state.paused = pause; }
    bool isPaused() const { return m_state.paused; }
    void stopEmissions(bool stop); // particles go on living
    bool areEmissionsStopped() const { return m_rtSystem && m_rtSystem->areEmissionsStopped(); }

    bool isActive() const { return m_state.active || m_state.emitting; } // something lives, or may yet come
    bool isEmitting() const { return m_state.emitting; }
    bool hasActiveLights() const { return m_state.lightsActive; }
    float getLastUpdateEmissionLength() const { return m_state.lastUpdateEmissionLength; }
    float getMinimumTotalEmissionLength() const; // not all emitters have finished before

    // --- motion
    void setGravity(float gravity) { m_state.gravity = gravity; }
    float getGravity() const { return m_state.gravity; }
    // The velocity of what carries the effect, which emitters hand on to new particles.
    void setParentVelocityVector(const M_Vector3& velocity) { m_state.parentVelocity = velocity; }
    void getParentVelocityVector(M_Vector3& velocity) const { velocity = m_state.parentVelocity; }
    // Spreads the particles of a time step over the way that the object went in it.
    void enableEmissionPositionInterpolation(bool enable);
    bool interpolateEmissionPosition() const { return m_state.interpolateEmission; }
    void getPositionDifferenceVector(M_Vector3& difference) const; // from here to where it was
    // The space in which particles live that stay in the world. A reset places it at the object.
    void setReferenceSpace(const M_Matrix4x3& space);
    const M_Matrix4x3& getReferenceSpace() const { return m_state.referenceSpace; }

    // --- what is seen
    void enableParticleMesh(bool enable) { this->enable(enable); }
    void setLightsCollisionGroup(int group);
    void setLightsAttenuation(const M_Vector3& attenuation);

    // --- where particles are removed, in the object's space. The box goes before the sphere.
    bool useKillBox() const { return m_configuration && m_configuration->useKillBox; }
    bool useKillRadius() const { return m_configuration && m_configuration->useKillRadius; }
    void getKillBoxVectors(M_Vector3& minimum, M_Vector3& maximum) const;
    void getKillRadius(float& radius) const;

    // Null while the system is empty.
    PS_RTSystem* accessRTSystem() { return m_rtSystem.get(); }
    const PS_Configuration* getConfiguration() const { return m_configuration.get(); }

    // --- for emitters and particles, during an update
    bool isOutside(const M_Vector3& place) const; // where particles are removed
    // Something lies this far from the object.
    void extendBounds(float distanceSquared) {
        if (distanceSquared > m_radiusSquared) m_radiusSquared = distanceSquared;
    }

protected:
    bool executeAlways() override;

private:
    static constexpr M_Vector3 NoPosition{FLT_MAX, FLT_MAX, FLT_MAX};

    struct State {
        float gravity = 9.81f;
        bool paused = false, active = false, emitting = false, lightsActive = false;
        bool manualUpdate = false, interpolateEmission = false;
        float lastUpdateEmissionLength = 0;
        M_Matrix4x3 referenceSpace;
        M_Vector3 previousEmissionPosition, currentPosition, parentVelocity;
    };

    void load(R_MemoryFile& file, float gravity);
    void setUp(std::shared_ptr<const PS_Configuration> configuration);
    void updateReferenceMatrix();
    void setBounds(float radius);

    std::shared_ptr<const PS_Configuration> m_configuration;
    std::unique_ptr<PS_RTSystem> m_rtSystem;
    State m_state;
    double m_lastFrame = -1; // in which the scene has updated it
    float m_radiusSquared = 0;
};
