#pragma once

#include "runtime/bodysim/CollisionLayers.h"

#include <cstdint>

// What the exporter that writes the game's levels and the library that reads them both know. A file begins
// with the mark and its version; X_Level::Content::read shows what follows.
//
// A new field takes a new version, so that older files still load: raise Version, add a line here, write the
// field in zoneforge and in tests/LevelFile.h, and read it from that version on. What each one brought:
//
//     23  rooms: the light in their air
//     24  triggers: whether being seen sets them off
//     25  rooms: several grids of that light, behind their count
//     26, 27  no change to the file
//     28  mirrors, a section of their own at the end
//     29  dynamic meshes: their physical material; no number before the geometries of what collides
//     30  dynamic meshes: may share the primitives of an earlier one
//     31  geometries: a bit for all that is generic, which until then came with the player's
//     32  dynamic meshes: whether they are elevators
//     33  dynamic meshes: those that share primitives share the body too
//     34  dynamic meshes: may have primitives of their own and share the body alone; triggers: may share the
//         geometries of an earlier one
struct X_LevelFormat {
    static constexpr char Mark[] = {'L', 'D', 'B', '2'};
    static constexpr int OldestVersion = 22; // that is still read
    static constexpr int Version = 34;       // that is written
};

// The light at one place in the air of a room.
struct X_LevelLightCell {
    std::uint8_t ambient[3];
    std::uint8_t hue, saturation; // of the directional light
    std::uint8_t direction[3];    // 128 stands for 0
    float intensity;
};
static_assert(sizeof(X_LevelLightCell) == 12);

// What a geometry of a level stops, by the bits that its file has for that. They stay as they are, while the
// layers of the simulation may move.
struct X_LevelCollision {
    static constexpr unsigned RoomPlayer = 0x2;
    static constexpr unsigned RoomEnemy = 0x4;
    static constexpr unsigned RoomProjectile = 0x8;
    static constexpr unsigned RoomCamera = 0x10;
    static constexpr unsigned RoomLineOfSight = 0x20;
    static constexpr unsigned ObjectPlayer = 0x80;
    static constexpr unsigned ObjectEnemy = 0x100;
    static constexpr unsigned ObjectProjectile = 0x200;
    static constexpr unsigned ObjectCamera = 0x400;
    static constexpr unsigned ObjectLineOfSight = 0x800;
    static constexpr unsigned Trigger = 0x1000;
    static constexpr unsigned RoomAllProjectiles = 0x2000;
    static constexpr unsigned ObjectAllProjectiles = 0x4000;
    static constexpr unsigned RoomGeneric = 0x8000;
    static constexpr unsigned ObjectGeneric = 0x10000;

    static constexpr unsigned toLayers(unsigned stored) {
        using L = X_CollisionLayers;
        constexpr unsigned bits[][2] = {{RoomPlayer, L::RoomPlayer},
                                        {RoomEnemy, L::RoomEnemy},
                                        {RoomProjectile, L::RoomProjectile},
                                        {RoomCamera, L::RoomCamera},
                                        {RoomLineOfSight, L::RoomLineOfSight},
                                        {ObjectPlayer, L::ObjectPlayer},
                                        {ObjectEnemy, L::ObjectEnemy},
                                        {ObjectProjectile, L::ObjectProjectile},
                                        {ObjectCamera, L::ObjectCamera},
                                        {ObjectLineOfSight, L::ObjectLineOfSight},
                                        {Trigger, L::Trigger},
                                        {RoomAllProjectiles, L::RoomAllProjectiles},
                                        {ObjectAllProjectiles, L::ObjectAllProjectiles},
                                        {RoomGeneric, L::RoomGeneric},
                                        {ObjectGeneric, L::ObjectGeneric}};
        unsigned layers = 0;
        for (const auto& [bit, layer] : bits)
            if (stored & bit) layers |= layer;
        return layers;
    }
};
