/*
 * Keeps each vertex attribute in an array of its own and sizes these arrays by the vertex format.
 * Attributes that the format lacks have empty arrays, so their setters must not be called. Texture
 * coordinates and shader vectors are flat float arrays whose stride comes from m_format, and the
 * typed setters widen their value to four components before writeVector stores what fits. Every
 * write marks the buffer as changed.
 */
#include "outside/enginecore/geometry/VertexBuffer.h"

#include "outside/enginecore/geometry/ColorBytes.h"

#include <algorithm>

void P_VertexBuffer::setTransformedPosition(unsigned vertex, const M_Vector4& position) {
    // This write also sets the changed mark for the plain assignment of 1 / w below it.
    write(m_positions[vertex], {position.x, position.y, position.z});
    m_reciprocalW[vertex] = position.w;
}

M_Vector4 P_VertexBuffer::getTransformedPosition(unsigned vertex) const {
    return {m_positions[vertex], m_reciprocalW[vertex]};
}

void P_VertexBuffer::setDiffuseRGBA(unsigned vertex, const G_FColor& color) {
    setDiffuse(vertex, P_toBytes(color));
}
// Fog is the alpha byte of the specular colour, so this replaces it as well; a separate fog value
// has to be set afterwards.
void P_VertexBuffer::setSpecularRGBA(unsigned vertex, const G_FColor& color) {
    setSpecular(vertex, P_toBytes(color));
}
void P_VertexBuffer::setDiffuseRGB(unsigned vertex, const G_FColor& color) {
    setDiffuse(vertex, P_withRGB(m_diffuse[vertex], color));
}
void P_VertexBuffer::setSpecularRGB(unsigned vertex, const G_FColor& color) {
    setSpecular(vertex, P_withRGB(m_specular[vertex], color));
}
// Touches only the alpha byte; a later setDiffuseRGBA or setDiffuse overwrites it.
void P_VertexBuffer::setAlpha(unsigned vertex, float alpha) { write(m_diffuse[vertex].a, P_toByte(alpha)); }
void P_VertexBuffer::setFog(unsigned vertex, float fog) { write(m_specular[vertex].a, P_toByte(fog)); }

G_FColor P_VertexBuffer::getDiffuseRGBA(unsigned vertex) const { return P_fromBytes(m_diffuse[vertex]); }
G_FColor P_VertexBuffer::getDiffuseRGB(unsigned vertex) const { return P_getRGB(m_diffuse[vertex]); }
G_FColor P_VertexBuffer::getSpecularRGBA(unsigned vertex) const { return P_fromBytes(m_specular[vertex]); }
G_FColor P_VertexBuffer::getSpecularRGB(unsigned vertex) const { return P_getRGB(m_specular[vertex]); }

// A vector of another size than the array's elements gives what fits; the rest becomes 0.
void P_VertexBuffer::writeVector(std::vector<float>& array, std::size_t element, int size,
                                 const M_Vector4& value) {
    // The element counts whole vectors, not floats: element 5 of size 2 fills floats 10 and 11.
    for (int i = 0; i < size; ++i) array[element * size + i] = value[i];
    setChanged(true);
}

void P_VertexBuffer::setTextureCoordinate(int set, unsigned vertex, const M_Vector2& uv) {
    setTextureCoordinate(set, vertex, M_Vector4(uv.x, uv.y, 0, 0));
}
void P_VertexBuffer::setTextureCoordinate(int set, unsigned vertex, const M_Vector3& uv) {
    setTextureCoordinate(set, vertex, M_Vector4(uv, 0));
}
void P_VertexBuffer::setTextureCoordinate(int set, unsigned vertex, const M_Vector4& uv) {
    writeVector(m_textureCoordinates[set], vertex, m_format.getTextureCoordinateDimension(set), uv);
}

M_Vector4 P_VertexBuffer::getTextureCoordinate(int set, unsigned vertex) const {
    const int size = m_format.getTextureCoordinateDimension(set);
    M_Vector4 uv;
    // Only the set's own components are filled in; the others stay as M_Vector4 was constructed.
    for (int i = 0; i < size; ++i) uv[i] = m_textureCoordinates[set][std::size_t(vertex) * size + i];
    return uv;
}

void P_VertexBuffer::setVSVector1(unsigned vertex, int vector, float value) {
    setVSVector4(vertex, vector, {value, 0, 0, 0});
}
void P_VertexBuffer::setVSVector2(unsigned vertex, int vector, const M_Vector2& value) {
    setVSVector4(vertex, vector, {value.x, value.y, 0, 0});
}
void P_VertexBuffer::setVSVector3(unsigned vertex, int vector, const M_Vector3& value) {
    setVSVector4(vertex, vector, {value, 0});
}
void P_VertexBuffer::setVSVector4(unsigned vertex, int vector, const M_Vector4& value) {
    // The vectors of one vertex lie side by side: with 3 for each vertex, vector 1 of vertex 2 is
    // element 7, which starts at float 28 if each has 4 floats.
    const std::size_t element = std::size_t(vertex) * m_format.getVSVectorCount() + vector;
    writeVector(m_vsVectors, element, m_format.getVSVectorType(), value);
}

// Shares the path of realloc, so elements that still fit are not reset.
void P_VertexBuffer::alloc(unsigned count, const P_VertexFormat& format) { realloc(count, format, 0); }

void P_VertexBuffer::realloc(unsigned count, const P_VertexFormat& format, unsigned) {
    // Resizing keeps the leading elements whatever the kept count says, and drops an array
    // entirely when the new format lacks the attribute.
    m_positions.resize(format.hasPosition() ? count : 0);
    m_reciprocalW.resize(format.isTransformed() ? count : 0);
    m_normals.resize(format.hasNormal() ? count : 0);
    m_diffuse.resize(format.hasDiffuseAndAlpha() ? count : 0);
    m_specular.resize(format.hasSpecularAndFog() ? count : 0);
    for (int i = 0; i < P_VertexFormat::MAXIMUM_BONES; ++i)
        m_influences[i].resize(i < format.getBoneCount() ? count : 0);
    // Elements of another size are no longer what they were.
    for (int set = 0; set < P_VertexFormat::MAXIMUM_TEXTURE_COORDINATES; ++set) {
        const int size = format.getTextureCoordinateDimension(set);
        // Works only while m_format still describes the old contents. Without the clear, a set
        // going from 2 to 3 dimensions would give vertex 0 the u of vertex 1 as its third
        // component.
        if (size != m_format.getTextureCoordinateDimension(set)) m_textureCoordinates[set].clear();
        m_textureCoordinates[set].resize(std::size_t(count) * size);
    }
    // Floats for each vertex: 2 vectors of 4 make 8, so 100 vertices take 800.
    const int floats = format.getVSVectorCount() * format.getVSVectorType();
    if (floats != m_format.getVSVectorCount() * m_format.getVSVectorType()) m_vsVectors.clear();
    m_vsVectors.resize(std::size_t(count) * floats);
}

// A count of 0 empties every array, and passing the current format avoids any change of stride.
void P_VertexBuffer::dealloc() { realloc(0, m_format, 0); }

void P_VertexBuffer::copy(const P_Buffer& buffer, unsigned) {
    // The other buffer must be a P_VertexBuffer, as the cast is unchecked. Its arrays are taken
    // whole with their sizes, but m_format is not set here.
    const P_VertexBuffer& other = static_cast<const P_VertexBuffer&>(buffer);
    m_positions = other.m_positions;
    m_reciprocalW = other.m_reciprocalW;
    m_normals = other.m_normals;
    m_diffuse = other.m_diffuse;
    m_specular = other.m_specular;
    // These members are plain arrays of vectors, which cannot be assigned as a whole, so each
    // vector is copied in turn.
    std::copy(std::begin(other.m_influences), std::end(other.m_influences), m_influences);
    std::copy(std::begin(other.m_textureCoordinates), std::end(other.m_textureCoordinates),
              m_textureCoordinates);
    m_vsVectors = other.m_vsVectors;
}
