#include "platform/physics/Types.h"

#include "outside/maths/Quaternion.h"

// The columns of a rotation are the rows of a matrix: both are the places where the axes go.

hkQuaternion::hkQuaternion(const hkRotation& rotation) {
    M_Matrix3 rows;
    for (int i = 0; i < 3; ++i) {
        const hkVector4& column = rotation.columns[i];
        rows[i] = {column.x, column.y, column.z};
    }
    const M_Quaternion q(rows);
    *this = {q.x, q.y, q.z, q.w};
}

hkRotation hkQuaternion::getRotation() const {
    const M_Matrix3 rows = M_Quaternion(w, x, y, z).toMatrix();
    hkRotation rotation;
    for (int i = 0; i < 3; ++i) rotation.columns[i] = {rows[i].x, rows[i].y, rows[i].z};
    return rotation;
}
