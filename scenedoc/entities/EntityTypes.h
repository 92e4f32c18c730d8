#pragma once

// The kinds of entity, by the number under which level files store them.
enum KV_EntityTypeId : int {
    KV_TYPE_MESH = 100,
    KV_TYPE_LEVEL = 103,
    KV_TYPE_PREFAB = 104,
    KV_TYPE_FSM = 105,
    KV_TYPE_TRIGGER = 106,
    KV_TYPE_WAYPOINT = 107,
    KV_TYPE_JUMPPOINT = 108,
    KV_TYPE_ITEM = 109,
    KV_TYPE_ENEMY = 110,
    KV_TYPE_DYN_POINTLIGHT = 111,
    KV_TYPE_POLYGON_GROUP = 112,
    KV_TYPE_RADIOSITY_LIGHT = 113,
    KV_TYPE_PORTAL = 114,
    KV_TYPE_PREFAB_CONTENT = 115,
    KV_TYPE_PLAYER = 116,
    KV_TYPE_TRI_MESH = 117,
    KV_TYPE_AI_NODE = 118,
    KV_TYPE_FLARE = 119,
    KV_TYPE_VOL_LIGHTING_BOX = 120
};

// What stands anywhere in a level: meshes, prefabs and markers. Most kinds take all of them as children.
constexpr bool KV_isPlaceable(int typeId) {
    return typeId == KV_TYPE_MESH || (typeId >= KV_TYPE_PREFAB && typeId <= KV_TYPE_DYN_POINTLIGHT) ||
           (typeId >= KV_TYPE_TRI_MESH && typeId <= KV_TYPE_FLARE);
}

// What stands for polygons of its parent mesh.
constexpr bool KV_isVirtualNode(int typeId) {
    return typeId >= KV_TYPE_POLYGON_GROUP && typeId <= KV_TYPE_PORTAL;
}
