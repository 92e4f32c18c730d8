#pragma once

#include "platform/video/Bink.h"
#include "platform/video/Sound.h"

#include <array>
#include <chrono>
#include <deque>
#include <memory>
#include <string>
#include <vector>

struct AVCodecContext;
struct AVFormatContext;
struct AVFrame;
struct AVPacket;
struct SwrContext;
struct SwsContext;

struct FilmRelease {
    void operator()(AVCodecContext* decoder) const;
    void operator()(AVFormatContext* file) const;
    void operator()(AVFrame* frame) const;
    void operator()(AVPacket* packet) const;
    void operator()(SwrContext* converter) const;
    void operator()(SwsContext* converter) const;
};
template <class T> using FilmPointer = std::unique_ptr<T, FilmRelease>;

// A film that is being played. It reads a little ahead: at least the picture after the one in hand, which
// tells whether there is one, and some sound.
class Film : public BINK {
public:
    // A track below 0 plays none. Null for what is no film.
    static std::unique_ptr<Film> open(const std::string& path, int soundTrack);

    void start();     // its time runs from the first call
    bool isWaiting(); // sends sound on its way too
    void next();
    // The picture in hand, rows without gaps; null when the film is over.
    const BYTE* picture(BINKSURFACE surface);
    static UINT pixelBytes(BINKSURFACE surface);

private:
    using Clock = std::chrono::steady_clock;
    using Seconds = std::chrono::duration<double>;

    struct Picture {
        FilmPointer<AVFrame> frame;
        Seconds due; // after the first
    };

    bool openVideo();
    void openSound(int track);
    FilmPointer<AVCodecContext> openDecoder(int stream) const;

    void readAhead();
    bool readPacket(); // false at the end of what can be read
    void decode(AVCodecContext& decoder, const AVPacket* packet);
    void takePicture(FilmPointer<AVFrame> frame);
    void takeSound(const AVFrame& frame);
    bool prepareSound(const AVFrame& frame);
    void playSound();
    Seconds soundAhead() const;

    FilmPointer<AVFormatContext> m_file;
    FilmPointer<AVCodecContext> m_video, m_audio;
    int m_videoStream = -1, m_audioStream = -1;
    bool m_isOver = false; // nothing more can be read

    std::deque<Picture> m_pictures; // the first is in hand
    Seconds m_pictureTime{};        // how long one stays when the file does not tell
    Seconds m_lastDue{}, m_firstStamp{};
    bool m_hasStarted = false;
    Clock::time_point m_start;

    FilmPointer<SwsContext> m_toSurface;
    std::vector<BYTE> m_pixels; // of the picture in hand, as m_surface has it
    int m_surface = -1;         // none yet

    std::unique_ptr<FilmSound> m_sound;
    int m_soundRate = 0; // that the sound card was opened with
    struct SoundFormat {
        int sample, rate, channels;
        bool operator==(const SoundFormat&) const = default;
    } m_soundFormat{}; // as m_toStereo takes it
    FilmPointer<SwrContext> m_toStereo;
    std::vector<std::int16_t> m_samples; // not taken by the sound card yet
    bool m_hasSound = false;             // some of it has come
};
