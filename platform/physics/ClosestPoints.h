#pragma once

#include "platform/physics/Collidable.h"

// Where two shapes are closest to each other.
struct hkContactPoint {
    hkVector4 position; // on the second one's surface
    hkVector4
        separatingNormal; // from the second one to the first; the distance in w, negative when they penetrate

    float getDistance() const { return separatingNormal.w; }
};

// One point for each pair of their parts (children of lists, triangles) that are no further apart than the
// tolerance; triangles that only continue a nearer one's surface give none. Appends to the array.
void hkGetClosestPoints(const hkShape& a, const hkTransform& atA, const hkShape& b, const hkTransform& atB,
                        float tolerance, hkArray<hkContactPoint>& points);
// What only touches, or rests on the other one, does not penetrate it.
bool hkIsPenetrating(const hkShape& a, const hkTransform& atA, const hkShape& b, const hkTransform& atB);

// The same for collidables; those without a shape touch nothing.
void hkGetClosestPoints(const hkCollidable& a, const hkCollidable& b, float tolerance,
                        hkArray<hkContactPoint>& points);
bool hkIsPenetrating(const hkCollidable& a, const hkCollidable& b);
