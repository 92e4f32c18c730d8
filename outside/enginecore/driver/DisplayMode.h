#pragma once

#include "outside/enginecore/driver/TextureFormat.h"

#include <vector>

// A size and pixel format in which a device draws, and what it can do in it. A driver fills it while it tests
// the adapter.
class P_DisplayMode {
public:
    static constexpr int REFRESHRATE_DEFAULT = 0; // else in hertz
    static constexpr int MULTISAMPLE_NONE = 0;    // else the samples of a pixel

    struct DepthFormat {
        int depthBits, stencilBits;
        unsigned format;
    };
    // Textures are made in one of three sizes of pixel, without alpha and with it.
    enum PixelSize { MINIMUM, NORMAL, MAXIMUM };

    P_DisplayMode(int width, int height, int bitsPerPixel, std::uint32_t redMask, std::uint32_t greenMask,
                  std::uint32_t blueMask, unsigned format, bool alphaTextures, bool compressedTextures);

    // --- for the driver
    void addRefreshRate(int hertz);
    void addMultiSampleMode(int samples);
    void linkTextureFormat(const P_TextureFormat& format);
    void linkZBufferFormat(int depthBits, int stencilBits, unsigned format);
    void setRenderTargetFormat(const P_TextureFormat& format) { m_renderTargetFormat = format; }
    void setBumpSupport(bool bump, bool withLuminance, bool normalMaps);
    void setCubeMapSupport(bool supported) { m_cubeMaps = supported; }
    void setVolumeMapSupport(bool supported) { m_volumeMaps = supported; }
    // Once all formats are linked: picks those that maps get, small pixels before large ones, and tells the
    // log.
    void chooseTextureFormats();

    // --- what it is
    int getWidth() const { return m_width; } // 0 for the mode of windows
    int getHeight() const { return m_height; }
    int getBitsPerPixel() const { return m_bitsPerPixel; }
    std::uint32_t getRedMask() const { return m_redMask; }
    std::uint32_t getGreenMask() const { return m_greenMask; }
    std::uint32_t getBlueMask() const { return m_blueMask; }
    unsigned getFormat() const { return m_format; }
    const std::vector<int>& getRefreshRates() const { return m_refreshRates; }
    const std::vector<int>& getMultiSampleModes() const { return m_multiSampleModes; }
    const std::vector<DepthFormat>& getDepthFormats() const { return m_depthFormats; }
    const std::vector<P_TextureFormat>& getTextureFormats() const { return m_textureFormats; }
    const P_TextureFormat& getRenderTargetFormat() const { return m_renderTargetFormat; }

    // The formats chosen for maps. A compression that is not supported gives null.
    const P_TextureFormat& getTextureFormat(PixelSize size, bool alpha) const { return m_used[size][alpha]; }
    const P_TextureFormat* findCompressedFormat(P_TextureFormat::Compression compression) const;
    const P_TextureFormat* findBumpFormat(P_TextureFormat::Bump bump) const;

    bool supportsDXT1() const { return findCompressedFormat(P_TextureFormat::DXT1); }
    bool supportsDXT3() const { return findCompressedFormat(P_TextureFormat::DXT3); }
    bool supportsDXT5() const { return findCompressedFormat(P_TextureFormat::DXT5); }
    bool supportsCompressedTextures() const { return m_compressedTextures; }
    bool supportsAlphaTextures() const { return m_alphaTextures; }
    bool supportsEnvBump() const { return m_bump; }
    bool supportsEnvBumpWithLuminance() const { return m_bumpWithLuminance; }
    bool supportsBumpNormalMaps() const { return m_bumpNormalMaps; }
    bool supportsCubeMaps() const { return m_cubeMaps; }
    bool supportsVolumeMaps() const { return m_volumeMaps; }

private:
    int m_width, m_height, m_bitsPerPixel;
    std::uint32_t m_redMask, m_greenMask, m_blueMask;
    unsigned m_format;
    bool m_alphaTextures, m_compressedTextures;
    bool m_bump = false, m_bumpWithLuminance = false, m_bumpNormalMaps = false;
    bool m_cubeMaps = false, m_volumeMaps = false;
    std::vector<int> m_refreshRates, m_multiSampleModes;
    std::vector<DepthFormat> m_depthFormats;
    std::vector<P_TextureFormat> m_textureFormats;
    P_TextureFormat m_renderTargetFormat;
    P_TextureFormat m_used[3][2];
};
