#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

struct _snd_pcm;

// Stereo sound of 16 bits on its way to the sound card. It never waits: what the card has no room for stays
// with the caller.
class FilmSound {
public:
    static std::unique_ptr<FilmSound> open(int rate); // null without a sound card
    ~FilmSound();
    FilmSound(const FilmSound&) = delete;
    FilmSound& operator=(const FilmSound&) = delete;

    // How many samples it took, each a pair of values.
    std::size_t write(std::span<const std::int16_t> samples);

private:
    explicit FilmSound(_snd_pcm* device) : m_device(device) {}

    _snd_pcm* m_device;
};
