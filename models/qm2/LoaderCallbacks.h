#pragma once

#include "models/records/AnimationChunks.h"
#include "models/records/MaterialChunks.h"
#include "models/records/MeshChunk.h"
#include "models/records/SceneChunks.h"

// What a program does with the records of a model file, one interface for each kind. A record is there only
// during the call.

namespace QM2 {

class QM_HelperCallback {
public:
    virtual ~QM_HelperCallback() = default;
    virtual void operator()(const HelperChunk& helper) = 0;
};

class QM_EnvironmentCallback {
public:
    virtual ~QM_EnvironmentCallback() = default;
    virtual void operator()(const EnvironmentChunk& /*environment*/) {}
};

// Who overrides only some of these writes `using QM_LightCallback::operator();` beside them.
class QM_LightCallback {
public:
    virtual ~QM_LightCallback() = default;
    virtual void operator()(const SpotLightAnimationChunk& /*animation*/) {}
    virtual void operator()(const DirectionalLightAnimationChunk& /*animation*/) {}
    virtual void operator()(const PointLightAnimationChunk& /*animation*/) {}
    virtual void operator()(const SpotLightChunk& /*light*/) {}
    virtual void operator()(const DirectionalLightChunk& /*light*/) {}
    virtual void operator()(const PointLightChunk& /*light*/) {}
};

class QM_CameraCallback {
public:
    virtual ~QM_CameraCallback() = default;
    virtual void operator()(const M_Matrix4x3& transform, float nearClipping, float farClipping,
                            float fieldOfView) = 0;
};

// Gets the file at the start of a chunk that nobody else takes, and leaves it there.
class QM_UnknownChunkCallback {
public:
    virtual ~QM_UnknownChunkCallback() = default;
    virtual void operator()(R_MemoryFile& file) = 0;
};

class QM_MaterialListCallback {
public:
    virtual ~QM_MaterialListCallback() = default;
    virtual void operator()(const MaterialListChunk& materials) = 0;
};

class QM_MeshCallback {
public:
    virtual ~QM_MeshCallback() = default;
    virtual void operator()(const MeshChunk& mesh) = 0;
};

class QM_KeyframeAnimationCallback {
public:
    virtual ~QM_KeyframeAnimationCallback() = default;
    virtual void operator()(const KeyframeAnimationChunk& animation) = 0;
};

} // namespace QM2
