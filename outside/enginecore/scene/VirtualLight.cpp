/*
 * Routes lights to the scene's submitLight and holds the per-object limit.
 */
#include "outside/enginecore/scene/VirtualLight.h"

#include "outside/enginecore/scene/Scene.h"

int P_VirtualLight::sm_maximumLightsPerObject = 8;

void P_VirtualLight::submit(P_Scene* scene) { scene->submitLight(this); }
