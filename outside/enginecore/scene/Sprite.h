#pragma once

#include "outside/enginecore/scene/BitmapInterface.h"
#include "outside/enginecore/scene/VirtualObject.h"

// A picture on the screen: a quad that the camera carries right in front of it.
class P_Sprite : public P_VirtualObject, public P_BitmapInterface {
public:
    P_Sprite(P_Material* material, float x, float y, int referencePoint);

    const char* getObjectType() const override { return "P_Sprite"; }

    void setMaterial(P_Material* material);
    P_Material* getMaterial() const { return getPrimitiveInstance(0)->getMaterial(); }

    bool isInsideViewVolume(P_Camera*) override { return true; }

protected:
    bool executeVisible() override; // by now the camera stands where it will
};
