#pragma once

#include "outside/mathgfx/Color.h"
#include "platform/max/Node.h"

#include <cmath>

// A light of the scene at one moment, as the engine counts it. One that takes light away has a negative
// colour.
struct LightValues {
    int type;
    G_FColor color;
    float brightness, attenuationStart, attenuationEnd;
    float hotSpotAngle, fallOffAngle; // radians

    LightValues(const max::INode& node, max::TimeValue t, float scale) {
        constexpr float radians = 0.017453292f;
        max::LightState state;
        max::Interval valid = max::FOREVER;
        static_cast<max::LightObject*>(node.EvalWorldState(t).obj)->EvalLightState(t, valid, &state);
        const float full = state.intens < 0 ? -255.0f : 255.0f;
        type = state.type;
        color = {state.color.r * full, state.color.g * full, state.color.b * full, 255};
        brightness = std::abs(state.intens);
        attenuationStart = state.attenStart * scale;
        attenuationEnd = state.attenEnd * scale;
        hotSpotAngle = state.hotsize * radians;
        fallOffAngle = state.fallsize * radians;
    }
};
