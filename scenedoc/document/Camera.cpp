/*
 * Keeps the position and orientation of a view, and moves, turns and stores it. The orientation
 * comes either from the angles or from looking at the target, and both ways end in setMatrix,
 * which keeps the inverse in step. Vectors are rows and multiply matrices from the left, so in a
 * product the leftmost rotation acts first. The angles change only through setAngles and load.
 */
#include "scenedoc/document/Camera.h"

#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Stream.h"

#include <algorithm>
#include <cmath>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;

// Stored views were made with these.
constexpr double Pi = 3.1415927410125732;
constexpr double Radian = Pi / 180;
constexpr float Quarter = 0.7853981852531433f;

Matrix turn(const Vector& axis, double angle) {
    return Matrix().makeRotation(axis, static_cast<float>(angle));
}

} // namespace

// The field of view is not touched, so it survives a reset.
void KV_Camera::reset() {
    m_speed = 1.0;
    m_position = {0, 8, -8};
    m_target = {0, 8, 0};
    setAngles(Quarter, 0, 0);
}

void KV_Camera::setTarget(const Vector& target) {
    m_target = target;
    tgtUpdateMatrices();
}

void KV_Camera::setAngles(float pitch, float yaw, float roll) {
    m_angles = {pitch, yaw, roll};
    angUpdateMatrices();
}

void KV_Camera::rotateCamera(float pitch, float yaw, float roll) {
    setAngles(m_angles.x + pitch, m_angles.y + yaw, m_angles.z + roll);
}

void KV_Camera::roll(float angle) {
    // Only side and up turn; the forward axis is the axis of the turn and is carried over.
    const Matrix around = turn(m_matrix[2], angle);
    setMatrix({m_matrix[0] * around, m_matrix[1] * around, m_matrix[2]});
}

void KV_Camera::rotateAroundPoint(const Vector& point, float a, float b, float c) {
    const Vector offset = m_position - point;
    // The side axis has to be read before rotateCamera replaces the matrix.
    m_position = point + offset * turn(m_matrix[0], a) * turn(Vector::unitY(), b) * turn(Vector::unitZ(), c);
    rotateCamera(a, b, c);
}

void KV_Camera::panAroundTarget(double a, double b) {
    // Rotations keep the distance to the target. The view is aimed again afterwards, since the
    // position has changed.
    m_position = m_target + (m_position - m_target) * turn(m_matrix[0], a) * turn(Vector::unitY(), b);
    tgtUpdateMatrices();
}

void KV_Camera::move(double x, double y, double z) { m_position += Vector(x, y, z) * m_speed; }

// The row vector times the matrix gives x * side + y * up + z * forward. At speed 2, a dolly of 1
// goes 2 forward.
void KV_Camera::moveLocal(const Vector& offset) { m_position += offset * m_speed * m_matrix; }

void KV_Camera::moveTarget(double x, double y) { setTarget(m_target + Vector(x, y, 0) * m_matrix); }

void KV_Camera::increaseSpeed() { m_speed = std::min(m_speed * 2, 8.0); }

void KV_Camera::decreaseSpeed() { m_speed = std::max(m_speed / 2, 0.0625); }

void KV_Camera::setFOV(double degrees) {
    // Both ends are excluded, as getHorizon divides by the tangent of half the angle. Other values
    // are ignored.
    if (degrees > 0 && degrees < 180) m_fov = degrees * Radian;
}

void KV_Camera::changeFOV(double degrees) {
    const double fov = m_fov + degrees * Radian;
    if (fov > 0 && fov < Pi) m_fov = fov;
}

// The points of the picture's left and right border, measured from its middle, whose rays run level.
void KV_Camera::getHorizon(M_Vector2d& left, M_Vector2d& right) const {
    const double distance = HalfWidth / std::tan(m_fov / 2);
    const double side = m_matrix[0].y, forward = m_matrix[2].y;
    double up = m_matrix[1].y;
    if (std::abs(up) < 1e-6) up = 1e-6; // it looks straight up or down, or lies on its side
    // A ray through (x, y) is level when x * side + y * up + distance * forward is 0 in height,
    // solved here for y. With 90 degrees, distance is 320; for side 0, forward -0.6 and up 0.8
    // both points lie at 240.
    left = {-HalfWidth, (side * HalfWidth - forward * distance) / up};
    right = {HalfWidth, (-side * HalfWidth - forward * distance) / up};
}

void KV_Camera::angUpdateMatrices() {
    setMatrix(turn(Vector::unitZ(), m_angles.z) * turn(Vector::unitX(), m_angles.x) *
              turn(Vector::unitY(), m_angles.y));
}

void KV_Camera::tgtUpdateMatrices() {
    Vector forward = (m_target - m_position).normalizeSafe();
    // Position and target coincide, so there is no direction to take.
    if (forward == Vector::zero()) forward = Vector::unitZ();
    // Straight up and down, the top of the picture is where tilting the camera there would have brought it.
    Vector up = std::abs(forward.y) < 1 - 1e-9 ? Vector::unitY() : Vector(0, 0, forward.y > 0 ? -1 : 1);
    // Removing the part along forward makes the axes perpendicular, as the cross product below
    // needs for a side of length 1.
    up = (up - up.projectedOn(forward)).normalize();
    setMatrix({up ^ forward, up, forward});
}

void KV_Camera::setMatrix(const Matrix& matrix) {
    m_matrix = m_inverse = matrix;
    m_inverse.invert();
}

void KV_Camera::load(R_MemoryFile& file) {
    // Target and field of view are not in the stream; the matrix is rebuilt from the angles.
    file >> m_position >> m_angles >> m_speed;
    angUpdateMatrices();
}

void KV_Camera::save(R_MemoryFile& file) const { file << m_position << m_angles << m_speed; }
