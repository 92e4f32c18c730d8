#pragma once

#include "platform/direct3d/ProgramKey.h"
#include "platform/direct3d/State.h"

#include <array>
#include <string>
#include <vector>

namespace direct3d {

// Matrices that follow from the state and that several programs need.
struct Transforms {
    D3DMATRIX viewToClip; // OpenGL's clip space, turned over and shifted to Direct3D's pixels
    float pixelOffset[2]; // that shift
};

// A compiled program and the uniforms that it last received.
class Program {
public:
    // A program that does not compile keeps the compiler's text and has no name.
    Program(const ProgramKey& key, const ShaderCode* vertexShader, const ShaderCode* pixelShader);
    ~Program();
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    unsigned name() const { return m_name; }
    const std::string& error() const { return m_error; }
    const std::vector<ShaderCode::Input>& inputs() const { return m_inputs; }

    // Sends what has changed since this program last drew; it must be the current one.
    void update(const State& state, const Transforms& transforms);

private:
    struct Uniform {
        int kind; // the place in the table of names
        Group group;
        int location, count;
        unsigned seen = 0;
    };

    void send(const Uniform& uniform, const State& state, const Transforms& transforms) const;
    void sendConstants(const Uniform& uniform, const std::vector<std::array<float, 4>>& values,
                       const std::vector<ShaderCode::Definition>& definitions, bool isClamped) const;

    unsigned m_name = 0;
    std::string m_error;
    std::vector<ShaderCode::Input> m_inputs;
    std::vector<Uniform> m_uniforms;
    std::vector<ShaderCode::Definition> m_vertexDefinitions, m_pixelDefinitions;
    bool m_blends = false, m_clampsPixelConstants = false;
};

std::array<float, 4> unpack(D3DCOLOR colour); // red, green, blue, alpha from 0 to 1
D3DMATRIX multiply(const D3DMATRIX& first, const D3DMATRIX& second);

} // namespace direct3d
