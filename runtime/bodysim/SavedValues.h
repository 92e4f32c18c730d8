#pragma once

#include "bedrock/MemoryFile.h"

#include <cmath>

// Numbers of saved games and levels. One damaged number would spread from a body to all that it touches, so
// what cannot be a place or a velocity is the stream's data error.
class X_SavedValues {
public:
    explicit X_SavedValues(R_MemoryFile& file) : m_file(file) {}

    static bool isSound(float value) { return std::abs(value) <= Largest; } // not a number never is
    static bool isSound(const M_Vector3& value) {
        return isSound(value.x) && isSound(value.y) && isSound(value.z);
    }

    X_SavedValues& operator>>(float& value) {
        m_file >> value;
        return check(isSound(value));
    }
    X_SavedValues& operator>>(M_Vector3& value) {
        m_file >> value;
        return check(isSound(value));
    }
    X_SavedValues& operator>>(M_Matrix4x3& value) {
        m_file >> value;
        const M_Matrix3& rows = value.rotation;
        check(isSound(rows[0]) && isSound(rows[1]) && isSound(rows[2]) && isSound(value.translation));
        // Its axes must not fall together: others invert it, and take its rotation from it.
        const float lengths = rows[0].length() * rows[1].length() * rows[2].length();
        return check(lengths > 1e-9f && std::abs((rows[0] ^ rows[1]).dot(rows[2])) > 0.001f * lengths);
    }
    X_SavedValues& operator>>(bool& value) {
        m_file >> value;
        return *this;
    }

    // A body's place: nothing but turned and moved.
    void readPlace(M_Matrix4x3& place) {
        *this >> place;
        constexpr float Slack = 0.01f;
        const M_Matrix3& rows = place.rotation;
        for (int i = 0; i < 3; ++i) {
            check(std::abs(rows[i].lengthSquared() - 1) < Slack);
            check(std::abs(rows[i].dot(rows[(i + 1) % 3])) < Slack);
        }
        check((rows[0] ^ rows[1]).dot(rows[2]) > 0);
    }

    // Small things that were hit hard turn very fast.
    void readVelocity(M_Vector3& velocity) {
        m_file >> velocity;
        check(velocity.maxNorm() <= Largest * Largest && std::isfinite(velocity.x + velocity.y + velocity.z));
    }

private:
    static constexpr float Largest = 1e6f; // far more than any level

    X_SavedValues& check(bool isSound) {
        if (!isSound) m_file.throwDataError();
        return *this;
    }

    R_MemoryFile& m_file;
};
