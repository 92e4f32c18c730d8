#pragma once

#include "models/records/Record.h"

namespace QM2 {

// When the keys of a track come, and which of them a frame lies between.
class QM_KeyTimes {
public:
    struct Place {
        unsigned previous, next;
        float factor; // how far it is from one to the other
    };

    // Keys come in the order of their frames; there must be one. The hint is where the frame before was
    // found: one who plays forward finds the next frame at once.
    Place find(float frame, int& hint) const {
        // Most are asked for in order: they lie between the same keys as the one before, or the next ones.
        std::size_t next = unsigned(hint);
        if (next && next < keyFrames.size() && frame < float(frameCount) - 1) {
            float from = keyFrames[next - 1], to = keyFrames[next];
            if (frame >= to && next + 1 < keyFrames.size()) {
                hint = int(++next);
                from = to, to = keyFrames[next];
            }
            if (from <= frame && frame < to && from >= 0)
                return {unsigned(next) - 1, unsigned(next), (frame - from) / (to - from)};
        }
        return search(frame, hint);
    }
    // Where a frame lies after the track has begun again, perhaps many times.
    float wrap(float frame) const;

    bool looping = false;
    bool wrapToLoop =
        false; // it moves from the last key back to the loop-to frame, which takes one frame more
    unsigned loopToFrame = 0;
    unsigned frameCount = 0;
    Vector<short> keyFrames;

private:
    Place search(float frame, int& hint) const;
};

// A track of an animation: values at some frames, and straight lines between them.
template <class T> class LinearlyOptimizedContainer : public QM_KeyTimes {
public:
    LinearlyOptimizedContainer() = default;
    template <class Key> LinearlyOptimizedContainer(const QM_KeyTimes& times, const Vector<Key>& keys)
        : QM_KeyTimes(times) {
        keyFrames.reserve(keys.size());
        keyValues.reserve(keys.size());
        for (const Key& key : keys) {
            keyFrames.push_back(static_cast<short>(key.frame));
            keyValues.push_back(T(key.value));
        }
    }

    bool isEmpty() const { return keyValues.empty(); }
    T at(float frame, int& hint) const {
        const Place place = find(frame, hint);
        const T& previous = keyValues[place.previous];
        if (place.factor == 0) return previous;
        return previous + (keyValues[place.next] - previous) * place.factor;
    }

    Vector<T> keyValues;
};

} // namespace QM2
