#include "bedrock/File.h"
#include "bedrock/System.h"
#include "outside/mathgfx/Image.h"
#include "platform/max/Interface.h"
#include "platform/pictures/PictureFile.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/Text.h"
#include "tools/modelhost/Color.h"
#include "tools/modelhost/SceneMaterials.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>

using namespace max;

// Links to files have "%20" for a space and "%C3%BC" for an umlaut.
static std::string shownName(const tinygltf::Image& image) {
    std::string name = image.uri.empty() ? image.name : image.uri;
    for (std::size_t at = 0; !image.uri.empty() && (at = name.find('%', at)) != name.npos; ++at) {
        std::uint8_t code = 0;
        const char* const digits = name.data() + at + 1;
        if (at + 2 < name.size() && std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2)
            name.replace(at, 3, 1, char(code));
    }
    std::erase_if(name, [](char c) { return std::uint8_t(c) < ' '; });
    return platform::fromUtf8(name);
}

// A name is only a name here, whatever the file says.
static std::string nameOf(const tinygltf::Image& image) {
    std::string name = SplitPathFile(shownName(image));
    name = name.substr(0, name.rfind('.'));
    std::erase_if(name,
                  [](char c) { return std::string_view("*?\"<>|%").find(c) != std::string_view::npos; });
    return name;
}

// What becomes of each value of a channel.
using Channel = std::array<std::uint8_t, 256>;
static Channel multiplied(double factor, bool isAlpha) {
    Channel channel;
    for (std::size_t i = 0; i < channel.size(); ++i) {
        const double value = double(i) / 255;
        const double result =
            isAlpha ? value * std::clamp(factor, 0.0, 1.0) : brightnessOf(lightOf(value) * factor);
        channel[i] = std::uint8_t(result * 255 + 0.5);
    }
    return channel;
}

const tinygltf::Image& SceneMaterials::imageOf(int texture) const {
    const tinygltf::Model& model = m_file.model();
    const tinygltf::Texture& from = m_file.at(model.textures, texture, "texture");
    if (from.source < 0 && !from.extensions.empty()) // in another format than all programs read
        m_file.fail("a picture is only there as " + from.extensions.begin()->first +
                    ", which cannot be read");
    return m_file.at(model.images, from.source, "image");
}

// Nothing when it is neither PNG nor JPEG, or damaged.
static std::optional<pictures::Picture> decode(std::string_view file) {
    // Others would be read, too, and TGA files begin with anything.
    if (!file.starts_with("\x89PNG") && !file.starts_with("\xFF\xD8")) return {};
    std::string reason;
    return pictures::read({reinterpret_cast<const std::uint8_t*>(file.data()), file.size()}, reason);
}

// A file that the game reads, with what becomes of each pixel.
template <class ColorOf> static std::string toTga(const pictures::Picture& picture, ColorOf&& colorOf) {
    G_Image painted(picture.width, picture.height);
    std::ranges::transform(picture.pixels, painted.getPixels(), colorOf);
    const G_Image::Buffer file = painted.saveBuffer(G_Image::TGA);
    return {file.begin(), file.end()};
}

std::string SceneMaterials::pictureFile(const tinygltf::PbrMetallicRoughness& surface, bool isAlpha) {
    const tinygltf::Image& image = imageOf(surface.baseColorTexture.index);
    const std::vector<tinygltf::Image>& images = m_file.model().images;
    const std::vector<double>& factor = surface.baseColorFactor;
    const Channel red = multiplied(factor[0], false), green = multiplied(factor[1], false),
                  blue = multiplied(factor[2], false), alpha = multiplied(factor[3], true);

    // The number keeps those apart that come from several folders under one name.
    std::string name = nameOf(image);
    const auto isTaken = [&](const tinygltf::Image& other) {
        return &other != &image && !platform::compareIgnoringCase(nameOf(other), name);
    };
    while (name.empty() || std::ranges::any_of(images, isTaken)) name += std::to_string(&image - &images[0]);
    if (isAlpha) name += "_alpha";
    const G_Color white =
        isAlpha ? G_Color(alpha[255], alpha[255], alpha[255]) : G_Color(red[255], green[255], blue[255]);
    if (!(white == G_Color(255, 255, 255))) name += R_STR("_%02X%02X%02X", white.r, white.g, white.b);
    std::string& path = m_pictures[name];
    if (!path.empty()) return path;

    const std::string_view file = m_file.imageFile(image);
    const auto picture = decode(file);
    if (!picture) refuse(image, file.empty());
    const auto colorOf = [&](const pictures::Pixel& from) {
        return isAlpha ? G_Color(alpha[from.alpha], alpha[from.alpha], alpha[from.alpha])
                       : G_Color(red[from.red], green[from.green], blue[from.blue]);
    };
    return path = keepPicture(name, ".tga", toTga(*picture, colorOf));
}

static std::string checksumOf(std::string_view content) {
    return R_STR("_%08X", R_File::CRC32(content.data(), unsigned(content.size())));
}

// Exports keep copies of these files and never write over them, and other scenes have pictures of this name
// too. So each picture has a name of its own.
std::string SceneMaterials::keepPicture(const std::string& name, const char* ending,
                                        std::string_view content) const {
    const std::string path = m_folder + "/" + name + checksumOf(content) + ending;
    // What an artist has painted into it stays, and a colleague may not be allowed to write there.
    if (const auto there = platform::fileInfo(path); there && there->size > 0) return path;
    platform::ReplacingFile file;
    if (!platform::createFolder(m_folder) || !file.open(path) ||
        !file.write(content.data(), content.size()) || !file.commit())
        R_throw<GltfException>(path, platform::lastError());
    return path;
}

void SceneMaterials::copyChosenPictures() {
    for (int i = 0; i < count(); ++i)
        for (int layer = 0; layer < at(i)->NumSubTexmaps(); ++layer) {
            auto* const map = static_cast<BitmapTex*>(at(i)->GetSubTexmap(layer));
            if (!map) continue;
            std::string name, ending;
            BMMSplitFilename(map->GetMapName(), nullptr, &name, &ending);
            const auto isA = [&](const char* kind) { return !platform::compareIgnoringCase(ending, kind); };
            auto content = platform::fileContent(map->GetMapName());
            if (!content || isA(".ifl")) continue; // the export says what is wrong with one that is missing
            if (name.ends_with(checksumOf(*content))) continue;                       // it was made
            if (const auto picture = isA(".png") ? decode(*content) : std::nullopt) { // which no game reads
                content = toTga(*picture, [](const pictures::Pixel& from) {
                    return G_Color(from.red, from.green, from.blue, from.alpha);
                });
                ending = ".tga";
            }
            map->SetMapName(keepPicture(name, ending.c_str(), *content).c_str());
        }
}

void SceneMaterials::refuse(const tinygltf::Image& image, bool isMissing) const {
    const std::string name = shownName(image), number = std::to_string(&image - &m_file.model().images[0]);
    m_file.fail((name.empty() ? "picture " + number : "the picture \"" + name + "\"") +
                (isMissing ? " is missing; it should lie beside the scene or in a folder there"
                           : " is neither PNG nor JPEG, or it is damaged"));
}
