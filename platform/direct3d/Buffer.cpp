/*
 * Creates an OpenGL buffer for vertices or indices and lends its bytes to the caller between Lock
 * and Unlock by mapping them. Each step that touches OpenGL first makes the shared context
 * current.
 */
#include "platform/direct3d/Buffer.h"

#include "platform/direct3d/Context.h"
#include "platform/direct3d/Failure.h"

#include <epoxy/gl.h>

namespace direct3d {

// The copy target leaves alone what drawing has bound.
Buffer::Buffer(std::shared_ptr<Context> context, UINT length, DWORD usage, D3DPOOL pool)
    : m_context(std::move(context)), m_length(length), m_usage(usage), m_pool(pool) {
    // The destructor takes this back, so the count follows the living buffers of the default pool.
    if (m_pool == D3DPOOL_DEFAULT) ++m_context->defaultPoolCount;
    m_context->use();
    glGenBuffers(1, &m_name);
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    glBufferData(GL_COPY_WRITE_BUFFER, length, nullptr,
                 usage & D3DUSAGE_DYNAMIC ? GL_STREAM_DRAW : GL_STATIC_DRAW);
}

Buffer::~Buffer() {
    if (m_pool == D3DPOOL_DEFAULT) --m_context->defaultPoolCount;
    m_context->use();
    glDeleteBuffers(1, &m_name);
}

HRESULT Buffer::Lock(UINT offset, UINT size, void** data, DWORD flags) {
    if (!data) return refuse("Lock without a place for the address");
    if (m_locked) return refuse("the buffer is locked already");
    // With length 100 and offset 40 this locks the last 60 bytes. An offset at or past the end
    // leaves 0, which is refused below.
    if (size == 0 && offset < m_length) size = m_length - offset;
    // Added in 64 bits, since a large offset plus size could wrap around in 32 and seem to fit.
    if (size == 0 || std::uint64_t(offset) + size > m_length) {
        return refuse("bytes " + std::to_string(offset) + " to " +
                      std::to_string(std::uint64_t(offset) + size) + " of a buffer of " +
                      std::to_string(m_length));
    }
    // The first matching flag wins. OpenGL rejects reading together with invalidating or
    // unsynchronized access, so only a plain lock may get both reading and writing.
    GLbitfield access = GL_MAP_WRITE_BIT;
    if (flags & D3DLOCK_READONLY) {
        access = GL_MAP_READ_BIT;
    } else if (flags & D3DLOCK_DISCARD) {
        access |= GL_MAP_INVALIDATE_BUFFER_BIT;
    } else if (flags & D3DLOCK_NOOVERWRITE) {
        access |= GL_MAP_UNSYNCHRONIZED_BIT;
    } else if (!(m_usage & D3DUSAGE_WRITEONLY)) {
        access |= GL_MAP_READ_BIT;
    }
    m_context->use();
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    *data = glMapBufferRange(GL_COPY_WRITE_BUFFER, offset, size, access);
    if (!*data) {
        HRESULT result = checkGl("locking a buffer");
        return FAILED(result) ? result : fail(E_OUTOFMEMORY, "locking a buffer");
    }
    // Set only once mapping has worked, so a failed Lock needs no Unlock.
    m_locked = true;
    return D3D_OK;
}

HRESULT Buffer::Unlock() {
    if (!m_locked) return refuse("the buffer is not locked");
    // Cleared first, as the mapping ends even when OpenGL reports the contents lost.
    m_locked = false;
    m_context->use();
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_name);
    if (!glUnmapBuffer(GL_COPY_WRITE_BUFFER)) return fail(E_FAIL, "the buffer's contents were lost");
    return D3D_OK;
}

} // namespace direct3d
