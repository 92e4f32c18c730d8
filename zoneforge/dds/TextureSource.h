#pragma once

#include "zoneforge/dds/DDSWriter.h"
#include "zoneforge/dds/WorkImage.h"

namespace zoneforge {

// The caller's pixels, which hold the faces of a cube map and the levels that exist already side by side.
// Each is resized by itself, so that none shines into its neighbour.
class TextureSource {
public:
    TextureSource(const std::uint8_t* pixels, int width, int height, int pitch, int channels,
                  const DDSWriteOptions& options);

    // Of the texture's largest level.
    int getWidth() const { return m_size.width; }
    int getHeight() const { return m_size.height; }
    int getFaceCount() const { return m_faceCount; }
    bool hasAlpha() const { return m_channels == 4; }

    // Beside a texture that is higher than wide there is no room for its last levels.
    bool hasLevel(int level) const;
    DDSWorkImage read(int face, int level) const;

private:
    struct Size {
        int width, height;
        Size operator>>(int level) const;
    };

    const std::uint8_t* m_pixels;
    int m_pitch, m_channels;
    int m_faceCount, m_stripWidth; // of a face with its levels
    bool m_hasLevels;
    Size m_sourceSize, m_size; // of a face's largest level
};

} // namespace zoneforge
