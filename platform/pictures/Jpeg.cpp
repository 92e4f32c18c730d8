#include "platform/pictures/PictureFile.h"

#include <jpeglib.h>

#include <algorithm>
#include <csetjmp>
#include <cstdio> // jpeglib.h needs it

namespace pictures {

namespace {

// The library reports errors by a jump out of its calls. Only plain data may live in the functions that the
// jump leaves, so each step is one of its own and the caller does everything else.
class Reader {
public:
    explicit Reader(std::span<const std::uint8_t> file) : m_file(file) {
        m_info.err = jpeg_std_error(&m_errors);
        m_errors.error_exit = [](j_common_ptr info) {
            Reader* reader = static_cast<Reader*>(info->client_data);
            info->err->format_message(info, reader->m_message);
            std::longjmp(reader->m_escape, 1);
        };
        // Small damage is common and harmless: the picture is shown as far as it goes.
        m_errors.emit_message = [](j_common_ptr, int) {};
        m_info.client_data = this;
        jpeg_create_decompress(&m_info);
    }
    ~Reader() { jpeg_destroy_decompress(&m_info); }
    Reader(const Reader&) = delete;
    Reader& operator=(const Reader&) = delete;

    bool readHeader() {
        if (setjmp(m_escape)) return false;
        jpeg_mem_src(&m_info, m_file.data(), m_file.size());
        // The library would make up the end of a file that is cut short.
        m_info.src->fill_input_buffer = [](j_decompress_ptr info) -> boolean {
            Reader* reader = static_cast<Reader*>(info->client_data);
            std::snprintf(reader->m_message, sizeof reader->m_message, "it is cut short");
            std::longjmp(reader->m_escape, 1);
        };
        jpeg_read_header(&m_info, TRUE);
        return true;
    }

    bool decode(Pixel* pixels) {
        if (setjmp(m_escape)) return false;
        const bool isPrinted = m_info.num_components == 4;
        m_info.out_color_space = isPrinted ? JCS_CMYK : JCS_EXT_BGRA; // exactly a Pixel, opaque
        jpeg_start_decompress(&m_info);
        while (m_info.output_scanline < m_info.output_height) {
            Pixel* const row = pixels + std::size_t(m_info.output_scanline) * std::size_t(width());
            JSAMPROW to = reinterpret_cast<JSAMPROW>(row);
            jpeg_read_scanlines(&m_info, &to, 1);
            if (isPrinted) std::for_each(row, row + width(), showInks);
        }
        return true;
    }

    int width() const { return int(m_info.image_width); }
    int height() const { return int(m_info.image_height); }
    const char* message() const { return m_message; }

private:
    // Cyan, magenta, yellow and black stand in the order of the channels, and 255 is none of them.
    static void showInks(Pixel& pixel) {
        const auto shown = [&](int ink) { return std::uint8_t(ink * pixel.alpha / 255); };
        pixel = {shown(pixel.red), shown(pixel.green), shown(pixel.blue), 255};
    }

    std::span<const std::uint8_t> m_file;
    jpeg_decompress_struct m_info = {};
    jpeg_error_mgr m_errors = {};
    std::jmp_buf m_escape;
    char m_message[JMSG_LENGTH_MAX] = "";
};

} // namespace

std::optional<Picture> readJpeg(std::span<const std::uint8_t> file, std::string& reason) {
    Reader reader(file);
    if (!reader.readHeader()) return reason = reader.message(), std::nullopt;
    Picture picture{reader.width(), reader.height(), false, {}};
    const long long count = (long long)picture.width * picture.height;
    if (count > MostPixels) return reason = "it is too large", std::nullopt;
    picture.pixels.resize(std::size_t(count));
    if (!reader.decode(picture.pixels.data())) return reason = reader.message(), std::nullopt;
    return picture;
}

} // namespace pictures
