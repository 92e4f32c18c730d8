#pragma once

#include "gi/scene/ID.h"
#include "gi/scene/Image.h"

#include <string>

namespace GI {

// One image with its smaller copies, in any of the six kinds: a material's texture, a computed light map, or
// one of the maps that go with a light map.
class Texture {
public:
    enum Format : std::uint32_t {
        FormatNone,
        Format8,
        Format32,
        FormatF,
        FormatIntensity8,
        FormatIntensity32,
        FormatIntensityF,
    };

    // Empties the texture; clear also takes its constructed flag back.
    void clear();
    void construct(std::uint32_t newFormat = FormatNone);

    // Converts the images among the three colour formats. Any other change only notes the format.
    void setFormat(std::uint32_t newFormat);

    bool constructed() const { return m_constructed; }

    static constexpr std::size_t SmallestRecord = 40;
    void write(BinStream& stream) const;
    void read(BinStream& stream);
    void dump(std::ostream& out) const;

    std::uint32_t id = NoID;
    std::string fileName;
    std::uint32_t format = FormatNone;
    std::uint32_t mipmaps = 1;

    // One image a level. Only the list of the format is normally filled.
    std::vector<Image8> images8 = std::vector<Image8>(1);
    std::vector<Image32> images32 = std::vector<Image32>(1);
    std::vector<ImageF> imagesF = std::vector<ImageF>(1);
    std::vector<ImageIntensity8> intensity8 = std::vector<ImageIntensity8>(1);
    std::vector<ImageIntensity32> intensity32 = std::vector<ImageIntensity32>(1);
    std::vector<ImageIntensityF> intensityF = std::vector<ImageIntensityF>(1);

private:
    bool m_constructed = true;
};

} // namespace GI
