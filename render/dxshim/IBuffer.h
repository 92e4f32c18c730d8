#pragma once

#include "render/dxshim/Buffer.h"

#include <cstdint>

namespace D {

// 16-bit indices. Writers count from the first index that is locked.
class IBuffer : public Buffer {
public:
    IBuffer(int indexCount, int flags);

    int lock(); // all of them; returns 0 and does not count as appending
    using Buffer::lock;

    IDirect3DIndexBuffer9* getD3DBuffer() const { return static_cast<IDirect3DIndexBuffer9*>(buffer()); }

    void setIndex(int i, int vertex) {
        reinterpret_cast<std::uint16_t*>(locked())[i] = std::uint16_t(vertex);
    }
    void setLine(int line, int a, int b) {
        setIndex(2 * line, a);
        setIndex(2 * line + 1, b);
    }
    void setTriangle(int triangle, int a, int b, int c) {
        setIndex(3 * triangle, a);
        setIndex(3 * triangle + 1, b);
        setIndex(3 * triangle + 2, c);
    }

private:
    static constexpr Kind kind{"Could not lock index buffer", Stats::IBLock, Stats::IBCount, Stats::IBBytes};
};

} // namespace D
