/*
 * Checks the clipboard functions against Qt's clipboard, which stands for what other programs see.
 * The fixture's put() and get() each open and close the clipboard around one transfer, and block()
 * and bytesOf() turn bytes into global memory and back. Bitmaps are built by hand from a header
 * and raw rows, so that sizes, row order and depth can be chosen freely, even wrongly.
 */
#include "platform/windows/Clipboard.h"

#include "platform/windows/tests/Gui.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <cstring>

namespace {

platform::GlobalMemory block(std::string_view bytes) {
    const platform::GlobalMemory memory = platform::allocateGlobal(bytes.size());
    std::memcpy(platform::lockGlobal(memory), bytes.data(), bytes.size());
    return memory;
}
std::string bytesOf(platform::GlobalMemory memory) {
    // The length comes from the block, not from a terminator, so zeros inside the data survive.
    return {static_cast<const char*>(platform::lockGlobal(memory)), platform::globalSize(memory)};
}

// Puts the pixels right behind the 40 bytes of the header, without checking that they fit the size
// it claims. A negative height means that the top row comes first.
std::string picture(int width, int height, WORD bits, std::string_view pixels) {
    const BITMAPINFOHEADER header{.biSize = 40,
                                  .biWidth = width,
                                  .biHeight = height,
                                  .biPlanes = 1,
                                  .biBitCount = bits,
                                  .biCompression = 0,
                                  .biSizeImage = 0,
                                  .biXPelsPerMeter = 0,
                                  .biYPelsPerMeter = 0,
                                  .biClrUsed = 0,
                                  .biClrImportant = 0};
    return std::string(reinterpret_cast<const char*>(&header), sizeof header).append(pixels);
}

class ClipboardTest : public testing::Test {
protected:
    void SetUp() override {
        for (CWnd* window : {&window, &other})
            window->Create(nullptr, "", WS_POPUP, CRect(0, 0, 10, 10), nullptr, 0);
        // All tests share one clipboard, so what an earlier one left must go.
        QGuiApplication::clipboard()->clear();
    }
    // Closes what a test has left open, as put() does when a step before its own closing fails.
    void TearDown() override { CloseClipboard(); }

    // Replaces everything on the clipboard by this one format, since it empties it first.
    bool put(UINT format, std::string_view bytes) {
        return window.OpenClipboard() && EmptyClipboard() && SetClipboardData(format, block(bytes)) &&
               CloseClipboard();
    }
    std::string get(UINT format) {
        window.OpenClipboard();
        const std::string bytes = bytesOf(GetClipboardData(format));
        CloseClipboard();
        return bytes;
    }

    CWnd window, other;
};

} // namespace

TEST_F(ClipboardTest, KeepsEveryFormatApart) {
    const UINT entities = RegisterClipboardFormat("Entities \xE4"),
               curves = RegisterClipboardFormat("Curves");
    EXPECT_EQ(RegisterClipboardFormat("Entities \xE4"), entities);
    // The explicit length keeps the zero in the middle, at which a plain literal would end.
    ASSERT_TRUE(put(entities, std::string_view("a\0b", 3)));
    EXPECT_TRUE(IsClipboardFormatAvailable(entities));
    for (const UINT missing : {curves, CF_TEXT, CF_DIB, 0xFFFFu}) {
        EXPECT_FALSE(IsClipboardFormatAvailable(missing));
        EXPECT_EQ(get(missing), "");
    }
    EXPECT_EQ(get(entities), std::string("a\0b", 3));

    // A picture joins what is there, a text takes its place.
    const QString type = QGuiApplication::clipboard()->mimeData()->formats().front();
    EXPECT_EQ(QGuiApplication::clipboard()->mimeData()->data(type), QByteArray("a\0b", 3)) << "for others";
    window.OpenClipboard();
    // Set without EmptyClipboard(), so the entities stay beside it; put() below clears both away.
    EXPECT_TRUE(SetClipboardData(CF_DIB, block(picture(1, 1, 32, "abcd"))));
    CloseClipboard();
    EXPECT_EQ(get(entities), std::string("a\0b", 3));
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_DIB));
    // The 16 bytes include "beyond" and its terminator, but the text ends at the first zero. Its
    // line end becomes a plain newline, and seven characters with a terminator make the 8 bytes
    // read back.
    ASSERT_TRUE(put(CF_TEXT, std::string_view("S\xFC\xDF\r\nend\0beyond", 16)));
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "S\u00FC\u00DF\nend");
    EXPECT_EQ(get(CF_TEXT), std::string("S\xFC\xDF\nend", 8));
    EXPECT_FALSE(IsClipboardFormatAvailable(entities));
    ASSERT_TRUE(put(CF_TEXT, "\u0142\u00F3d\u017A")); // as disks spell it
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "\u0142\u00F3d\u017A");
}

TEST_F(ClipboardTest, BelongsToOneWindowAtATime) {
    // Nobody has opened the clipboard yet, so there is nothing to write to.
    EXPECT_FALSE(SetClipboardData(CF_TEXT, block("a")));
    ASSERT_TRUE(window.OpenClipboard());
    EXPECT_FALSE(other.OpenClipboard());
    // Destroying the owner has to free the clipboard, or the other window could not open it next.
    window.DestroyWindow(); // without having closed it
    EXPECT_TRUE(other.OpenClipboard());
    EXPECT_FALSE(window.OpenClipboard());
}

TEST_F(ClipboardTest, ReadsPicturesOfBothDepthsAndDirections) {
    const std::string top = "\x01\x02\x03", bottom = "\x04\x05\x06", padding(1, '\0');
    for (const int height : {2, -2}) {
        // A row of 24 bits takes three bytes here and is padded to four. With height 2 the bottom
        // row is stored first, with -2 the top one, and both must give the same image. The bytes
        // are blue, green, red, so 1, 2, 3 is read as qRgb(3, 2, 1).
        const std::string rows =
            height < 0 ? top + padding + bottom + padding : bottom + padding + top + padding;
        ASSERT_TRUE(put(CF_DIB, picture(1, height, 24, rows)));
        const QImage image = QGuiApplication::clipboard()->image();
        ASSERT_EQ(image.size(), QSize(1, 2));
        EXPECT_EQ(image.pixel(0, 0), qRgb(3, 2, 1));
        EXPECT_EQ(image.pixel(0, 1), qRgb(6, 5, 4));
        // It comes back with 32 bits, from the bottom.
        const std::string back = get(CF_DIB);
        // The first 20 bytes reach from the size to the compression; the fields after them are not
        // compared. The height is 2 even if -2 was put in.
        EXPECT_EQ(back.substr(0, 20), picture(1, 2, 32, "").substr(0, 20));
        EXPECT_EQ(back.substr(40), bottom + "\xFF" + top + "\xFF");
    }
    // The fourth byte is 0, which as alpha would make the pixel transparent. qRgb() stands for an
    // opaque one.
    ASSERT_TRUE(put(CF_DIB, picture(1, 1, 32, std::string("abc\0", 4)))); // not meant to be invisible
    EXPECT_EQ(QGuiApplication::clipboard()->image().pixel(0, 0), qRgb('c', 'b', 'a'));
}

TEST_F(ClipboardTest, RefusesWhatIsNoPicture) {
    // In turn: less than a header, 7 bytes where 2 by 2 pixels need 16, no width, no height, an
    // unsupported depth, a negative width, and a size whose product overflows and whose height
    // cannot even be negated in 32 bits.
    for (const std::string& bytes :
         {std::string("short"), picture(2, 2, 32, "too few"), picture(0, 1, 32, "abcd"),
          picture(1, 0, 32, "abcd"), picture(1, 1, 8, "abcd"), picture(-1, 1, 32, "abcd"),
          picture(INT32_MAX, INT32_MIN, 32, "abcd")})
        EXPECT_FALSE(put(CF_DIB, bytes)) << bytes.size();
}
