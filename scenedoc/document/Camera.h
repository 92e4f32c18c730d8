#pragma once

#include "outside/maths/Matrix3.h"
#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"

class R_MemoryFile;

// The editor's view into a level. The rows of its matrix are its side, up and forward axes.
class KV_Camera {
public:
    KV_Camera() { reset(); }

    void reset();
    M_Vector3d& pos() { return m_position; }
    M_Vector3d readPosition() const { return m_position; }
    void setPosition(const M_Vector3d& position) { m_position = position; }
    void setPosition(double x, double y, double z) { m_position = {x, y, z}; }
    void setTarget(const M_Vector3d& target);
    void setTarget(double x, double y, double z) { setTarget({x, y, z}); }
    const M_Vector3Template<float>& getAngles() const { return m_angles; } // pitch, yaw, roll in radians
    void setAngles(float pitch, float yaw, float roll);
    void rotateCamera(float pitch, float yaw, float roll);
    void roll(float angle);
    void rotateAroundPoint(const M_Vector3d& point, float a, float b, float c);
    void panAroundTarget(double a, double b);

    void move(const M_Vector3d& offset) { m_position += offset; } // the speed plays no part
    void move(double x, double y, double z);                      // along the world's axes
    void moveLocal(const M_Vector3d& offset);                     // along its own axes
    void moveLocal(double x, double y, double z) { moveLocal({x, y, z}); }
    void dolly(double distance) { moveLocal({0, 0, distance}); }
    void moveTarget(double x, double y);

    double getSpeed() const { return m_speed; }
    void increaseSpeed();
    void decreaseSpeed();
    double getFOV() const { return m_fov; } // radians
    void setFOV(double degrees);
    void changeFOV(double degrees);

    const M_Matrix3d& getMatrix() const { return m_matrix; }
    const M_Matrix3d& getInvMatrix() const { return m_inverse; }
    void getHorizon(M_Vector2d& left, M_Vector2d& right) const;

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    static constexpr double HalfWidth = 320; // of the picture that getHorizon speaks of

    void angUpdateMatrices(); // from the angles
    void tgtUpdateMatrices(); // looking from the position at the target
    void setMatrix(const M_Matrix3d& matrix);

    M_Vector3d m_position, m_target;
    M_Matrix3d m_matrix, m_inverse;
    M_Vector3Template<float> m_angles;
    double m_speed;
    double m_fov = 1.5707963705062866;
};
