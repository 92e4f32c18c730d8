/*
 * Answers what light needs to know about a place on a triangle: where it lies, how the surface
 * curves there, and what the material sends back or lets through. Nearly all of it rests on
 * sideCoords, whose two numbers, with 1 minus their sum, are the shares of the three corners.
 * These shares blend normals, heights and texture coordinates alike.
 */
#include "lighting/bounceworker/Facet.h"

#include <algorithm>
#include <cmath>

namespace GI {

namespace {

// Pictures repeat beyond their edges.
int wrapped(float position, int size) {
    // For 64 pixels, -0.5 becomes -1, then one turn back gives 63. fmax also turns a NaN into 0,
    // which could not be converted to int.
    const float whole = std::floor(position), turns = std::floor(whole / float(size));
    return std::clamp(int(std::fmax(whole - turns * float(size), 0.0f)), 0, size - 1);
}

// From black through the colour to white.
float colourRamp(float colour, float t) {
    return t < 0.5f ? 2 * t * colour : 1 - (1 - colour) * (1 - 2 * (t - 0.5f));
}

} // namespace

M_Vector2 Facet::sideCoords(const M_Vector3& point) const {
    const M_Vector3 u = corners[1] - corners[0], v = corners[2] - corners[0], d = point - corners[0];
    // Ratios of areas, measured along the normal. A point above the plane therefore gets the same
    // result as the place right below it. The facet must have an area, or this divides by zero.
    const float whole = (u ^ v).dot(normal);
    return {(d ^ v).dot(normal) / whole, (u ^ d).dot(normal) / whole};
}

bool Facet::contains(const M_Vector3& point, float margin) const {
    const M_Vector2 at = sideCoords(point);
    return at.x >= -margin && at.y >= -margin && at.x + at.y <= 1 + margin;
}

M_Vector3 Facet::pulledInside(const M_Vector3& point) const {
    const M_Vector2 at = sideCoords(point);
    // The shares add up to 1, so without the negative ones the sum is at least 1 and the division
    // holds. Sides of 0.7 and 0.5 leave shares of 0, 0.7 and 0.5, which are then divided by 1.2.
    const float a = std::max(1 - at.x - at.y, 0.0f), b = std::max(at.x, 0.0f), c = std::max(at.y, 0.0f);
    return (corners[0] * a + corners[1] * b + corners[2] * c) / (a + b + c);
}

Facet::Curve Facet::curveAt(const M_Vector3& point) const {
    constexpr float Smooth = 0.8f;   // a corner that bends more stands for an edge
    constexpr float Highest = 0.05f; // or a hill would show no shadow of what stands on it
    const M_Vector2 at = sideCoords(point);
    const float shares[] = {1 - at.x - at.y, at.x, at.y};
    M_Vector3 bent;
    // A facet that looks away from a lamp a little would lie in its own shadow.
    float height = 0;
    for (int i = 0; i < 3; ++i) {
        const M_Vector3& vector = source->cornerVectors[i];
        bent += vector * shares[i];
        // How far the plane through this corner, at right angles to its vector, lies above the
        // point. Corners that bend too much add no height, though they still turn the normal.
        // Planes below the point count as 0, so the place never sinks under the facet.
        if (vector.dot(normal) > Smooth) height += shares[i] * std::max(vector.dot(corners[i] - point), 0.0f);
    }
    bent.normalize();
    return {point + normal * std::clamp(height, 0.0f, Highest), bent};
}

Color8 Facet::surfaceTexel(const M_Vector3& point) const {
    if (!texture) return {255, 255, 255, 255};
    const M_Vector2* at = source->textureLayers[0].coordinates;
    const M_Vector2 sides = sideCoords(point),
                    position = at[0] + (at[1] - at[0]) * sides.x + (at[2] - at[0]) * sides.y;
    return texture->pixel(wrapped(position.x * float(texture->width()), texture->width()),
                          wrapped(position.y * float(texture->height()), texture->height()));
}

ColorF Facet::reflection(Color8 texel, float most) {
    // Alpha scales the colour: 200 with an alpha of 128 sends back about 0.39, and opaque white is
    // cut from 1 to the limit.
    const auto channel = [&](int value) { return std::min(float(value * texel.c3) / (255 * 255), most); };
    return {channel(texel.c0), channel(texel.c1), channel(texel.c2)};
}

ColorF Facet::transmission(const M_Vector3& point) const {
    switch (source->renderSpec) {
    case Polygon::Add:
    case Polygon::NoShadows:
        return {1, 1, 1};
    case Polygon::Mul:
    case Polygon::Blend: {
        const Color8 texel = surfaceTexel(point);
        const ColorF kept = reflection(texel);
        const auto channel = [&](int value, float kept) {
            const float colour = float(value) / 255;
            const float passed =
                source->renderSpec == Polygon::Mul ? colour : colourRamp(colour, 1 - float(texel.c3) / 255);
            // Sending back and letting through must not add up to more than 1, or light would
            // grow. Opaque white under Mul keeps 0.9, so only 0.1 passes.
            return std::min(passed, 1 - kept);
        };
        return {channel(texel.c0, kept.r), channel(texel.c1, kept.g), channel(texel.c2, kept.b)};
    }
    default:
        return {};
    }
}

} // namespace GI
