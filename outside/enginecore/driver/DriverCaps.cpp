/*
 * Builds and searches the display modes that a capability record owns. A driver links a mode,
 * fills it through the returned reference and can find it again by size and pixel layout.
 */
#include "outside/enginecore/driver/DriverCaps.h"

// Does not look for duplicates; call findMode first where they matter. The reference survives
// later calls, because the list moves only the pointers.
P_DisplayMode& P_DriverCaps::linkMode(int width, int height, int bitsPerPixel, std::uint32_t redMask,
                                      std::uint32_t greenMask, std::uint32_t blueMask, unsigned format,
                                      bool alphaTextures, bool compressedTextures) {
    modes.push_back(std::make_unique<P_DisplayMode>(width, height, bitsPerPixel, redMask, greenMask, blueMask,
                                                    format, alphaTextures, compressedTextures));
    return *modes.back();
}

P_DisplayMode& P_DriverCaps::linkWindowMode(int bitsPerPixel, std::uint32_t redMask, std::uint32_t greenMask,
                                            std::uint32_t blueMask, unsigned format, bool alphaTextures,
                                            bool compressedTextures) {
    // The size 0 by 0 marks the mode of windows. A second call deletes the earlier mode, and
    // references to it with it.
    windowMode = std::make_unique<P_DisplayMode>(0, 0, bitsPerPixel, redMask, greenMask, blueMask, format,
                                                 alphaTextures, compressedTextures);
    return *windowMode;
}

P_DisplayMode* P_DriverCaps::findMode(int width, int height, int bitsPerPixel, std::uint32_t redMask,
                                      std::uint32_t greenMask, std::uint32_t blueMask) const {
    // The masks tell apart layouts of equal depth, such as 5-6-5 and 5-5-5 at 16 bits. The format
    // number is not compared.
    for (const std::unique_ptr<P_DisplayMode>& mode : modes)
        if (mode->getWidth() == width && mode->getHeight() == height &&
            mode->getBitsPerPixel() == bitsPerPixel && mode->getRedMask() == redMask &&
            mode->getGreenMask() == greenMask && mode->getBlueMask() == blueMask)
            return mode.get();
    return nullptr;
}
