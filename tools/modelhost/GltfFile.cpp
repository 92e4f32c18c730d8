/*
 * Loads a glTF scene through tinygltf and refuses with a GltfException what cannot be read. The
 * constructor checks size and nesting before the library sees the text, lets it open only files
 * near the scene, and keeps pictures encoded. Afterwards it checks the version and the required
 * extensions, and rewrites materials that only glow. Indices and ranges are checked later, when
 * numbers and imageFile fetch data through bytes.
 */
#include "tools/modelhost/GltfFile.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

void GltfFile::fail(const std::string& what) const { R_throw<GltfException>(m_name, what); }

// ---------------------------------------------------------------------------------------------- other files

static bool readFile(std::vector<unsigned char>* content, std::string* error, const std::string& path,
                     void*) {
    const std::optional<std::string> bytes = platform::fileContent(path);
    if (bytes)
        content->assign(bytes->begin(), bytes->end());
    else if (error)
        *error += "cannot read " + path + ": " + platform::lastError() + "\n";
    return bytes.has_value();
}

// A scene names what lies beside it or below, and nothing else on this machine.
static bool isNear(std::string_view folder, std::string_view path) {
    // The folder comes with its closing slash, so "scenes/" does not match "scenes2/a.png". For
    // "scenes/tex/a.png" the rest to be judged is "tex/a.png".
    return path.starts_with(folder) && platform::staysBelow(path.substr(folder.size()));
}

static bool readNear(std::vector<unsigned char>* content, std::string* error, const std::string& path,
                     void* folder) {
    // The pointer leads to a string in the constructor, which must live until loading is over.
    if (isNear(*static_cast<const std::string*>(folder), path))
        return readFile(content, error, path, nullptr);
    if (error) *error += path + " lies outside the scene's folder\n";
    return false;
}

static bool exists(const std::string& path, void*) { return platform::fileInfo(path).has_value(); }
static std::string unchanged(const std::string& path, void*) { return path; }
static bool writeNothing(std::string*, const std::string&, const std::vector<unsigned char>&, void*) {
    return false;
}

template <class Callbacks> static Callbacks callbacks(void* folder) {
    // Newer versions of the library ask for a file's size before they read it.
    if constexpr (requires(Callbacks all) { all.GetFileSizeInBytes; }) {
        // Reports success and a size of 0 without looking at the disk. The open parameter list
        // takes whatever else the library passes.
        const auto anySize = [](std::size_t* size, auto&&...) { return *size = 0, true; };
        return {exists, unchanged, readNear, writeNothing, anySize, folder};
    } else
        return {exists, unchanged, readNear, writeNothing, folder};
}

// Pictures stay as their files are. One within the scene's data is looked for later, where its place is
// checked.
static bool keepImage(tinygltf::Image* image, int, std::string*, std::string*, int, int,
                      const unsigned char* data, int size, void*) {
    // Copies the encoded bytes, since the library's data need not outlast the call. Returning true
    // in any case means that a picture which cannot be decoded does not stop the scene from
    // loading.
    if (image->bufferView < 0) image->image.assign(data, data + size);
    return true;
}

// ------------------------------------------------------------------------------------------------ the scene

// The binary form has a head of its own, and the text begins behind it.
static constexpr std::size_t binaryHead = 20;
static std::uint32_t headNumber(std::string_view content, std::size_t at) {
    std::uint32_t number = 0;
    // A file shorter than the head gives 0, which callers take as "not stated".
    if (content.size() >= binaryHead) std::memcpy(&number, content.data() + at, sizeof(number));
    return number;
}

// How deep the brackets of a JSON text lie within each other.
static int depthOf(std::string_view json) {
    // Counts without parsing: [{"a":[1]}] goes to 1, 2 and 3 and gives 3. Brackets inside quoted
    // text do not count.
    int depth = 0, deepest = 0;
    bool isText = false;
    for (std::size_t i = 0; i < json.size(); ++i) {
        const char c = json[i];
        if (c == '"') isText = !isText;
        // Skips the character behind a backslash, so that \" does not end the text.
        if (isText && c == '\\') ++i;
        if (isText) continue;
        if (c == '[' || c == '{') deepest = std::max(deepest, ++depth);
        if (c == ']' || c == '}') --depth;
    }
    return deepest;
}

// Of a lamp or a screen nothing is seen but its own light. Some programs write that as a colour which no
// light falls on, others as light on black.
static void makeUnlit(tinygltf::Material& material) {
    tinygltf::PbrMetallicRoughness& surface = material.pbrMetallicRoughness;
    std::vector<double>&color = surface.baseColorFactor, &light = material.emissiveFactor;
    // Leaves alone any material that has a picture or a colour of its own, and any that gives off
    // no light.
    if (surface.baseColorTexture.index >= 0 || std::max({color[0], color[1], color[2]}) > 0 ||
        std::max({light[0], light[1], light[2]}) <= 0)
        return;
    // Moves the light rather than copying it, so that it is not counted twice and listLeftOut does
    // not report it as lost. Black with the light 1, 0.5, 0 becomes the colour 1, 0.5, 0 without
    // light. The colour's fourth number, alpha, stays.
    surface.baseColorTexture = std::exchange(material.emissiveTexture, {});
    std::ranges::copy(std::exchange(light, {0, 0, 0}), color.begin());
    material.extensions.try_emplace(GltfFile::unlit);
}

GltfFile::GltfFile(const std::string& name) : m_name(name) {
    std::vector<unsigned char> content;
    std::string error, warning;
    if (!readFile(&content, &error, name, nullptr)) fail(platform::lastError());
    // The size is handed to the library as an unsigned number of 32 bits, so it must be limited
    // before it is converted.
    if (content.size() > 0x7FFFFFFF) fail("the file is too large");
    const std::string_view bytes(reinterpret_cast<const char*>(content.data()), content.size());
    const bool isBinary = bytes.starts_with("glTF");
    // The smaller of the two starts keeps substr from throwing when a file has less than a whole
    // head. The length at byte 12 may be too large, as substr stops at the end.
    const std::string_view json =
        isBinary ? bytes.substr(std::min(binaryHead, bytes.size()), headNumber(bytes, 12)) : bytes;
    constexpr int deepest = 500; // the library reads by recursion, and the stack has an end
    if (depthOf(json) > deepest) fail("the scene nests too deep");

    std::string folder = platform::folderOf(name);
    // A bare "hero.glb" has no folder, and "./" then gives isNear a beginning to compare with.
    folder += folder.empty() ? "./" : "/";
    tinygltf::TinyGLTF loader;
    loader.SetFsCallbacks(callbacks<tinygltf::FsCallbacks>(&folder));
    loader.SetImageLoader(keepImage, nullptr);
    loader.SetStoreOriginalJSONForExtrasAndExtensions(true);
    const unsigned size = unsigned(content.size());
    bool isLoaded = false;
    try {
        isLoaded = isBinary
                       ? loader.LoadBinaryFromMemory(&m_model, &error, &warning, content.data(), size, folder)
                       : loader.LoadASCIIFromString(&m_model, &error, &warning, bytes.data(), size, folder);
    } catch (const std::exception& problem) {
        // An exception ends like a failed load: isLoaded is still false, and the text goes into
        // the report at the end.
        error = problem.what();
    }

    // What it is that cannot be read says more than where the library stopped.
    std::string version = m_model.asset.version;
    // The binary head states a version even where the scene's text could not be read, so it goes
    // first unless it is 0.
    if (isBinary && headNumber(bytes, 4)) version = std::to_string(headNumber(bytes, 4));
    if (!version.starts_with('2')) fail("the scene is glTF " + version + ", and only 2.0 can be read");
    // Looks only at extensions the scene requires. One that it merely uses does not stop it here.
    for (const std::string& extension : m_model.extensionsRequired)
        if (extension.ends_with("_compression"))
            fail("the meshes are compressed (" + extension + "), which cannot be read");
    if (isLoaded) {
        std::ranges::for_each(m_model.materials, makeUnlit);
        return;
    }
    if (error.starts_with("\"asset\"")) fail("the scene does not say that it is glTF 2.0");
    // The library may collect several lines, and only the first is shown.
    fail(error.empty() ? "this is no glTF scene" : error.substr(0, error.find('\n')));
}

// -------------------------------------------------------------------------------------------------- numbers

std::string_view GltfFile::bytes(int bufferView) const {
    const tinygltf::BufferView& view = at(m_model.bufferViews, bufferView, "buffer view");
    const std::vector<unsigned char>& buffer = at(m_model.buffers, view.buffer, "buffer").data;
    // Subtracts instead of adding, since offset plus length could overflow. With 100 bytes, offset
    // 90 and length 20, the 20 is more than the 10 that are left. The first condition keeps the
    // subtraction from going below zero.
    if (view.byteOffset > buffer.size() || view.byteLength > buffer.size() - view.byteOffset)
        fail("a buffer view reaches beyond its buffer");
    // Points into the model's buffer without copying, so the view must not outlive this object.
    return {reinterpret_cast<const char*>(buffer.data()) + view.byteOffset, view.byteLength};
}

std::string_view GltfFile::imageFile(const tinygltf::Image& image) const {
    // A picture inside a buffer was left out by keepImage, and its range is checked now.
    if (image.bufferView >= 0) return bytes(image.bufferView);
    return {reinterpret_cast<const char*>(image.image.data()), image.image.size()};
}

template <class T> static double number(const char* from, bool isShare) {
    T value;
    // Copies because an address within the file need not be aligned for the type.
    std::memcpy(&value, from, sizeof(value));
    if constexpr (std::is_integral_v<T>)
        if (isShare) return std::max(double(value) / double(std::numeric_limits<T>::max()), -1.0);
    return double(value);
}

std::vector<double> GltfFile::numbers(int index, int components) const {
    const tinygltf::Accessor& accessor = at(m_model.accessors, index, "accessor");
    if (accessor.sparse.isSparse) fail("sparse accessors are not supported");
    // Tests for a negative type first, because the conversion to unsigned would turn it into a
    // large number.
    if (accessor.type < 0 || tinygltf::GetNumComponentsInType(std::uint32_t(accessor.type)) != components)
        fail("accessor " + std::to_string(index) + " has the wrong type");

    // Picks the reader once for all elements. It cannot stay null, since the default case fails
    // and fail does not return.
    double (*read)(const char*, bool) = nullptr;
    switch (accessor.componentType) {
    case TINYGLTF_COMPONENT_TYPE_BYTE:
        read = number<std::int8_t>;
        break;
    case TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE:
        read = number<std::uint8_t>;
        break;
    case TINYGLTF_COMPONENT_TYPE_SHORT:
        read = number<std::int16_t>;
        break;
    case TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT:
        read = number<std::uint16_t>;
        break;
    case TINYGLTF_COMPONENT_TYPE_UNSIGNED_INT:
        read = number<std::uint32_t>;
        break;
    case TINYGLTF_COMPONENT_TYPE_FLOAT:
        read = number<float>;
        break;
    default:
        fail("accessor " + std::to_string(index) + " has the wrong type");
    }
    const std::size_t size = std::size_t(
                          tinygltf::GetComponentSizeInBytes(std::uint32_t(accessor.componentType))),
                      element = size * std::size_t(components);
    // This call also checks the view's index, so the next line may use it directly.
    const std::string_view data = bytes(accessor.bufferView);
    // A stride of 0 means that the elements follow each other without gaps.
    const std::size_t given = m_model.bufferViews[std::size_t(accessor.bufferView)].byteStride,
                      stride = given ? given : element, count = accessor.count;
    // Must come before the range check, where count - 1 would wrap around for 0.
    if (!count) return {};
    // The last element needs only its own size, not a whole stride. Three elements of 12 bytes at
    // a stride of 16 need 44 bytes: (44 - 12) / 16 is 2, which is enough, while 43 bytes give 1
    // and fail. Dividing avoids an overflow that a huge count could cause in a product.
    if (accessor.byteOffset > data.size() || data.size() - accessor.byteOffset < element ||
        (data.size() - accessor.byteOffset - element) / stride < count - 1)
        fail("accessor " + std::to_string(index) + " reaches beyond its buffer view");

    std::vector<double> result;
    // Comes after the range check, so a false count cannot ask for memory beyond what the data
    // could fill.
    result.reserve(count * std::size_t(components));
    for (std::size_t i = 0; i < count; ++i)
        for (int component = 0; component < components; ++component) {
            const double value =
                read(data.data() + accessor.byteOffset + i * stride + std::size_t(component) * size,
                     accessor.normalized);
            // Only floats can be infinite or no number at all. Refusing them here spares callers
            // the test.
            if (!std::isfinite(value)) fail("accessor " + std::to_string(index) + " holds what is no number");
            result.push_back(value);
        }
    return result;
}
