/*
 * Plays a film over the whole screen and then puts the device back into a state in which the
 * caller can go on drawing. The player library is loaded when first needed. For each frame that is
 * due, playFilm() decodes it, copies it into m_filmTextures and has showFrame() draw it in a scene
 * of its own. DRV_playVideo() therefore closes the caller's scene beforehand and opens it again at
 * the end, even if the film failed.
 */
#include "bedrock/File.h"
#include "bedrock/System.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/VideoTextures.h"
#include "outside/enginecore/geometry/OutputPrimitive.h"
#include "platform/direct3d/Window.h"
#include "platform/services/Files.h"
#include "platform/services/Module.h"
#include "platform/video/Bink.h"

#include <chrono>
#include <thread>

namespace {

// What plays films is loaded with the first of them: a game without any ships without it, and without FFmpeg.
platform::Module player;
// Looks the function up by its name and gives it the type of its declaration. The library must be
// loaded by then, which openFilm() sees to.
#define PLAYER(call) player.function<decltype(call)>(#call)

bool loadPlayer() {
    // A failed load is not remembered: the next film tries again.
    if (player.isLoaded() || player.load(platform::libraryFolder() + "/libzorvel_video.so")) return true;
    P_Device::verbose(R_STR("Films cannot be played: %s\n", platform::lastError().c_str()));
    return false;
}

struct Close {
    void operator()(BINK* film) const { PLAYER(BinkClose)(film); }
};
using Film = std::unique_ptr<BINK, Close>;

Film openFilm(const char* fileName, bool withSound) {
    if (!loadPlayer()) return nullptr;
    // Bink applies the sound system and the tracks to films opened later, so both must be set
    // before BinkOpen(). Zero tracks together with BINKSNDTRACK make the film silent.
    PLAYER(BinkSetSoundSystem)(PLAYER(BinkOpenDirectSound), 0);
    if (!withSound) PLAYER(BinkSetSoundTrack)(0, nullptr);
    R_String path; // films lie where all files of the program do, but in no archive
    R_File::absolutePathToDirStructure(path, R_File::getFullPathName(fileName));
    Film film(PLAYER(BinkOpen)(path.c_str(), withSound ? 0 : BINKSNDTRACK));
    if (!film)
        P_Device::verbose(R_STR("The film %s cannot be played%s\n", platform::shownName(path).c_str(),
                                R_File::where(fileName) == R_File::InArchive ? " from an archive" : ""));
    return film;
}

// A key, the middle mouse button, another window, or the end of the program.
bool endsFilm(UINT message) {
    constexpr UINT killFocus = 8, quit = 18, keyDown = 256, systemKeyDown = 260, middleButtonDown = 519,
                   middleButtonDoubleClick = 521;
    return message == killFocus || message == quit || message == keyDown || message == systemKeyDown ||
           message == middleButtonDown || message == middleButtonDoubleClick;
}

bool loadFrame(BINK* film, P_D3DVideoTextures& textures) {
    return textures.load([film](void* pixels, int pitch, int x, int y, int width, int height) {
        // A frame is copied in pieces: x and y choose the part of the frame, which lands at the
        // start of pixels.
        return PLAYER(BinkCopyToBufferRect)(film, pixels, pitch, UINT(height), 0, 0, UINT(x), UINT(y),
                                            UINT(width), UINT(height), BINKSURFACE32 | BINKCOPYALL);
    });
}

} // namespace

void P_D3D::setFilmStates() {
    const std::pair<D3DRENDERSTATETYPE, DWORD> states[] = {
        {D3DRS_ZFUNC, D3DCMP_ALWAYS},    {D3DRS_ZWRITEENABLE, false},    {D3DRS_CULLMODE, D3DCULL_NONE},
        {D3DRS_ALPHABLENDENABLE, false}, {D3DRS_ALPHATESTENABLE, false}, {D3DRS_FOGENABLE, false},
        {D3DRS_SPECULARENABLE, false},   {D3DRS_CLIPPLANEENABLE, 0}};
    // Set through the setters with slots, so that m_states stays true to the device and later
    // states are compared with what is really set.
    for (const auto& [state, value] : states) setRenderState(state, value);
    const std::pair<D3DTEXTURESTAGESTATETYPE, DWORD> stageStates[] = {
        {D3DTSS_COLOROP, D3DTOP_SELECTARG1},
        {D3DTSS_COLORARG1, D3DTA_TEXTURE},
        {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1},
        {D3DTSS_ALPHAARG1, D3DTA_TEXTURE},
        {D3DTSS_RESULTARG, D3DTA_CURRENT},
        {D3DTSS_TEXCOORDINDEX, 0},
        {D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_DISABLE},
        {D3DTSS_ADDRESSU, D3DTADDRESS_CLAMP},
        {D3DTSS_ADDRESSV, D3DTADDRESS_CLAMP},
        {D3DTSS_MAGFILTER, D3DTEXF_LINEAR},
        {D3DTSS_MINFILTER, D3DTEXF_LINEAR},
        {D3DTSS_MIPFILTER, D3DTEXF_NONE}};
    for (const auto& [state, value] : stageStates) setTextureStageState(0, state, value);
    setTextureStageState(1, D3DTSS_COLOROP, D3DTOP_DISABLE);
    setTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_DISABLE);
    setPixelShader(0);
    // The vertices come in screen coordinates with one set of texture coordinates, so no matrix
    // has to be set.
    setVertexShader(D3DFVF_XYZRHW | 1 << D3DFVF_TEXCOUNT_SHIFT);
}

// As large as the screen lets it, with black beside it or above and below.
void P_D3D::showFrame(int width, int height) {
    const ScreenMode& screen = getScreenMode();
    DRV_beginScene();
    if (!m_inScene) return; // the device is lost; the film goes on
    DRV_clearBuffer({0, 0, 0}, {0, 0, screen.width, screen.height}, CLEAR_TARGET);
    setFilmStates();
    // The smaller ratio makes both sides fit. A film of 640 x 272 on a screen of 1024 x 768 gets
    // min(1.6, 2.82) = 1.6, fills the width and is 435.2 high, so it starts 166.4 from the top.
    const float scale = std::min(float(screen.width) / float(width), float(screen.height) / float(height));
    m_filmTextures->draw((float(screen.width) - float(width) * scale) / 2,
                         (float(screen.height) - float(height) * scale) / 2, scale);
    DRV_endScene();
    DRV_swapBuffer({0, 0, screen.width, screen.height});
}

bool P_D3D::playFilm(const char* fileName, bool withSound) {
    const Film film = openFilm(fileName, withSound);
    if (!film) return false;
    const int width = int(film->Width), height = int(film->Height);
    while (film->FrameNum <= film->Frames) {
        // Asked on each pass, also while waiting for a frame, so a key works at once.
        if (endsFilm(direct3d::handleEvent(m_parameters.hDeviceWindow))) break;
        if (!m_device) break; // whoever answered the event has closed the screen
        // The next frame is not due yet; the short sleep spares the processor.
        if (PLAYER(BinkWait)(film.get())) {
            std::this_thread::sleep_for(std::chrono::microseconds(500));
            continue;
        }
        PLAYER(BinkDoFrame)(film.get());
        // They go with the device, which programs make anew when their window gets another size.
        if (!m_filmTextures) m_filmTextures = std::make_unique<P_D3DVideoTextures>(*m_device, width, height);
        // A frame that cannot be loaded is left out, and the film goes on.
        if (loadFrame(film.get(), *m_filmTextures)) showFrame(width, height);
        PLAYER(BinkNextFrame)(film.get());
    }
    // A film that was broken off counts as played; false means that it could not be opened.
    return true;
}

bool P_D3D::DRV_playVideo(const char* fileName, bool withSound) {
    if (!m_device) return false;
    // Has to be read before DRV_endScene() clears it.
    const bool wasInScene = m_inScene;
    DRV_endScene();
    // Turns an exception into a logged false, so that the restoring below runs even after a film
    // that failed.
    const auto succeeds = [](const auto& step) {
        try {
            return step();
        } catch (R_Exception* error) {
            P_Device::verbose((error->getErrorMessage() + std::string("\n")).c_str());
            return false;
        }
    };
    const bool played = succeeds([&] {
        if (m_renderTarget) setRenderTarget(nullptr);
        return playFilm(fileName, withSound);
    });
    m_filmTextures.reset();
    // Whatever became of the film, the caller goes on drawing.
    const bool restored = succeeds([&] {
        DRV_endScene(); // of a frame that failed
        P_OutputPrimitive::forgetCurrentMaterial();
        unbindTextures();
        DRV_setViewport(getViewport(), 0, 1);
        if (wasInScene) DRV_beginScene();
        return true;
    });
    return played && restored;
}
