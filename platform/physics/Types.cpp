#include "platform/physics/Types.h"

hkQuaternion::hkQuaternion(const hkRotation& rotation) {
    const hkVector4* c = rotation.columns;
    // The largest of the four numbers is found first and divides the others, so that none of them comes from
    // a small difference.
    const float squares[4] = {1 + c[0].x - c[1].y - c[2].z, 1 - c[0].x + c[1].y - c[2].z,
                              1 - c[0].x - c[1].y + c[2].z, 1 + c[0].x + c[1].y + c[2].z};
    int largest = 3;
    for (int i = 0; i < 3; ++i)
        if (squares[i] > squares[largest]) largest = i;
    const float root = std::sqrt(squares[largest]), s = 0.5f / root;
    switch (largest) {
    case 0:
        *this = {root / 2, (c[0].y + c[1].x) * s, (c[2].x + c[0].z) * s, (c[1].z - c[2].y) * s};
        break;
    case 1:
        *this = {(c[0].y + c[1].x) * s, root / 2, (c[1].z + c[2].y) * s, (c[2].x - c[0].z) * s};
        break;
    case 2:
        *this = {(c[2].x + c[0].z) * s, (c[1].z + c[2].y) * s, root / 2, (c[0].y - c[1].x) * s};
        break;
    default:
        *this = {(c[1].z - c[2].y) * s, (c[2].x - c[0].z) * s, (c[0].y - c[1].x) * s, root / 2};
    }
}

hkRotation hkQuaternion::getRotation() const {
    const float s = 2 / (x * x + y * y + z * z + w * w);
    return {{{1 - s * (y * y + z * z), s * (x * y + w * z), s * (x * z - w * y)},
             {s * (x * y - w * z), 1 - s * (x * x + z * z), s * (y * z + w * x)},
             {s * (x * z + w * y), s * (y * z - w * x), 1 - s * (x * x + y * y)}}};
}
