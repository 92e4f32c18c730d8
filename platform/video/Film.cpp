/*
 * Plays a film with FFmpeg's libraries. open finds the streams, prepares their decoders and reads
 * the first pictures; from then on readAhead pulls packets through readPacket and decode, which
 * fill m_pictures and m_samples. isWaiting and next use these up and call readAhead again. Times
 * are seconds after the first picture, compared with a clock that start sets going once. picture
 * converts the frame at the front of the queue and keeps the result until next drops that frame.
 */
#include "platform/video/Film.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

void FilmRelease::operator()(AVCodecContext* decoder) const { avcodec_free_context(&decoder); }
void FilmRelease::operator()(AVFormatContext* file) const {
    // The bytes were opened apart from the file, so closing the file leaves them open. The pointer
    // is fetched first because the context is gone afterwards.
    AVIOContext* bytes = file->pb;
    avformat_close_input(&file);
    avio_closep(&bytes);
}
void FilmRelease::operator()(AVFrame* frame) const { av_frame_free(&frame); }
void FilmRelease::operator()(AVPacket* packet) const { av_packet_free(&packet); }
void FilmRelease::operator()(SwrContext* converter) const { swr_free(&converter); }
void FilmRelease::operator()(SwsContext* converter) const { sws_freeContext(converter); }

namespace {

constexpr int largestEdge = 8192;
constexpr double longestPicture = 10; // seconds; what claims to stay longer is damaged

// What a damaged file names need not be one of them.
template <class Enumeration> int numberOf(const Enumeration& value) {
    static_assert(sizeof value == sizeof(int));
    int number;
    std::memcpy(&number, &value, sizeof number);
    return number;
}

double seconds(std::int64_t stamp, AVRational unit) { return static_cast<double>(stamp) * av_q2d(unit); }

} // namespace

std::unique_ptr<Film> Film::open(const std::string& path, int soundTrack) {
    av_log_set_level(AV_LOG_QUIET);
    AVIOContext* bytes = nullptr;
    // The prefix keeps a path with a colon in it from being read as the name of a protocol.
    if (avio_open(&bytes, ("file:" + path).c_str(), AVIO_FLAG_READ) < 0) return nullptr;
    AVFormatContext* file = avformat_alloc_context();
    file->pb = bytes;
    // Some formats are lists of other files, which nobody has asked for.
    file->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) {
        return AVERROR(EPERM);
    };
    if (avformat_open_input(&file, nullptr, nullptr, nullptr) < 0) { // which frees the file, not its bytes
        avio_closep(&bytes);
        return nullptr;
    }
    std::unique_ptr<Film> film(new Film);
    // From here on the film owns the file and, through FilmRelease, its bytes, so the returns
    // below need no cleaning up.
    film->m_file.reset(file);
    if (avformat_find_stream_info(file, nullptr) < 0 || !film->openVideo()) return nullptr;
    if (soundTrack >= 0) film->openSound(soundTrack);
    film->readAhead();
    if (film->m_pictures.empty()) return nullptr;
    // The size is that of the first decoded picture. Width stays 0 until then, which takePicture
    // uses to know the first one.
    const AVFrame& first = *film->m_pictures.front().frame;
    film->Width = static_cast<UINT>(first.width);
    film->Height = static_cast<UINT>(first.height);
    return film;
}

FilmPointer<AVCodecContext> Film::openDecoder(int stream) const {
    const AVCodecParameters& parameters = *m_file->streams[stream]->codecpar;
    const AVCodec* codec = avcodec_find_decoder(parameters.codec_id);
    FilmPointer<AVCodecContext> decoder(codec ? avcodec_alloc_context3(codec) : nullptr);
    if (!decoder || avcodec_parameters_to_context(decoder.get(), &parameters) < 0) return nullptr;
    decoder->pkt_timebase = m_file->streams[stream]->time_base;
    // This limits the product and not each edge: 8192 times 8192, or 67,108,864 pixels.
    decoder->max_pixels = std::int64_t(largestEdge) * largestEdge;
    return avcodec_open2(decoder.get(), codec, nullptr) < 0 ? nullptr : std::move(decoder);
}

bool Film::openVideo() {
    m_videoStream = av_find_best_stream(m_file.get(), AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
    if (m_videoStream < 0) return false;
    const double rate = av_q2d(av_guess_frame_rate(m_file.get(), m_file->streams[m_videoStream], nullptr));
    // A rate that is unknown comes as 0 and, like others out of range, is replaced by 25 a second,
    // so a picture stays 0.04 seconds.
    m_pictureTime = Seconds(rate >= 1 && rate <= 1000 ? 1 / rate : 1 / 25.0);
    const AVStream& stream = *m_file->streams[m_videoStream];
    // Only a start for the sound to be measured against; the first picture replaces it if it has a
    // stamp of its own.
    if (stream.start_time != AV_NOPTS_VALUE)
        m_firstStamp = Seconds(seconds(stream.start_time, stream.time_base));
    m_video = openDecoder(m_videoStream);
    return m_video != nullptr;
}

void Film::openSound(int track) {
    // The track counts sound streams alone: with a video stream and two of sound after it, track 1
    // is stream 2. A number past the last one finds nothing and the film stays silent.
    for (unsigned i = 0; i < m_file->nb_streams && m_audioStream < 0; ++i)
        if (m_file->streams[i]->codecpar->codec_type == AVMEDIA_TYPE_AUDIO && track-- == 0)
            m_audioStream = static_cast<int>(i);
    if (m_audioStream < 0) return;
    m_audio = openDecoder(m_audioStream);
    // Returning here leaves m_sound null, and readPacket then passes over the sound packets.
    if (!m_audio || m_audio->sample_rate < 1000 || m_audio->sample_rate > 192'000) return;
    m_soundRate = m_audio->sample_rate;
    m_sound = FilmSound::open(m_soundRate);
}

// ------------------------------------------------------------------------------------------------- reading

Film::Seconds Film::soundAhead() const {
    // Two values make one sample: 22050 values at 22050 Hz are half a second. Callers look at
    // m_sound first, as m_soundRate may still be 0 without it.
    return Seconds(static_cast<double>(m_samples.size()) / 2 / m_soundRate);
}

void Film::readAhead() {
    // While sound is sought that a file keeps far from its pictures. The largest take hundreds of megabytes.
    constexpr std::size_t usual = 32, mostPixels = std::size_t(1) << 28;
    const std::size_t pixels =
        std::size_t(std::max(m_video->width, 1)) * std::size_t(std::max(m_video->height, 1));
    // Decoded pictures are large, so big films queue fewer: 1920 by 1080 gets the usual 32, 4096
    // by 2160 gets 30 and 8192 by 8192 only 4. The lower bound of 2 leaves room for the picture in
    // hand and the one after it.
    const std::size_t mostPictures = std::clamp<std::size_t>(mostPixels / pixels, 2, usual);
    constexpr Seconds enoughSound{0.5};
    // Two pictures are wanted even without sound, because next compares the clock with the time of
    // the second.
    while (m_pictures.size() < 2 ||
           (m_sound && soundAhead() < enoughSound && m_pictures.size() < mostPictures)) {
        if (m_isOver) break;
        m_isOver = !readPacket();
    }
    // With picture 1 in hand and one more queued this is 2. When the tenth and last has been
    // dropped, FrameNum is 11, the queue is empty and Frames is 10, which ends the caller's loop.
    Frames = FrameNum + static_cast<UINT>(m_pictures.size()) - 1;
}

bool Film::readPacket() {
    const FilmPointer<AVPacket> packet(av_packet_alloc());
    const int result = av_read_frame(m_file.get(), packet.get());
    if (result < 0) {
        if (result != AVERROR_EOF) ReadError = TRUE;
        // An empty packet tells the decoder that no more will come. This happens once, because
        // readAhead does not read again after a false result.
        decode(*m_video, nullptr); // what the decoder has kept back
        return false;
    }
    // A file may keep all of its sound before the next picture. Hours of it, as a song with a cover has, do
    // not belong into memory.
    constexpr Seconds mostSound{300};
    // Sound beyond the limit is dropped and not put off; 300 seconds at 44100 Hz already take
    // 52,920,000 bytes. Packets of other streams are passed over as well.
    if (packet->stream_index == m_videoStream)
        decode(*m_video, packet.get());
    else if (packet->stream_index == m_audioStream && m_sound && soundAhead() < mostSound)
        decode(*m_audio, packet.get());
    return !ReadError;
}

void Film::decode(AVCodecContext& decoder, const AVPacket* packet) {
    const bool isVideo = &decoder == m_video.get();
    int result = avcodec_send_packet(&decoder, packet);
    // One packet may give no frame, one or several. The loop ends when the decoder asks for more
    // input, has been emptied or fails; if it refused the packet, the loop is not entered.
    while (result >= 0) {
        FilmPointer<AVFrame> frame(av_frame_alloc());
        result = avcodec_receive_frame(&decoder, frame.get());
        if (result < 0) break;
        if (isVideo)
            takePicture(std::move(frame));
        else
            takeSound(*frame);
    }
    // Damaged sound leaves a gap; a damaged picture ends the film.
    if (isVideo && result < 0 && result != AVERROR(EAGAIN) && result != AVERROR_EOF) ReadError = TRUE;
}

void Film::takePicture(FilmPointer<AVFrame> frame) {
    // An empty queue alone would not do, since it can also run empty later in the film.
    const bool isFirst = !Width && m_pictures.empty();
    const std::int64_t stamp = frame->best_effort_timestamp;
    const AVRational unit = m_file->streams[m_videoStream]->time_base;
    if (isFirst && stamp != AV_NOPTS_VALUE) m_firstStamp = Seconds(seconds(stamp, unit));
    // The guess for a picture without a usable stamp: one picture time after the one before, so
    // 0.08 follows 0.04 at 25 a second.
    Seconds due = isFirst ? Seconds(0) : m_lastDue + m_pictureTime;
    if (!isFirst && stamp != AV_NOPTS_VALUE) {
        const Seconds told = Seconds(seconds(stamp, unit)) - m_firstStamp;
        // A stamp counts only if it does not go back and is at most ten seconds ahead. So due
        // times never decrease, and a damaged stamp cannot hold the film up for hours.
        if (told >= m_lastDue && told - m_lastDue <= Seconds(longestPicture)) due = told;
    }
    m_lastDue = due;
    m_pictures.push_back({std::move(frame), due});
}

// Some formats may change how they keep sound from one packet to the next.
bool Film::prepareSound(const AVFrame& frame) {
    const SoundFormat format{frame.format, frame.sample_rate, frame.ch_layout.nb_channels};
    // The converter is kept while the format stays the same.
    if (m_toStereo && format == m_soundFormat) return true;
    m_soundFormat = format;
    AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO, own = frame.ch_layout;
    SwrContext* converter = nullptr;
    const int result =
        swr_alloc_set_opts2(&converter, &stereo, AV_SAMPLE_FMT_S16, m_soundRate, &own,
                            static_cast<AVSampleFormat>(frame.format), frame.sample_rate, 0, nullptr);
    // Owned before swr_init is tried, so that a failure there frees it too. The output has the
    // rate of the card, whatever rate the frame has.
    m_toStereo.reset(converter);
    if (result < 0 || swr_init(converter) < 0) m_toStereo.reset();
    return m_toStereo != nullptr;
}

void Film::takeSound(const AVFrame& frame) {
    if (!prepareSound(frame)) {
        // Without a converter the film goes on in silence: no more sound packets are decoded and
        // playSound does nothing.
        m_sound = nullptr;
        return;
    }
    const std::size_t before = m_samples.size();
    // An upper bound. The buffer grows to hold that much and is cut below to what really came out.
    const int most = swr_get_out_samples(m_toStereo.get(), frame.nb_samples);
    m_samples.resize(before + 2 * static_cast<std::size_t>(std::max(most, 0)));
    // Taken after the resize, which may have moved the values.
    auto* to = reinterpret_cast<std::uint8_t*>(m_samples.data() + before);
    const int made = swr_convert(m_toStereo.get(), &to, most,
                                 const_cast<const std::uint8_t**>(frame.extended_data), frame.nb_samples);
    m_samples.resize(before + 2 * static_cast<std::size_t>(std::max(made, 0)));
    // The shift below is made once, for the first sound; later sound just follows on.
    if (std::exchange(m_hasSound, true) || frame.best_effort_timestamp == AV_NOPTS_VALUE) return;

    // The first sound and the first picture need not belong together.
    const double late = seconds(frame.best_effort_timestamp, m_file->streams[m_audioStream]->time_base) -
                        m_firstStamp.count();
    if (std::abs(late) > longestPicture) return;
    // Rounded to whole samples before it is doubled, as an odd count would swap left and right.
    // Sound that starts 0.5 seconds late at 22050 Hz gets 11025 samples, or 22050 zeros, in front;
    // early sound loses as much instead, at most what is there.
    const auto shift = 2 * static_cast<std::size_t>(std::abs(late) * m_soundRate);
    if (late > 0)
        m_samples.insert(m_samples.begin(), shift, 0);
    else
        m_samples.erase(m_samples.begin(),
                        m_samples.begin() + static_cast<std::ptrdiff_t>(std::min(shift, m_samples.size())));
}

// ------------------------------------------------------------------------------------------------- playing

void Film::playSound() {
    if (!m_sound) return;
    const std::size_t taken = m_sound->write(m_samples);
    // write counts samples, and each is two values.
    m_samples.erase(m_samples.begin(), m_samples.begin() + static_cast<std::ptrdiff_t>(2 * taken));
    // Calls that find the card full do not read, so a caller may ask isWaiting over and over.
    if (taken) readAhead();
}

void Film::start() {
    if (!std::exchange(m_hasStarted, true)) m_start = Clock::now();
}

bool Film::isWaiting() {
    start();
    playSound();
    // False once the queue is empty, or a caller would wait for ever at the end.
    return !m_pictures.empty() && Clock::now() - m_start < m_pictures.front().due;
}

void Film::next() {
    const auto passed = [this] {
        // The picture in hand is out of date once the next one is due. The last picture is never
        // left out this way, and before start there is no time to compare with.
        return m_pictures.size() > 1 && m_hasStarted && Clock::now() - m_start >= m_pictures[1].due;
    };
    // A machine that is too slow for the film would else read it to its end here.
    int mostLeftOut = 10;
    // Drops one picture in any case and up to ten more, so FrameNum rises by 11 at most.
    do {
        if (m_pictures.empty()) return;
        m_pictures.pop_front();
        ++FrameNum;
        // Needed on each round: passed looks at the second picture, and Frames has to keep up with
        // FrameNum.
        readAhead();
    } while (passed() && mostLeftOut-- > 0);
    // The kept pixels belong to the picture that was dropped, so the next copy has to convert
    // again.
    m_surface = -1;
}

UINT Film::pixelBytes(BINKSURFACE surface) {
    return surface == BINKSURFACE32 ? 4 : surface == BINKSURFACE24 ? 3 : 2;
}

const BYTE* Film::picture(BINKSURFACE surface) {
    if (m_pictures.empty()) return nullptr;
    // Several copies from one picture convert it only once, as long as they ask for the same
    // surface.
    if (m_surface == static_cast<int>(surface)) return m_pixels.data();
    // In the order of BINKSURFACE, whose value is the index; BinkCopyToBufferRect turns higher
    // ones away.
    constexpr AVPixelFormat formats[] = {AV_PIX_FMT_BGRA, AV_PIX_FMT_BGR24, AV_PIX_FMT_RGB565LE,
                                         AV_PIX_FMT_RGB555LE};
    const AVFrame& frame = *m_pictures.front().frame;
    const auto width = static_cast<int>(Width), height = static_cast<int>(Height);
    // Pictures may change their size on the way; the film does not.
    m_toSurface.reset(sws_getCachedContext(
        m_toSurface.release(), frame.width, frame.height, static_cast<AVPixelFormat>(frame.format), width,
        height, formats[surface], SWS_BILINEAR | SWS_ACCURATE_RND, nullptr, nullptr, nullptr));
    if (!m_toSurface) return nullptr;
    // Large films keep their colours in another way than small ones.
    const int* const kept = sws_getCoefficients(numberOf(frame.colorspace));
    // Contrast and saturation are fixed-point numbers with 16 bits after the point, so this is
    // 1.0.
    constexpr int unchanged = 1 << 16;
    sws_setColorspaceDetails(m_toSurface.get(), kept, numberOf(frame.color_range) == AVCOL_RANGE_JPEG, kept,
                             0, 0, unchanged, unchanged);
    const UINT pitch = Width * pixelBytes(surface);
    // The converter writes a little past the last row.
    m_pixels.resize(std::size_t(pitch) * Height + 64);
    std::uint8_t* const planes[] = {m_pixels.data(), nullptr, nullptr, nullptr};
    const int pitches[] = {static_cast<int>(pitch), 0, 0, 0};
    if (sws_scale(m_toSurface.get(), frame.data, frame.linesize, 0, frame.height, planes, pitches) < 0)
        return nullptr;
    // Whatever transparency the film has is overwritten: bytes 3, 7, 11 and so on become 0xFF.
    if (surface == BINKSURFACE32)
        for (std::size_t i = 3; i < std::size_t(pitch) * Height; i += 4) m_pixels[i] = 0xFF;
    m_surface = static_cast<int>(surface);
    return m_pixels.data();
}
