/*
 * Checks the block encoder in two ways: some tests read packed bits straight out of the encoded
 * blocks, others write a picture, decode it and compare the channels. encode and colours serve the
 * first kind, writeAndLoad and difference the second. Pixels are stored as blue, green, red,
 * alpha, so a pixel that starts with 255 is blue. The random pictures come from a fixed seed, so a
 * failing round fails again on the next run.
 */
#include "zoneforge/dds/DXTEncoder.h"

#include "zoneforge/dds/tests/Textures.h"

#include <cstring>
#include <random>

using namespace zoneforge;

namespace {

// 0.57735 is about 1 / sqrt(3): equal weights whose squares add up to one.
constexpr DXTColour Uniform{0.57735, 0.57735, 0.57735};

Bytes encode(const DDSWorkImage& image, std::uint32_t type) {
    return encodeDXTSurface({image.width, image.height, image.width * 4, image.pixels[0].data()}, type,
                            Uniform);
}

// Mirrors the eight bytes of a stored colour block: two 5:6:5 ends, then two bits for each pixel
// with slot 0 lowest. Order and sizes must stay, since colours copies raw bytes over them.
struct ColourBlock {
    std::uint16_t first, second;
    std::uint32_t indices;
    bool operator==(const ColourBlock&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const ColourBlock& block) {
        return out << std::hex << block.first << ' ' << block.second << ' ' << block.indices << std::dec;
    }
};

ColourBlock colours(const Bytes& blocks) {
    ColourBlock block;
    // Formats with an alpha half store it before the colours, so counting from the end works for
    // them too. With fewer than eight bytes the subtraction wraps around and at throws.
    std::memcpy(&block, &blocks.at(blocks.size() - 8), 8);
    return block;
}

TEST(DXTEncoder, BlocksOfOneColour) {
    const auto all = [](DDSPixel pixel) { return paint(4, 4, [=](int, int) { return pixel; }); };
    const DDSWorkImage white = all({255, 255, 255, 255}), blue = all({255, 0, 0, 255}),
                       clear = all({9, 9, 9, 128});
    EXPECT_EQ(colours(encode(white, DXT_OPAQUE)), (ColourBlock{0xFFFF, 0, 0}));
    EXPECT_EQ(colours(encode(white, DXT_EXPLICIT_ALPHA)), (ColourBlock{0xFFFF, 0, 0}));
    // Blue packs to 0x1F. Four colours need the first end above the second, so 0x20 goes first and
    // 0x55555555 gives every slot index 1, the second end.
    EXPECT_EQ(colours(encode(blue, DXT_OPAQUE)), (ColourBlock{0x20, 0x1F, 0x55555555}));
    // Rising ends select three colours and a clear index 3; blue is now the first end, index 0.
    EXPECT_EQ(colours(encode(blue, DXT_ALPHA_COMPARE)), (ColourBlock{0x1F, 0x20, 0}));
    // Alpha 128 already counts as clear, so all slots have index 3.
    EXPECT_EQ(colours(encode(clear, DXT_ALPHA_COMPARE)), (ColourBlock{0, 1, 0xFFFFFFFF}));
}

TEST(DXTEncoder, TransparencyFollowsTheRule) {
    // 129 and 128 lie on either side of the limit, so just the pixel at (1, 0), which is slot 1,
    // may become clear.
    DDSWorkImage image = paint(4, 4, [](int x, int) { return DDSPixel{std::uint8_t(80 * x), 9, 200, 129}; });
    image.at(1, 0)[3] = 128;
    const ColourBlock compared = colours(encode(image, DXT_ALPHA_COMPARE));
    EXPECT_LE(compared.first, compared.second);
    for (int slot = 0; slot < 16; ++slot)
        EXPECT_EQ((compared.indices >> 2 * slot & 3) == 3, slot == 1) << slot;

    // The same pixels by their colours, the two columns with most blue.
    DXTSurface keyed{4, 4, 16, image.pixels[0].data()};
    // The bytes are alpha, red, green, blue: all but blue match exactly, and blue may run from
    // 0x80 to 0xFF. The columns have blue 0, 80, 160 and 240, so the last two fall inside. Slot 1
    // stays opaque here despite its alpha of 128.
    keyed.lowestKey = 0x81C80980;
    keyed.highestKey = 0x81C809FF;
    const ColourBlock key = colours(encodeDXTSurface(keyed, DXT_COLOUR_KEY, Uniform));
    for (int slot = 0; slot < 16; ++slot)
        EXPECT_EQ((key.indices >> 2 * slot & 3) == 3, slot % 4 >= 2) << slot;

    // Through a palette, with a picture that ends within its blocks.
    std::uint32_t palette[256] = {};
    palette[1] = 0xFF0000;
    const std::uint8_t indices[] = {1, 0, 1, 0, 0, 1, 0, 1, 1, 1};
    DXTSurface indexed{5, 2, 5, indices};
    indexed.palette = palette;
    // Five columns need two blocks of eight bytes.
    const Bytes blocks = encodeDXTSurface(indexed, DXT_COLOUR_KEY, Uniform);
    ASSERT_EQ(blocks.size(), 16u);
    // Covers the first block, where byte 4 holds the indices of the top row and byte 5 those of
    // the next. Slot 5, for example, is bits 2 and 3 of byte 5 and shows indices[6], which is 0
    // and must be clear.
    for (int slot = 0; slot < 8; ++slot)
        EXPECT_EQ((blocks[4 + std::size_t(slot / 4)] >> slot % 4 * 2 & 3) == 3,
                  indices[slot / 4 * 5 + slot % 4] == 0);
}

TEST(DXTEncoder, AlphasThatABlockCanHoldStayExact) {
    const auto check = [](std::initializer_list<int> alphas, std::uint32_t type, int error) {
        // The alphas repeat in reading order until all sixteen slots are filled.
        const DDSWorkImage image = paint(4, 4, [&](int x, int y) {
            return DDSPixel{0, 0, 0, std::uint8_t(alphas.begin()[std::size_t(4 * y + x) % alphas.size()])};
        });
        DDSWriteOptions options;
        options.format = type == DXT_EXPLICIT_ALPHA ? TF_DXT3 : TF_DXT5;
        EXPECT_LE(difference(writeAndLoad(image, options), image, 3, 3), error)
            << testing::PrintToString(alphas);
    };
    // Four bits of alpha hold the multiples of 17, and these are all among them.
    check({0, 17, 34, 238, 255}, DXT_EXPLICIT_ALPHA, 0);
    // 8 lies between 0 and 17, and 247 between 238 and 255; the nearer level is 8 away in both
    // cases.
    check({8, 247}, DXT_EXPLICIT_ALPHA, 8);
    check({255}, DXT_INTERPOLATED_ALPHA, 0);
    check({77}, DXT_INTERPOLATED_ALPHA, 0);
    check({0, 128, 255}, DXT_INTERPOLATED_ALPHA, 0);
    // With 0 and 255 as fixed levels, the ends 100 and 150 leave four levels between them, 10
    // apart.
    check({0, 100, 110, 120, 130, 140, 150, 255}, DXT_INTERPOLATED_ALPHA, 0);
    // Without fixed levels, the ends 30 and 100 have six levels between them, again 10 apart.
    check({30, 40, 50, 60, 70, 80, 90, 100}, DXT_INTERPOLATED_ALPHA, 0);

    // The nearest level for one clear pixel among many others is not quite clear, unless asked for.
    const DDSWorkImage image = paint(4, 4, [](int x, int y) {
        // The other pixels run from 10 to 255 in steps of 35, which eight levels fit exactly,
        // leaving none for the 0 in slot 3.
        const int slot = 4 * y + x;
        return DDSPixel{0, 0, 0, std::uint8_t(slot == 3 ? 0 : 10 + 35 * (slot % 8))};
    });
    const auto isClear = [&](std::uint32_t flags) {
        const Bytes block = encode(image, DXT_INTERPOLATED_ALPHA | flags);
        // Alpha indices take three bits each from byte 2 on, so slot 3 has bits 9 to 11.
        const int index = (block[2] | block[3] << 8) >> 9 & 7;
        // Indices 0 and 1 are the ends themselves. Index 6 is a fixed 0 only if the first end is
        // not above the second; otherwise it is a blend.
        return (index < 2 && block[std::size_t(index)] == 0) || (index == 6 && block[0] <= block[1]);
    };
    EXPECT_FALSE(isClear(0));
    EXPECT_TRUE(isClear(DXT_KEEP_ZERO_ALPHA));
}

// However unlike they are, a block's own colours make hardly better ends, and mostly worse ones.
TEST(DXTEncoder, ComesAsCloseAsEndsChosenByHand) {
    std::mt19937 random(7);
    double ours = 0, byHand = 0;
    for (int round = 0; round < 300; ++round) {
        const int spread = 1 << random() % 8;
        const auto channel = [&](int base) {
            // The remainder keeps the sum in a byte: with a spread of 128 it is at most 128, plus
            // at most 127.
            return std::uint8_t(base % (257 - spread) + int(random() % spread));
        };
        // Far enough from grey, which has a rule of its own.
        const int red = int(random() % 200), green = red + 55;
        const unsigned different = 1 + random() % 16;
        std::vector<DDSPixel> picked(different);
        for (DDSPixel& pixel : picked) pixel = {channel(red), channel(green), channel(red), 255};
        const DDSWorkImage image = paint(4, 4, [&](int, int) { return picked[random() % different]; });
        const auto errorOf = [&](const DDSWorkImage& shown) {
            double sum = 0;
            for (std::size_t i = 0; i < 16; ++i)
                for (std::size_t c = 0; c < 3; ++c)
                    sum += std::pow(double(shown.pixels[i][c]) - image.pixels[i][c], 2);
            return sum;
        };
        DDSWriteOptions options;
        // errorOf counts the channels equally, so the encoder must aim for the same measure.
        options.uniformWeights = true;
        const double error = errorOf(writeAndLoad(image, options));

        double lowest = HUGE_VAL;
        for (const DDSPixel& a : picked)
            for (const DDSPixel& b : picked) {
                const auto stored = [](int value, int bits) {
                    // Rounds to the stored bits, then repeats the top ones below: 200 in five bits
                    // becomes 24, shifted 192, and shows as 198.
                    const int top = (value * ((1 << bits) - 1) + 127) / 255 << (8 - bits);
                    return top | top >> bits;
                };
                DDSWorkImage shown = image;
                for (std::size_t i = 0; i < 16; ++i) {
                    int nearest = 1 << 30;
                    for (int step = 0; step < 4; ++step) {
                        DDSPixel entry{};
                        int distance = 0;
                        for (std::size_t c = 0; c < 3; ++c) {
                            const int bits = c == 1 ? 6 : 5;
                            entry[c] = std::uint8_t(
                                ((3 - step) * stored(a[c], bits) + step * stored(b[c], bits)) / 3);
                            distance += (entry[c] - image.pixels[i][c]) * (entry[c] - image.pixels[i][c]);
                        }
                        if (distance >= nearest) continue;
                        nearest = distance;
                        shown.pixels[i] = entry;
                    }
                }
                lowest = std::min(lowest, errorOf(shown));
            }
        // The fixed 100 leaves room where the lowest error is close to zero and a tenth of it
        // means nothing.
        EXPECT_LE(error, lowest * 1.1 + 100) << "round " << round << ", spread " << spread;
        ours += error;
        byHand += lowest;
    }
    // Stricter than the rounds: over all of them the encoder has to win by more than a tenth.
    EXPECT_LT(ours, byHand * 0.9);
}

} // namespace
