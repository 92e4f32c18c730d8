#pragma once

#include "platform/direct3d/Pixels.h"
#include "platform/direct3d/Texture.h"

#include <memory>
#include <vector>

namespace direct3d {

class Context;

// The pictures behind a texture or a surface: an OpenGL texture or, without a context, plain memory.
//
// The first row is the top one everywhere, also in what is drawn, so that pictures come and go without being
// turned over.
class Storage {
public:
    struct Description {
        UINT width = 0, height = 0;
        UINT levels = 1; // 0: down to 1 x 1
        D3DFORMAT format = D3DFMT_UNKNOWN;
        DWORD usage = 0;
        D3DPOOL pool = D3DPOOL_DEFAULT;
        bool isCube = false;
        bool belongsToDevice = false; // does not keep a lost device from being reset
    };

    static HRESULT create(std::shared_ptr<Context> context, Description description,
                          std::shared_ptr<Storage>* storage);
    ~Storage();
    Storage(const Storage&) = delete;
    Storage& operator=(const Storage&) = delete;

    const Description& description() const { return m_description; }
    const PixelFormat& format() const { return *m_format; }
    UINT width(UINT level) const { return std::max(1u, m_description.width >> level); }
    UINT height(UINT level) const { return std::max(1u, m_description.height >> level); }
    bool has(UINT face, UINT level) const {
        return face < (m_description.isCube ? 6u : 1u) && level < m_description.levels;
    }
    HRESULT describe(UINT level, D3DSURFACE_DESC* description) const;

    HRESULT lock(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* part, DWORD flags);
    HRESULT unlock(UINT face, UINT level);

    // In the storage's own format; the part lies inside the level.
    HRESULT read(UINT face, UINT level, const RECT& part, BYTE* to, std::size_t pitch);
    HRESULT write(UINT face, UINT level, const RECT& part, const BYTE* from, std::size_t pitch);
    HRESULT checkPart(UINT level, const RECT* part, RECT* checked) const; // null: the whole level

    const Context* context() const { return m_context.get(); }
    unsigned number() const { return m_number; } // never given twice, as OpenGL's names are
    unsigned texture() const { return m_texture; }
    unsigned textureTarget() const;       // of OpenGL
    unsigned faceTarget(UINT face) const; // of OpenGL
    void swapPictures(Storage& other) noexcept { std::swap(m_texture, other.m_texture); }

private:
    struct Lock {
        UINT face, level;
        RECT part;
        bool writes;
        std::vector<BYTE> data;
    };

    Storage(std::shared_ptr<Context> context, const Description& description, const PixelFormat& format);
    HRESULT createTexture();
    void bind() const;
    bool isCompressed() const { return m_format->kind == PixelFormat::Kind::Blocks; }

    std::shared_ptr<Context> m_context;
    Description m_description;
    const PixelFormat* m_format;
    unsigned m_number;
    unsigned m_texture = 0;
    std::vector<BYTE> m_memory; // without a context
    std::vector<bool> m_written;
    std::vector<Lock> m_locks;
};

} // namespace direct3d
