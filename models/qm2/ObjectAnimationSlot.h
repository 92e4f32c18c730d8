#pragma once

#include "models/qm2/KeyframeAnimation.h"

#include <utility>

namespace QM2 {

// Holds an animation that several models may play.
class QM_KeyframeAnimationHandle {
public:
    QM_KeyframeAnimationHandle() = default;
    explicit QM_KeyframeAnimationHandle(QM_KeyframeAnimation* animation) : m_animation(animation) {
        if (m_animation) m_animation->increaseObjectReferenceCount();
    }
    QM_KeyframeAnimationHandle(const QM_KeyframeAnimationHandle& other)
        : QM_KeyframeAnimationHandle(other.m_animation) {}
    QM_KeyframeAnimationHandle(QM_KeyframeAnimationHandle&& other) noexcept
        : m_animation(std::exchange(other.m_animation, nullptr)) {}
    QM_KeyframeAnimationHandle& operator=(QM_KeyframeAnimationHandle other) noexcept {
        std::swap(m_animation, other.m_animation);
        return *this;
    }
    ~QM_KeyframeAnimationHandle() {
        if (m_animation) m_animation->release();
    }

    QM_KeyframeAnimation* get() const { return m_animation; }
    QM_KeyframeAnimation* operator->() const { return m_animation; }
    explicit operator bool() const { return m_animation; }

private:
    QM_KeyframeAnimation* m_animation = nullptr;
};

// What a model plays under one index: an animation for each mesh that moves.
struct QM_ObjectAnimationSlot {
    explicit QM_ObjectAnimationSlot(unsigned meshes) : animations(meshes), lastKeys(meshes) {}

    void insert(unsigned mesh, QM_KeyframeAnimation* animation) {
        QM_KeyframeAnimationHandle handle(animation); // first: it may be the one that is there
        remove(mesh);
        if (mesh >= animations.size()) { // the model got it later
            animations.resize(mesh + 1);
            lastKeys.resize(mesh + 1);
        }
        if (!count) {
            frameRate = animation->getFrameRate();
            loopToFrame = animation->getLoopToFrame();
        }
        frames = std::max(frames, animation->getTotalFrameCount());
        animations[mesh] = std::move(handle);
        ++count;
    }
    void remove(unsigned mesh) {
        if (mesh >= animations.size() || !animations[mesh]) return;
        animations[mesh] = {};
        --count;
    }

    int count = 0; // of the meshes that move
    int frameRate = 0;
    unsigned frames = 0, loopToFrame = 0;
    std::vector<QM_KeyframeAnimationHandle> animations; // of each mesh; none where it does not move
    std::vector<int> lastKeys;                          // where each was last
};

} // namespace QM2
