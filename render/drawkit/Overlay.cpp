/*
 * Puts the device into the state that the line and text renderers share, and leaves it so.
 */
#include "render/drawkit/Overlay.h"

#include "render/drawkit/Camera.h"

void R::prepareOverlay(D::Device& device) {
    device.setVShader(nullptr);
    device.setPShader(nullptr);
    device.setRenderState(D3DRS_LIGHTING, false);
    device.setRenderState(D3DRS_FOGENABLE, false);
    device.setRenderState(D3DRS_FILLMODE, D3DFILL_SOLID);
}

void R::setViewportTransforms(D::Device& device) {
    M_Matrix4 projection;
    // Top and bottom are swapped: y = 0 comes to 1, the upper edge, and y = 1 to -1.
    Camera::calculateOrthoProjection(&projection, {0, 1, 0}, {1, 0, 1});
    device.setLocalToWorldMatrix({});
    device.setWorldToViewMatrix({});
    device.setProjectionMatrix(projection);
}
