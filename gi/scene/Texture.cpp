/*
 * Converts a texture between pixel formats, and stores, loads and prints it. Conversion covers the
 * three colour formats and takes each pixel through Color8, so that toBytes and fromBytes need one
 * overload a format instead of one a pair. setFormat picks the source and target lists, and
 * moveLevels fills one and empties the other. write and read go through all six lists, whatever
 * the format says.
 */
#include "gi/scene/Texture.h"

#include "gi/scene/Records.h"

#include <algorithm>

namespace GI {

namespace {

// Light above 1 stays white instead of starting over at black.
std::uint8_t toByte(float channel) { return std::uint8_t(std::fmin(std::fmax(channel * 255.0, 0.0), 255.0)); }

// Every conversion goes through four bytes.
Color8 toBytes(const Color8& c) { return c; }
// Keeps the top 8 of 32 bits: 0x80FFFFFF becomes 0x80.
Color8 toBytes(const Color32& c) {
    const auto top = [](std::uint32_t channel) { return std::uint8_t(channel >> 24); };
    return {top(c.c0), top(c.c1), top(c.c2), top(c.c3)};
}
// toByte cuts the fraction off, so 0.5 gives 127.5 and then 127.
Color8 toBytes(const ColorF& c) { return {toByte(c.r), toByte(c.g), toByte(c.b), 255}; }

void fromBytes(const Color8& c, Color8& to) { to = c; }
// Repeats the byte four times: 0x80 becomes 0x80808080 and 255 the full 0xFFFFFFFF. toBytes gets
// the same byte back.
void fromBytes(const Color8& c, Color32& to) {
    to = {c.c0 * 0x01010101u, c.c1 * 0x01010101u, c.c2 * 0x01010101u, c.c3 * 0x01010101u};
}
void fromBytes(const Color8& c, ColorF& to) {
    to = {float(c.c0 / 255.0), float(c.c1 / 255.0), float(c.c2 / 255.0)};
}

template <class From, class To>
void moveLevels(std::vector<ImageTemplate<From>>& from, std::vector<ImageTemplate<To>>& to) {
    to.resize(from.size());
    for (std::size_t level = 0; level < from.size(); ++level) {
        const ImageTemplate<From>& source = from[level];
        to[level].create(source.width(), source.height());
        for (std::size_t i = 0; i < source.pixelCount(); ++i)
            fromBytes(toBytes(source.pixels()[i]), to[level].pixels()[i]);
    }
    from.clear();
}

template <class T> void dumpLevels(std::ostream& out, const char* label, const std::vector<T>& images) {
    out << label << '\n';
    for (std::size_t level = 0; level < images.size(); ++level) {
        out << 'l' << level << '\n';
        images[level].dump(out);
    }
}

template <class T> void readLevels(BinStream& stream, std::vector<T>& images) {
    // The 8 is the least number of bytes an image takes, which limits a damaged count.
    images = std::vector<T>(stream.readCount(8));
    for (T& image : images) {
        image.read(stream);
        // Stops at the first image that fails instead of going through the rest of the count.
        check(stream);
    }
}

} // namespace

void Texture::clear() {
    // construct sets the flag to true again, so it has to come first.
    construct();
    m_constructed = false;
}

void Texture::construct(std::uint32_t newFormat) {
    *this = Texture();
    format = newFormat;
}

void Texture::setFormat(std::uint32_t newFormat) {
    const auto moveTo = [&](auto& from) {
        if (newFormat == Format8) moveLevels(from, images8);
        if (newFormat == Format32) moveLevels(from, images32);
        if (newFormat == FormatF) moveLevels(from, imagesF);
    };
    // With equal formats moveLevels would get one list as both source and target, and empty it at
    // the end.
    if (newFormat == format) return;
    // The colour formats are numbered 1 to 3 without a gap. Coming from another format, none of
    // the lines below applies and no image moves.
    if (newFormat >= Format8 && newFormat <= FormatF) {
        if (format == Format8) moveTo(images8);
        if (format == Format32) moveTo(images32);
        if (format == FormatF) moveTo(imagesF);
    }
    format = newFormat;
}

void Texture::write(BinStream& stream) const {
    // With no name and six empty lists this comes to 16 + 6 * 4 = 40 bytes, the smallest record.
    stream << id << fileName << format << mipmaps;
    writeList(stream, images8);
    writeList(stream, images32);
    writeList(stream, imagesF);
    writeList(stream, intensity8);
    writeList(stream, intensity32);
    writeList(stream, intensityF);
}

void Texture::read(BinStream& stream) {
    construct();
    stream >> id >> fileName >> format >> mipmaps;
    readLevels(stream, images8);
    readLevels(stream, images32);
    readLevels(stream, imagesF);
    readLevels(stream, intensity8);
    readLevels(stream, intensity32);
    readLevels(stream, intensityF);
    check(stream);
}

void Texture::dump(std::ostream& out) const {
    if (!m_constructed) {
        out << "TEXTURE NOT CONSTRUCTED\n";
        return;
    }
    out << "TEXTURE ID: " << DumpedID{id} << '\n';
    out << "Filename: " << fileName << " \n";
    out << "Mipmaps: " << mipmaps << '\n';
    dumpLevels(out, "Image8: ", images8);
    dumpLevels(out, "Image32: ", images32);
    dumpLevels(out, "ImageF: ", imagesF);
    dumpLevels(out, "ImageIntensity8: ", intensity8);
    dumpLevels(out, "ImageIntensity32: ", intensity32);
    dumpLevels(out, "ImageIntensityF: ", intensityF);
}

} // namespace GI
