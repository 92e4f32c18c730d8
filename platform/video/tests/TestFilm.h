/*
 * Makes the films that the tests play, with FFmpeg's own encoders. write sets up a coder for the
 * pictures and up to two for the sound, then goes through the pictures and encodes each one with
 * the sound that belongs to it. paint and sing fill the raw frames; encode sends them through a
 * coder and puts the packets into the file. Colours and tone follow from fixed formulas, so a test
 * can compute what it should get back.
 */
#pragma once

#include "platform/services/PlainTypes.h"

#include <gtest/gtest.h>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include <cmath>
#include <functional>
#include <numbers>
#include <string>

// Writes small films without loss, so that their pictures come back as they were. A program whose tests use
// it links `video`.
struct TestFilm {
    int width = 64, height = 48;
    // soundRate should be a multiple of perSecond, as each picture gets a whole number of samples:
    // 22050 by 25 is 882.
    int pictures = 10, perSecond = 25;
    // 0xRRGGBB of a pixel; pictures are counted from 1.
    std::function<DWORD(int picture, int x, int y)> colour = [](int picture, int, int) {
        return DWORD(picture * 20 << 16 | 0x40);
    };
    bool isYuv = false; // colours are Y, U and V as large films keep them
    int soundRate = 0;  // with a tone of 441 Hz, as long as the pictures
    // Needs a soundRate as well, because the packets with two channels go into the stream that the
    // coder for one channel adds.
    int stereoFrom = 0; // the picture from which the sound has two channels; 0 for none

    void write(const std::string& path) const {
        AVFormatContext* file = nullptr;
        check(avformat_alloc_output_context2(&file, nullptr, "matroska", path.c_str()));
        AVCodecContext* const video = coder(file, AV_CODEC_ID_FFV1, [&](AVCodecContext& coder) {
            coder.width = width;
            coder.height = height;
            coder.pix_fmt = isYuv ? AV_PIX_FMT_YUV444P : AV_PIX_FMT_BGR0;
            if (isYuv) coder.colorspace = AVCOL_SPC_BT709;
            coder.time_base = {1, perSecond};
        });
        const auto sound = [&](int channels) {
            // channels is copied, since the inner function is used after the outer one has
            // returned.
            return [this, channels](AVCodecContext& coder) {
                coder.sample_rate = soundRate;
                coder.sample_fmt = stereoFrom ? AV_SAMPLE_FMT_S16P : AV_SAMPLE_FMT_S16;
                coder.frame_size = soundRate / perSecond;
                av_channel_layout_default(&coder.ch_layout, channels);
                coder.time_base = {1, soundRate};
            };
        };
        // WavPack blocks say themselves how many channels they have, so the number can change
        // within a stream. Plain PCM has just what the file's header says.
        const AVCodecID soundCodec = stereoFrom ? AV_CODEC_ID_WAVPACK : AV_CODEC_ID_PCM_S16LE;
        AVCodecContext* const audio = soundRate ? coder(file, soundCodec, sound(1)) : nullptr;
        // No file is given, so it gets no stream; its packets join stream 1.
        AVCodecContext* const stereo = stereoFrom ? coder(nullptr, soundCodec, sound(2)) : nullptr;
        check(avio_open(&file->pb, ("file:" + path).c_str(), AVIO_FLAG_WRITE));
        // Comes after the coders, because the header describes the streams they have added.
        check(avformat_write_header(file, nullptr));
        for (int picture = 1; picture <= pictures; ++picture) {
            encode(file, 0, video, [&](AVFrame& frame) { paint(frame, picture); });
            // With stereoFrom at 6, pictures 1 to 5 have one channel and the rest have two.
            AVCodecContext* const singer = stereo && picture >= stereoFrom ? stereo : audio;
            if (singer) encode(file, 1, singer, [&](AVFrame& frame) { sing(frame, picture, *singer); });
        }
        // The coders are emptied before the trailer, after which no packet can be written.
        encode(file, 0, video, nullptr);
        if (audio) encode(file, 1, audio, nullptr);
        if (stereo) encode(file, 1, stereo, nullptr);
        check(av_write_trailer(file));
        AVCodecContext* coders[] = {video, audio, stereo};
        for (AVCodecContext*& coder : coders) avcodec_free_context(&coder);
        // Opened by write itself, so freeing the context would not close it.
        avio_closep(&file->pb);
        avformat_free_context(file);
    }

    // Of the tone, at one moment.
    static std::int16_t sample(int number, int rate) {
        // At 22050 Hz, sample 5 is a tenth of the way through the wave: 8000 times the sine of 36
        // degrees, rounded to 4702.
        return static_cast<std::int16_t>(
            std::lround(8000 * std::sin(2 * std::numbers::pi * 441 * number / rate)));
    }

private:
    // ASSERT_GE can only stand in a function that returns nothing, which coder does not.
    static void check(int result) { ASSERT_GE(result, 0) << "writing a film"; }

    // Without a file it has no stream of its own.
    template <class Set> static AVCodecContext* coder(AVFormatContext* file, AVCodecID id, Set&& set) {
        const AVCodec* const codec = avcodec_find_encoder(id);
        AVCodecContext* const coder = avcodec_alloc_context3(codec);
        set(*coder);
        // Some containers keep the codec's setup in their own header. The coder has to know before
        // it is opened, as that is when it produces this data.
        if (file && file->oformat->flags & AVFMT_GLOBALHEADER) coder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        check(avcodec_open2(coder, codec, nullptr));
        if (!file) return coder;
        AVStream* const stream = avformat_new_stream(file, codec);
        // Only a proposal; writing the header may choose another unit, which is why encode
        // converts the stamps.
        stream->time_base = coder->time_base;
        check(avcodec_parameters_from_context(stream->codecpar, coder));
        return coder;
    }

    void paint(AVFrame& frame, int picture) const {
        frame.width = width;
        frame.height = height;
        frame.format = isYuv ? AV_PIX_FMT_YUV444P : AV_PIX_FMT_BGR0;
        frame.pts = picture - 1;
        // Reserves memory by the size and format set above, so these come first. Rows may be
        // longer than the width, hence linesize below.
        check(av_frame_get_buffer(&frame, 0));
        for (int y = 0; y < height; ++y) {
            // The highest byte goes to the first plane: 0x3F66F0 gives Y 0x3F, U 0x66 and V 0xF0.
            for (int plane = 0; isYuv && plane < 3; ++plane)
                for (int x = 0; x < width; ++x)
                    frame.data[plane][y * frame.linesize[plane] + x] =
                        static_cast<BYTE>(colour(picture, x, y) >> (16 - 8 * plane));
            if (isYuv) continue;
            // On a little-endian machine 0x00RRGGBB lies in memory as blue, green, red and 0,
            // which is BGR0.
            auto* row = reinterpret_cast<DWORD*>(frame.data[0] + y * frame.linesize[0]);
            for (int x = 0; x < width; ++x) row[x] = colour(picture, x, y);
        }
    }

    void sing(AVFrame& frame, int picture, const AVCodecContext& singer) const {
        frame.nb_samples = soundRate / perSecond;
        frame.format = singer.sample_fmt;
        check(av_channel_layout_copy(&frame.ch_layout, &singer.ch_layout));
        frame.sample_rate = soundRate;
        // Counted in samples from the start of the film, so the tone runs on without a break:
        // picture 6 begins at 4410.
        frame.pts = std::int64_t(picture - 1) * frame.nb_samples;
        check(av_frame_get_buffer(&frame, 0));
        // Two channels are only used with the planar format, where each has its own array. With
        // one channel both formats look the same.
        for (int channel = 0; channel < singer.ch_layout.nb_channels; ++channel) {
            auto* samples = reinterpret_cast<std::int16_t*>(frame.extended_data[channel]);
            for (int i = 0; i < frame.nb_samples; ++i)
                samples[i] = sample(static_cast<int>(frame.pts) + i, soundRate);
        }
    }

    // Without a frame it asks for what the coder has kept back.
    static void encode(AVFormatContext* file, int stream, AVCodecContext* coder,
                       const std::function<void(AVFrame&)>& fill) {
        // A null frame tells the coder that the film is over and makes it give out what it still
        // holds.
        AVFrame* frame = fill ? av_frame_alloc() : nullptr;
        if (fill) fill(*frame);
        check(avcodec_send_frame(coder, frame));
        av_frame_free(&frame);
        AVPacket* packet = av_packet_alloc();
        // A frame may give no packet at first or several at once, so this goes on until the coder
        // has none left.
        while (avcodec_receive_packet(coder, packet) >= 0) {
            packet->stream_index = stream;
            // Matroska usually counts in milliseconds, so stamp 1 at 25 pictures a second becomes
            // 40.
            av_packet_rescale_ts(packet, coder->time_base, file->streams[stream]->time_base);
            // Takes over the packet's data and leaves it blank, ready for the next round.
            check(av_interleaved_write_frame(file, packet));
        }
        av_packet_free(&packet);
    }
};
