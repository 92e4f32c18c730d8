/*
 * A thin C layer over Film. An HBINK is the BINK base of a Film that BinkOpen hands over and
 * BinkClose deletes, so the casts here hold only for handles from BinkOpen. The sound settings are
 * two static values that are read when a film opens; changing them later leaves open films as they
 * are.
 */
#include "platform/video/Bink.h"

#include "platform/services/DiskPath.h"
#include "platform/video/Film.h"

#include <algorithm>
#include <cstring>

static bool hasSoundSystem = false;
static int soundTrack = -1; // of films that are opened with BINKSNDTRACK

BOOL BinkOpenDirectSound(std::uintptr_t) {
    constexpr int anyRate = 44100;
    // Only a trial: the device is closed again at once, and a film opens its own at the rate of
    // its track.
    return FilmSound::open(anyRate) != nullptr;
}

BOOL BinkSetSoundSystem(BINKSNDSYSOPEN open, std::uintptr_t parameter) {
    return hasSoundSystem = open && open(parameter);
}

void BinkSetSoundTrack(UINT count, const UINT* tracks) {
    // The cut to 0xFFFF keeps the int positive, since a negative track means silence.
    soundTrack = count && tracks ? static_cast<int>(std::min(tracks[0], 0xFFFFu)) : -1;
}

HBINK BinkOpen(const char* name, DWORD flags) {
    if (!name) return nullptr;
    const int track = !hasSoundSystem ? -1 : flags & BINKSNDTRACK ? soundTrack : 0;
    return Film::open(platform::diskPath(name), track).release();
}

void BinkClose(HBINK film) { delete static_cast<Film*>(film); }

BOOL BinkWait(HBINK film) { return static_cast<Film*>(film)->isWaiting(); }

void BinkDoFrame(HBINK film) { static_cast<Film*>(film)->start(); }

void BinkNextFrame(HBINK film) { static_cast<Film*>(film)->next(); }

BOOL BinkCopyToBufferRect(HBINK film, void* buffer, INT pitch, UINT rows, UINT x, UINT y, UINT sourceX,
                          UINT sourceY, UINT sourceWidth, UINT sourceHeight, DWORD flags) {
    const auto surface = static_cast<BINKSURFACE>(flags & BINKSURFACEMASK);
    if (!buffer || surface > BINKSURFACE555) return FALSE;
    const BYTE* const picture = static_cast<Film*>(film)->picture(surface);
    if (!picture) return FALSE;
    const std::size_t bytes = Film::pixelBytes(surface);
    // Whole pixels in a row: a pitch of 16 at 3 bytes each has room for 5, a negative pitch for
    // none.
    const std::size_t room = static_cast<std::size_t>(std::max(pitch, 0)) / bytes;
    // Has to come before the subtractions below, which are unsigned and would wrap around.
    if (sourceX >= film->Width || sourceY >= film->Height || x >= room || y >= rows) return TRUE;
    const std::size_t width =
        std::min({std::size_t(sourceWidth), std::size_t(film->Width - sourceX), room - x});
    const UINT height = std::min({sourceHeight, film->Height - sourceY, rows - y});
    for (UINT row = 0; row < height; ++row) {
        std::memcpy(static_cast<BYTE*>(buffer) + std::size_t(y + row) * static_cast<std::size_t>(pitch) +
                        x * bytes,
                    picture + (std::size_t(sourceY + row) * film->Width + sourceX) * bytes, width * bytes);
    }
    return TRUE;
}
