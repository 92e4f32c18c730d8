#pragma once

#include "bedrock/MemoryFile.h"

#include <cmath>

// Numbers of saved games and levels. One damaged number would spread from a body to all that it touches, so
// what cannot be a place or a velocity is the stream's data error. It leaves the old value, with which a game
// may go on.
class X_SavedValues {
public:
    explicit X_SavedValues(R_MemoryFile& file) : m_file(file) {}

    static bool isSound(float value) { return std::abs(value) <= Largest; } // not a number never is
    static bool isSound(const M_Vector3& value) {
        return isSound(value.x) && isSound(value.y) && isSound(value.z);
    }
    // Its axes must not fall together: others invert it, and take its rotation from it.
    static bool isSound(const M_Matrix4x3& value) {
        const M_Matrix3& rows = value.rotation;
        const float lengths = rows[0].length() * rows[1].length() * rows[2].length();
        return isSound(rows[0]) && isSound(rows[1]) && isSound(rows[2]) && isSound(value.translation) &&
               lengths > 1e-9f && std::abs((rows[0] ^ rows[1]).dot(rows[2])) > 0.001f * lengths;
    }

    X_SavedValues& operator>>(float& value) { return take(value); }
    X_SavedValues& operator>>(M_Vector3& value) { return take(value); }
    X_SavedValues& operator>>(M_Matrix4x3& value) { return take(value); }
    X_SavedValues& operator>>(bool& value) {
        m_file >> value;
        return *this;
    }

    // A body's place: nothing but turned and moved.
    void readPlace(M_Matrix4x3& place) {
        take(place, [](const M_Matrix4x3& read) {
            constexpr float Slack = 0.01f;
            const M_Matrix3& rows = read.rotation;
            for (int i = 0; i < 3; ++i)
                if (std::abs(rows[i].lengthSquared() - 1) >= Slack ||
                    std::abs(rows[i].dot(rows[(i + 1) % 3])) >= Slack)
                    return false;
            return isSound(read) && (rows[0] ^ rows[1]).dot(rows[2]) > 0;
        });
    }

    // Small things that were hit hard turn very fast.
    void readVelocity(M_Vector3& velocity) {
        take(velocity, [](const M_Vector3& read) {
            return read.maxNorm() <= Largest * Largest && std::isfinite(read.x + read.y + read.z);
        });
    }

private:
    static constexpr float Largest = 1e6f; // far more than any level

    template <class Value> X_SavedValues& take(Value& value) {
        return take(value, [](const Value& read) { return isSound(read); });
    }
    template <class Value, class Accepts> X_SavedValues& take(Value& value, Accepts accepts) {
        Value read;
        m_file >> read;
        if (!accepts(read)) m_file.throwDataError();
        value = read;
        return *this;
    }

    R_MemoryFile& m_file;
};
