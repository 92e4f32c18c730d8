#pragma once

#include "platform/direct3d/Format.h"
#include "platform/direct3d/Object.h"

#include <memory>

namespace direct3d {
class Context;

// The bytes behind a vertex or an index buffer.
class Buffer : public Object {
public:
    // A size of 0 locks the whole buffer. NOOVERWRITE and DISCARD locks never wait for a draw. One lock at a
    // time, which must end before the buffer is drawn.
    HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags);
    HRESULT Unlock();

    const Context* context() const { return m_context.get(); }
    UINT length() const { return m_length; }
    unsigned name() const { return m_name; } // of the OpenGL buffer
    bool isLocked() const { return m_locked; }

protected:
    Buffer(std::shared_ptr<Context> context, UINT length, DWORD usage, D3DPOOL pool);
    ~Buffer() override;

private:
    std::shared_ptr<Context> m_context;
    UINT m_length;
    DWORD m_usage;
    D3DPOOL m_pool;
    unsigned m_name = 0;
    bool m_locked = false;
};

} // namespace direct3d

class IDirect3DVertexBuffer9 final : public direct3d::Buffer {
public:
    DWORD fvf() const { return m_fvf; }

private:
    friend class IDirect3DDevice9;
    IDirect3DVertexBuffer9(std::shared_ptr<direct3d::Context> context, UINT length, DWORD usage, DWORD fvf,
                           D3DPOOL pool)
        : Buffer(std::move(context), length, usage, pool), m_fvf(fvf) {}

    DWORD m_fvf;
};

class IDirect3DIndexBuffer9 final : public direct3d::Buffer {
public:
    D3DFORMAT format() const { return m_format; }

private:
    friend class IDirect3DDevice9;
    IDirect3DIndexBuffer9(std::shared_ptr<direct3d::Context> context, UINT length, DWORD usage,
                          D3DFORMAT format, D3DPOOL pool)
        : Buffer(std::move(context), length, usage, pool), m_format(format) {}

    D3DFORMAT m_format;
};
