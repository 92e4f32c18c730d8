#pragma once

#include "bedrock/Exception.h"

#include <cstdint>
#include <vector>

namespace zoneforge {

enum DDSResizeMode : std::uint32_t { RESIZE_NONE, RESIZE_NEAREST, RESIZE_UP, RESIZE_DOWN };
enum DDSMipMode : std::int16_t { MIP_GENERATE = 31, MIP_USE_EXISTING = 32, MIP_NONE = 33 };
// Any other number averages squares of four.
enum DDSMipFilter : std::int16_t {
    FILTER_BOX = 0,
    FILTER_CUBIC = 0x86,
    FILTER_FREQUENCY = 0x87,
    FILTER_KAISER = 0x88,
    FILTER_KAISER_SQUARED = 0x89
};
enum DDSTextureType : std::int16_t { TT_2D = 80, TT_CUBE = 81 };
enum DDSTextureFormat : std::int16_t {
    TF_DXT1 = 10,
    TF_DXT1A,
    TF_DXT3,
    TF_DXT5,
    TF_A4R4G4B4,
    TF_A1R5G5B5,
    TF_R5G6B5,
    TF_A8R8G8B8,
    TF_R8G8B8,
    TF_X1R5G5B5,
    TF_P8,
    TF_NVHS,
    TF_NVHU
};
enum DDSError { DDS_ERR_NO_PIXELS = -1, DDS_ERR_CHANNELS = -2, DDS_ERR_NOT_POW2 = -3, DDS_ERR_FORMAT = -4 };

class DDSException : public R_Exception {
public:
    explicit DDSException(const char* format, unsigned count = 0) { setError(format, count); }
};

struct DDSWriteOptions {
    DDSResizeMode resizeMode = RESIZE_NONE; // for sides that are no powers of two
    DDSMipMode mipMode = MIP_NONE;
    int mipCount = 0; // of levels that are generated
    int mipFilter = FILTER_BOX;
    bool binaryAlpha = false;
    bool normalMap = false, dudvMap = false;
    bool alphaBorder = false, colourBorder = false;
    std::uint8_t borderColour[3] = {}; // blue, green, red, as all below
    bool fadeColour = false, fadeAlpha = false;
    std::uint8_t fadeColourValue[3] = {};
    int fadeAlphaValue = 0;
    int fadeStart = 0;  // the first level that fades
    int fadeAmount = 0; // per cent for each level
    bool ditherSource = false, ditherLevels = false;
    bool uniformWeights = false; // all colours alike, not as the eye sees them
    DDSTextureType textureType = TT_2D;
    DDSTextureFormat format = TF_DXT1;
    bool swapRedBlue = false;
};

// Gets each surface as it is encoded.
using DDSOutputCallback = void (*)(const void* data, int level, int size);

// Writes a picture as a DDS file: appended to `file`, or without any frame to the callback. The pixels are
// blue, green, red and, of four channels, alpha; `pitch` bytes lead from row to row. A cube map's six faces
// lie side by side, and to the right of each picture the levels that exist already, whose place is as wide as
// the picture. 0, or a DDSError. Throws a DDSException when memory runs out, or FILTER_FREQUENCY meets a side
// that is no power of two. A failure leaves the file as it was.
int writeDDSTexture(const std::uint8_t* pixels, int width, int height, int pitch,
                    const DDSWriteOptions& options, int channels, std::vector<std::uint8_t>* file,
                    DDSOutputCallback callback = nullptr);

} // namespace zoneforge
