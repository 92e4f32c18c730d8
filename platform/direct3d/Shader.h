/*
 * Two objects, one for vertex and one for pixel shaders, that hold shared, constant translated
 * code and hand it out by reference.
 */
#pragma once

#include "platform/direct3d/Object.h"
#include "platform/direct3d/Types.h"

#include <memory>

namespace direct3d {
struct ShaderCode;
}

class IDirect3DVertexShader9 final : public direct3d::Object {
public:
    const direct3d::ShaderCode& code() const { return *m_code; }

private:
    friend class IDirect3DDevice9;
    /* Private, so that the device makes these objects; the code must not be null, since code()
       dereferences it. */
    explicit IDirect3DVertexShader9(std::shared_ptr<const direct3d::ShaderCode> code)
        : m_code(std::move(code)) {}

    std::shared_ptr<const direct3d::ShaderCode> m_code;
};

class IDirect3DPixelShader9 final : public direct3d::Object {
public:
    const direct3d::ShaderCode& code() const { return *m_code; }

private:
    friend class IDirect3DDevice9;
    explicit IDirect3DPixelShader9(std::shared_ptr<const direct3d::ShaderCode> code)
        : m_code(std::move(code)) {}

    std::shared_ptr<const direct3d::ShaderCode> m_code;
};
