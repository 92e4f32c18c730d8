/*
 * Holds the tracks of animated lights and plays them at a time or a frame. The base class keeps
 * the color and a fixed array of float tracks behind one shared pointer, and the class for each
 * kind of light fills the entries its record has and applies them to its light. Times become
 * frames through the frame rate, so that has to be set before playing by seconds. Playing is const
 * but moves the search hints, so one object must not be played by two threads at once.
 */
#pragma once

#include "models/qm2/LinearlyOptimizedContainer.h"
#include "models/records/AnimationChunks.h"

#include <memory>

class P_DirectionalLight;
class P_PointLight;
class P_SpotLight;
class P_VirtualLight;

namespace QM2 {

// What the animations of all kinds of lights share. Copies share their tracks; where each of them stands is
// its own.
class QM_LightAnimation {
public:
    using ColorTrack = LinearlyOptimizedContainer<G_FColor>;
    using FloatTrack = LinearlyOptimizedContainer<float>;

    // Assigning a fresh object lets go of the tracks without clearing them, so copies that share
    // them go on playing. Frame rate and hints return to 0.
    void destruct() { *this = {}; }

    // The light that the animation was made for.
    void setAnimationTargetName(const R_String& name) { m_targetName = name; }
    const R_String& getAnimationTargetName() const { return m_targetName; }
    void setFrameRate(int framesPerSecond) { m_frameRate = framesPerSecond; }
    int getFrameRate() const { return m_frameRate; }

    // Null while there is nothing to play.
    const ColorTrack* getColorContainer() const { return m_tracks ? &m_tracks->color : nullptr; }
    // May point to an empty track when the record had no such keys, so test isEmpty before asking
    // for a value.
    const FloatTrack* getBrightnessContainer() const { return getTrack(Brightness); }

protected:
    // Indexes both the tracks and their hints. TrackCount gives the size of the two arrays and has
    // to stay last.
    enum Track { Brightness, HotSpot, FallOff, HotSpotAngle, FallOffAngle, TrackCount };

    void take(const LightAnimationChunk& record);
    // Writes into the shared tracks, so it belongs right after take, before a copy can share them.
    // It needs the color track to be in place for its timing.
    void addTrack(Track track, const Vector<FloatKey>& keys);
    const FloatTrack* getTrack(Track track) const { return m_tracks ? &m_tracks->values[track] : nullptr; }

    // Takes the common base of the lights, so that each kind can use it before setting its own
    // ranges and angles.
    void animateColor(P_VirtualLight& light, float frame) const;
    // False without keys: then the light keeps what it has.
    bool evaluate(Track track, float frame, float& value) const;
    void dump(const char* kind) const;

private:
    struct Tracks {
        ColorTrack color;
        FloatTrack values[TrackCount];
    };

    R_String m_targetName;
    int m_frameRate = 0;
    std::shared_ptr<Tracks> m_tracks;
    // One hint for each track, since their keys may lie at different frames: a shared hint would
    // keep sending the search to the wrong place.
    mutable int m_colorHint = 0, m_hints[TrackCount] = {};
};

// Adds no tracks of its own: color and brightness are all that is played.
class QM_DirectionalLightAnimation : public QM_LightAnimation {
public:
    QM_DirectionalLightAnimation() = default;
    explicit QM_DirectionalLightAnimation(const DirectionalLightAnimationChunk& record) { construct(record); }
    void construct(const DirectionalLightAnimationChunk& record) { take(record); }

    // Half a second at a frame rate of 30 is frame 15. With the rate still 0, each time gives
    // frame 0.
    void animate(P_DirectionalLight* light, float seconds) const {
        animateFrame(light, float(getFrameRate()) * seconds);
    }
    // The light is dereferenced at once, so it must not be null.
    void animateFrame(P_DirectionalLight* light, float frame) const;
    void dump() const { QM_LightAnimation::dump("Point"); }
};

// Beyond the color, playing sets the falloff range when that track has keys.
class QM_PointLightAnimation : public QM_LightAnimation {
public:
    QM_PointLightAnimation() = default;
    explicit QM_PointLightAnimation(const PointLightAnimationChunk& record) { construct(record); }
    void construct(const PointLightAnimationChunk& record);

    const FloatTrack* getFallOffContainer() const { return getTrack(FallOff); }
    const FloatTrack* getHotSpotContainer() const { return getTrack(HotSpot); }

    void animate(P_PointLight* light, float seconds) const {
        animateFrame(light, float(getFrameRate()) * seconds);
    }
    void animateFrame(P_PointLight* light, float frame) const;
    void dump() const { QM_LightAnimation::dump("Point"); }
};

// Adds the two angles to the tracks of a point light. Each is applied separately, so a record with
// keys for one leaves the other as the light has it.
class QM_SpotLightAnimation : public QM_LightAnimation {
public:
    QM_SpotLightAnimation() = default;
    explicit QM_SpotLightAnimation(const SpotLightAnimationChunk& record) { construct(record); }
    void construct(const SpotLightAnimationChunk& record);

    const FloatTrack* getFallOffContainer() const { return getTrack(FallOff); }
    const FloatTrack* getHotSpotContainer() const { return getTrack(HotSpot); }
    const FloatTrack* getFallOffAngleContainer() const { return getTrack(FallOffAngle); }
    const FloatTrack* getHotSpotAngleContainer() const { return getTrack(HotSpotAngle); }

    void animate(P_SpotLight* light, float seconds) const {
        animateFrame(light, float(getFrameRate()) * seconds);
    }
    void animateFrame(P_SpotLight* light, float frame) const;
    void dump() const { QM_LightAnimation::dump("Spot"); }
};

} // namespace QM2
