/*
 * Draws a mesh whose vertices may follow bones, which either the device or the processor applies.
 * process() lets P_D3DProcessing choose, prepares the vertex buffer accordingly, skins it if the
 * processor has to, and hands everything to P_outputMesh(). The bones and the quality of the last
 * skinning are kept, so that an object at rest is not skinned again.
 */
#include "drivers/dx8drv/SkinMesh.h"

#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/Drawing.h"
#include "drivers/dx8drv/Log.h"
#include "drivers/dx8drv/Skinning.h"
#include "drivers/dx8drv/TriangleBuffer.h"
#include "drivers/dx8drv/VertexBuffer.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>

// What becomes of its vertices depends on the material that it is drawn with.
void P_D3DSkinMesh::preload() {
    P_logAtRuntime("mesh preload\n");
    const bool software = !P_Driver::m_initializedDriver->getDriverCaps().hardwareVertexProcessing;
    if (getTriangleCount()) getTriangleBuffer().validateDeviceDependent(software, false);
}

void P_D3DSkinMesh::process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) {
    P_D3DOutputPrimitive* const output = P_beginOutput(*object, instance, *this);
    if (!output) return;
    const unsigned bones = unsigned(getVertexFormat().getBoneCount());
    const P_D3DProcessing processing = P_D3DProcessing::choose(*output, *object, bones);
    auto& vertices = static_cast<P_D3DVertexBuffer&>(getVertexBuffer());
    // Before the validation, which then already knows who does the skinning.
    vertices.setSkinnedByDirect3D(processing.skinningMatrices);
    vertices.validateDeviceDependent(processing.software, processing.tesselation);
    // After the validation, since both functions look at the device buffer.
    if (bones && !processing.skinningMatrices && needsSkinning(*object)) skin(*object);
    P_outputMesh(*output, processing, vertices, static_cast<P_D3DTriangleBuffer&>(getTriangleBuffer()),
                 instance, sortBuffer);
}

bool P_D3DSkinMesh::needsSkinning(const P_VirtualObject& object) const {
    const auto& vertices = static_cast<const P_D3DVertexBuffer&>(getVertexBuffer());
    const auto alike = [](const M_Matrix4x3* now, const M_Matrix4x3& then) {
        // Compared with the bones last used, not those of the last frame, so slow movements add up
        // until they pass the tolerance. A shift of 0.0005 keeps the old vertices, one of 0.002
        // does not.
        for (int row = 0; row < 4; ++row)
            if (((*now)[row] - then[row]).maxNorm() > 0.001f) return false;
        return true;
    };
    const std::vector<const M_Matrix4x3*>& bones = object.getBoneMatrices();
    // Better quality than asked for is good enough. A different number of bones counts as a change
    // too.
    return !object.isSkinOptimizationEnabled() || !vertices.getDeviceBuffer().areContentsValid() ||
           m_quality < object.getSkinQuality() || !std::ranges::equal(bones, m_bones, alike);
}

void P_D3DSkinMesh::skin(const P_VirtualObject& object) {
    P_D3DDDVertexBuffer& target = static_cast<P_D3DVertexBuffer&>(getVertexBuffer()).getDeviceBuffer();
    if (!target.isConstructed()) return;
    P_logAtRuntime("P_D3DMeshImplementation - skinning vb fill\n");
    ++P_Statistics::m_databaseVertexBufferUpdates;
    m_bones.clear();
    // Copied, because the object's own matrices move on.
    for (const M_Matrix4x3* const bone : object.getBoneMatrices()) m_bones.push_back(*bone);
    m_quality = object.getSkinQuality();
    target.lock();
    P_skin(*this, m_bones, m_quality, target);
    target.unlock();
    // Only now, when the buffer is filled.
    target.setContentsValid(true);
}
