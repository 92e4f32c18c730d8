#pragma once

#include "models/qm2/LinearlyOptimizedContainer.h"
#include "models/records/AnimationChunks.h"
#include "outside/maths/Quaternion.h"

#include <memory>

namespace QM2 {

// A placement without scale, as long animations keep it.
struct QM_KeyframeMatrix {
    M_Vector3 translation;
    M_Quaternion rotation;

    QM_KeyframeMatrix() = default;
    explicit QM_KeyframeMatrix(const M_Matrix4x3& matrix)
        : translation(matrix.translation), rotation(matrix.rotation) {}
    M_Matrix4x3 toMatrix() const { return {rotation.toMatrix(), translation}; }
};
static_assert(sizeof(QM_KeyframeMatrix) == 28);

// How one mesh moves, and when it is to be seen.
//
// Copies share the keys. The animation itself may belong to several models, and counts them: a model that
// takes it calls increaseObjectReferenceCount, and release when it needs it no more, as does who made it.
class QM_KeyframeAnimation {
public:
    using VisibilityTrack = LinearlyOptimizedContainer<float>;

    QM_KeyframeAnimation() = default;
    QM_KeyframeAnimation(const KeyframeAnimationChunk& record, bool withVisibility) {
        construct(record, withVisibility);
    }
    explicit QM_KeyframeAnimation(const R_String& fileName) { construct(fileName); }
    QM_KeyframeAnimation(const QM_KeyframeAnimation& other) { construct(other); }
    QM_KeyframeAnimation& operator=(const QM_KeyframeAnimation& other) { return construct(other), *this; }

    void construct(const KeyframeAnimationChunk& record, bool withVisibility);
    // From a file that holds one such record and nothing else. The visibility is left out.
    void construct(const R_String& fileName);
    void construct(const QM_KeyframeAnimation& other);
    void destruct();
    bool isConstructed() const { return m_data != nullptr; }

    void setAnimationTargetName(const R_String& name) { m_targetName = name; } // the mesh
    const R_String& getAnimationTargetName() const { return m_targetName; }
    void setFrameRate(int framesPerSecond) { m_frameRate = framesPerSecond; }
    int getFrameRate() const { return m_frameRate; }
    bool isLooping() const { return getTimes().looping; }
    unsigned getLoopToFrame() const { return getTimes().loopToFrame; }
    unsigned getTotalFrameCount() const { return getTimes().frameCount; }
    // Otherwise the mesh only turns and moves.
    bool mayScale() const { return m_data && m_data->matrices; }
    // Without keys the mesh stays where it is.
    bool hasTransformKeys() const { return !getTimes().keyFrames.empty(); }
    // Null when it was built without.
    const VisibilityTrack* getVisibilityContainer() const {
        return m_data ? m_data->visibility.get() : nullptr;
    }

    void animate(M_Matrix4x3& out, float seconds) const { animateFrame(out, float(m_frameRate) * seconds); }
    void animateFrame(M_Matrix4x3& out, float frame) const {
        m_lastKey = animateFrameWithLastFrame(out, frame, m_lastKey);
    }
    // For who plays the animation at several places at once: each keeps the number that the last call gave.
    int animateWithLastFrame(M_Matrix4x3& out, float seconds, int lastKey) const {
        return animateFrameWithLastFrame(out, float(m_frameRate) * seconds, lastKey);
    }
    int animateFrameWithLastFrame(M_Matrix4x3& out, float frame, int lastKey) const;
    // Above 0 the mesh is to be seen, as it is without a track.
    float getVisibility(float seconds) const { return getVisibilityFrame(float(m_frameRate) * seconds); }
    float getVisibilityFrame(float frame) const;

    int increaseObjectReferenceCount() const { return ++m_owners; }
    int decreaseObjectReferenceCount() const { return --m_owners; }
    int getObjectReferenceCount() const { return m_owners; }
    void release() const {
        if (m_owners == 1)
            delete this;
        else
            --m_owners;
    }
    int getDataReferenceCount() const { return int(m_data.use_count()); }

    void dump() const;

private:
    // One of the two holds the keys: matrices only where there is more to them than a rotation.
    struct SharedData {
        const QM_KeyTimes* times = &compact;
        LinearlyOptimizedContainer<QM_KeyframeMatrix> compact;
        std::unique_ptr<LinearlyOptimizedContainer<M_Matrix4x3>> matrices;
        std::unique_ptr<VisibilityTrack> visibility;
    };
    const QM_KeyTimes& getTimes() const { return m_data ? *m_data->times : sm_none; }

    static const QM_KeyTimes sm_none;

    std::shared_ptr<const SharedData> m_data;
    R_String m_targetName;
    int m_frameRate = 0;
    Interpolation m_interpolation = Interpolation::Linear;
    bool m_preserveScale = false;
    mutable int m_lastKey = 0, m_lastVisibility = 0, m_owners = 1;
};

} // namespace QM2
