/*
 * Stores images as width, height and then the pixels, and reads them back in that form. An image
 * that was never made and one of 0 × 0 look the same in the stream.
 */
#include "gi/scene/Image.h"

#include "gi/stream/BinStream.h"

#include <climits>
#include <ostream>

namespace GI {

template <class T> void ImageTemplate<T>::write(BinStream& stream) const {
    stream << std::uint32_t(m_width) << std::uint32_t(m_height);
    // Pixels made of single bytes go out as bytes, the others as words.
    if constexpr (alignof(T) == 1)
        stream.write(pixels(), pixelCount() * sizeof(T));
    else
        stream.writeWords(pixels(), pixelCount());
}

template <class T> void ImageTemplate<T>::read(BinStream& stream) {
    release();
    std::uint32_t width, height;
    stream >> width >> height;
    // The product is taken in 64 bits, as 65536 × 65536 would be 0 in 32. Checking before create
    // keeps a damaged size from claiming memory.
    if (width > INT_MAX || height > INT_MAX || !stream.holds(std::uint64_t(width) * height, sizeof(T)))
        return stream.fail();
    create(int(width), int(height));
    if constexpr (alignof(T) == 1)
        stream.read(pixels(), pixelCount() * sizeof(T));
    else
        stream.readWords(pixels(), pixelCount());
}

template <class T> void ImageTemplate<T>::dump(std::ostream& out) const {
    if (m_constructed)
        out << "IMAGE WIDTH: " << m_width << " HEIGHT: " << m_height << '\n';
    else
        out << "IMAGE NOT CONSTRUCTED\n";
}

// The bodies above are visible in this file alone, so a new pixel type needs its line here to
// link.
template class ImageTemplate<Color8>;
template class ImageTemplate<Color32>;
template class ImageTemplate<ColorF>;
template class ImageTemplate<std::uint8_t>;
template class ImageTemplate<std::uint32_t>;
template class ImageTemplate<float>;

} // namespace GI
