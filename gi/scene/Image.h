#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <stdexcept>
#include <utility>
#include <vector>

namespace GI {

class BinStream;

struct ColorF {
    float r = 0, g = 0, b = 0;

    bool operator==(const ColorF&) const = default;
};

// Three colour channels and alpha (c3).
struct Color8 {
    std::uint8_t c0 = 0, c1 = 0, c2 = 0, c3 = 0;

    bool operator==(const Color8&) const = default;
};

// Three colour channels and alpha (c3).
struct Color32 {
    std::uint32_t c0 = 0, c1 = 0, c2 = 0, c3 = 0;

    bool operator==(const Color32&) const = default;
};

// An image of the lighting programs: width × height pixels, row by row. All but write, read and dump stands
// in this header, so that whoever only works on pixels links nothing.
template <class T> class ImageTemplate {
public:
    ImageTemplate() = default;

    ImageTemplate(int width, int height) { create(width, height); }

    // The copy of an image without pixels has pixels: none, of 0 × 0.
    ImageTemplate(const ImageTemplate& other)
        : m_constructed(true), m_width(other.m_width), m_height(other.m_height), m_pixels(other.m_pixels) {}

    ImageTemplate(ImageTemplate&& other) noexcept { swap(other); }

    ImageTemplate& operator=(ImageTemplate other) noexcept {
        swap(other);
        return *this;
    }

    virtual ~ImageTemplate() = default;

    // Frees the old pixels and makes new ones, all zero.
    void create(int width, int height) {
        release();
        if (width < 0 || height < 0) throw std::length_error("an image cannot have a negative size");
        m_pixels.resize(std::size_t(width) * std::size_t(height));
        m_width = width;
        m_height = height;
        m_constructed = true;
    }

    // Every pixel becomes zero; the size stays.
    void clear() { std::fill(m_pixels.begin(), m_pixels.end(), T()); }

    void release() {
        m_constructed = false;
        m_width = m_height = 0;
        std::vector<T>().swap(m_pixels);
    }

    bool constructed() const { return m_constructed; }
    int width() const { return m_width; }
    int height() const { return m_height; }

    T* pixels() { return m_pixels.data(); }
    const T* pixels() const { return m_pixels.data(); }
    std::size_t pixelCount() const { return m_pixels.size(); }

    T& pixel(int x, int y) { return m_pixels[index(x, y)]; }
    const T& pixel(int x, int y) const { return m_pixels[index(x, y)]; }

    void write(BinStream& stream) const;
    // A size that the rest of the stream cannot hold fails the stream; ask it afterwards.
    void read(BinStream& stream);
    void dump(std::ostream& out) const;

private:
    std::size_t index(int x, int y) const { return std::size_t(y) * std::size_t(m_width) + std::size_t(x); }

    void swap(ImageTemplate& other) noexcept {
        std::swap(m_constructed, other.m_constructed);
        std::swap(m_width, other.m_width);
        std::swap(m_height, other.m_height);
        m_pixels.swap(other.m_pixels);
    }

    bool m_constructed = false;
    int m_width = 0;
    int m_height = 0;
    std::vector<T> m_pixels;
};

using Image8 = ImageTemplate<Color8>;
using Image32 = ImageTemplate<Color32>;
using ImageF = ImageTemplate<ColorF>;
using ImageIntensity8 = ImageTemplate<std::uint8_t>;
using ImageIntensity32 = ImageTemplate<std::uint32_t>;
using ImageIntensityF = ImageTemplate<float>;

} // namespace GI
