#include "outside/mathgfx/ImageFormats.h"

#include <jpeglib.h>

#include <csetjmp>
#include <cstdio>

namespace {

// The library reports errors by a jump out of its calls. Only plain data may live in the functions that the
// jump leaves, so each step is one of its own and the caller does everything else.
class Reader {
public:
    explicit Reader(G_Bytes file) : m_file(file) {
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

    bool decode(G_Color* pixels) {
        if (setjmp(m_escape)) return false;
        m_info.out_color_space = JCS_EXT_BGRA; // exactly a G_Color, opaque
        jpeg_start_decompress(&m_info);
        while (m_info.output_scanline < m_info.output_height) {
            JSAMPROW row = reinterpret_cast<JSAMPROW>(pixels + std::size_t(m_info.output_scanline) * width());
            jpeg_read_scanlines(&m_info, &row, 1);
        }
        return true;
    }

    int width() const { return int(m_info.image_width); }
    int height() const { return int(m_info.image_height); }
    const char* message() const { return m_message; }

private:
    G_Bytes m_file;
    jpeg_decompress_struct m_info = {};
    jpeg_error_mgr m_errors = {};
    std::jmp_buf m_escape;
    char m_message[JMSG_LENGTH_MAX] = "";
};

} // namespace

G_Image G_decodeJpeg(G_Bytes file) {
    Reader reader(file);
    if (!reader.readHeader()) R_throw<G_ImageLoaderException>("the JPEG image", reader.message());
    G_Image image(reader.width(), reader.height());
    image.setAlpha(false);
    if (!reader.decode(image.getPixels()))
        R_throw<G_ImageLoaderException>("the JPEG image", reader.message());
    return image;
}
