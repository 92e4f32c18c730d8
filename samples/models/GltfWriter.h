/*
 * Appends lists of bytes or numbers to buffer 0 of a glTF model and records where each one lies. A
 * call of add passes its values through addBytes, which pads the buffer, copies them and makes a
 * view, and then describes that view with an accessor whose index it returns.
 */
#pragma once

#include <tiny_gltf.h>

#include <algorithm>
#include <string_view>
#include <vector>

// Fills the one buffer of a scene, and the lists that say what lies where in it.
class GltfWriter {
public:
    // The methods write to buffer 0, so the model must come without buffers. It must also outlive
    // the writer, which keeps a reference.
    explicit GltfWriter(tinygltf::Model& model) : m_model(model) { model.buffers.emplace_back(); }

    int addBytes(const void* data, std::size_t size) {
        std::vector<unsigned char>& buffer = m_model.buffers[0].data;
        buffer.resize((buffer.size() + 3) / 4 * 4); // each list begins on a whole word
        tinygltf::BufferView view;
        view.buffer = 0;
        // Taken after the padding: with 6 bytes in the buffer, the new list starts at 8.
        view.byteOffset = buffer.size();
        view.byteLength = size;
        const auto* const bytes = static_cast<const unsigned char*>(data);
        buffer.insert(buffer.end(), bytes, bytes + size);
        m_model.bufferViews.push_back(view);
        return int(m_model.bufferViews.size()) - 1;
    }

    // Returns the accessor. `type` is TINYGLTF_TYPE_.
    template <class T> int add(const std::vector<T>& values, int type, bool hasRange = false) {
        const std::size_t components = std::size_t(tinygltf::GetNumComponentsInType(std::uint32_t(type)));
        tinygltf::Accessor accessor;
        accessor.bufferView = addBytes(values.data(), values.size() * sizeof(T));
        accessor.byteOffset = 0;
        // Whatever is neither float nor unsigned char is labelled unsigned short, so any other T
        // must be a 16-bit type.
        accessor.componentType = std::is_same_v<T, float>           ? TINYGLTF_COMPONENT_TYPE_FLOAT
                                 : std::is_same_v<T, unsigned char> ? TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE
                                                                    : TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT;
        // Counts elements, not numbers: 12 floats of a VEC3 make 4.
        accessor.count = values.size() / components;
        accessor.type = type;
        // A range needs at least one whole element, as the first one seeds it. With three
        // components, i = 1 visits values 1, 4, 7 and so on.
        for (std::size_t i = 0; hasRange && i < components; ++i) { // which readers want of places and times
            accessor.minValues.push_back(double(values[i]));
            accessor.maxValues.push_back(double(values[i]));
            for (std::size_t j = i; j < values.size(); j += components) {
                accessor.minValues[i] = std::min(accessor.minValues[i], double(values[j]));
                accessor.maxValues[i] = std::max(accessor.maxValues[i], double(values[j]));
            }
        }
        m_model.accessors.push_back(accessor);
        return int(m_model.accessors.size()) - 1;
    }

private:
    tinygltf::Model& m_model;
};
