#pragma once

#include "bedrock/Memory.h"
#include "outside/mathgfx/Color.h"
#include "outside/mathgfx/Dds.h"

#include <cstdint>
#include <optional>
#include <vector>

// A picture of 32-bit pixels, rows from the top.
//
// DDS files stay as they are, because graphics cards take them whole: such an image knows its size but has no
// pixels (`isDdsFormat`). `G_Image(image, true)` makes a plain copy of it.
class G_Image {
public:
    // Level files and particle sets store these numbers. A new format needs its reader (`construct`), its
    // extension (`determineImageFormat`), and to be known to the dialogs (KV_pictureFilter in
    // kavro/properties/MaterialTextures.h), to `formatWord` in scenedoc/materials/TextureList.cpp and to the
    // particle editor (particles/sparkedit/model/ParticleBitmaps.cpp).
    enum Format : std::uint32_t { TGA = 0, BMP = 1, SCX = 2, PCX = 3, JPEG = 4, DDS = 5, NoSource = 6 };

    using Buffer = std::vector<std::uint8_t, R_Allocator<std::uint8_t>>;

    G_Image() = default;
    // Starts black and transparent.
    G_Image(int width, int height);
    G_Image(Format format, const void* data, int size) { construct(format, data, size); }
    // Loads a file; its extension tells the format.
    explicit G_Image(const char* fileName);
    // A copy; with `decompress`, one that has pixels. The faces of a cube map come to lie side by side.
    G_Image(const G_Image& other, bool decompress);

    // Becomes the image that the bytes of a file hold. Throws G_ImageException and then stays as it was.
    void construct(Format format, const void* data, int size);

    // From the extension. Throws G_ImageException_UnknownImageFormat.
    static Format determineImageFormat(const char* fileName);

    int getWidth() const { return m_width; }
    int getHeight() const { return m_height; }
    // Whether the source had an alpha channel. Images that were made blank have one.
    bool hasAlpha() const { return m_alpha; }
    void setAlpha(bool alpha) { m_alpha = alpha; }

    // Null while the image is kept as a DDS file.
    G_Color* getPixels() { return m_pixels.data(); }
    const G_Color* getPixels() const { return m_pixels.data(); }
    G_Color& getPixel(int x, int y) { return m_pixels[std::size_t(y) * m_width + x]; }
    const G_Color& getPixel(int x, int y) const { return m_pixels[std::size_t(y) * m_width + x]; }

    bool isDdsFormat() const { return m_ddsHeader.has_value(); }
    // The whole file, header included; empty for plain images.
    const Buffer& getDdsFile() const { return m_ddsFile; }
    // Null for plain images.
    const G_DdsHeader* getDdsHeader() const { return m_ddsHeader ? &*m_ddsHeader : nullptr; }
    // A copy without its largest levels. The smallest always stays.
    G_Image peelMipmapsFromDDS(int levelCount) const;

    // Draws another image over this one, top left corner at (x, y); what lies outside is cut off.
    void copy(const G_Image& source, int x, int y);

    // Writes a TGA file of 32 bits a pixel. A save that fails leaves the old file as it was.
    void save(const char* fileName) const;
    // The bytes of such a file; TGA is the only format that is written.
    Buffer saveBuffer(Format format) const;

private:
    int m_width = 0, m_height = 0;
    bool m_alpha = true;
    std::vector<G_Color, R_Allocator<G_Color>> m_pixels;
    Buffer m_ddsFile;
    std::optional<G_DdsHeader> m_ddsHeader;
};
