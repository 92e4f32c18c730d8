/*
 * Tests the LZSS packer against a second, deliberately simple decoder written here, so that packer
 * and unpacker cannot agree on a shared mistake. Blocks carry a 12-byte header and then groups of
 * eight items behind a flag byte. Generated texts and noise with fixed seeds go through
 * whole-block packing, decoding in pieces, decoding of random input and refusal of damaged blocks.
 */
#include "bedrock/Lzss.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <string>

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes bytes(std::string_view text) { return {text.begin(), text.end()}; }

// The ring, byte by byte, as every reader of these streams understands them. Stops at `limit` bytes.
Bytes decodePlainly(std::span<const std::uint8_t> stream, std::size_t limit) {
    // The first 4078 places hold spaces and the last 18 hold zeros; writing starts at those 18.
    // Matches may reach for either before any output exists.
    std::uint8_t ring[4096] = {};
    std::memset(ring, ' ', 4078);
    Bytes out;
    std::size_t write = 4078, next = 0;
    auto put = [&](std::uint8_t byte) {
        if (out.size() < limit) out.push_back(byte);
        // The ring advances even when out is full, since later matches depend on it.
        ring[write++ % 4096] = byte;
    };
    while (next < stream.size()) {
        unsigned flags = stream[next++];
        for (int item = 0; item < 8; ++item, flags >>= 1) {
            // A literal takes one byte and a match two. An item that is cut off ends the decoding
            // quietly with what is there.
            if (next + (flags & 1 ? 0 : 1) >= stream.size()) return out;
            if (flags & 1) {
                put(stream[next++]);
                continue;
            }
            // The first byte and the high half of the second form a 12-bit ring position, the low
            // half plus 3 a length of 3 to 18. The bytes 0xEE 0xF0 give 0xEE | 0xF00 = 4078 and
            // length 3.
            unsigned position = stream[next] | (stream[next + 1] & 0xF0) << 4,
                     last = position + (stream[next + 1] & 15) + 3;
            // Goes byte by byte because a match may run into bytes that it has just written; that
            // is how a short pattern repeats itself.
            for (next += 2; position < last; ++position) put(ring[position % 4096]);
        }
    }
    return out;
}

// The seed of each word is a number below vocabulary, and the same seed spells the same word. A
// small vocabulary therefore means many repeats and tight packing.
Bytes words(std::size_t size, unsigned vocabulary) {
    std::mt19937 random(vocabulary);
    Bytes text;
    while (text.size() < size) {
        std::mt19937 word(random() % vocabulary);
        for (unsigned left = 1 + word() % 9; left > 0; --left)
            text.push_back(static_cast<std::uint8_t>('a' + word() % 26));
        text.push_back(' ');
    }
    text.resize(size);
    return text;
}

// The seed is fixed, so noise(4096) is the beginning of noise(4097).
Bytes noise(std::size_t size) {
    std::mt19937 random(7);
    Bytes data(size);
    for (std::uint8_t& byte : data) byte = static_cast<std::uint8_t>(random());
    return data;
}

// The pattern must not be empty, as its size is the divisor.
Bytes repeated(const Bytes& pattern, std::size_t size) {
    Bytes data(size);
    for (std::size_t i = 0; i < size; ++i) data[i] = pattern[i % pattern.size()];
    return data;
}

TEST(Lzss, GivesBackWhatItPacked) {
    // The bounds follow from the format: 12 header bytes, then a flag byte for each eight items.
    // Eight literals take 1 + 8 bytes, one match for up to 18 spaces takes 1 + 2, and noise grows
    // by 9/8. A period of 4096 can still be matched; at 4097 the earlier copy has just been
    // overwritten, so 20,000 bytes cost about 22,500.
    struct {
        const char* what;
        Bytes data;
        std::size_t most; // bytes of the block
    } const cases[] = {
        {"one byte", bytes("x"), 14},
        {"eight literals fill a group", bytes("abcdefgh"), 12 + 9},
        {"spaces are in the ring from the start", bytes("                  "), 12 + 3},
        {"spaces until the ring has none of its own left", repeated(bytes(" "), 5000), 12 + 600},
        {"text", words(300'000, 500), 150'000},
        {"few words", words(100'000, 3), 12'500},
        {"noise", noise(70'000), 12 + 70'000 * 9 / 8},
        {"the oldest byte that the ring still holds", repeated(noise(4096), 20'000), 7000},
        {"one byte farther than the ring reaches", repeated(noise(4097), 20'000), 22'600},
        {"patterns of one to nine bytes",
         [] {
             // Periods shorter than a match make the packer copy from output that is still being
             // produced.
             Bytes all;
             for (std::size_t period = 1; period < 10; ++period) {
                 Bytes pattern = repeated(noise(period), 300);
                 all.insert(all.end(), pattern.begin(), pattern.end());
             }
             return all;
         }(),
         600},
    };
    for (const auto& [what, data, most] : cases) {
        SCOPED_TRACE(what);
        Bytes block = lzss::compressBlock(data);
        EXPECT_LE(block.size(), most);
        EXPECT_EQ(std::string(block.begin(), block.begin() + 4), "ZA->");
        EXPECT_EQ(lzss::blockSize(block), data.size());
        // The limit is one above the size, so that a surplus byte would show.
        EXPECT_TRUE(decodePlainly(std::span(block).subspan(12), data.size() + 1) == data);
        Bytes out(data.size());
        EXPECT_TRUE(lzss::decompressBlock(block, out));
        EXPECT_TRUE(out == data);
    }
    // Empty input yields no block at all, not even a header.
    EXPECT_TRUE(lzss::compressBlock({}).empty());
}

TEST(Lzss, DecodesAStreamInPieces) {
    Bytes data = words(30'000, 200);
    Bytes block = lzss::compressBlock(data);
    std::mt19937 random(3);
    for (unsigned largest : {1, 7, 300, 9000}) {
        lzss::Decoder decoder;
        std::span<const std::uint8_t> in;
        // The decoder wants the bare payload, so feeding starts behind the header.
        std::size_t given = sizeof(lzss::BlockHeader), done = 0;
        Bytes out(data.size());
        while (done < out.size()) {
            // What the decoder left and a little more.
            std::size_t left = in.size(),
                        more = std::min<std::size_t>(1 + random() % largest, block.size() - given);
            in = std::span(block).subspan(given - left, left + more);
            // decode moves in past what it used. The rest lies directly before given, which is why
            // the next window starts at given - left.
            given += more;
            // May be 0: the decoder then has to keep what it cannot hand over, and lose none of
            // it.
            std::size_t room = std::min<std::size_t>(random() % (largest + 1), out.size() - done);
            done += decoder.decode(in, std::span(out).subspan(done, room));
        }
        EXPECT_TRUE(out == data) << largest;
        // The output can be full while a match still has bytes waiting, so both input and pending
        // bytes must be used up.
        EXPECT_TRUE(in.empty() && !decoder.hasPending()) << largest;
    }
}

TEST(Lzss, StaysInItsBoundsWhateverItReads) {
    std::mt19937 random(11);
    for (int round = 0; round < 300; ++round) {
        Bytes stream(random() % 3000);
        // Few literals, so that most matches reach for places that were never written.
        for (std::uint8_t& byte : stream) byte = static_cast<std::uint8_t>(random() & random());
        std::size_t room = random() % 20'000;
        Bytes out(room);
        // Shrinking to the returned count compares the length as well. Room may be smaller or
        // larger than what the stream yields.
        out.resize(lzss::decode(stream, out));
        EXPECT_TRUE(out == decodePlainly(stream, room)) << round;
    }
}

TEST(Lzss, RefusesDamagedBlocks) {
    const Bytes data = words(2000, 50), whole = lzss::compressBlock(data);
    auto refused = [&](Bytes block, std::size_t size) {
        Bytes out(size);
        return !lzss::decompressBlock(block, out);
    };
    // Alters one byte of the header: the unpacked size starts at 4 and the payload size at 8, both
    // with the low byte first.
    auto with = [&](std::size_t at, int change) {
        Bytes block = whole;
        block[at] = static_cast<std::uint8_t>(block[at] + change);
        return block;
    };
    // The unharmed block must pass, or the refusals below would prove nothing.
    EXPECT_FALSE(refused(whole, data.size()));
    EXPECT_TRUE(refused(whole, data.size() - 1));
    EXPECT_TRUE(refused(Bytes(whole.begin(), whole.begin() + 11), data.size()));
    EXPECT_TRUE(refused(Bytes(whole.begin(), whole.end() - 1), data.size())) << "cut off";
    EXPECT_TRUE(refused(with(8, -1), data.size())) << "payload too short for the size";
    EXPECT_TRUE(refused(with(4, 1), data.size() + 1)) << "size too large for the payload";
    EXPECT_TRUE(refused(with(4, -1), data.size() - 1)) << "payload goes on behind the size";
    // Raises the top byte of the size. A flag byte and eight matches, 17 bytes, yield at most 144,
    // so such a size can be turned down before memory is taken.
    EXPECT_EQ(lzss::blockSize(with(7, 0x7F)), std::nullopt) << "nobody makes room for 2 GB out of 1 KB";
}

} // namespace
