#pragma once

#include "drivers/dx8drv/VertexLayout.h"
#include "outside/enginecore/geometry/Buffer.h"
#include "platform/direct3d/Direct3D8.h"

#include <functional>

// What vertex and index buffers of the device have in common. Without a device they stay empty: nothing is
// drawn of them, and their owner tries again the next time.
template <class CORE, class DIRECT3D> class P_D3DDeviceBuffer : public CORE {
public:
    bool isConstructed() const override { return m_buffer; }
    DIRECT3D* getDirect3DBuffer() const { return m_buffer; }

    // For the copy of something: makes the buffer anew unless it is as wanted already. False without a
    // device.
    bool provide(unsigned count, const P_VertexFormat& format);
    void free(); // what provide made

    // Whether it holds what its owner wrote last. Whoever locks it or borrows it from a pool spoils that.
    bool areContentsValid() const { return m_contentsValid; }
    void setContentsValid(bool valid) { m_contentsValid = valid; }

protected:
    using Create = std::function<HRESULT(IDirect3DDevice8& device, unsigned bytes, DIRECT3D** buffer)>;
    void create(unsigned count, unsigned elementSize, const P_VertexFormat& format, const Create& call);

    void realloc(unsigned count, const P_VertexFormat& format, unsigned kept) override;
    void dealloc() override;
    void copy(const P_Buffer& other, unsigned count) override;
    void internalLock() override;
    void lockWith(DWORD flags);
    void internalUnlock() override;

    std::uint8_t* m_data = nullptr; // while it is locked
    unsigned m_elementSize = 0;

private:
    void copyBytes(DIRECT3D& source, unsigned bytes);
    void release(DIRECT3D* buffer);

    DIRECT3D* m_buffer = nullptr;
    std::int64_t m_bytes = 0; // as the statistics count it
    bool m_contentsValid = false;
};

// Calls until it succeeds. While the device is out of memory it frees the copies that have not been drawn for
// the longest time, then, once, the textures.
struct P_D3DCreationTexts {
    const char *call, *outOfVideoMemory, *outOfMemory;
};
void P_createInDevice(const P_D3DCreationTexts& texts, const std::function<HRESULT()>& call);

DWORD P_getDirect3DUsage(const P_VertexFormat& format, bool dynamic);
inline D3DPOOL P_getDirect3DPool(const P_VertexFormat& format) {
    return format.isUsageSystemMemory() ? D3DPOOL_SYSTEMMEM : D3DPOOL_DEFAULT;
}
