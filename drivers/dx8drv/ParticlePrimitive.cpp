/*
 * Rebuilds the quads of a particle primitive whenever it is processed: four corners for each
 * particle go into the locked vertex buffer, which is then handed to the output together with the
 * indices that particle buffers share. The output has to exist before the device buffer is
 * validated, because the choice of software processing depends on it. Where sorting is asked for,
 * both triangles of a quad are entered with the depth of their particle.
 */
#include "drivers/dx8drv/ParticlePrimitive.h"

#include "drivers/dx8drv/Drawing.h"
#include "drivers/dx8drv/Log.h"
#include "drivers/dx8drv/ParticleBuffer.h"
#include "drivers/dx8drv/ParticleQuads.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/geometry/SortBuffer.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>

void P_D3DParticlePrimitive::process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) {
    auto& particles = static_cast<P_D3DParticleBuffer&>(getParticleBuffer());
    // Four vertices for each of 16384 quads make 65536, as many as 16-bit indices can tell apart.
    // Particles beyond that are not drawn.
    const unsigned count = std::min(particles.getUsedCount(), P_D3DParticleBuffer::MAXIMUM_QUADS);
    P_D3DOutputPrimitive* const output = P_beginOutput(*object, instance, 2 * count, 4 * count);
    if (!output) return;
    const P_D3DProcessing processing = P_D3DProcessing::choose(*output, *object);
    particles.validateDeviceDependent(processing.software, false);
    P_D3DDDVertexBuffer& vertices = particles.getDeviceBuffer();
    P_D3DDDIndexBuffer* const indices = particles.provideIndices();
    if (!vertices.isConstructed() || !indices) return;

    ++P_Statistics::m_databaseVertexBufferUpdates;
    P_logAtRuntime("P_D3DParticlePrimitive - particle vb fill\n");
    const M_Matrix4x3& cameraToWorld = object->getScene()->getCamera()->getObjectToWorldMatrix();
    const P_ParticleView view(getMatrix(), object->getObjectToWorldMatrix(), cameraToWorld);
    vertices.lock();
    P_makeParticleQuads(particles.getParticles(), count, view,
                        reinterpret_cast<P_ParticleVertex*>(vertices.getVertexAddress()));
    vertices.unlock();

    vertices.setUsedCount(4 * count);
    // The index buffer is shared, so its count has to be set for this primitive: two triangles, or
    // six indices, for each quad.
    indices->setUsedCount(6 * count);
    output->setVertices(&vertices);
    output->setIndices(indices);
    output->setD3DProcessing(true, processing);
    output->setKind(P_OutputPrimitive::TRIANGLES);
    output->setCullingMode(P_OutputPrimitive::CULL_NONE);

    const P_PrimitiveInstance& shown = *object->getPrimitiveInstance(instance);
    if (!shown.isSorting() || !sortBuffer) return;
    const P_DepthKeys keys(*object);
    for (unsigned i = 0; i < count; ++i) { // both triangles of a quad lie where its particle does
        // The same matrix as in the view above, so the key is taken where the quad was drawn.
        const M_Vector3 place = particles.getParticles()[i].position * getMatrix();
        const int key = keys.getKey(place, place, place);
        for (const unsigned triangle : {2 * i, 2 * i + 1})
            sortBuffer->addEntry(key, shown.getMaterial(), instance, triangle);
    }
}
