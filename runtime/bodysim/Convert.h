#pragma once

#include "outside/maths/Matrix4x3.h"
#include "platform/physics/Types.h"

// Between the engine's maths and that of `platform/physics`. A matrix's rows are the columns of a rotation
// there: both are the places where the axes go.
namespace X_Convert {

inline void toHVector4(hkVector4& to, const M_Vector3& from) { to = {from.x, from.y, from.z, 0}; }
inline M_Vector3 toMVector3(const hkVector4& from) { return {from.x, from.y, from.z}; }

inline void toHTransform(hkTransform& to, const M_Matrix4x3& from) {
    for (int i = 0; i < 3; ++i) toHVector4(to.rotation.columns[i], from.rotation[i]);
    toHVector4(to.translation, from.translation);
}
inline M_Matrix4x3 toMMatrix4x3(const hkTransform& from) {
    const hkVector4* columns = from.rotation.columns;
    return {{toMVector3(columns[0]), toMVector3(columns[1]), toMVector3(columns[2])},
            toMVector3(from.translation)};
}

inline void toHQuaternion(hkQuaternion& to, const M_Matrix3& from) {
    hkRotation rotation;
    for (int i = 0; i < 3; ++i) toHVector4(rotation.columns[i], from[i]);
    to = hkQuaternion(rotation);
}
inline M_Matrix3 toMMatrix3(const hkQuaternion& from) {
    const hkRotation rotation = from.getRotation();
    return {toMVector3(rotation.columns[0]), toMVector3(rotation.columns[1]),
            toMVector3(rotation.columns[2])};
}

} // namespace X_Convert
