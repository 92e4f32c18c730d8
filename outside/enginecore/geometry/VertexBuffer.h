#pragma once

#include "outside/enginecore/geometry/Buffer.h"
#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector2.h"
#include "outside/maths/Vector3.h"
#include "outside/maths/Vector4.h"

#include <bit>
#include <vector>

// The vertices of a mesh, an array for each thing that they carry.
//
// Setters do not check: the format must have what is set, and the vertex must exist. Colours go in and come
// out with channels of 0 to 1, but for two that stored data relies on: getAlpha and getFog answer 0 to 255.
class P_VertexBuffer : public P_Buffer {
public:
    void setPosition(unsigned vertex, const M_Vector3& position) { write(m_positions[vertex], position); }
    const M_Vector3& getPosition(unsigned vertex) const { return m_positions[vertex]; }
    void setNormal(unsigned vertex, const M_Vector3& normal) { write(m_normals[vertex], normal); }
    const M_Vector3& getNormal(unsigned vertex) const { return m_normals[vertex]; }
    // On the screen: x and y in pixels, depth, and 1 / w.
    void setTransformedPosition(unsigned vertex, const M_Vector4& position);
    M_Vector4 getTransformedPosition(unsigned vertex) const;

    // As bytes, the cheapest way.
    void setDiffuse(unsigned vertex, const G_Color& color) { write(m_diffuse[vertex], color); }
    const G_Color& getDiffuse(unsigned vertex) const { return m_diffuse[vertex]; }
    void setSpecular(unsigned vertex, const G_Color& color) { write(m_specular[vertex], color); }
    const G_Color& getSpecular(unsigned vertex) const { return m_specular[vertex]; }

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
    float getAlpha(unsigned vertex) const { return m_diffuse[vertex].a; }
    float getFog(unsigned vertex) const { return m_specular[vertex].a; }

    void setTextureCoordinate(int set, unsigned vertex, const M_Vector2& uv);
    void setTextureCoordinate(int set, unsigned vertex, const M_Vector3& uv);
    void setTextureCoordinate(int set, unsigned vertex, const M_Vector4& uv);
    // What the set does not have is 0.
    M_Vector4 getTextureCoordinate(int set, unsigned vertex) const;

    // A weight shares its word with the index of its matrix, 0 to 255, and loses its last 8 bits to it.
    void setWeight(unsigned vertex, int influence, float weight) {
        std::uint32_t& word = m_influences[influence][vertex];
        write(word, (std::bit_cast<std::uint32_t>(weight) & ~0xFFu) | (word & 0xFF));
    }
    float getWeight(unsigned vertex, int influence) const {
        return std::bit_cast<float>(m_influences[influence][vertex]);
    }
    void setMatrixIndex(unsigned vertex, int influence, int matrix) {
        std::uint32_t& word = m_influences[influence][vertex];
        write(word, (word & ~0xFFu) | std::uint8_t(matrix));
    }
    int getMatrixIndex(unsigned vertex, int influence) const {
        return m_influences[influence][vertex] & 0xFF;
    }

    // One of the vectors for vertex shaders, in the size that the format gives them.
    void setVSVector1(unsigned vertex, int vector, float value);
    void setVSVector2(unsigned vertex, int vector, const M_Vector2& value);
    void setVSVector3(unsigned vertex, int vector, const M_Vector3& value);
    void setVSVector4(unsigned vertex, int vector, const M_Vector4& value);

    // --- whole arrays, one element for each vertex; empty when the format lacks them
    const M_Vector3* getPositions() const { return m_positions.data(); }
    const M_Vector3* getNormals() const { return m_normals.data(); }
    const G_Color* getDiffuses() const { return m_diffuse.data(); }
    const G_Color* getSpeculars() const { return m_specular.data(); }
    const std::uint32_t* getInfluences(int influence) const { return m_influences[influence].data(); }
    // As many floats for each vertex as the set has dimensions, or the vectors have floats together.
    const float* getTextureCoordinates(int set) const { return m_textureCoordinates[set].data(); }
    const float* getVSVectors() const { return m_vsVectors.data(); }
    // For reading many at once from a file.
    M_Vector3* accessPositions() { return setChanged(true), m_positions.data(); }
    M_Vector3* accessNormals() { return setChanged(true), m_normals.data(); }
    float* accessTextureCoordinates(int set) { return setChanged(true), m_textureCoordinates[set].data(); }

protected:
    void alloc(unsigned count, const P_VertexFormat& format) override;
    void realloc(unsigned count, const P_VertexFormat& format, unsigned kept) override;
    void dealloc() override;
    void copy(const P_Buffer& other, unsigned count) override;

private:
    template <class T> void write(T& element, const T& value) {
        element = value;
        setChanged(true);
    }
    void writeVector(std::vector<float>& array, std::size_t element, int size, const M_Vector4& value);

    std::vector<M_Vector3> m_positions, m_normals;
    std::vector<float> m_reciprocalW; // of transformed positions
    std::vector<G_Color> m_diffuse, m_specular;
    std::vector<float> m_textureCoordinates[P_VertexFormat::MAXIMUM_TEXTURE_COORDINATES];
    std::vector<std::uint32_t> m_influences[P_VertexFormat::MAXIMUM_BONES];
    std::vector<float> m_vsVectors;
};
