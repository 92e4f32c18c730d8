/*
 * Draws one textured quad through a small scene of its own, which holds a camera and a sprite. The
 * constructor fixes the material, its layers and the shaders; afterwards callers change place,
 * size, textures and constants, and render draws the scene with what is set by then. Places and
 * sizes come in as parts of the screen and are turned into the units of P_Camera.
 */
#include "runtime/zoneaids/QuadRenderer.h"

#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/TriangleMesh.h"

#include <algorithm>

X_QuadRenderer::X_QuadRenderer(P_MaterialDefinitions::BLENDING_MODE blending,
                               P_MaterialDefinitions::FILTER_MODE filter, int layerCount,
                               const std::string& vertexShaderFile, const std::string& pixelShaderFile)
    : m_material(X_own<P_Material>()), m_camera(X_own<P_Camera>()), m_scene(X_own<P_Scene>()) {
    m_camera->addTo(m_scene.get());

    m_material->init(layerCount, layerCount);
    for (int i = 0; i < layerCount; ++i)
        m_material->addTextureLayer(i, i, i == 0 ? blending : P_Material::BLENDING_ADD, filter,
                                    P_Material::ADDRESS_CLAMP);
    m_material->enableFogging(false);
    m_material->disableLighting();
    m_material->setDepthBufferMode(P_Material::DEPTH_IGNORE);
    m_material->complete();

    // The sprite takes the completed material, and the vertex shader further down needs the vertex
    // format of the sprite's mesh, so this order must stay.
    m_sprite = X_own<P_Sprite>(m_material.get(), 0.0f, 0.0f, P_Sprite::TOP_LEFT);
    // Half a pixel to the left and up the texture's pixels fall onto those of the screen.
    const P_Driver& driver = *P_Driver::m_initializedDriver;
    m_sprite->enableUVAdjustment(false);
    // A later call of setPosition replaces this half pixel, so a caller who still wants it must
    // include it.
    setPosition(-0.5f / driver.getWidth(), -0.5f / driver.getHeight());
    setSize(1, 1);
    m_sprite->addTo(m_scene.get());

    if (!vertexShaderFile.empty())
        m_material->setVertexShaderFromFile(vertexShaderFile.c_str(),
                                            m_sprite->getTriangleMesh(0)->getVertexFormat());
    if (!pixelShaderFile.empty()) m_material->setPixelShaderFromFile(pixelShaderFile.c_str());
}

void X_QuadRenderer::setPosition(float x, float y) {
    m_sprite->setScreenPosition(x * P_Camera::SCREEN_WIDTH, y * P_Camera::SCREEN_HEIGHT);
}
void X_QuadRenderer::setSize(float width, float height) {
    m_sprite->setSize(width * P_Camera::SCREEN_WIDTH, height * P_Camera::SCREEN_HEIGHT);
}

// Constants behind those that are set now stay.
void X_QuadRenderer::setVSHConstants(int first, const M_Vector4* values, int count) {
    P_PrimitiveInstance& quad = *m_sprite->getPrimitiveInstance(0);
    // The count grows but does not shrink: two constants from 2 on make it 4, and one at 0 then
    // leaves it at max(4, 1) = 4.
    quad.setVertexShaderConstantCount(std::max(quad.getVertexShaderConstantCount(), first + count));
    quad.setVertexShaderConstants(first, values, count);
}
void X_QuadRenderer::setPSHConstants(int first, const M_Vector4* values, int count) {
    P_PrimitiveInstance& quad = *m_sprite->getPrimitiveInstance(0);
    quad.setPixelShaderConstantCount(std::max(quad.getPixelShaderConstantCount(), first + count));
    quad.setPixelShaderConstants(first, values, count);
}

void X_QuadRenderer::render() { m_scene->render(m_camera.get()); }
