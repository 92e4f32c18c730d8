#pragma once

#include "outside/enginecore/geometry/OutputPrimitive.h"
#include "outside/maths/Matrix4.h"
#include "outside/maths/Vector4.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

class P_Driver;
class P_Material;
class P_VirtualObject;

// How an object shows one of its primitives: with which material, which matrices on its textures and which
// constants for its shaders.
class P_PrimitiveInstance {
public:
    explicit P_PrimitiveInstance(P_VirtualObject* object) : m_object(object) {}
    ~P_PrimitiveInstance();

    void duplicate(const P_PrimitiveInstance& other); // all but the object

    P_VirtualObject* getObject() const { return m_object; }
    void setName(const char* name) { m_name = name; }
    const char* getName() const { return m_name.c_str(); }

    void setMaterial(P_Material* material) { m_material = material; } // not owned; null draws nothing
    P_Material* getMaterial() const { return m_material; }
    void setVisible(bool visible) { m_visible = visible; }
    bool isVisible() const { return m_visible; }
    // Its triangles are drawn after everything else of the same priority, the farthest first.
    void setSorting(bool sorting) { m_sorting = sorting; }
    bool isSorting() const { return m_sorting; }

    void setTextureMatrix(int texture, const M_Matrix4& matrix) { m_textureMatrices[texture] = matrix; }
    const M_Matrix4& getTextureMatrix(int texture) const { return m_textureMatrices[texture]; }

    // Constants are counted before they are set; new ones are zero.
    void setVertexShaderConstantCount(int count) { m_vertexConstants.resize(count); }
    int getVertexShaderConstantCount() const { return int(m_vertexConstants.size()); }
    void setVertexShaderConstants(int first, const M_Vector4* values, int count);
    M_Vector4* getVertexShaderConstants() { return m_vertexConstants.data(); }
    void setPixelShaderConstantCount(int count) { m_pixelConstants.resize(count); }
    int getPixelShaderConstantCount() const { return int(m_pixelConstants.size()); }
    void setPixelShaderConstants(int first, const M_Vector4* values, int count);
    M_Vector4* getPixelShaderConstants() { return m_pixelConstants.data(); }

    // Made by the running driver on first use.
    P_OutputPrimitive* getOutputPrimitive();
    static void freeDeviceParts(const P_Driver* driver); // before a driver goes

private:
    P_VirtualObject* m_object;
    P_Material* m_material = nullptr;
    std::string m_name;
    std::array<M_Matrix4, P_MaterialDefinitions::MAXIMUM_LAYERS> m_textureMatrices;
    std::vector<M_Vector4> m_vertexConstants, m_pixelConstants;
    std::unique_ptr<P_OutputPrimitive> m_output;
    P_Driver* m_driver = nullptr; // that made it
    bool m_visible = true, m_sorting = false;
};
