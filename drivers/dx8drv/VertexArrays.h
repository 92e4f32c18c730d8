#pragma once

#include <cstdint>
#include <cstring>
#include <vector>

class P_D3DDDVertexBuffer;
class P_VertexBuffer;

// Arrays of a mesh that go into the vertices of a locked device buffer as they are.
class P_VertexArrays {
public:
    explicit P_VertexArrays(unsigned vertexSize) : m_vertexSize(vertexSize) {}

    // One element for each vertex. Nothing happens when it has no place in the device.
    void add(const void* source, std::uint8_t* target, unsigned elementSize) {
        if (target) m_arrays.push_back({static_cast<const std::uint8_t*>(source), target, elementSize});
    }
    // All that needs no work: colours, texture coordinates and vectors for vertex shaders.
    void addAttributes(const P_VertexBuffer& source, const P_D3DDDVertexBuffer& target);

    // For vertices from first up to end. A few at a time lie together in memory.
    static constexpr unsigned BLOCK = 64;
    void write(unsigned first, unsigned end) const;

private:
    struct Array {
        const std::uint8_t* source;
        std::uint8_t* target;
        unsigned elementSize;
    };
    template <unsigned SIZE> void write(const Array& array, unsigned first, unsigned end) const {
        for (unsigned i = first; i < end; ++i)
            std::memcpy(array.target + std::size_t(i) * m_vertexSize, array.source + std::size_t(i) * SIZE,
                        SIZE);
    }

    unsigned m_vertexSize;
    std::vector<Array> m_arrays;
};
