/*
 * Keeps the device's copy of the vertices up to date. allocDeviceDependent obtains a buffer and
 * either has fill copy the arrays into it or, when the processor moves the vertices with bones,
 * leaves the contents to be written later.
 */
#include "drivers/dx8drv/VertexBuffer.h"

#include "drivers/dx8drv/Log.h"
#include "drivers/dx8drv/VertexArrays.h"
#include "outside/enginecore/driver/Statistics.h"

#include <algorithm>

void P_D3DVertexBuffer::setSkinnedByDirect3D(bool skinned) {
    // The two ways need different vertices in the device, with bones and without, so a switch puts
    // the copy out of date. Setting the same value again costs nothing.
    if (skinned != m_skinnedByDirect3D) setChanged(true);
    m_skinnedByDirect3D = skinned;
}

void P_D3DVertexBuffer::allocDeviceDependent() {
    P_VertexFormat format = getFormat();
    const bool writtenBySkin = format.getBoneCount() && !m_skinnedByDirect3D;
    if (writtenBySkin) {
        // The vertices arrive already moved, so the device needs no bones, and they are rewritten
        // as the bones move, which suits a dynamic buffer.
        format.setBoneCount(0);
        format.setDynamic();
    }
    if (!m_device.provide(getMaximumCount(), format)) return;
    if (writtenBySkin)
        m_device.setContentsValid(false);
    else
        fill();
    // Cleared in both cases: that moved vertices have yet to be written is noted in the contents
    // flag of the buffer instead.
    setChanged(false);
}

void P_D3DVertexBuffer::fill() {
    const unsigned count = getMaximumCount();
    ++P_Statistics::m_databaseVertexBufferUpdates;
    P_logAtRuntime("P_D3DMeshImplementation - vertex buffer fill (%d)\n", int(count));
    m_device.lock();

    const P_VertexFormat& format = getFormat();
    // Without a place for matrix indices in the device, weights and indices are both left out.
    const int bones = m_device.getMatrixIndexAddress() ? format.getBoneCount() : 0;
    P_VertexArrays arrays(m_device.getVertexSize());
    if (format.hasPosition()) arrays.add(getPositions(), m_device.getVertexAddress(), sizeof(M_Vector3));
    arrays.add(getNormals(), m_device.getNormalAddress(), sizeof(M_Vector3));
    // The last bone gets no weight: with 3 bones, two are written, at offsets 0 and 4.
    for (int i = 0; i + 1 < bones; ++i)
        arrays.add(getInfluences(i), m_device.getWeightAddress() + 4 * i, sizeof(float));
    arrays.addAttributes(*this, m_device);

    for (unsigned first = 0; first < count; first += P_VertexArrays::BLOCK) {
        const unsigned end = std::min(first + P_VertexArrays::BLOCK, count);
        arrays.write(first, end);
        // Places beyond the bones in use are set to 0, so that none keeps what was in the buffer
        // before.
        for (unsigned i = first; i < end && bones; ++i)
            for (int k = 0; k < P_VertexFormat::MAXIMUM_BONES; ++k)
                m_device.setMatrixIndex(i, k, k < bones ? getMatrixIndex(i, k) : 0);
        for (unsigned i = first; i < end && format.isTransformed(); ++i)
            m_device.setTransformedPosition(i, getTransformedPosition(i));
    }
    m_device.unlock();
}
