/*
 * Creates pictures and moves their pixels between callers and either an OpenGL texture or plain
 * memory. create() checks a description before anything is allocated. lock() hands out a pointer,
 * straight into plain memory or into a buffer filled by read(), and unlock() sends such a buffer
 * back through write(). On the OpenGL side, pixels travel in a carrier format and are converted
 * when the storage's own format or the pitch differs. Flags for each face and level record what
 * has been written, so that untouched pictures read as zeros.
 */
#include "platform/direct3d/Storage.h"

#include "platform/direct3d/Context.h"
#include "platform/direct3d/Failure.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <bit>
#include <cstring>

namespace direct3d {

namespace {

// Pictures are written through a texture unit that drawing never uses.
constexpr GLenum transferUnit = GL_TEXTURE16;

unsigned lastNumber = 0;

struct Transfer {
    GLenum format, type;
};

// The result has to match the carrier's layout in memory: four floats for each pixel of a float
// carrier, otherwise four bytes in the order blue, green, red, alpha.
Transfer transferOf(const PixelFormat& carrier) {
    if (carrier.kind == PixelFormat::Kind::Float) return {GL_RGBA, GL_FLOAT};
    return {GL_BGRA, GL_UNSIGNED_BYTE};
}

std::string sizeText(UINT width, UINT height) {
    return std::to_string(width) + " x " + std::to_string(height);
}

} // namespace

// There is one written flag for each level of each face, at face * levels + level. A cube with 3
// levels has 18 of them, and level 1 of face 2 is number 7.
Storage::Storage(std::shared_ptr<Context> context, const Description& description, const PixelFormat& format)
    : m_context(std::move(context)), m_description(description), m_format(&format), m_number(++lastNumber),
      m_written((description.isCube ? 6 : 1) * description.levels) {
    if (m_context && description.pool == D3DPOOL_DEFAULT && !description.belongsToDevice) {
        ++m_context->defaultPoolCount;
    }
}

Storage::~Storage() {
    if (!m_context) return;
    // The same condition as in the constructor, so that each storage that was counted is taken off
    // the count once.
    if (m_description.pool == D3DPOOL_DEFAULT && !m_description.belongsToDevice)
        --m_context->defaultPoolCount;
    // Texture names belong to a context, so it has to be the current one before the deletion. A
    // name of 0, left when no texture was made, is ignored by OpenGL.
    m_context->use();
    glDeleteTextures(1, &m_texture);
}

HRESULT Storage::create(std::shared_ptr<Context> context, Description description,
                        std::shared_ptr<Storage>* storage) {
    const PixelFormat* format = findFormat(description.format);
    if (!format) return refuse("format " + std::to_string(description.format) + " holds no pictures");
    // Plain memory follows the same limit: what is read back into it comes from textures.
    const UINT limit = context ? static_cast<UINT>(context->maxTextureSize()) : 16384;
    const UINT width = description.width, height = description.height;
    if (width == 0 || height == 0 || width > limit || height > limit) {
        return refuse("a picture of " + sizeText(width, height) + " (at most " + sizeText(limit, limit) +
                      ")");
    }
    // Halving down to 1 x 1 takes as many levels as the longer side has bits: 640 x 480 gives 10,
    // with widths 640, 320, 160, 80, 40, 20, 10, 5, 2 and 1.
    const UINT allLevels = std::bit_width(std::max(width, height));
    if (description.levels == 0) description.levels = allLevels;
    if (description.levels > allLevels) {
        return refuse(std::to_string(description.levels) + " levels of a picture of " +
                      sizeText(width, height));
    }
    const bool isDepth = format->kind == PixelFormat::Kind::Depth;
    if (context) {
        bool isCompressed = format->kind == PixelFormat::Kind::Blocks;
        // A format without an OpenGL counterpart is refused only here; it can still live in plain
        // memory.
        if (!format->internalFormat || (isCompressed && !context->compressedTextures())) {
            return fail(D3DERR_NOTAVAILABLE, "format " + std::to_string(description.format));
        }
        bool drawsInto = description.usage & (D3DUSAGE_RENDERTARGET | D3DUSAGE_DEPTHSTENCIL);
        // A depth format and the depth usage have to come together, and compressed blocks cannot
        // be drawn into.
        if (isDepth != bool(description.usage & D3DUSAGE_DEPTHSTENCIL) || (isCompressed && drawsInto)) {
            return refuse("format " + std::to_string(description.format) + " does not allow this usage");
        }
    } else if (isDepth) {
        return refuse("depth formats need the device");
    }
    // The context has been moved from after this line, so the test below asks the new storage for
    // it.
    std::shared_ptr<Storage> created(new Storage(std::move(context), description, *format));
    if (!created->m_context) {
        created->m_memory.resize(std::size_t(format->rowBytes(width)) * format->rows(height));
    } else if (HRESULT result = created->createTexture(); FAILED(result)) {
        // Leaving here destroys the new storage, which deletes its texture and corrects the pool
        // count. The caller's pointer is untouched.
        return result;
    }
    *storage = std::move(created);
    return D3D_OK;
}

HRESULT Storage::createTexture() {
    m_context->use();
    glGenTextures(1, &m_texture);
    bind();
    GLenum target = textureTarget();
    // OpenGL expects levels down to 1 x 1 by default. Without this limit, a texture with a shorter
    // chain would be incomplete for filters that use mipmaps.
    glTexParameteri(target, GL_TEXTURE_MAX_LEVEL, static_cast<GLint>(m_description.levels) - 1);
    Transfer transfer{GL_BGRA, GL_UNSIGNED_BYTE};
    if (m_format->kind == PixelFormat::Kind::Depth) {
        transfer = {GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8};
        // Depth arrives in the red channel; shaders then find it in green and blue too.
        glTexParameteri(target, GL_TEXTURE_SWIZZLE_G, GL_RED);
        glTexParameteri(target, GL_TEXTURE_SWIZZLE_B, GL_RED);
    }
    for (UINT face = 0; face < (m_description.isCube ? 6u : 1u); ++face) {
        for (UINT level = 0; level < m_description.levels; ++level) {
            // The null pointer only reserves room and leaves the contents undefined, which is why
            // read() consults the written flags. The transfer format must still suit the internal
            // format, or OpenGL reports an error for depth.
            glTexImage2D(faceTarget(face), static_cast<GLint>(level),
                         static_cast<GLint>(m_format->internalFormat), static_cast<GLsizei>(width(level)),
                         static_cast<GLsizei>(height(level)), 0, transfer.format, transfer.type, nullptr);
        }
    }
    return checkGl("creating a picture");
}

void Storage::bind() const {
    // The unit stays active afterwards, so code that binds textures for drawing has to select its
    // own unit first.
    glActiveTexture(transferUnit);
    glBindTexture(textureTarget(), m_texture);
}

unsigned Storage::textureTarget() const { return m_description.isCube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D; }

unsigned Storage::faceTarget(UINT face) const {
    // OpenGL numbers the six face targets consecutively, from positive X to negative Z; face 3 is
    // negative Y.
    return m_description.isCube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : GL_TEXTURE_2D;
}

HRESULT Storage::describe(UINT level, D3DSURFACE_DESC* description) const {
    if (!description || !has(0, level)) return refuse("no such level");
    *description = {m_description.format, m_description.usage, m_description.pool, width(level),
                    height(level)};
    return D3D_OK;
}

// The level must exist, which lock() makes sure of first. Empty and inverted rectangles are
// refused along with those that reach outside.
HRESULT Storage::checkPart(UINT level, const RECT* part, RECT* checked) const {
    const auto right = static_cast<LONG>(width(level)), bottom = static_cast<LONG>(height(level));
    *checked = part ? *part : RECT{0, 0, right, bottom};
    if (checked->left < 0 || checked->top < 0 || checked->left >= checked->right ||
        checked->top >= checked->bottom || checked->right > right || checked->bottom > bottom) {
        return refuse("the rectangle lies outside the picture");
    }
    if (isCompressed()) {
        // Edges must fall on multiples of 4, except where they meet the picture's own edge. In a
        // level 10 wide, columns 8 to 10 pass, but 0 to 6 do not.
        bool isAligned = checked->left % 4 == 0 && checked->top % 4 == 0 &&
                         (checked->right % 4 == 0 || checked->right == right) &&
                         (checked->bottom % 4 == 0 || checked->bottom == bottom);
        if (!isAligned) return refuse("the rectangle cuts through compressed blocks");
    }
    return D3D_OK;
}

HRESULT Storage::lock(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* part, DWORD flags) {
    if (!locked || !has(face, level)) return refuse("no such level");
    if (m_format->kind == PixelFormat::Kind::Depth) return refuse("depth pictures cannot be locked");
    // One lock for each face and level, even if the rectangles are apart, because unlock() finds a
    // lock by these two numbers alone.
    for (const Lock& other : m_locks) {
        if (other.face == face && other.level == level) return refuse("the picture is locked already");
    }
    Lock lock{face, level, {}, !(flags & D3DLOCK_READONLY), {}};
    if (HRESULT result = checkPart(level, part, &lock.part); FAILED(result)) return result;
    const auto columns = static_cast<UINT>(lock.part.right - lock.part.left);
    const auto lines = static_cast<UINT>(lock.part.bottom - lock.part.top);
    if (!m_context) {
        // Rows in plain memory are as long as the whole picture is wide. With 4 bytes a pixel and
        // a width of 64, the pitch is 256, and a part at column 8, row 2 starts at byte 2 * 256 +
        // 32 = 544.
        const UINT pitch = m_format->rowBytes(m_description.width);
        const std::size_t skipped = std::size_t(m_format->rows(static_cast<UINT>(lock.part.top))) * pitch +
                                    m_format->rowBytes(static_cast<UINT>(lock.part.left));
        *locked = {static_cast<INT>(pitch), m_memory.data() + skipped};
    } else {
        const UINT pitch = m_format->rowBytes(columns);
        lock.data.resize(std::size_t(pitch) * m_format->rows(lines));
        // A discarding lock skips the slow way back from OpenGL and starts with zeros. unlock()
        // uploads the whole part, so pixels that the caller leaves alone become zero.
        if (!(flags & D3DLOCK_DISCARD)) {
            if (HRESULT result = read(face, level, lock.part, lock.data.data(), pitch); FAILED(result))
                return result;
        }
        *locked = {static_cast<INT>(pitch), lock.data.data()};
    }
    // Moving the lock keeps its buffer in place, so the pointer given to the caller stays valid,
    // also when the list grows. A failed read has returned before this, leaving nothing locked.
    m_locks.push_back(std::move(lock));
    return D3D_OK;
}

HRESULT Storage::unlock(UINT face, UINT level) {
    auto found = std::find_if(m_locks.begin(), m_locks.end(),
                              [&](const Lock& lock) { return lock.face == face && lock.level == level; });
    if (found == m_locks.end()) return refuse("the picture is not locked");
    // Taken off the list before the upload, so the picture is unlocked even if writing fails. The
    // buffer dies with this function, and the caller's pointer with it.
    Lock lock = std::move(*found);
    m_locks.erase(found);
    // Plain memory was changed directly. Changes made under a read-only lock of a texture are
    // dropped.
    if (!m_context || !lock.writes) return D3D_OK;
    const auto columns = static_cast<UINT>(lock.part.right - lock.part.left);
    return write(face, level, lock.part, lock.data.data(), m_format->rowBytes(columns));
}

HRESULT Storage::read(UINT face, UINT level, const RECT& part, BYTE* to, std::size_t pitch) {
    const auto columns = static_cast<UINT>(part.right - part.left),
               lines = static_cast<UINT>(part.bottom - part.top);
    const UINT rowBytes = m_format->rowBytes(columns), rows = m_format->rows(lines);
    auto copyRows = [&](const BYTE* from, std::size_t fromPitch) {
        for (UINT row = 0; row < rows; ++row) std::memcpy(to + row * pitch, from + row * fromPitch, rowBytes);
    };
    if (!m_context) {
        const UINT fromPitch = m_format->rowBytes(m_description.width);
        copyRows(m_memory.data() + std::size_t(m_format->rows(static_cast<UINT>(part.top))) * fromPitch +
                     m_format->rowBytes(static_cast<UINT>(part.left)),
                 fromPitch);
        return D3D_OK;
    }
    // A render target may have been drawn into without passing through write(), so its flag says
    // nothing and its pixels are always fetched.
    if (!m_written[face * m_description.levels + level] && !(m_description.usage & D3DUSAGE_RENDERTARGET)) {
        for (UINT row = 0; row < rows; ++row) std::memset(to + row * pitch, 0, rowBytes);
        return D3D_OK;
    }
    m_context->use();
    if (isCompressed()) {
        // OpenGL gives back compressed levels only as a whole, so the level goes into a temporary
        // buffer and the wanted rows of blocks are copied out.
        const UINT fromPitch = m_format->rowBytes(width(level));
        std::vector<BYTE> blocks(std::size_t(fromPitch) * m_format->rows(height(level)));
        bind();
        glGetCompressedTexImage(faceTarget(face), static_cast<GLint>(level), blocks.data());
        copyRows(blocks.data() + std::size_t(part.top) / 4 * fromPitch + m_format->rowBytes(UINT(part.left)),
                 fromPitch);
        return checkGl("reading a picture");
    }
    const PixelFormat& carrier = *findFormat(m_format->carrier);
    const Transfer transfer = transferOf(carrier);
    // Formats are compared by address, as both pointers come from findFormat(). glReadPixels packs
    // its rows tightly here, so it can write to the caller only if the caller's rows have no gaps.
    const bool isDirect = &carrier == m_format && pitch == rowBytes;
    std::vector<BYTE> carried(isDirect ? 0 : std::size_t(carrier.rowBytes(columns)) * lines);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, m_context->transferFramebuffer());
    glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, faceTarget(face), m_texture,
                           static_cast<GLint>(level));
    // The top row is stored first, so part.top serves as y without being turned over.
    glReadPixels(part.left, part.top, static_cast<GLsizei>(columns), static_cast<GLsizei>(lines),
                 transfer.format, transfer.type, isDirect ? to : carried.data());
    if (!isDirect) {
        copyPixels({&carrier, carried.data(), carrier.rowBytes(columns), columns, lines},
                   {m_format, to, pitch, columns, lines});
    }
    return checkGl("reading a picture");
}

HRESULT Storage::write(UINT face, UINT level, const RECT& part, const BYTE* from, std::size_t pitch) {
    const auto columns = static_cast<UINT>(part.right - part.left),
               lines = static_cast<UINT>(part.bottom - part.top);
    if (!m_context) {
        const std::size_t toPitch = m_format->rowBytes(m_description.width);
        BYTE* to = m_memory.data() + m_format->rows(static_cast<UINT>(part.top)) * toPitch +
                   m_format->rowBytes(static_cast<UINT>(part.left));
        // Both sides have the same format; only the pitches may differ.
        copyPixels({m_format, from, pitch, columns, lines}, {m_format, to, toPitch, columns, lines});
        return D3D_OK;
    }
    const PixelFormat& carrier = *findFormat(m_format->carrier);
    const UINT carrierPitch = carrier.rowBytes(columns);
    std::vector<BYTE> carried;
    // Rows must also be packed for the upload: 10 columns of 4 bytes need a pitch of 40, so a
    // source with a pitch of 256 is copied even if its format already fits.
    if (&carrier != m_format || pitch != carrierPitch) {
        carried.resize(std::size_t(carrierPitch) * carrier.rows(lines));
        copyPixels({m_format, from, pitch, columns, lines},
                   {&carrier, carried.data(), carrierPitch, columns, lines});
        from = carried.data();
    }
    m_context->use();
    bind();
    const auto glWidth = static_cast<GLsizei>(columns), glHeight = static_cast<GLsizei>(lines);
    if (isCompressed()) {
        // Position and size count pixels, while the length counts the bytes of all the blocks.
        glCompressedTexSubImage2D(faceTarget(face), static_cast<GLint>(level), part.left, part.top, glWidth,
                                  glHeight, m_format->internalFormat,
                                  static_cast<GLsizei>(carrierPitch * carrier.rows(lines)), from);
    } else {
        const Transfer transfer = transferOf(carrier);
        glTexSubImage2D(faceTarget(face), static_cast<GLint>(level), part.left, part.top, glWidth, glHeight,
                        transfer.format, transfer.type, from);
    }
    // From now on read() asks OpenGL for this level.
    m_written[face * m_description.levels + level] = true;
    return checkGl("writing a picture");
}

} // namespace direct3d
