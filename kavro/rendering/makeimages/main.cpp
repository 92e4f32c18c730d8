// Draws the pictures that a scene view loads, into a folder:
//
//     makeimages FOLDER

#include "bedrock/File.h"
#include "outside/mathgfx/Image.h"
#include "platform/services/Text.h"

#include <QCoreApplication>
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>
#include <cstdio>
#include <string>

namespace {

// Sizes are powers of two, which every device takes.
constexpr struct {
    const char* file;
    int width, height;
    const char* shapes;
} pictures[] = {
    // Marks a place. Its brightness is also how much of it shows.
    {"crosshair.tga", 64, 64, R"~(
        <g fill="none" stroke="#fff" stroke-width="4">
            <circle cx="32" cy="32" r="18"/><path d="M32 2v20M32 42v20M2 32h20M42 32h20"/>
        </g><circle cx="32" cy="32" r="3" fill="#fff"/>)~"},
    // An exit: arrows that lead through.
    {"exit.jpg", 64, 64, R"~(
        <rect width="64" height="64" fill="#1d5c38"/>
        <path d="M12 18l14 14-14 14M36 18l14 14-14 14" fill="none" stroke="#9df0bd" stroke-width="7"/>)~"},
    {"exitalpha.tga", 64, 64, R"~(
        <rect width="64" height="64" fill="#666"/>
        <path d="M12 18l14 14-14 14M36 18l14 14-14 14" fill="none" stroke="#ccc" stroke-width="7"/>)~"},
    // How dense a lightmap is: from cold, at the top, to hot.
    {"lightmap_spectrum_slide.tga", 8, 256, R"~(
        <linearGradient id="a" x1="0" y1="0" x2="0" y2="1">
            <stop offset="0" stop-color="#10208c"/><stop offset=".25" stop-color="#1494d8"/>
            <stop offset=".5" stop-color="#22b14c"/><stop offset=".75" stop-color="#f2d21a"/>
            <stop offset="1" stop-color="#d81e1e"/>
        </linearGradient><rect width="8" height="256" fill="url(#a)"/>)~"},
    // In the corner of a texture that changes: a strip of film.
    {"animatedtexture.tga", 64, 64, R"~(
        <path d="M34 40h28v22H34z" fill="#fff"/><path d="M39 46h8v10h-8zM50 46h8v10h-8z"/>
        <path d="M36 43h24M36 59h24" stroke="#000" stroke-width="2" stroke-dasharray="3 2"/>)~"},
};

QImage draw(int width, int height, const char* shapes) {
    const std::string size = std::to_string(width) + " " + std::to_string(height);
    const std::string svg =
        "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 " + size + "\">" + shapes + "</svg>";
    QSvgRenderer renderer(QByteArray::fromStdString(svg));
    QImage image(width, height, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    renderer.render(&painter);
    return renderer.isValid() ? image.convertToFormat(QImage::Format_ARGB32) : QImage();
}

bool save(const QImage& image, const std::string& file) {
    if (file.ends_with(".jpg"))
        return image.convertToFormat(QImage::Format_RGB32).save(QString::fromStdString(file), "JPG", 95);
    G_Image copy(image.width(), image.height());
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QRgb pixel = image.pixel(x, y);
            // Black where nothing is, for those who take the brightness.
            const auto channel = [&](int value) {
                return static_cast<std::uint8_t>(value * qAlpha(pixel) / 255);
            };
            copy.getPixel(x, y) = {channel(qRed(pixel)), channel(qGreen(pixel)), channel(qBlue(pixel)),
                                   static_cast<std::uint8_t>(qAlpha(pixel))};
        }
    copy.save(file.c_str());
    return true;
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 2 || *argv[1] == '-') { // --help is no folder
        std::fprintf(stderr, "Usage: makeimages FOLDER\n");
        return 2;
    }
    const QCoreApplication application(argc, argv);
    R_File::setArchiveHandling(0);
    try {
        for (const auto& picture : pictures) {
            const std::string file = std::string(argv[1]) + "/" + picture.file;
            const QImage image = draw(picture.width, picture.height, picture.shapes);
            if (image.isNull() || !save(image, file)) {
                std::fprintf(stderr, "Couldn't draw %s\n", file.c_str());
                return 1;
            }
        }
    } catch (const R_Exception* error) {
        std::fprintf(stderr, "%s\n", platform::readable(error->getErrorMessage()).c_str());
        return 1;
    }
    return 0;
}
