#pragma once

#include "outside/enginecore/geometry/ParticleBuffer.h"
#include "outside/maths/Matrix4x3.h"

// A corner of a particle's quad, as it lies in the device.
struct P_ParticleVertex {
    M_Vector3 position, normal;
    G_Color color;
    float u, v;
};
static_assert(sizeof(P_ParticleVertex) == 36);

// The space in which quads are drawn, as particles and the camera find it.
struct P_ParticleView {
    // Particles are given in the primitive's space and drawn in the object's.
    P_ParticleView(const M_Matrix4x3& particlesToObject, const M_Matrix4x3& objectToWorld,
                   const M_Matrix4x3& cameraToWorld);

    M_Matrix4x3 toDrawn;
    M_Vector3 right, up; // for the camera, each as long as a unit of the particles' space
    M_Vector3 away;      // from the camera, with a length of 1
    float unit;
};

// Four corners for each particle: of one that faces the camera top left, top right, bottom right, bottom
// left.
void P_makeParticleQuads(const P_ParticleBuffer::ParticleData* particles, unsigned count,
                         const P_ParticleView& view, P_ParticleVertex* vertices);
