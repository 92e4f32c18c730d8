/*
 * Builds the movement of a mesh from a record or a file, and works out its placement and
 * visibility at a given frame. Building picks one of two key stores, small ones for pure rotations
 * and full matrices for the rest, and puts it behind a shared pointer to constant data. Playing
 * finds the two keys around the frame and blends them in whichever store is filled. The key found
 * last is remembered outside the shared data, so copies can play at different places.
 */
#include "models/qm2/KeyframeAnimation.h"

#include "bedrock/System.h"
#include "models/qm2/Exceptions.h"
#include "models/records/ChunkId.h"

#include <algorithm>
#include <cmath>

namespace QM2 {

// Stands in while there is no data, so the getters answer 0 frames, no looping and no keys instead
// of following a null pointer.
const QM_KeyTimes QM_KeyframeAnimation::sm_none;

static bool isRotation(const M_Matrix3& m) {
    // Rows of length 1.00005 pass, a row of length 1.01 does not.
    const auto isUnit = [](const M_Vector3& row) { return std::abs(row.length() - 1) <= 0.0001f; };
    // Mirrored and skewed rows have unit length too.
    return std::all_of(m.rows, m.rows + 3, isUnit) && m.determinant() > 0.999f;
}

void QM_KeyframeAnimation::construct(const KeyframeAnimationChunk& record, bool withVisibility) {
    destruct();
    QM_KeyTimes times;
    times.looping = record.header.looping;
    times.wrapToLoop = record.loopInterpolation;
    times.frameCount = record.totalFrames;
    times.loopToFrame = times.looping || !times.frameCount ? record.loopToFrame : times.frameCount;

    auto data = std::make_shared<SharedData>();
    // One key with scale is enough to put the whole track into matrices, as does keepScale
    // whatever the keys hold. An empty track counts as compact.
    const bool compact = !record.keepScale &&
                         std::all_of(record.transformKeys.begin(), record.transformKeys.end(),
                                     [](const TransformKey& key) { return isRotation(key.value.rotation); });
    if (compact) {
        data->compact = {times, record.transformKeys};
    } else {
        data->matrices =
            std::make_unique<LinearlyOptimizedContainer<M_Matrix4x3>>(times, record.transformKeys);
        data->times = data->matrices.get();
    }
    if (withVisibility) data->visibility = std::make_unique<VisibilityTrack>(times, record.visibilityKeys);

    m_data = std::move(data);
    m_targetName = record.header.target;
    m_frameRate = record.header.frameRate;
    m_preserveScale = record.keepScale;
    m_interpolation = record.interpolation;
}

void QM_KeyframeAnimation::construct(const R_String& fileName) {
    // Comes before reading, so a file that is refused leaves the animation empty and not with its
    // former keys.
    destruct();
    R_MemoryFile file(fileName.c_str(), R_MemoryFile::DefaultMethod);
    const R_MemoryFile::Chunk first = file.peekChunk();
    if (!first.isValid()) R_throw<QM_Exception_NoAnimation>(fileName.c_str());
    if (first.getID() != KeyframeAnimationId) R_throw<QM_Exception_InvalidAnimationChunk>(fileName.c_str());
    KeyframeAnimationChunk record;
    file >> record;
    if (file.getRemaining()) R_throw<QM_Exception_InvalidAnimationChunk>(fileName.c_str());
    construct(record, false);
}

void QM_KeyframeAnimation::construct(const QM_KeyframeAnimation& other) {
    // Without this, destruct would drop the keys before they could be copied from itself.
    if (&other == this) return;
    destruct();
    // Only the pointer is copied. The number of owners is left alone, because it counts those who
    // hold this object and not its keys.
    m_data = other.m_data;
    m_targetName = other.m_targetName;
    m_frameRate = other.m_frameRate;
    m_interpolation = other.m_interpolation;
    m_preserveScale = other.m_preserveScale;
}

// Those who hold the object still do.
void QM_KeyframeAnimation::destruct() {
    m_data.reset();
    m_targetName.clear();
    m_frameRate = m_lastKey = m_lastVisibility = 0;
    m_interpolation = Interpolation::Linear;
    m_preserveScale = false;
}

int QM_KeyframeAnimation::animateFrameWithLastFrame(M_Matrix4x3& out, float frame, int lastKey) const {
    const QM_KeyTimes& times = getTimes();
    // find needs at least one key. Without any, out keeps what the caller had in it.
    if (times.keyFrames.empty()) return lastKey;
    // find also moves lastKey, which is why returning it below gives the caller the new place.
    const auto [previous, next, factor] = times.find(frame, lastKey);
    if (m_data->matrices) {
        const Vector<M_Matrix4x3>& keys = m_data->matrices->keyValues;
        out = interpolate(keys[previous], keys[next], factor, m_interpolation, m_preserveScale);
    } else {
        const Vector<QM_KeyframeMatrix>& keys = m_data->compact.keyValues;
        // At factor 0 the second key does not count, which saves turning its quaternion into a
        // matrix.
        const M_Matrix4x3 from = keys[previous].toMatrix(), to = factor == 0 ? from : keys[next].toMatrix();
        out = interpolate(from, to, factor, m_interpolation, false);
    }
    return lastKey;
}

// Values between keys are blended too: from 1 at frame 0 to -1 at frame 10, frame 4 gives 0.2 and
// frame 5 gives 0.
float QM_KeyframeAnimation::getVisibilityFrame(float frame) const {
    const VisibilityTrack* const track = getVisibilityContainer();
    return track && !track->isEmpty() ? track->at(frame, m_lastVisibility) : 1;
}

void QM_KeyframeAnimation::dump() const {
    Sys->verbose("Keyframe animation for object: \"%s\"\n", m_targetName.c_str());
    Sys->verbose("Frame rate: %i\n", m_frameRate);
}

} // namespace QM2
