/*
 * Tests the Bink calls from the outside, on small films that TestFilm writes into a temporary
 * folder. The pictures have known colours and the sound is a known tone, so pixels, times and
 * samples can be worked out beforehand. ALSA is pointed to a configuration that writes into a
 * file, which the sound test reads back. The sound settings are shared by the whole process, so
 * each test has to leave them as it found them.
 */
#include "platform/video/Bink.h"
#include "platform/video/tests/TestFilm.h"
#include "testkit/TemporaryFolder.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <thread>
#include <vector>

using Clock = std::chrono::steady_clock;

// Holds the open film in `film`, so that it is closed even when an assertion ends a test early. A
// test that closes it itself sets it to null, or it would be deleted twice.
class FilmTest : public testing::Test {
protected:
    // Sound goes into a file, as if that were the card.
    void SetUp() override {
        const std::string card =
            folder.write("alsa.conf", "pcm.!default { type file slave.pcm null format raw file \"" +
                                          folder / "sound.raw" + "\" }\npcm.null { type null }\n");
        ::setenv("ALSA_CONFIG_PATH", card.c_str(), 1);
    }
    void TearDown() override {
        BinkClose(film);
        // Later tests open their films without sound again.
        BinkSetSoundSystem(nullptr, 0);
    }

    std::string write(const TestFilm& content) {
        const std::string path = folder / "film.mkv";
        content.write(path);
        return path;
    }

    DWORD pixel(UINT x, UINT y) {
        DWORD found = 0;
        // A buffer of one row and 4 bytes, into which a single pixel is copied.
        EXPECT_TRUE(BinkCopyToBufferRect(film, &found, 4, 1, 0, 0, x, y, 1, 1, BINKSURFACE32 | BINKCOPYALL));
        return found;
    }

    testkit::TemporaryFolder folder;
    HBINK film = nullptr;
};

TEST_F(FilmTest, ShowsEachPictureInItsTime) {
    TestFilm content;
    content.perSecond = 50;
    film = BinkOpen(write(content).c_str(), 0);
    ASSERT_TRUE(film);
    EXPECT_EQ(film->Width, 64u);
    EXPECT_EQ(film->Height, 48u);
    // Taken before the first BinkWait, which starts the film's own clock, so the time measured
    // here is never the shorter one.
    const Clock::time_point start = Clock::now();
    UINT last = 0;
    while (film->FrameNum <= film->Frames) {
        if (BinkWait(film)) continue;
        // A slow machine may miss some, but none comes early.
        EXPECT_GT(film->FrameNum, last);
        last = film->FrameNum;
        // At 50 pictures a second, picture 4 may not come before 60 milliseconds.
        EXPECT_GE(Clock::now() - start, std::chrono::milliseconds(20) * (last - 1));
        BinkDoFrame(film);
        // The last pixel of the picture, in TestFilm's usual colour: picture 2 has a red of 40 and
        // a blue of 0x40, which gives 0xFF280040.
        EXPECT_EQ(pixel(63, 47), 0xFF000040 | last * 20 << 16);
        BinkNextFrame(film);
    }
    EXPECT_EQ(last, 10u);
    EXPECT_EQ(film->Frames, 10u);
    EXPECT_FALSE(film->ReadError);
    DWORD untouched = 7;
    // FrameNum is 11 now and there is no picture left, so the buffer has to stay as it was.
    EXPECT_FALSE(BinkCopyToBufferRect(film, &untouched, 4, 1, 0, 0, 0, 0, 1, 1, 0));
    EXPECT_EQ(untouched, 7u);
}

TEST_F(FilmTest, ShowsSomePicturesWhenTheMachineIsTooSlow) {
    TestFilm content;
    content.perSecond = 1000;
    content.pictures = 60;
    film = BinkOpen(write(content).c_str(), 0);
    ASSERT_TRUE(film);
    BinkDoFrame(film);
    std::this_thread::sleep_for(std::chrono::milliseconds(70)); // the time of the whole film
    BinkNextFrame(film);
    // All 60 pictures are due by now, but one call drops 11 at most and so stops at 12. Reading on
    // to the end would give about 60.
    EXPECT_GT(film->FrameNum, 2u);
    EXPECT_LT(film->FrameNum, 20u);
}

TEST_F(FilmTest, KeepsTheColoursOfLargeFilms) {
    TestFilm content;
    content.pictures = 1;
    content.isYuv = true;
    // Y, U and V of 63, 102 and 240. By the rule for large films red comes to about 255, by the
    // one for small films only to about 233, which the check for more than 0xFA tells apart.
    content.colour = [](int, int, int) { return 0x3F66F0u; }; // red
    film = BinkOpen(write(content).c_str(), 0);
    ASSERT_TRUE(film);
    EXPECT_GT(pixel(9, 9) >> 16 & 0xFF, 0xFAu);
    // Allows any blue, but a green of 3 at most.
    EXPECT_LT(pixel(9, 9) & 0xFFFF, 0x400u);
    BinkClose(std::exchange(film, nullptr));

    std::string bytes = testkit::readFile(folder / "film.mkv");
    const std::size_t rule = bytes.find("\x55\xB1\x81\x01");
    ASSERT_NE(rule, std::string::npos);
    // One byte takes the place of another, so the rest of the file keeps its position.
    bytes[rule + 3] = 98; // which does not exist
    film = BinkOpen(folder.write("strange.mkv", bytes).c_str(), 0);
    ASSERT_TRUE(film);
    // A looser bound than above, as the colours may now be worked out by another rule; the film
    // only has to open and look red.
    EXPECT_GT(pixel(9, 9) >> 16 & 0xFF, 0xC0u);
}

TEST_F(FilmTest, CopiesPartsIntoEverySurface) {
    TestFilm content;
    content.pictures = 1;
    // A single bright pixel on black, so a copy that is off by one column or row misses it.
    content.colour = [](int, int x, int y) { return x == 40 && y == 30 ? 0xF8FCF0u : 0u; };
    film = BinkOpen(write(content).c_str(), 0);
    ASSERT_TRUE(film);
    // Red 0xF8, green 0xFC and blue 0xF0 shrink to 31, 63 and 30 in R5G6B5, which is 0xFFFE.
    // X1R5G5B5 has one bit less for green, so 31, 31 and 30 make 0x7FFE.
    struct {
        DWORD surface;
        std::size_t bytes;
        DWORD expected;
    } const cases[] = {{BINKSURFACE32, 4, 0xFFF8FCF0},
                       {BINKSURFACE24, 3, 0xF8FCF0},
                       {BINKSURFACE565, 2, 0xFFFE},
                       {BINKSURFACE555, 2, 0x7FFE}};
    for (const auto& [surface, bytes, expected] : cases) {
        // The pixel comes to column 2 of the second row; what has no place there is left out.
        constexpr std::size_t columns = 4, rows = 2;
        std::vector<BYTE> buffer(columns * rows * bytes, 0);
        // Column 39 goes to column 1 and row 29 to row 0, so the pixel at (40, 30) arrives at (2,
        // 1). The 256 asked for is cut to the 3 columns and 2 rows that are left.
        EXPECT_TRUE(BinkCopyToBufferRect(film, buffer.data(), INT(columns * bytes), rows, 1, 0, 39, 29, 256,
                                         256, surface));
        DWORD found = 0;
        std::memcpy(&found, &buffer[(columns + 2) * bytes], bytes);
        EXPECT_EQ(found, expected) << surface;
        EXPECT_EQ(buffer[0], 0);
    }
    std::vector<BYTE> none(1);
    // Column 64 is the first outside of the film: nothing is copied, which still counts as
    // success. The buffer of one byte could not take a pixel.
    EXPECT_TRUE(BinkCopyToBufferRect(film, none.data(), 4, 1, 0, 0, 64, 0, 9, 9, BINKSURFACE32));
    // Surface 9 is not on the list.
    EXPECT_FALSE(BinkCopyToBufferRect(film, none.data(), 4, 1, 0, 0, 0, 0, 9, 9, 9));
}

TEST_F(FilmTest, PlaysItsSoundUnlessToldNotTo) {
    TestFilm content;
    content.soundRate = 22050;
    const std::string path = write(content);
    const auto play = [&](DWORD flags) {
        film = BinkOpen(path.c_str(), flags);
        ASSERT_TRUE(film);
        while (film->FrameNum <= film->Frames)
            if (!BinkWait(film)) BinkNextFrame(film);
        // Closes the sound device too, before the file behind it is read.
        BinkClose(std::exchange(film, nullptr));
    };
    const auto sound = [&] {
        const std::string bytes = testkit::readFile(folder / "sound.raw");
        std::vector<std::int16_t> samples(bytes.size() / 2);
        std::ranges::copy(bytes, reinterpret_cast<char*>(samples.data()));
        return samples;
    };
    ASSERT_TRUE(BinkSetSoundSystem(BinkOpenDirectSound, 0));
    // A count of 0 chooses no track, so the film opened with BINKSNDTRACK is silent though there
    // is a sound system.
    BinkSetSoundTrack(0, nullptr);
    play(BINKSNDTRACK);
    EXPECT_TRUE(sound().empty());
    play(0);
    const std::vector<std::int16_t> heard = sound();
    // Ten pictures at 25 a second last 0.4 seconds, which is 8820 samples at 22050 Hz.
    ASSERT_EQ(heard.size(), 2u * 8820); // 0.4 seconds on both sides, which share its strength
    // The tone repeats every 50 samples. Steps of 441 are no multiple of that, so different points
    // of the wave are compared.
    for (int i = 0; i < 8820; i += 441) {
        EXPECT_NEAR(heard[2 * std::size_t(i)], TestFilm::sample(i, 22050) * std::numbers::sqrt2 / 2, 1);
        EXPECT_EQ(heard[2 * std::size_t(i)], heard[2 * std::size_t(i) + 1]);
    }
    // Half of it on one channel, half on two.
    content.stereoFrom = 6;
    // Written to the same path, which play opens again.
    write(content);
    play(0);
    const std::vector<std::int16_t> changing = sound();
    ASSERT_EQ(changing.size(), heard.size());
    // Samples 405 and 8005 lie at the same point of the wave, where the tone is 4702. The first is
    // from the part with one channel and comes out near 3325; the second has two channels and
    // keeps its full strength.
    EXPECT_NEAR(changing[2 * 405], TestFilm::sample(405, 22050) * std::numbers::sqrt2 / 2, 1);
    EXPECT_NEAR(changing[2 * 8005], TestFilm::sample(8005, 22050), 1);
    EXPECT_NEAR(changing[2 * 8005 + 1], TestFilm::sample(8005, 22050), 1);
    ::setenv("ALSA_CONFIG_PATH", "/dev/null", 1); // no sound card
    EXPECT_FALSE(BinkSetSoundSystem(BinkOpenDirectSound, 0));
    // The film has to run to its end without a card as well.
    play(0);
}

TEST_F(FilmTest, EndsWhereAFileIsDamaged) {
    EXPECT_FALSE(BinkOpen((folder / "missing.mkv").c_str(), 0));
    EXPECT_FALSE(BinkOpen(folder.write("text.mkv", "no film").c_str(), 0));
    // A list of other files is no film.
    TestFilm content;
    content.colour = [](int picture, int x, int y) { // too wild to become small
        return DWORD(picture * 31 + x * 7919 + y * 104729) * 2654435761u & 0xFFFFFF;
    };
    const std::string whole = write(content);
    // The film it names does exist beside it, so it is the list itself that has to be refused.
    EXPECT_FALSE(BinkOpen(folder.write("list.ffconcat", "ffconcat version 1.0\nfile film.mkv\n").c_str(), 0));

    const std::string bytes = testkit::readFile(whole);
    film = BinkOpen(folder.write("cut.mkv", bytes.substr(0, bytes.size() / 2)).c_str(), 0);
    ASSERT_TRUE(film);
    while (film->FrameNum <= film->Frames) BinkNextFrame(film);
    // What came before the cut is still shown, and Frames stops short of the ten that were
    // written.
    EXPECT_GT(film->Frames, 1u);
    EXPECT_LT(film->Frames, 10u);
}
