/*
 * Samples the movement, visibility and light of the exported nodes, thins the samples out to keys
 * and writes them as chunks to m_outputFile. For a node, sampleRange() first settles the time and
 * the number of frames, sampleTime() then turns frame numbers back into times, and a KeyTrack
 * collects the values found there. checkLastFrame() has to agree before a record is filled and
 * written, so a refused animation leaves nothing of that record in the file. The movement comes
 * before the light, and a parent before its children.
 */
#include "maxplugins/qmexport/KeyTrack.h"
#include "maxplugins/qmexport/LightValues.h"
#include "maxplugins/qmexport/SceneExport.h"

#include <algorithm>

using namespace max;

// Visibility and light may be off by this much.
static constexpr float valueTolerance = 0.01f;

// A node that is not exported is still descended into, since its children may be. False goes up
// through all levels and ends the walk.
bool QMSceneExport::exportAnimations(INode* node) {
    showProgress("Animation for", node);
    if (m_ip->GetCancel() || m_bErrors) return false;
    if (isNodeExported(node)) {
        exportKeyframeAnimation(node);
        exportLightAnimation(node);
    }
    for (int i = 0; i < node->NumberOfChildren(); ++i)
        if (!exportAnimations(node->GetChildNode(i))) return false;
    return true;
}

// ------------------------------------------------------------------------------------------------------ time

QMSceneExport::SampleRange QMSceneExport::sampleRange(const INode* node, DWORD flags, bool warns) {
    TimeValue end = m_options.m_iEndFrame * m_iTicksPerFrame;
    // A loop lacks its last sample, which is its first one again: at a higher rate that is less than a frame.
    if (m_options.m_bLoop && m_options.m_bEndsBeforeLoop)
        end += std::max(m_iTicksPerFrame - TIME_TICKSPERSEC / m_options.m_iSampleRate, 0);
    // An end before the start is moved to the start, so there is at least one sample.
    const TimeValue givenStart = m_startTime, givenEnd = std::max(givenStart, end);
    SampleRange range{givenStart, givenEnd, givenStart, givenEnd, 0, 0};
    const Interval own = node->GetTimeRange(flags);
    if (!own.Empty() && own != FOREVER) {
        range.usedStart = std::max(givenStart, own.Start());
        range.usedEnd = std::min(givenEnd, own.End());
        if (range.usedStart > range.usedEnd) { // the node moves before or after all that is exported
            // The nearest moment of the node's own range is used, and the node stands still there.
            // With 0 to 4800 given and 6400 to 8000 its own, both ends become 6400.
            range.usedStart = range.usedEnd = own.Start() > givenEnd ? own.Start() : own.End();
            if (warns)
                addMessage(
                    "WARNING: Object \"%s\" animation range out of given bounds(%d, %d; given animation "
                    "range %d, %d). Used range %d, %d.",
                    node->GetName(), own.Start(), own.End(), givenStart, givenEnd, range.usedStart,
                    range.usedEnd);
        }
    }
    // With the global range the record keeps the given length, and sampleTime() holds the node
    // still outside its own range. Otherwise the record is as long as the used part.
    if (!m_options.m_bUseGlobalAnimationRange) range.start = range.usedStart, range.end = range.usedEnd;

    const auto frameAt = [&](TimeValue t) {
        // The product needs 64 bits: 64,000,000 ticks times 60 samples is already beyond an int.
        return int((std::int64_t(t) - range.start) * m_options.m_iSampleRate / TIME_TICKSPERSEC);
    };
    // Both ends count: from 0 to 4720 ticks at 60 samples a second the last index is 59, which
    // makes 60 frames.
    range.frames = frameAt(range.end) + 1;
    // The loop's frame is a frame of the scene and is counted from the start of the range here.
    // One before the range becomes 0, one after it the last index.
    range.loopToFrame =
        unsigned(std::clamp(frameAt(m_options.m_iLoopToFrame * m_iTicksPerFrame), 0, range.frames - 1));
    return range;
}

TimeValue QMSceneExport::sampleTime(const SampleRange& range, int frame) const {
    // Multiplying before dividing keeps rounding from adding up. At 7 samples a second a step is
    // 685.7 ticks, yet frame 7 is exactly 4800 ticks after the start.
    const std::int64_t t = range.start + std::int64_t(frame) * TIME_TICKSPERSEC / m_options.m_iSampleRate;
    return TimeValue(std::clamp<std::int64_t>(t, range.usedStart, range.usedEnd));
}

void QMSceneExport::fillAnimationHeader(QM2::AnimationHeaderChunk& header, const INode* node) const {
    header.target = node->GetName();
    header.frameRate = m_options.m_iSampleRate;
    header.looping = m_options.m_bLoop;
}

// The index of a key is its frame number in the record, and the value is converted to the type the
// key has in the file.
template <class Key, class T, class Tolerance>
static void fillKeys(QM2::Vector<Key>& keys, const KeyTrack<T>& track, const Tolerance& tolerance) {
    for (const auto& [index, value] : track.reduce(tolerance))
        keys.push_back({unsigned(index), decltype(Key::value)(value)});
}

// What counts is the last frame at which something changes, not the length, so a long animation
// that comes to rest early can still be exported.
bool QMSceneExport::checkLastFrame(const INode* node, int frame) {
    if (frame <= QM2::LastKeyFrame) return true;
    addError("The animation of \"%s\" is too long: it changes up to frame %d, and the game counts to %d. "
             "Export a part of it, or lower the sample rate.",
             node->GetName(), frame, QM2::LastKeyFrame);
    return false;
}

// -------------------------------------------------------------------------------------------------- movement

void QMSceneExport::exportKeyframeAnimation(const INode* node) {
    // The light of the same node asks for its range without a warning, so a node is warned about
    // once at most.
    const SampleRange range = sampleRange(node, 2, true);
    const int loopTo = m_options.m_bLoopInterpolation ? int(range.loopToFrame) : 0;
    KeyTrack<Matrix3> transforms(loopTo);
    KeyTrack<float> visibility(loopTo);
    for (int frame = 0; frame < range.frames; ++frame) {
        const TimeValue t = sampleTime(range, frame);
        transforms.add(getNodeExportTransform(node, t), frame);
        // A node that inherits visibility gives its own share without that of its parents; any
        // other gives its visibility as it is.
        visibility.add(node->GetInheritVisibility() ? node->GetLocalVisibility(t) : node->GetVisibility(t),
                       frame);
    }
    if (!checkLastFrame(node, std::max(transforms.lastFrame(), visibility.lastFrame()))) return;

    QM2::KeyframeAnimationChunk record;
    fillAnimationHeader(record.header, node);
    const INode* const parent = findExportedParent(node);
    // The root is no exported node, so for a node directly below it the parent's name is left
    // unset.
    if (!parent->IsRootNode()) record.parentName = parent->GetName();
    record.totalFrames = unsigned(range.frames);
    record.loopToFrame = range.loopToFrame;
    record.loopInterpolation = m_options.m_bLoopInterpolation;
    record.interpolation = m_options.m_iFrameToFrameInterpolation;
    record.keepScale = m_options.m_bMaintainMatrixScaling;
    // The tolerance reads interpolation and keepScale from the record, which therefore must be set
    // before this call.
    fillKeys(record.transformKeys, transforms,
             MatrixKeyTolerance{m_options.m_fRotationDelta, m_options.m_fPositionDelta, record.interpolation,
                                record.keepScale});
    fillKeys(record.visibilityKeys, visibility, FloatKeyTolerance{valueTolerance});
    m_outputFile << record;
}

// ----------------------------------------------------------------------------------------------------- light

void QMSceneExport::exportLightAnimation(const INode* node) {
    Object* const object = evaluate(node);
    if (!object) return;
    // Kinds of objects known to carry no light are passed over silently; just an unknown one is
    // reported.
    switch (object->SuperClassID()) {
    case GEOMOBJECT_CLASS_ID:
    case CAMERA_CLASS_ID:
    case SHAPE_CLASS_ID:
    case HELPER_CLASS_ID:
        return;
    case LIGHT_CLASS_ID:
        break;
    default:
        return addMessage("Unknown object: \"%s\" of type %s", node->GetName(), classNameOf(object).c_str());
    }
    // Only the type is wanted, so the start time and a scale of 1 will do. The type picks the
    // record, and it is not looked at again for later frames.
    switch (LightValues(*node, m_startTime, 1).type) {
    case OMNI_LGT:
        return exportLightAnimation(node, QM2::PointLightAnimationChunk());
    case TSPOT_LIGHT:
    case FSPOT_LIGHT:
        return exportLightAnimation(node, QM2::SpotLightAnimationChunk());
    case DIR_LIGHT:
        return exportLightAnimation(node, QM2::DirectionalLightAnimationChunk());
    }
}

template <class Record> void QMSceneExport::exportLightAnimation(const INode* node, Record record) {
    const SampleRange range = sampleRange(node, 12, false);
    const int loopTo = m_options.m_bLoopInterpolation ? int(range.loopToFrame) : 0;
    KeyTrack<G_FColor> color(loopTo);
    KeyTrack<float> brightness(loopTo), hotSpot(loopTo), fallOff(loopTo), hotSpotAngle(loopTo),
        fallOffAngle(loopTo);
    // All values are collected for every type of light; which of them are written depends on the
    // fields of the record.
    for (int frame = 0; frame < range.frames; ++frame) {
        const LightValues values(*node, sampleTime(range, frame), m_options.m_fScale);
        color.add(values.color, frame);
        brightness.add(values.brightness, frame);
        hotSpot.add(values.attenuationStart, frame);
        fallOff.add(values.attenuationEnd, frame);
        hotSpotAngle.add(values.hotSpotAngle, frame);
        fallOffAngle.add(values.fallOffAngle, frame);
    }
    if (!checkLastFrame(node,
                        std::max({color.lastFrame(), brightness.lastFrame(), hotSpot.lastFrame(),
                                  fallOff.lastFrame(), hotSpotAngle.lastFrame(), fallOffAngle.lastFrame()})))
        return;

    constexpr FloatKeyTolerance tolerance{valueTolerance};
    fillAnimationHeader(record.header, node);
    record.totalFrames = range.frames;
    record.loopToFrame = range.loopToFrame;
    record.loopInterpolation = m_options.m_bLoopInterpolation;
    fillKeys(record.colorKeys, color, ColorKeyTolerance{valueTolerance});
    fillKeys(record.brightnessKeys, brightness, tolerance);
    // The condition is decided at compile time for each type of record, so one without these
    // fields still compiles and simply lacks the keys.
    if constexpr (requires { record.hotSpotKeys; }) {
        fillKeys(record.hotSpotKeys, hotSpot, tolerance);
        fillKeys(record.fallOffKeys, fallOff, tolerance);
    }
    if constexpr (requires { record.hotSpotAngleKeys; }) {
        fillKeys(record.hotSpotAngleKeys, hotSpotAngle, tolerance);
        fillKeys(record.fallOffAngleKeys, fallOffAngle, tolerance);
    }
    m_outputFile << record;
}
