/*
 * Manages the vertex and index buffers of an output primitive. Buffers are either lent by somebody
 * else, and then merely forgotten, or borrowed from the driver's managers, and then given back.
 * Requests go through exchange(), which keeps a borrowed buffer that still fits. Before the device
 * goes, the static functions at the end make the output primitives of one driver give up their
 * buffers, and then empty its managers.
 */
#include "drivers/dx8drv/OutputPrimitive.h"

#include "drivers/dx8drv/BufferManager.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/DDIndexBuffer.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/Log.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/materials/Material.h"

#include <utility>

// Counts the output primitives of all drivers together; the destructor that brings it to 0 cleans
// up the managers.
static int outputPrimitives = 0;

P_D3DOutputPrimitive::P_D3DOutputPrimitive(P_D3D& driver) : m_driver(driver) { ++outputPrimitives; }

// Its own buffers go back first, so that the managers have them when they are emptied. The call
// names its class because a virtual call would not go further down from a destructor anyway.
P_D3DOutputPrimitive::~P_D3DOutputPrimitive() {
    P_D3DOutputPrimitive::recycle();
    if (--outputPrimitives) return;
    m_driver.getVertexBufferManager().dump();
    m_driver.getIndexBufferManager().dump();
    deleteVertexBuffers(m_driver);
    deleteIndexBuffers(m_driver);
}

void P_D3DOutputPrimitive::recycle() {
    recycleVertices();
    recycleClipperVertices();
    recycleIndices();
}

// Without indices the vertices count by themselves, but an index buffer with nothing used in it
// means that they draw nothing. Clipper vertices are enough on their own.
bool P_D3DOutputPrimitive::containsData() const {
    return (m_vertices && m_vertices->getUsedCount() && (!m_indices || m_indices->getUsedCount())) ||
           (m_clipperVertices && m_clipperVertices->getUsedCount());
}

// Call it after setVertices(): recycling the old vertices resets both values.
void P_D3DOutputPrimitive::setD3DProcessing(bool pipeline, const P_D3DProcessing& processing) {
    m_pipeline = pipeline;
    m_processing = processing;
}

// --- lent and borrowed buffers

void P_D3DOutputPrimitive::setVertices(P_D3DDDVertexBuffer* buffer) {
    // Old buffers are given back while m_verticesLent still describes them. The flag is set last
    // because recycleVertices() clears it.
    recycleVertices();
    recycleClipperVertices();
    m_vertices = buffer;
    m_verticesLent = true;
}

void P_D3DOutputPrimitive::setIndices(P_D3DDDIndexBuffer* buffer) {
    // Comes first, since it needs the flag of the old buffer to decide whether a manager gets it
    // back.
    recycleIndices();
    m_indices = buffer;
    m_indicesLent = true;
}

// The member is emptied before the buffer is handed over, so a second call does nothing. The
// processing was chosen for these vertices and ends with them.
void P_D3DOutputPrimitive::recycleVertices() {
    P_D3DDDVertexBuffer* const buffer = std::exchange(m_vertices, nullptr);
    if (buffer && !m_verticesLent) m_driver.getVertexBufferManager().recycle(buffer);
    m_verticesLent = false;
    setD3DProcessing(false, {});
}

// There is no lent flag here: these vertices come from requestClipperVertices() alone, so they
// belong to the manager.
void P_D3DOutputPrimitive::recycleClipperVertices() {
    if (P_D3DDDVertexBuffer* const buffer = std::exchange(m_clipperVertices, nullptr))
        m_driver.getVertexBufferManager().recycle(buffer);
}

void P_D3DOutputPrimitive::recycleIndices() {
    P_D3DDDIndexBuffer* const buffer = std::exchange(m_indices, nullptr);
    if (buffer && !m_indicesLent) m_driver.getIndexBufferManager().recycle(buffer);
    m_indicesLent = false;
}

// Keeps the buffer if it will do, else exchanges it. Null when there is none to be had.
template <class BUFFER, class MANAGER> static BUFFER* exchange(BUFFER* buffer, MANAGER& manager,
                                                               unsigned count, const P_VertexFormat& format,
                                                               const char* notGood, int& used) {
    // The format must match exactly, but the buffer may be larger: one for 300 serves a request
    // for 100. A buffer that is kept also keeps its used count, so callers must set their own.
    if (buffer && buffer->getMaximumCount() >= count && buffer->getFormat() == format) return buffer;
    if (buffer) {
        P_logAtRuntime(notGood);
        manager.recycle(buffer);
    }
    buffer = manager.request(count, format);
    // The manager hands out a buffer object even when the device has no room for its contents, so
    // it has to be returned here, or it would be lost.
    if (!buffer->isConstructed()) {
        manager.recycle(buffer);
        return nullptr;
    }
    buffer->setUsedCount(0);
    // Counts newly borrowed buffers, not those that were kept.
    ++used;
    return buffer;
}

P_D3DDDVertexBuffer* P_D3DOutputPrimitive::requestVertices(unsigned count, const P_VertexFormat& format) {
    // A lent buffer must be let go before exchange() sees it, which could otherwise give somebody
    // else's buffer to the manager.
    if (m_verticesLent) recycleVertices();
    // Taken out first: a request that fails has given it back already.
    return m_vertices = exchange(std::exchange(m_vertices, nullptr), m_driver.getVertexBufferManager(), count,
                                 format, "current vb not good: ", P_Statistics::m_usedOutputVertexBuffers);
}

P_D3DDDIndexBuffer* P_D3DOutputPrimitive::requestIndices(unsigned count, bool readAccess, bool software) {
    P_VertexFormat format;
    format.setHasTriangleIndices();
    format.setTrianglesDynamic();
    format.setUsageReadAccess(readAccess);
    // Software processing also puts the indices in system memory, where the processor reads them.
    format.setUsageSystemMemory(software);
    format.setUsageSoftware(software);
    if (m_indicesLent) recycleIndices();
    return m_indices = exchange(std::exchange(m_indices, nullptr), m_driver.getIndexBufferManager(), count,
                                format, "current ib not good: ", P_Statistics::m_usedOutputTriangleBuffers);
}

// Vertices on the screen, as the material needs them.
static P_VertexFormat makeScreenFormat(const P_D3D& driver, const P_Material& material, bool readAccess) {
    const P_MaterialInfo& info = *material.getInfoBlock();
    P_VertexFormat format;
    format.setHasPosition();
    // Marks positions as already on the screen, so the device does not transform them again.
    format.setTransformed();
    format.setDynamic();
    format.setUsageReadAccess(readAccess);
    format.setUsageSystemMemory(!driver.getD3DCaps().transformedBuffersInVideoMemory);
    format.setHasDiffuseAndAlpha(info.getFlags() &
                                 (P_MaterialInfo::USES_DIFFUSE | P_MaterialInfo::USES_ALPHA));
    format.setHasSpecularAndFog(info.getFlags() & (P_MaterialInfo::USES_SPECULAR | P_MaterialInfo::USES_FOG));
    format.setTextureCoordinateCount(info.getTextureCoordinateCount());
    for (int set = 0; set < format.getTextureCoordinateCount(); ++set) {
        const P_MaterialInfo::CoordinateSet& coordinates = info.getCoordinateSet(set);
        // A third coordinate is kept for 3D sources without a projection; other sets stay at the
        // default dimension.
        if (coordinates.source >= P_MaterialDefinitions::COORDINATES_3D && !coordinates.projection)
            format.setTextureCoordinateDimension(set, 3);
    }
    return format;
}

P_D3DDDVertexBuffer* P_D3DOutputPrimitive::requestVertices(unsigned count, const P_Material& material,
                                                           bool readAccess) {
    return requestVertices(count, makeScreenFormat(m_driver, material, readAccess));
}

// Works like requestVertices() for a material, but always asks for read access and has no lent
// buffer to let go first.
P_D3DDDVertexBuffer* P_D3DOutputPrimitive::requestClipperVertices(unsigned count,
                                                                  const P_Material& material) {
    return m_clipperVertices =
               exchange(std::exchange(m_clipperVertices, nullptr), m_driver.getVertexBufferManager(), count,
                        makeScreenFormat(m_driver, material, true),
                        "current vb not good: ", P_Statistics::m_usedOutputVertexBuffers);
}

// --- before the device goes

template <class RECYCLE> static void recycleAll(const P_D3D& driver, RECYCLE recycle) {
    // The list holds the output primitives of every driver, so both the cast and the comparison
    // are needed to leave those of others alone.
    for (P_OutputPrimitive* output = P_OutputPrimitive::getFirstOutputPrimitive(); output;
         output = output->getNextOutputPrimitive())
        if (auto* const own = dynamic_cast<P_D3DOutputPrimitive*>(output);
            own && &own->getDriver() == &driver)
            recycle(*own);
}

// The order matters: buffers go back to the manager first, so that deleteAll() does not leave
// output primitives pointing at deleted ones. The stream is unset last because a Direct3D 8 device
// holds a reference to the buffer bound to it. There may be no device any more.
void P_D3DOutputPrimitive::deleteVertexBuffers(P_D3D& driver) {
    recycleAll(driver, [](P_D3DOutputPrimitive& output) {
        output.recycleVertices();
        output.recycleClipperVertices();
    });
    driver.getVertexBufferManager().deleteAll();
    if (IDirect3DDevice8* const device = driver.getDirect3DDevice()) device->SetStreamSource(0, nullptr, 0);
}

// Takes the same steps as for vertices, as the device also holds on to the index buffer that is
// set.
void P_D3DOutputPrimitive::deleteIndexBuffers(P_D3D& driver) {
    recycleAll(driver, [](P_D3DOutputPrimitive& output) { output.recycleIndices(); });
    driver.getIndexBufferManager().deleteAll();
    if (IDirect3DDevice8* const device = driver.getDirect3DDevice()) device->SetIndices(nullptr, 0);
}
