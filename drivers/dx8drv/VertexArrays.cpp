/*
 * Interleaves separate arrays into the vertices of a device buffer. addAttributes registers those
 * that have a place there, and write then copies a range of vertices, one array after another.
 */
#include "drivers/dx8drv/VertexArrays.h"

#include "drivers/dx8drv/DDVertexBuffer.h"
#include "outside/enginecore/geometry/VertexBuffer.h"

void P_VertexArrays::addAttributes(const P_VertexBuffer& source, const P_D3DDDVertexBuffer& target) {
    const P_VertexFormat& format = source.getFormat();
    add(source.getDiffuses(), target.getDiffuseAddress(), sizeof(G_Color));
    add(source.getSpeculars(), target.getSpecularAddress(), sizeof(G_Color));
    // A coordinate is a number of 4 bytes, so a set with two dimensions has elements of 8.
    for (int set = 0; set < format.getTextureCoordinateCount(); ++set)
        add(source.getTextureCoordinates(set), target.getTextureCoordinateAddress(set),
            4 * unsigned(format.getTextureCoordinateDimension(set)));
    // The vectors of a vertex count as one element: two of four numbers make 32 bytes, which the
    // default case of write copies.
    add(source.getVSVectors(), target.getVSVectorAddress(),
        4 * unsigned(format.getVSVectorCount() * format.getVSVectorType()));
}

// The source advances by the size of an element, the target by that of a vertex. With 8 and 32
// bytes, vertex 3 goes from byte 24 to byte 96 of the target address.
void P_VertexArrays::write(unsigned first, unsigned end) const {
    for (const Array& array : m_arrays) {
        switch (array.elementSize) { // sizes that the compiler knows cost no calls
        case 4:
            write<4>(array, first, end);
            break;
        case 8:
            write<8>(array, first, end);
            break;
        case 12:
            write<12>(array, first, end);
            break;
        case 16:
            write<16>(array, first, end);
            break;
        default:
            for (unsigned i = first; i < end; ++i)
                std::memcpy(array.target + std::size_t(i) * m_vertexSize,
                            array.source + std::size_t(i) * array.elementSize, array.elementSize);
        }
    }
}
