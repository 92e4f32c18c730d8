/*
 * Turns light records into tracks of keys and plays them onto lights. take must run first, as it
 * creates the tracks and the timing that addTrack copies for each further track. When a frame is
 * played, each property with keys is set on the light and the others are left untouched.
 */
#include "models/qm2/LightAnimation.h"

#include "bedrock/System.h"
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/SpotLight.h"

namespace QM2 {

void QM_LightAnimation::take(const LightAnimationChunk& record) {
    destruct();
    m_targetName = record.header.target;
    m_frameRate = record.header.frameRate;

    QM_KeyTimes times;
    times.looping = record.header.looping;
    times.wrapToLoop = record.loopInterpolation;
    times.frameCount = unsigned(record.totalFrames);
    // A track that plays once gets its last frame here, 29 of 30. A count of 0 is kept out because
    // 0 - 1 would wrap round to a huge unsigned number.
    times.loopToFrame = times.looping || !times.frameCount ? record.loopToFrame : times.frameCount - 1;
    m_tracks = std::make_shared<Tracks>();
    m_tracks->color = {times, record.colorKeys};
    addTrack(Brightness, record.brightnessKeys);
}

void QM_LightAnimation::addTrack(Track track, const Vector<FloatKey>& keys) {
    QM_KeyTimes times = m_tracks->color;
    // The copied timing brings the color keys along, and the container appends to what it is
    // given. With color keys at 0 and 10 and new ones at 0 and 5, the list would be 0, 10, 0, 5
    // for only two values.
    times.keyFrames.clear();
    m_tracks->values[track] = {times, keys};
}

void QM_PointLightAnimation::construct(const PointLightAnimationChunk& record) {
    take(record);
    addTrack(HotSpot, record.hotSpotKeys);
    addTrack(FallOff, record.fallOffKeys);
}

void QM_SpotLightAnimation::construct(const SpotLightAnimationChunk& record) {
    take(record);
    addTrack(HotSpot, record.hotSpotKeys);
    addTrack(FallOff, record.fallOffKeys);
    addTrack(HotSpotAngle, record.hotSpotAngleKeys);
    addTrack(FallOffAngle, record.fallOffAngleKeys);
}

bool QM_LightAnimation::evaluate(Track track, float frame, float& value) const {
    // value is written only on success, so a default set by the caller survives.
    if (!m_tracks || m_tracks->values[track].isEmpty()) return false;
    value = m_tracks->values[track].at(frame, m_hints[track]);
    return true;
}

void QM_LightAnimation::animateColor(P_VirtualLight& light, float frame) const {
    // Brightness only scales an animated color: without color keys its track has no effect.
    if (!m_tracks || m_tracks->color.isEmpty()) return;
    float brightness = 1;
    // The result can be ignored, since brightness stays 1 without keys. A color part of 0.8 at
    // brightness 0.5 is set as 0.4.
    evaluate(Brightness, frame, brightness);
    light.setColor(m_tracks->color.at(frame, m_colorHint) * brightness);
}

void QM_DirectionalLightAnimation::animateFrame(P_DirectionalLight* light, float frame) const {
    animateColor(*light, frame);
}

void QM_PointLightAnimation::animateFrame(P_PointLight* light, float frame) const {
    animateColor(*light, frame);
    float value;
    if (evaluate(FallOff, frame, value)) light->setFalloffRange(value);
}

void QM_SpotLightAnimation::animateFrame(P_SpotLight* light, float frame) const {
    animateColor(*light, frame);
    float value;
    if (evaluate(FallOff, frame, value)) light->setFalloffRange(value);
    if (evaluate(FallOffAngle, frame, value)) light->setFalloffAngle(value, -1);
    if (evaluate(HotSpotAngle, frame, value)) light->setHotspotAngle(value);
}

void QM_LightAnimation::dump(const char* kind) const {
    Sys->verbose("%s light animation for object: \"%s\"\n", kind, m_targetName.c_str());
    Sys->verbose("Frame rate: %i\n", m_frameRate);
}

} // namespace QM2
