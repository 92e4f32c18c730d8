#pragma once

#include "platform/direct3d/Types.h"

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct D3DXMACRO;

// Inside this library: assembled shaders and how they become GLSL.
namespace direct3d {

struct ShaderCode {
    struct Input {
        BYTE usage, index; // D3DDECLUSAGE of the register's vertex element
        BYTE location;     // v0 to v15
        bool operator==(const Input&) const = default;
    };
    struct Definition {
        UINT index;
        std::array<float, 4> value;
    };

    unsigned id = 0; // never 0, never given twice
    bool isPixel = false;
    int major = 1, minor = 0;
    std::string glsl;                    // statements over the registers
    UINT constants = 0;                  // how many constant registers it reads
    std::vector<Definition> definitions; // constants that it brings along
    std::vector<Input> inputs;           // of a vertex shader
    UINT samplers = 0;                   // one bit each, as coordinates
    UINT coordinates = 0;                // the sets that a pixel shader reads
};

// An assembled shader is this mark, the length of the text after it and the text, which is assembly without
// directives and comments.
constexpr DWORD assembledMark = 0x41534D33;

std::string_view trim(std::string_view text); // without the blanks around it

// Resolves #define, #ifdef and the like and takes comments out; lines keep their numbers. Errors are lines of
// "(number): text"; with any, the result is of no use.
std::string preprocessShader(std::string_view source, const D3DXMACRO* defines, std::string& errors);

// What generation 8 puts into a register that no dcl names.
ShaderCode::Input usualInput(BYTE location);

// Null when there are errors.
std::shared_ptr<const ShaderCode> translateShader(std::string_view text, std::string& errors);

} // namespace direct3d
