#pragma once

#include "platform/services/PlainTypes.h"

#include <cstdint>

// Films, picture by picture. The caller draws them; the sound plays by itself.
//
//     for (HBINK film = BinkOpen(name, 0); film->FrameNum <= film->Frames;) {
//         if (BinkWait(film)) continue; // and do something else meanwhile
//         BinkDoFrame(film);
//         BinkCopyToBufferRect(film, ...);
//         BinkNextFrame(film);
//     }

struct BINK {
    UINT Width = 0, Height = 0;
    UINT FrameNum = 1; // the picture in hand, from 1; more than Frames when the film is over
    // Files do not always know how many there are, so this grows with FrameNum until the last one comes.
    UINT Frames = 0;
    BOOL ReadError = FALSE; // the file is damaged, so the film ends early
};
using HBINK = BINK*;

extern "C" { // a driver that loads this library finds the calls by these names

// The sound of films that are opened later. Without a system, or where it cannot be opened, they are silent.
using BINKSNDSYSOPEN = BOOL (*)(std::uintptr_t parameter);
BOOL BinkOpenDirectSound(std::uintptr_t parameter); // the system's usual output; FALSE without a sound card
BOOL BinkSetSoundSystem(BINKSNDSYSOPEN open, std::uintptr_t parameter);

inline constexpr DWORD BINKSNDTRACK = 0x4000; // plays the tracks of BinkSetSoundTrack, not the first one
void BinkSetSoundTrack(UINT count, const UINT* tracks); // the first of them; none with a count of 0

// Null for what is no film.
HBINK BinkOpen(const char* name, DWORD flags);
void BinkClose(HBINK film); // null does nothing

BOOL BinkWait(HBINK film);      // whether the picture in hand is not due yet
void BinkDoFrame(HBINK film);   // the film's time starts with the first call of this or of BinkWait
void BinkNextFrame(HBINK film); // leaves out pictures whose time has passed altogether

// What a pixel looks like in the caller's memory.
enum BINKSURFACE : DWORD {
    BINKSURFACE32 = 0,  // blue, green, red and a byte of 0xFF, as X8R8G8B8 and A8R8G8B8 have it
    BINKSURFACE24 = 1,  // R8G8B8
    BINKSURFACE565 = 2, // R5G6B5
    BINKSURFACE555 = 3, // X1R5G5B5; the highest bit is clear
};
inline constexpr DWORD BINKSURFACEMASK = 0xF;
inline constexpr DWORD BINKCOPYALL = 0x80000000; // as it always does

// Copies a part of the picture to (x, y) of a buffer with `rows` rows; what lies outside of either is left
// out. False without a picture or for a surface that is not listed.
BOOL BinkCopyToBufferRect(HBINK film, void* buffer, INT pitch, UINT rows, UINT x, UINT y, UINT sourceX,
                          UINT sourceY, UINT sourceWidth, UINT sourceHeight, DWORD flags);
}
