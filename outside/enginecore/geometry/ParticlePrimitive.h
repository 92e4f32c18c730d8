#pragma once

#include "outside/enginecore/geometry/ParticleBuffer.h"
#include "outside/enginecore/geometry/Primitive.h"
#include "outside/maths/Matrix4x3.h"

// Particles that share a material.
class P_ParticlePrimitive : public P_Primitive {
public:
    explicit P_ParticlePrimitive(P_CPUDriver* driver);
    std::unique_ptr<P_Primitive> createDuplicate(P_CPUDriver* driver) const override;

    void allocate(unsigned particles);
    P_ParticleBuffer& getParticleBuffer() { return *m_particles; }
    const P_ParticleBuffer& getParticleBuffer() const { return *m_particles; }

    // From the space in which the particles are given to that of the object.
    void setMatrix(const M_Matrix4x3& matrix) { m_matrix = matrix; }
    const M_Matrix4x3& getMatrix() const { return m_matrix; }

protected:
    void duplicate(const P_ParticlePrimitive& other);

private:
    std::unique_ptr<P_ParticleBuffer> m_particles;
    M_Matrix4x3 m_matrix;
};
