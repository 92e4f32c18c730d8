#include "platform/direct3d/Context.h"

#include "platform/services/FreedMemory.h"

#include <dlfcn.h>
#include <epoxy/egl.h>
#include <epoxy/gl.h>

#include <array>
#include <cctype>
#include <charconv>
#include <cstring>
#include <string_view>
#include <utility>

namespace direct3d {

namespace {

constexpr EGLint contextAttributes[] = {EGL_CONTEXT_MAJOR_VERSION,
                                        3,
                                        EGL_CONTEXT_MINOR_VERSION,
                                        3,
                                        EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                        EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                                        EGL_NONE};

EGLContext createOn(EGLDisplay display) {
    if (display == EGL_NO_DISPLAY || !eglInitialize(display, nullptr, nullptr)) return EGL_NO_CONTEXT;
#ifdef __SANITIZE_ADDRESS__
    // Mesa stays until the end: what it holds would look like leaks once it has gone.
    ::dlopen("libEGL_mesa.so.0", RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
#endif
    if (!epoxy_has_egl_extension(display, "EGL_KHR_surfaceless_context") ||
        !epoxy_has_egl_extension(display, "EGL_KHR_no_config_context")) {
        return EGL_NO_CONTEXT;
    }
    eglBindAPI(EGL_OPENGL_API);
    return eglCreateContext(display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, contextAttributes);
}

// Mesa's renderer on the processor counts as a device, too.
bool isProcessor(EGLDeviceEXT device) {
    const char* const kind = eglQueryDeviceStringEXT(device, EGL_EXTENSIONS);
    return kind && std::strstr(kind, "EGL_MESA_device_software");
}

// The graphics card when there is one that can do it, else whatever the system draws with on the processor.
// Found once and kept for the whole run: contexts are destroyed as late as the last static objects.
EGLDisplay findDisplay() {
    const char* extensions = eglQueryString(EGL_NO_DISPLAY, EGL_EXTENSIONS);
    auto has = [&](const char* name) { return extensions && std::strstr(extensions, name); };
    auto usable = [](EGLDisplay display) {
        EGLContext context = createOn(display);
        if (context != EGL_NO_CONTEXT) eglDestroyContext(display, context);
        return context != EGL_NO_CONTEXT;
    };
    if (has("EGL_EXT_platform_device") && has("EGL_EXT_device_enumeration")) {
        std::array<EGLDeviceEXT, 16> devices;
        EGLint count = 0;
        eglQueryDevicesEXT(devices.size(), devices.data(), &count);
        for (EGLint i = 0; i < count; ++i) {
            if (isProcessor(devices[i])) continue;
            EGLDisplay display = eglGetPlatformDisplayEXT(EGL_PLATFORM_DEVICE_EXT, devices[i], nullptr);
            if (usable(display)) return display;
        }
    }
    if (has("EGL_MESA_platform_surfaceless")) {
        EGLDisplay display =
            eglGetPlatformDisplayEXT(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
        if (usable(display)) return display;
    }
    return EGL_NO_DISPLAY;
}

EGLDisplay display() {
    static const EGLDisplay found = findDisplay();
    return found;
}

} // namespace

std::shared_ptr<Context> Context::create() {
    EGLContext handle = createOn(display());
    if (handle == EGL_NO_CONTEXT) return nullptr;
    std::shared_ptr<Context> context(new Context(handle));
    context->use();
    glGenFramebuffers(1, &context->m_transferFramebuffer);
    EGLAttrib device = 0;
    context->m_onProcessor = epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_EXT_device_query") &&
                             eglQueryDisplayAttribEXT(display(), EGL_DEVICE_EXT, &device) &&
                             isProcessor(reinterpret_cast<EGLDeviceEXT>(device));
    // There each frame frees its memory when its picture is read, and the next one needs as much again.
    if (context->m_onProcessor) platform::keepFreedMemory();
    context->m_compressedTextures = epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc");
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &context->m_maxTextureSize);
    if (epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic")) {
        glGetFloatv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &context->m_maxAnisotropy);
    }
    // Rows of every format follow each other without gaps.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
    return context;
}

// The driver's version is the last number in OpenGL's: "4.5 (Core Profile) Mesa 22.3.6".
static std::array<std::uint16_t, 4> driverVersion(std::string_view text) {
    std::array<std::uint16_t, 4> version{};
    std::size_t start = text.find_last_of(' ');
    while (start != text.npos && start != 0 && !std::isdigit(static_cast<unsigned char>(text[start + 1])))
        start = text.find_last_of(' ', start - 1);
    const char* from = text.data() + (start == text.npos ? 0 : start + 1);
    const char* const end = text.data() + text.size();
    for (std::uint16_t& number : version) {
        const auto [next, error] = std::from_chars(from, end, number);
        if (error != std::errc() || next == end || *next != '.') break;
        from = next + 1;
    }
    return version;
}

Context::Description Context::describe() {
    use();
    auto text = [](GLenum name) {
        const auto* found = reinterpret_cast<const char*>(glGetString(name));
        return std::string(found ? found : "");
    };
    return {text(GL_VENDOR), text(GL_RENDERER), driverVersion(text(GL_VERSION))};
}

static thread_local const Context* lastUsed = nullptr;

Context::~Context() {
    if (lastUsed == this) lastUsed = nullptr;
    if (eglGetCurrentContext() == m_context) {
        eglMakeCurrent(display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    }
    eglDestroyContext(display(), m_context);
}

void Context::use() {
    if (eglGetCurrentContext() != m_context) {
        eglMakeCurrent(display(), EGL_NO_SURFACE, EGL_NO_SURFACE, m_context);
    }
    lastUsed = this;
}

void Context::useAgain() {
    if (lastUsed != this) use();
}

} // namespace direct3d
