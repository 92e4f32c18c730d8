#pragma once

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/geometry/Mesh.h"

// Exits and triggers are drawn without textures of their own.
inline bool KV_isTextured(const KV_Polygon* polygon) {
    return polygon && !polygon->isExitPolygon() && !polygon->getParent()->isTrigger();
}

// The textured polygon under the mouse, or null.
inline KV_Polygon* KV_getTexturedPolygon() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_Polygon* const polygon = document ? document->getActivePolygon() : nullptr;
    return KV_isTextured(polygon) ? polygon : nullptr;
}

// Where the mouse is on it, in the space of its mesh.
inline M_Vector3d KV_getPickedPoint(const KV_Polygon& polygon) {
    return polygon.getParent()->worldToObject(*MFC_KavroDoc::getActive()->getActiveVertex());
}
