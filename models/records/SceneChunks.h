#pragma once

#include "models/records/NodeChunk.h"

// Cameras, lights, helpers and the colours of the exported scene. Angles are radians, colours on the scale 0
// to 255; a light that takes light away has negative ones.

namespace QM2 {

struct CameraChunk {
    NodeChunk node;
    float fieldOfView = 0, nearClipping = 0, farClipping = 0;

    bool operator==(const CameraChunk&) const = default;
};

struct DirectionalLightChunk {
    NodeChunk node;
    G_FColor color{0, 0, 0, 255};
    float multiplier = 0;

    bool operator==(const DirectionalLightChunk&) const = default;
};

struct PointLightChunk {
    NodeChunk node;
    G_FColor color{0, 0, 0, 255};
    float multiplier = 0;
    float attenuationStart = 0, attenuationEnd = 0; // where the light begins to fade, and where it ends

    bool operator==(const PointLightChunk&) const = default;
};

struct SpotLightChunk {
    NodeChunk node;
    G_FColor color{0, 0, 0, 255};
    float multiplier = 0;
    float attenuationStart = 0, attenuationEnd = 0;
    float hotSpotAngle = 0, fallOffAngle = 0;

    bool operator==(const SpotLightChunk&) const = default;
};

struct HelperChunk {
    NodeChunk node;
    R_String text; // the kind of helper

    bool operator==(const HelperChunk&) const = default;
};

struct EnvironmentChunk {
    G_Color ambient{0, 0, 0, 255}, background{0, 0, 0, 255};

    bool operator==(const EnvironmentChunk&) const = default;
};

R_MemoryFile& operator<<(R_MemoryFile& file, const CameraChunk& camera);
R_MemoryFile& operator>>(R_MemoryFile& file, CameraChunk& camera);
R_MemoryFile& operator<<(R_MemoryFile& file, const DirectionalLightChunk& light);
R_MemoryFile& operator>>(R_MemoryFile& file, DirectionalLightChunk& light);
R_MemoryFile& operator<<(R_MemoryFile& file, const PointLightChunk& light);
R_MemoryFile& operator>>(R_MemoryFile& file, PointLightChunk& light);
R_MemoryFile& operator<<(R_MemoryFile& file, const SpotLightChunk& light);
R_MemoryFile& operator>>(R_MemoryFile& file, SpotLightChunk& light);
R_MemoryFile& operator<<(R_MemoryFile& file, const HelperChunk& helper);
R_MemoryFile& operator>>(R_MemoryFile& file, HelperChunk& helper);
R_MemoryFile& operator<<(R_MemoryFile& file, const EnvironmentChunk& environment);
R_MemoryFile& operator>>(R_MemoryFile& file, EnvironmentChunk& environment);

} // namespace QM2
