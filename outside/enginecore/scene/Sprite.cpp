/*
 * Draws one textured quad at a place on the screen. setMaterial provides a mesh that suits the
 * material, and executeVisible moves it before the camera and refills it when something has
 * changed.
 */
#include "outside/enginecore/scene/Sprite.h"

#include "outside/enginecore/geometry/TriangleMesh.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Scene.h"

P_Sprite::P_Sprite(P_Material* material, float x, float y, int referencePoint)
    : P_VirtualObject(1), P_BitmapInterface(referencePoint) {
    setScreenPosition(x, y);
    setMaterial(material);
}

void P_Sprite::setMaterial(P_Material* material) {
    P_VertexFormat format;
    // The material's own format is widened by position, colour and one set of texture coordinates
    // if it has none; without a material these are added to the default format.
    if (material) format = material->getPipelineVertexFormat();
    format.setHasPosition();
    format.setHasDiffuseAndAlpha();
    if (!format.getTextureCoordinateCount()) format.setTextureCoordinateCount(1);

    getPrimitiveInstance(0)->setMaterial(material);
    if (getTriangleMesh(0) && getTriangleMesh(0)->getVertexFormat() == format) return;
    allocateQuads(*createTriangleMesh(0, material, format), 1);
    // A new mesh has no corners yet, so the next executeVisible has to fill it.
    setBitmapChanged();
}

bool P_Sprite::executeVisible() {
    setObjectToWorldMatrix(getScreenToWorldMatrix(*getScene()->getCamera()));
    if (takeChanged())
        setQuad(*getTriangleMesh(0), 0, getTopLeft(), getSize(), {getUV(0), getUV(1), getUV(2), getUV(3)});
    return true;
}
