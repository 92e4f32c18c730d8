/*
 * Computes the corners of particle quads on the processor. The view is built first and brings the
 * camera's axes into the space of drawing. For each particle, two half axes are then found, either
 * facing the camera or lying along a direction, and the corners are the center plus or minus
 * these.
 */
#include "drivers/dx8drv/ParticleQuads.h"

#include <cmath>

P_ParticleView::P_ParticleView(const M_Matrix4x3& particlesToObject, const M_Matrix4x3& objectToWorld,
                               const M_Matrix4x3& cameraToWorld)
    : toDrawn(particlesToObject) {
    // Camera axes are given in the world, so they go back through the inverse into the particles'
    // space.
    M_Matrix3 fromWorld = (particlesToObject * objectToWorld).rotation;
    fromWorld.invert();
    const auto bring = [&](const M_Vector3& axis) {
        // Normalizing between the two matrices drops the scale of the world but keeps that of the
        // primitive: if it doubles sizes, right has a length of 2, and so has unit.
        return (axis * fromWorld).normalizeSafe() * particlesToObject.rotation;
    };
    right = bring(cameraToWorld.rotation[0]);
    up = bring(cameraToWorld.rotation[1]);
    away = bring(cameraToWorld.rotation[2]).normalizeSafe();
    unit = right.length();
}

// Half of a quad's way from left to right, and from bottom to top.
struct Halves {
    M_Vector3 x, y;
};

static Halves face(const P_ParticleBuffer::ParticleData& particle, const P_ParticleView& view) {
    const float width = particle.width * 0.5f, height = particle.height * 0.5f;
    if (particle.rotation == 0) return {view.right * width, view.up * height};
    // A quarter turn gives s = -1 and c = 0, so that x points along up and y against right.
    const float s = std::sin(-particle.rotation), c = std::cos(-particle.rotation);
    return {(view.right * c - view.up * s) * width, (view.right * s + view.up * c) * height};
}

// Along the way y, and as broad as the particle is wide.
static Halves lieAlong(const M_Vector3& y, float width, const P_ParticleView& view) {
    // At right angles to both the way and the line of sight, which turns the broad side to the
    // camera as far as y allows.
    return {(y ^ view.away).normalizeSafe() * (width * 0.5f * view.unit), y};
}

void P_makeParticleQuads(const P_ParticleBuffer::ParticleData* particles, unsigned count,
                         const P_ParticleView& view, P_ParticleVertex* vertex) {
    const M_Vector3 normal = -view.away;
    for (const auto* particle = particles; particle != particles + count; ++particle, vertex += 4) {
        M_Vector3 center = particle->position * view.toDrawn;
        Halves halves;
        M_Vector3 way;
        if (particle->mode == P_ParticleBuffer::STRETCHED)
            way = particle->direction * view.toDrawn.rotation;
        else if (particle->mode == P_ParticleBuffer::TRAIL)
            way = (particle->direction - particle->position) * view.toDrawn.rotation;
        // Particles of other modes rely on way starting as zero. Those without any direction to
        // lie along end here too.
        if (way == M_Vector3::zero()) {
            halves = face(*particle, view);
        } else if (particle->mode == P_ParticleBuffer::STRETCHED) {
            // The length of the direction counts: with a length of 3 and a height of 2, the quad
            // reaches 3 to either side of its center.
            halves = lieAlong(way * (particle->height * 0.5f), particle->width, view);
        } else {
            // Here direction is a point, and merely tells which way to go. The center moves by
            // half the length, so one end stays at the particle.
            const M_Vector3 half = way.normalize() * (particle->length * 0.5f * view.unit);
            center += half;
            // Negated, so that the top edge, which has v0, is the one at the particle.
            halves = lieAlong(-half, particle->width, view);
        }
        const auto& [x, y] = halves;
        const G_Color color = particle->color;
        vertex[0] = {center - x + y, normal, color, particle->u0, particle->v0};
        vertex[1] = {center + x + y, normal, color, particle->u1, particle->v0};
        vertex[2] = {center + x - y, normal, color, particle->u1, particle->v1};
        vertex[3] = {center - x - y, normal, color, particle->u0, particle->v1};
    }
}
