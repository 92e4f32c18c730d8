/*
 * Prepares the output of a line primitive: the vertices are lent from its line buffer, the
 * device's pipeline is chosen for them, and sorted instances add their lines to the sort buffer.
 */
#include "drivers/dx8drv/LinePrimitive.h"

#include "drivers/dx8drv/Drawing.h"
#include "drivers/dx8drv/LineBuffer.h"
#include "outside/enginecore/geometry/SortBuffer.h"
#include "outside/enginecore/scene/VirtualObject.h"

void P_D3DLinePrimitive::process(P_VirtualObject* object, int instance, P_SortBuffer* sortBuffer) {
    auto& lines = static_cast<P_D3DLineBuffer&>(getLineBuffer());
    const unsigned count = lines.getUsedCount();
    P_D3DOutputPrimitive* const output = P_beginOutput(*object, instance, count, 2 * count);
    if (!output) return;
    const P_D3DProcessing processing = P_D3DProcessing::choose(*output, *object);
    lines.validateDeviceDependent(processing.software, false);
    P_D3DDDVertexBuffer& vertices = lines.getDeviceBuffer();
    if (!vertices.isConstructed()) return;
    // The copy holds the full capacity, so the count is narrowed to the lines in use: 10 lines
    // make 20 vertices.
    vertices.setUsedCount(2 * count);
    output->setVertices(&vertices);
    // Has to follow setVertices(), which resets the processing.
    output->setD3DProcessing(true, processing);
    output->setKind(P_OutputPrimitive::LINES);
    output->setCullingMode(P_OutputPrimitive::CULL_NONE);

    const P_PrimitiveInstance& shown = *object->getPrimitiveInstance(instance);
    if (!shown.isSorting() || !sortBuffer) return;
    const P_DepthKeys keys(*object);
    for (unsigned i = 0; i < count; ++i) {
        const M_Vector3 &start = lines.getStartPosition(i), &end = lines.getEndPosition(i);
        // The key is made from both ends and their midpoint; i lets the entry be traced back to
        // its line.
        sortBuffer->addEntry(keys.getKey(start, end, (start + end) * 0.5f), shown.getMaterial(), instance, i);
    }
}
