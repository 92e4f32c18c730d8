#include "outside/enginecore/scene/VirtualLight.h"

#include "outside/enginecore/scene/Scene.h"

void P_VirtualLight::submit(P_Scene* scene) { scene->submitLight(this); }
