#pragma once

#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/Sprite.h"
#include "runtime/zoneaids/Owned.h"

#include <string>

// Draws a quad over the screen, or a part of it, with layers of textures and with shaders.
class X_QuadRenderer {
public:
    // The blending lays the first layer onto what was drawn before; the others add to it. An empty file name
    // stands for no shader.
    explicit X_QuadRenderer(
        P_MaterialDefinitions::BLENDING_MODE blending = P_MaterialDefinitions::BLENDING_OPAQUE,
        P_MaterialDefinitions::FILTER_MODE filter = P_MaterialDefinitions::FILTER_BILINEAR,
        int layerCount = 1, const std::string& vertexShaderFile = "",
        const std::string& pixelShaderFile = "");

    // In parts of the screen, 0 to 1.
    void setPosition(float x, float y);
    void setSize(float width, float height);
    void setColor(const G_FColor& color) { m_sprite->setColor(color); }
    void setUV(const M_Vector2& topLeft, const M_Vector2& bottomRight) {
        m_sprite->setUV(topLeft, bottomRight);
    }
    void setTexture(int layer, P_Map* map) { m_material->setTexture(layer, map); } // not owned

    // For the shaders. The first four of a vertex shader are the matrix to the screen, anew in each frame;
    // what else it finds where is told above P_Material::setVertexShader.
    void setVSHConstants(int first, const M_Vector4* values, int count);
    void setPSHConstants(int first, const M_Vector4* values, int count);

    void render(); // between beginScene and endScene of the driver

private:
    X_Owned<P_Material> m_material;
    X_Owned<P_Sprite> m_sprite;
    X_Owned<P_Camera> m_camera;
    X_Owned<P_Scene> m_scene;
};
