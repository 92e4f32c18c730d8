/*
 * Holds a picture either as pixels or as an untouched DDS file, and loads, converts, draws and
 * saves it. Loading goes through construct, which hands the bytes to the decoder for their format.
 * Operations that need pixels, such as copy and saveBuffer, first make a plain copy of a DDS image
 * and call themselves again with it. peelMipmapsFromDDS works on the file's bytes without decoding
 * them.
 */
#include "outside/mathgfx/Image.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "outside/mathgfx/ImageFormats.h"
#include "platform/pictures/PictureFile.h"

#include <algorithm>
#include <cstring>

G_Image::G_Image(int width, int height) : m_width(width), m_height(height) {
    // Multiplied as long long, since the product of two large sides would overflow an int before
    // it could be compared.
    if (width < 0 || height < 0 || (long long)width * height > pictures::MostPixels)
        R_throw<G_ImageException_IllegalSize>(width, height);
    m_pixels.resize(std::size_t(width) * height);
}

G_Image::G_Image(const char* fileName) {
    // Comes before the file is touched, so an unknown extension is reported as such even if the
    // file does not exist.
    const Format format = determineImageFormat(fileName);
    Buffer file(File->size(fileName));
    File->load(reinterpret_cast<char*>(file.data()), fileName, unsigned(file.size()));
    try {
        construct(format, file.data(), int(file.size()));
    } catch (G_ImageException* error) {
        // The decoders see bytes alone, so the name of the file is added here.
        R_throw<G_ImageLoaderException>(R_STR("\"%s\"", fileName), error->getErrorMessage());
    }
}

G_Image::G_Image(const G_Image& other, bool decompress)
    : G_Image(decompress && other.isDdsFormat() ? G_decodeDds(*other.m_ddsHeader, other.m_ddsFile) : other) {}

void G_Image::construct(Format format, const void* data, int size) {
    // A negative size counts as an empty file.
    const G_Bytes file(static_cast<const std::uint8_t*>(data), std::size_t(std::max(size, 0)));
    switch (format) {
    case TGA:
        *this = G_decodeTga(file);
        return;
    case BMP:
        *this = G_decodeBmp(file);
        return;
    case PCX:
        *this = G_decodePcx(file);
        return;
    case JPEG:
        *this = G_decodeJpeg(file);
        return;
    case DDS: {
        // Built aside and moved in at the end: the header's constructor throws on a bad file, and
        // this image must then be unchanged. The decoders above return a finished image for the
        // same reason.
        G_Image image;
        image.m_ddsHeader.emplace(file);
        image.m_ddsFile.assign(file.begin(), file.end());
        image.m_width = image.m_ddsHeader->width;
        image.m_height = image.m_ddsHeader->height;
        image.m_alpha = image.m_ddsHeader->alpha;
        *this = std::move(image);
        return;
    }
    // Known by its extension, yet there is no decoder for it, so it ends in the exception below.
    case SCX:
    case NoSource:
        break;
    }
    R_throw<G_ImageLoaderException>("the image", "its format is not supported");
}

G_Image::Format G_Image::determineImageFormat(const char* fileName) {
    static constexpr struct {
        const char* extension;
        Format format;
    } formats[] = {{".tga", TGA},  {".bmp", BMP},   {".scx", SCX}, {".pcx", PCX},
                   {".jpg", JPEG}, {".jpeg", JPEG}, {".dds", DDS}};

    // The last dot counts: "wall.old.dds" gives ".dds". Without a dot the text is empty, matches
    // no entry and ends in the exception.
    const char* dot = std::strrchr(fileName, '.');
    const R_StringI extension(dot ? dot : "");
    for (const auto& known : formats)
        if (extension == known.extension) return known.format;
    R_throw<G_ImageException_UnknownImageFormat>(fileName);
}

G_Image G_Image::peelMipmapsFromDDS(int levelCount) const {
    if (!isDdsFormat()) return *this;
    const G_DdsHeader& header = *m_ddsHeader;
    // At least one level remains, and a negative count removes none.
    levelCount = std::clamp(levelCount, 0, header.mipmapCount - 1);

    Buffer peeled(m_ddsFile.begin(), m_ddsFile.begin() + G_DdsHeader::size);
    const auto store = [&](std::size_t offset, std::size_t value) {
        for (int i = 0; i < 4; ++i) peeled[offset + i] = std::uint8_t(value >> 8 * i);
    };
    // The offsets count from the start of the file, its four letters included: height, width, size
    // of the largest level, number of levels. Peeling 2 of 9 levels from 256 x 128 writes 64 x 32
    // and 7.
    store(12, std::max(header.height >> levelCount, 1));
    store(16, std::max(header.width >> levelCount, 1));
    store(20, header.levelSize(levelCount));
    store(28, header.mipmapCount - levelCount);

    // A face stores its levels from the largest down, so what is kept is the tail of each face.
    const std::size_t faceSize = header.faceSize(), kept = header.faceSize(levelCount);
    for (int face = 0; face < header.faceCount; ++face) {
        const auto end = m_ddsFile.begin() + G_DdsHeader::size + (face + 1) * faceSize;
        peeled.insert(peeled.end(), end - kept, end);
    }
    // The new bytes go through the header's checks again like a file that was loaded.
    return G_Image(DDS, peeled.data(), int(peeled.size()));
}

void G_Image::copy(const G_Image& source, int x, int y) {
    if (source.isDdsFormat()) return copy(G_Image(source, true), x, y);

    // The part of the source that falls inside this image. With x = -3 and a source 10 wide,
    // columns 0 to 6 are drawn from the source's columns 3 to 9.
    const int left = std::max(x, 0), top = std::max(y, 0);
    const long long right = std::min<long long>(m_width, (long long)x + source.m_width);
    const long long bottom = std::min<long long>(m_height, (long long)y + source.m_height);
    // A negative width would turn into a huge byte count below. An empty range of rows needs no
    // such test, as the loop does not run.
    if (left >= right) return;
    for (int row = top; row < bottom; ++row)
        std::memmove(&getPixel(left, row), &source.getPixel(left - x, row - y),
                     (right - left) * sizeof(G_Color));
}

void G_Image::save(const char* fileName) const {
    if (determineImageFormat(fileName) != TGA)
        R_throw<G_ImageException_SaveFailed>(fileName, "only TGA files are written");
    // The file is encoded in memory first, so an error while encoding comes before anything is
    // written.
    const Buffer file = saveBuffer(TGA);
    if (!File->save(fileName, file.data(), unsigned(file.size())))
        R_throw<G_ImageException_SaveFailed>(fileName, "the file could not be written");
}

G_Image::Buffer G_Image::saveBuffer(Format format) const {
    if (isDdsFormat()) return G_Image(*this, true).saveBuffer(format);
    if (format != TGA) R_throw<G_ImageException_SaveFailed>("", "only TGA files are written");
    return G_encodeTga(*this);
}
