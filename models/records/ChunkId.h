#pragma once

namespace QM2 {

// The chunks of model and skin files. Those marked stand at the top of a file, the others within them.
enum ChunkId : unsigned {
    NodeId = 0x10000,
    CameraId = 0x10001,           // top
    PointLightId = 0x10002,       // top
    DirectionalLightId = 0x10003, // top
    SpotLightId = 0x10004,        // top
    MeshId = 0x10005,             // top
    MeshVertexId = 0x10006,
    MeshTriangleId = 0x10007,
    LegacyPolygonId = 0x10008,
    MeshFaceMaterialId = 0x1000b,
    MeshMaterialNameId = 0x1000c,
    MeshTexCoordId = 0x1000e,
    MaterialListId = 0x1000f, // top
    QMMaterialId = 0x10010,
    TextureLayerId = 0x10011,
    KeyframeAnimationId = 0x10012, // top
    AnimationHeaderId = 0x10013,
    SkinId = 0x10014,                      // top of a skin file
    EnvironmentId = 0x10015,               // top
    HelperId = 0x10016,                    // top
    PointLightAnimationId = 0x10017,       // top
    DirectionalLightAnimationId = 0x10018, // top
    SpotLightAnimationId = 0x10019,        // top
    MeshInstanceId = 0x1001a
};

} // namespace QM2
