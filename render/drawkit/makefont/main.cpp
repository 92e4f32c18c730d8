// Turns an outline font into the two pictures that R::Font reads, FILE.pcx with the colours and FILE.tga with
// the alpha. The second is a whole font as well, which P_Font reads alone:
//
//   makefont FONT.ttf FILE

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "outside/mathgfx/Image.h"
#include "platform/services/Text.h"

#include <stb/stb_truetype.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <string>

namespace {

// A cell for each character code, as wide as its letter: those of a console fill a line of 640 pixels
// with 80. The first row marks a cell but for its last column, and the letters begin below the second row.
constexpr int consoleWidth = 8, cellHeight = 15, baseline = 12, markerRows = 2;
constexpr float letterSize = 13;

struct Cell {
    int glyph = 0;  // none where the font lacks the letter
    int origin = 0; // further in for letters that reach back, as j does
    int x = 0, width = consoleWidth;
};

struct Strip {
    std::array<Cell, 256> cells;
    int width = 0;
};

Strip layOut(const stbtt_fontinfo& font, float scale) {
    Strip strip;
    for (int character = ' '; character < 0x2200; ++character) {
        const auto code = static_cast<unsigned char>(platform::fromUnicode(char32_t(character)));
        const int glyph = stbtt_FindGlyphIndex(&font, character);
        if (glyph == 0 || (code == '?' && character != '?')) continue;
        int advance = 0, left = 0, right = 0;
        stbtt_GetGlyphHMetrics(&font, glyph, &advance, &left);
        stbtt_GetGlyphBitmapBox(&font, glyph, scale, scale, nullptr, nullptr, &right, nullptr);
        const int origin = int(std::lround(std::max(-left * scale, 0.0f)));
        constexpr int narrowest = 2; // of which one column is marked
        strip.cells[code] = {glyph, origin, 0,
                             std::max({narrowest, int(std::lround(advance * scale)), origin + right})};
    }
    for (Cell& cell : strip.cells) {
        cell.x = strip.width;
        strip.width += cell.width;
    }
    strip.width += strip.width % 2; // rows of PCX files are even
    return strip;
}

// How much of each pixel the letters cover, as a grey.
G_Image drawLetters(const stbtt_fontinfo& font, float scale, const Strip& strip) {
    G_Image image(strip.width, markerRows + cellHeight);
    for (const Cell& cell : strip.cells) {
        for (int x = 0; x < cell.width - 1; ++x) image.getPixel(cell.x + x, 0) = {255, 255, 255};
        if (!cell.glyph) continue;
        int columns = 0, rows = 0, left = 0, above = 0;
        unsigned char* letter =
            stbtt_GetGlyphBitmap(&font, scale, scale, cell.glyph, &columns, &rows, &left, &above);
        for (int row = 0; row < rows; ++row) {
            const int y = baseline + above + row;
            for (int column = 0; column < columns; ++column) {
                const int x = cell.origin + left + column;
                const std::uint8_t cover = letter[row * columns + column];
                if (x >= 0 && x < cell.width && y >= 0 && y < cellHeight)
                    image.getPixel(cell.x + x, markerRows + y) = {cover, cover, cover, cover};
            }
        }
        stbtt_FreeBitmap(letter, nullptr);
    }
    return image;
}

// White wherever a letter may be, so that its smooth edges do not darken.
std::string encodeColours(const Strip& strip) {
    std::string file{10, 5, 1, 8}; // PCX, version 5, packed, 8 bits for each of three channels
    const auto add16 = [&](int value) { file += {char(value), char(value >> 8)}; };
    for (int edge : {0, 0, strip.width - 1, markerRows + cellHeight - 1}) add16(edge);
    file.resize(65);
    file += char(3);
    add16(strip.width);
    file.resize(128);
    const auto addRun = [&](int length, int value) {
        for (; length > 0; length -= 63) file += {char(0xC0 | std::min(length, 63)), char(value)};
    };
    for (int channel = 0; channel < 3; ++channel) {
        for (const Cell& cell : strip.cells) {
            addRun(cell.width - 1, 255);
            addRun(1, 0);
        }
        const Cell& last = strip.cells.back();
        addRun(strip.width - last.x - last.width, 0);
    }
    addRun(3 * strip.width, 0);
    for (int row = 0; row < cellHeight; ++row) addRun(3 * strip.width, 255);
    return file;
}

} // namespace

static int fail(const char* reason) {
    std::fprintf(stderr, "makefont: %s\n", platform::readable(reason).c_str());
    return 1;
}

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fprintf(stderr, "Usage: makefont FONT.ttf FILE\n");
        return 2;
    }
    Sys->ceaseVerbose(0); // no log beside the letters; that of another program stays
    try {
        R_File::setFileSystemRoot(R_File::getStartupDirectory()); // names are those of the command line
        R_File::setArchiveHandling(0);
        char* font = R_File::load(argv[1]);
        stbtt_fontinfo outlines;
        if (!stbtt_InitFont(&outlines, reinterpret_cast<unsigned char*>(font), 0))
            return fail("this is no outline font");
        const float scale = stbtt_ScaleForMappingEmToPixels(&outlines, letterSize);
        const Strip strip = layOut(outlines, scale);
        const G_Image letters = drawLetters(outlines, scale, strip);
        R_File::free(font);
        const std::string name = argv[2], colours = encodeColours(strip);
        if (!File->save((name + ".pcx").c_str(), colours.data(), unsigned(colours.size())))
            return fail("the colours cannot be written");
        letters.save((name + ".tga").c_str());
    } catch (R_Exception* error) {
        return fail(error->getErrorMessage());
    }
}
