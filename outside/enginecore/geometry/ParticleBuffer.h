#pragma once

#include "outside/enginecore/geometry/Buffer.h"
#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector3.h"

#include <vector>

// Particles as they are drawn: a driver makes a quad of each.
class P_ParticleBuffer : public P_Buffer {
public:
    enum Mode : std::uint32_t {
        FACING = 0,    // faces the camera, turned by the rotation
        STRETCHED = 1, // along the direction, and as long as it
        TRAIL = 2      // from the direction, which is a place here, over the length
    };

    struct ParticleData {
        M_Vector3 position;
        float width = 0, height = 0;
        float u0 = 0, v0 = 0, u1 = 0, v1 = 0;
        G_Color color;
        float rotation = 0; // radians
        M_Vector3 direction;
        Mode mode = FACING;
        float length = 0;
    };

    void setParticleData(unsigned particle, const ParticleData& data) {
        m_particles[particle] = data;
        setChanged(true);
    }
    const ParticleData* getParticles() const { return m_particles.data(); }

protected:
    void alloc(unsigned count, const P_VertexFormat& format) override;
    void realloc(unsigned count, const P_VertexFormat& format, unsigned kept) override;
    void dealloc() override;
    void copy(const P_Buffer& other, unsigned count) override;

private:
    std::vector<ParticleData> m_particles;
};
static_assert(sizeof(P_ParticleBuffer::ParticleData) == 64);
