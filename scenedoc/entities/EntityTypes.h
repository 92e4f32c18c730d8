#pragma once

// The kinds of entity, by the number under which level files store them.
//
// What differs from kind to kind stands in a `switch` over all of them, without `default`: the compiler names
// each one that a new kind is missing from. It cannot see
//   - the class, beside the others in this folder, with its visitor in Visitors.h and its row in
//     EntityFactory.cpp;
//   - KV_isPlaceable and KV_isVirtualNode below, by which most kinds say what may stand below them;
//   - who draws it: KV_EntityRendererFactory in document/HostInterfaces.h, then kavro/rendering;
//   - how designers make it: kavro/commands/entities/CreateCommand.cpp;
//   - what they edit: its rows in kavro/properties/NodePropertyVisitor.cpp;
//   - what the game gets of it: zoneforge/export/PlacedObjects.cpp and the sections beside it.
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

// What the editor's tree shows beside an entity's name; kavro/panes/HierarchyPictures.cpp draws them.
enum KV_EntityPicture : int {
    KV_PICTURE_LEVEL,
    KV_PICTURE_ROOM,
    KV_PICTURE_PREFAB_CONTENT,
    KV_PICTURE_RADIOSITY_LIGHT,
    KV_PICTURE_POLYGON_GROUP,
    KV_PICTURE_PORTAL,
    KV_PICTURE_PREFAB,
    KV_PICTURE_DYNAMIC_MESH,
    KV_PICTURE_DYNAMIC_TRI_MESH,
    KV_PICTURE_FSM,
    KV_PICTURE_TRIGGER,
    KV_PICTURE_TRIGGER_MESH,
    KV_PICTURE_JUMPPOINT,
    KV_PICTURE_CHARACTER,
    KV_PICTURE_ITEM,
    KV_PICTURE_DYN_POINTLIGHT,
    KV_PICTURE_WAYPOINT,
    KV_PICTURE_MESH,
    KV_PICTURE_TRI_MESH,
    KV_PICTURE_AI_NODE,
    KV_PICTURE_UNUSED,
    KV_PICTURE_FLARE,
    KV_PICTURE_VOL_LIGHTING_BOX
};
constexpr int KV_EntityPictureCount = KV_PICTURE_VOL_LIGHTING_BOX + 1;

// What stands anywhere in a level: meshes, prefabs and markers. Most kinds take all of them as children.
constexpr bool KV_isPlaceable(int typeId) {
    return typeId == KV_TYPE_MESH || (typeId >= KV_TYPE_PREFAB && typeId <= KV_TYPE_DYN_POINTLIGHT) ||
           (typeId >= KV_TYPE_TRI_MESH && typeId <= KV_TYPE_FLARE);
}

// What stands for polygons of its parent mesh.
constexpr bool KV_isVirtualNode(int typeId) {
    return typeId >= KV_TYPE_POLYGON_GROUP && typeId <= KV_TYPE_PORTAL;
}
