#pragma once

#include "bedrock/Exception.h"
#include "platform/services/DiskPath.h"

#include <tiny_gltf.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class GltfException : public R_Exception {
public:
    GltfException(const std::string& file, const std::string& what) {
        setError("%s: %s", platform::shownName(file).c_str(), what.c_str());
    }
};

// A glTF scene, as text or binary, with what other files it names from its own folder. The library behind it
// hands out the file's numbers as they stand, so that everything is checked here before it is used.
class GltfFile {
public:
    static constexpr const char* unlit = "KHR_materials_unlit"; // an extension of materials

    explicit GltfFile(const std::string& name);

    const tinygltf::Model& model() const { return m_model; }
    const std::string& name() const { return m_name; }
    [[noreturn]] void fail(const std::string& what) const;

    // The element of one of the model's lists that another one names.
    template <class T> const T& at(const std::vector<T>& list, int index, const char* kind) const {
        if (index < 0 || std::size_t(index) >= list.size())
            fail(std::string("there is no ") + kind + " " + std::to_string(index));
        return list[std::size_t(index)];
    }

    // Each element's components one after the other. Whole numbers that stand for shares of 1 become those.
    std::vector<double> numbers(int accessor, int components) const;
    std::string_view imageFile(const tinygltf::Image& image) const;

private:
    std::string_view bytes(int bufferView) const;

    std::string m_name;
    tinygltf::Model m_model;
};
