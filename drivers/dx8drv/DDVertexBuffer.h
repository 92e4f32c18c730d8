#pragma once

#include "drivers/dx8drv/DeviceBuffer.h"
#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"
#include "outside/maths/Vector4.h"

// Vertices in the device.
class P_D3DDDVertexBuffer final : public P_D3DDeviceBuffer<P_DDVertexBuffer, IDirect3DVertexBuffer8> {
public:
    ~P_D3DDDVertexBuffer() override { destruct(); }

    unsigned getVertexSize() const { return m_layout.size; }
    unsigned getFVF() const { return m_layout.fvf; } // 0 with vectors for vertex shaders

    // --- while it is locked: where the first vertex has it; null when vertices do not have it
    std::uint8_t* getVertexAddress() const { return m_data; }
    std::uint8_t* getNormalAddress() const { return getAddress(m_layout.normal); }
    std::uint8_t* getDiffuseAddress() const { return getAddress(m_layout.diffuse); }
    std::uint8_t* getSpecularAddress() const { return getAddress(m_layout.specular); }
    std::uint8_t* getTextureCoordinateAddress(int set) const {
        return getAddress(m_layout.textureCoordinates[set]);
    }
    std::uint8_t* getWeightAddress() const { return getAddress(m_layout.weights); }
    std::uint8_t* getMatrixIndexAddress() const { return getAddress(m_layout.matrixIndices); }
    std::uint8_t* getVSVectorAddress() const { return getAddress(m_layout.vsVectors); }

    // --- while it is locked: single vertices. They do not check what the format has. Reading needs a format
    // with read access.
    void setPosition(unsigned vertex, const M_Vector3& position) { at<M_Vector3>(vertex, 0) = position; }
    const M_Vector3& getPosition(unsigned vertex) const { return at<M_Vector3>(vertex, 0); }
    void setTransformedPosition(unsigned vertex, const M_Vector4& position) {
        at<M_Vector4>(vertex, 0) = position;
    }
    const M_Vector4& getTransformedPosition(unsigned vertex) const { return at<M_Vector4>(vertex, 0); }
    void setNormal(unsigned vertex, const M_Vector3& normal) {
        at<M_Vector3>(vertex, m_layout.normal) = normal;
    }
    const M_Vector3& getNormal(unsigned vertex) const { return at<M_Vector3>(vertex, m_layout.normal); }

    // Colours have channels of 0 to 1, but getAlpha and getFog answer 0 to 255.
    void setDiffuseRGBA(unsigned vertex, const G_FColor& color);
    void setDiffuseRGB(unsigned vertex, const G_FColor& color);
    void setAlpha(unsigned vertex, float alpha);
    void setSpecularRGBA(unsigned vertex, const G_FColor& color);
    void setSpecularRGB(unsigned vertex, const G_FColor& color);
    void setFog(unsigned vertex, float fog);
    G_FColor getDiffuseRGBA(unsigned vertex) const;
    G_FColor getDiffuseRGB(unsigned vertex) const;
    G_FColor getSpecularRGBA(unsigned vertex) const;
    G_FColor getSpecularRGB(unsigned vertex) const;
    float getAlpha(unsigned vertex) const { return at<G_Color>(vertex, m_layout.diffuse).a; }
    float getFog(unsigned vertex) const { return at<G_Color>(vertex, m_layout.specular).a; }

    // As many floats as the set has.
    void setTextureCoordinate(int set, unsigned vertex, const M_Vector2& uv) {
        at<M_Vector2>(vertex, m_layout.textureCoordinates[set]) = uv;
    }
    void setTextureCoordinate(int set, unsigned vertex, const M_Vector3& uv) {
        at<M_Vector3>(vertex, m_layout.textureCoordinates[set]) = uv;
    }
    void setTextureCoordinate(int set, unsigned vertex, const M_Vector4& uv) {
        at<M_Vector4>(vertex, m_layout.textureCoordinates[set]) = uv;
    }

    // The last influence has no weight of its own, but what the others leave of 1.
    void setWeight(unsigned vertex, int influence, float weight);
    float getWeight(unsigned vertex, int influence) const;
    void setMatrixIndex(unsigned vertex, int influence, int matrix) {
        at<std::uint8_t>(vertex, m_layout.matrixIndices + influence) = std::uint8_t(matrix);
    }
    int getMatrixIndex(unsigned vertex, int influence) const {
        return at<std::uint8_t>(vertex, m_layout.matrixIndices + influence);
    }

protected:
    void alloc(unsigned count, const P_VertexFormat& format) override;

private:
    std::uint8_t* getAddress(std::uint8_t offset) const {
        return m_data && offset != P_D3DVertexLayout::ABSENT ? m_data + offset : nullptr;
    }
    template <class T> T& at(unsigned vertex, unsigned offset) const {
        return *reinterpret_cast<T*>(m_data + std::size_t(vertex) * m_layout.size + offset);
    }

    P_D3DVertexLayout m_layout;
};
