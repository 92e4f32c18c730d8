/*
 * The plain value types for geometry: vectors, rotations, placements and boxes. A hkRotation holds
 * the turned axes as its columns, and hkTransform builds on it to carry points from an inner space
 * to an outer one and back. The way back uses the transposed rotation, so it is right only while
 * the columns have length one and stand square to each other. Nothing here checks or restores
 * that; isFinite() only looks for numbers that are not finite.
 */
#pragma once

#include <cmath>
#include <vector>

template <class T> using hkArray = std::vector<T>;

// Three components; the fourth carries what is said where it is used, and is 0 elsewhere.
struct alignas(16) hkVector4 {
    float x = 0, y = 0, z = 0, w = 0;

    constexpr hkVector4() = default;
    constexpr hkVector4(float x, float y, float z, float w = 0) : x(x), y(y), z(z), w(w) {}

    // Anything but 0, 1 and 2 gives w; there is no check of the range.
    constexpr float& operator[](int i) { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    constexpr float operator[](int i) const { return i == 0 ? x : i == 1 ? y : i == 2 ? z : w; }
    // Exact, and w counts too: two equal points with a different w are not equal.
    constexpr bool operator==(const hkVector4&) const = default;

    constexpr hkVector4 operator-() const { return {-x, -y, -z, -w}; }
    // The operators take w along, so a value carried there is added and scaled like the others.
    constexpr hkVector4 operator+(const hkVector4& v) const { return {x + v.x, y + v.y, z + v.z, w + v.w}; }
    constexpr hkVector4 operator-(const hkVector4& v) const { return {x - v.x, y - v.y, z - v.z, w - v.w}; }
    constexpr hkVector4 operator*(float s) const { return {x * s, y * s, z * s, w * s}; }
    constexpr hkVector4& operator+=(const hkVector4& v) { return *this = *this + v; }
    constexpr hkVector4& operator-=(const hkVector4& v) { return *this = *this - v; }
    constexpr hkVector4& operator*=(float s) { return *this = *this * s; }

    // Of the first three components.
    constexpr float dot3(const hkVector4& v) const { return x * v.x + y * v.y + z * v.z; }
    // w is 0 in the result, whatever the two carried.
    constexpr hkVector4 cross(const hkVector4& v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }
    float length3() const { return std::sqrt(dot3(*this)); }
    bool isFinite3() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z); }
};

// Where the three axes of a turned frame point.
struct hkRotation {
    // Without arguments, no rotation.
    hkVector4 columns[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

    constexpr bool operator==(const hkRotation&) const = default;

    constexpr hkVector4 rotate(const hkVector4& v) const {
        // The components say how far to go along each turned axis. With a quarter turn about z,
        // (1, 0, 0) becomes the first column, (0, 1, 0).
        return columns[0] * v.x + columns[1] * v.y + columns[2] * v.z;
    }
    constexpr hkVector4 rotateBack(const hkVector4& v) const {
        // Measures the vector along each turned axis, which undoes rotate(): (0, 1, 0) becomes (1,
        // 0, 0) again in that quarter turn.
        return {columns[0].dot3(v), columns[1].dot3(v), columns[2].dot3(v)};
    }
};

struct hkQuaternion {
    float x = 0, y = 0, z = 0, w = 1;

    constexpr hkQuaternion() = default;
    constexpr hkQuaternion(float x, float y, float z, float w) : x(x), y(y), z(z), w(w) {}
    explicit hkQuaternion(const hkRotation& rotation);

    hkRotation getRotation() const;
};

// A placement in space: first the rotation, then the translation.
struct hkTransform {
    hkRotation rotation;
    hkVector4 translation;

    constexpr bool operator==(const hkTransform&) const = default;

    constexpr hkVector4 transform(const hkVector4& point) const {
        return rotation.rotate(point) + translation;
    }
    constexpr hkVector4 transformBack(const hkVector4& point) const {
        // The reverse order of transform(): the translation has to go before the rotation is
        // undone.
        return rotation.rotateBack(point - translation);
    }
    // First what the other does, then what this one does.
    constexpr hkTransform operator*(const hkTransform& inner) const {
        // Turns the inner axes and places the inner origin, so (a * b).transform(p) is
        // a.transform(b.transform(p)), apart from rounding.
        return {{{rotation.rotate(inner.rotation.columns[0]), rotation.rotate(inner.rotation.columns[1]),
                  rotation.rotate(inner.rotation.columns[2])}},
                transform(inner.translation)};
    }
    constexpr hkTransform inverse() const {
        const hkVector4 *c = rotation.columns, back = rotation.rotateBack(translation);
        // The columns become rows, and the translation is turned back as well as negated, since
        // the inverse also rotates first. Without a rotation, (5, 0, 0) simply becomes (-5, 0, 0).
        return {{{{c[0].x, c[1].x, c[2].x}, {c[0].y, c[1].y, c[2].y}, {c[0].z, c[1].z, c[2].z}}}, -back};
    }
    bool isFinite() const {
        return rotation.columns[0].isFinite3() && rotation.columns[1].isFinite3() &&
               rotation.columns[2].isFinite3() && translation.isFinite3();
    }
};

// A box along the axes of its space.
struct hkAabb {
    hkVector4 min, max;

    constexpr bool operator==(const hkAabb&) const = default;
    constexpr bool overlaps(const hkAabb& other) const {
        // Boxes that merely touch overlap, and so do flat ones. A NaN in any of these numbers
        // makes it false.
        return min.x <= other.max.x && other.min.x <= max.x && min.y <= other.max.y && other.min.y <= max.y &&
               min.z <= other.max.z && other.min.z <= max.z;
    }
};
