/*
 * Brings the buffers of a mesh into the device, either early through preload or when it is drawn
 * through process, which then passes them on for output.
 */
#include "drivers/dx8drv/TriangleMesh.h"

#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/Drawing.h"
#include "drivers/dx8drv/Log.h"
#include "drivers/dx8drv/TriangleBuffer.h"
#include "drivers/dx8drv/VertexBuffer.h"

void P_D3DTriangleMesh::preload() {
    P_logAtRuntime("mesh preload\n");
    const bool software = !P_Driver::m_initializedDriver->getDriverCaps().hardwareVertexProcessing;
    // Empty buffers are passed over. So are dynamic vertices, which process validates when the
    // mesh is drawn.
    if (getTriangleCount()) getTriangleBuffer().validateDeviceDependent(software, false);
    if (getVertexCount() && !getVertexFormat().isDynamic())
        getVertexBuffer().validateDeviceDependent(software, false);
}

void P_D3DTriangleMesh::process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) {
    P_D3DOutputPrimitive* const output = P_beginOutput(*object, instance, *this);
    // Without an output nothing is validated or drawn.
    if (!output) return;
    const P_D3DProcessing processing = P_D3DProcessing::choose(*output, *object);
    // The kind of processing has to be chosen before, since the vertices are validated for it.
    getVertexBuffer().validateDeviceDependent(processing.software, processing.tesselation);
    P_outputMesh(*output, processing, static_cast<P_D3DVertexBuffer&>(getVertexBuffer()),
                 static_cast<P_D3DTriangleBuffer&>(getTriangleBuffer()), instance, sortBuffer);
}
