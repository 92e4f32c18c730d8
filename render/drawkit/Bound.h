#pragma once

#include "outside/maths/Matrix4x3.h"

namespace R {

class ConvexVolume;

// Encloses something, to leave it out of a picture in which it cannot be seen.
class Bound {
public:
    virtual ~Bound() = default;
    // False when it lies outside for sure.
    virtual bool isInsideVolume(const ConvexVolume* volume, const M_Matrix4x3& localToWorld) const = 0;
};

class BoundBox final : public Bound {
public:
    BoundBox() = default;
    BoundBox(const M_Vector3& min, const M_Vector3& max) : m_min(min), m_max(max) {}

    void setMin(const M_Vector3& min) { m_min = min; }
    void setMax(const M_Vector3& max) { m_max = max; }
    const M_Vector3& getMin() const { return m_min; }
    const M_Vector3& getMax() const { return m_max; }

    bool isInsideVolume(const ConvexVolume* volume, const M_Matrix4x3& localToWorld) const override;

private:
    M_Vector3 m_min, m_max;
};

// Grows with the length of the matrix's first row: matrices that stretch an axis more need a box.
class BoundSphere final : public Bound {
public:
    BoundSphere() = default;
    BoundSphere(const M_Vector3& center, float radius) : m_center(center), m_radius(radius) {}

    void setCenter(const M_Vector3& center) { m_center = center; }
    void setRadius(float radius) { m_radius = radius; }
    const M_Vector3& getCenter() const { return m_center; }
    float getRadius() const { return m_radius; }

    bool isInsideVolume(const ConvexVolume* volume, const M_Matrix4x3& localToWorld) const override;

private:
    M_Vector3 m_center;
    float m_radius = 0;
};

} // namespace R
