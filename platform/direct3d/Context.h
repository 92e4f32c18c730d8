#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>

namespace direct3d {

// An OpenGL 3.3 context that needs no display. Everything that a device makes holds on to it, so that
// resources may be released after their device.
class Context {
public:
    static std::shared_ptr<Context> create(); // null when the machine has none
    ~Context();
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    void use(); // before OpenGL is called: another device may have drawn in between
    // The same within a scene, for thousands of draws: asks OpenGL for nothing. Only devices draw then.
    void useAgain();

    // Pictures are read back and written through this framebuffer; drawing has its own.
    unsigned transferFramebuffer() const { return m_transferFramebuffer; }

    // What draws.
    struct Description {
        std::string driver, renderer;
        std::array<std::uint16_t, 4> version; // of the driver
    };
    Description describe();
    bool onProcessor() const { return m_onProcessor; } // instead of a graphics card

    bool compressedTextures() const { return m_compressedTextures; }
    int maxTextureSize() const { return m_maxTextureSize; }
    float maxAnisotropy() const { return m_maxAnisotropy; }

    // How many resources callers still hold that a lost device cannot keep.
    int defaultPoolCount = 0;

private:
    explicit Context(void* context) : m_context(context) {}

    void* m_context;
    unsigned m_transferFramebuffer = 0;
    bool m_onProcessor = false;
    bool m_compressedTextures = false;
    int m_maxTextureSize = 0;
    float m_maxAnisotropy = 1;
};

} // namespace direct3d
