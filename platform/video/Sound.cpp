#include "platform/video/Sound.h"

#include <alsa/asoundlib.h>

// A machine without a sound card is nothing to complain about on the terminal.
static void keepQuiet(const char*, int, const char*, int, const char*, ...) {}

std::unique_ptr<FilmSound> FilmSound::open(int rate) {
    snd_lib_error_set_handler(keepQuiet);
    snd_pcm_t* device = nullptr;
    if (snd_pcm_open(&device, "default", SND_PCM_STREAM_PLAYBACK, SND_PCM_NONBLOCK) < 0) return nullptr;
    std::unique_ptr<FilmSound> sound(new FilmSound(device));
    constexpr unsigned channels = 2, microseconds = 300'000; // long enough for a picture that takes its time
    const int result = snd_pcm_set_params(device, SND_PCM_FORMAT_S16_LE, SND_PCM_ACCESS_RW_INTERLEAVED,
                                          channels, static_cast<unsigned>(rate), 1, microseconds);
    return result < 0 ? nullptr : std::move(sound);
}

FilmSound::~FilmSound() {
    snd_pcm_drop(m_device);
    snd_pcm_close(m_device);
}

std::size_t FilmSound::write(std::span<const std::int16_t> samples) {
    if (samples.size() < 2) return 0;
    snd_pcm_sframes_t written = snd_pcm_writei(m_device, samples.data(), samples.size() / 2);
    if (written == -EAGAIN) return 0;
    if (written < 0) { // it ran dry, or the machine slept
        if (snd_pcm_recover(m_device, static_cast<int>(written), 1) < 0) return 0;
        written = snd_pcm_writei(m_device, samples.data(), samples.size() / 2);
    }
    // It would wait for a full buffer, which a short sound never gives it.
    if (snd_pcm_state(m_device) == SND_PCM_STATE_PREPARED) snd_pcm_start(m_device);
    return written > 0 ? static_cast<std::size_t>(written) : 0;
}
