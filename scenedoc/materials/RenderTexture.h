#pragma once

#include "bedrock/Exception.h"
#include "outside/mathgfx/Image.h"
#include "platform/services/DiskPath.h"

#include <functional>
#include <memory>
#include <string>

class KV_Texture;
namespace D {
class Texture;
}

// The drawn side of a picture. The level library knows no device: the program installs a factory that makes
// the device's texture. Without a factory there is none.
class KV_RenderTexture {
public:
    // Makes a texture of an image; a cube map of a cube image.
    using Factory = std::function<std::shared_ptr<D::Texture>(const G_Image& image, bool cube, bool mipmaps)>;
    static void setFactory(Factory factory);

    explicit KV_RenderTexture(const KV_Texture* source) : m_pSource(source) {} // made on first use
    KV_RenderTexture(const G_Image& image, bool mipmaps);
    KV_RenderTexture(const std::string& colorFile, const std::string& alphaFile); // which may be empty

    D::Texture* getTexture();                             // throws Exception_CreateRenderTextureFailed
    void renew() { *this = KV_RenderTexture(m_pSource); } // the source has got another picture
    // Whoever draws notes here that the device refuses it, and tries it no more.
    bool isRefused() const { return m_refused; }
    void setRefused() { m_refused = true; }

private:
    void create(const G_Image& image, bool cube, bool mipmaps, const char* name);

    const KV_Texture* m_pSource = nullptr;
    std::shared_ptr<D::Texture> m_texture;
    bool m_refused = false;
};

class Exception_CreateRenderTextureFailed : public R_Exception {
public:
    Exception_CreateRenderTextureFailed(const char* message, const char* texture) {
        setError("%s (%s)", message, platform::shownName(texture).c_str());
    }
};
