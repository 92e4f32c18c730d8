#pragma once

// What bodies are to each other. Each belongs to some of these layers; PhysicalSimulation.cpp tells which
// layers collide, and questions name those that they care for.
struct X_CollisionLayers {
    enum : unsigned {
        // What the materials of rooms stop. Files hold these.
        RoomGeneric = 1 << 0,
        RoomPlayer = 1 << 1,
        RoomEnemy = 1 << 2,
        // What those of dynamic objects stop.
        ObjectGeneric = 1 << 7,
        ObjectPlayer = 1 << 8,
        ObjectEnemy = 1 << 9,

        MovingObject = 1 << 14, // moved by forces and collisions
        Object = 1 << 15,
        Player = 1 << 16,
        PlayerAmongCharacters = 1 << 17, // one that does not pass through other characters
        Enemy = 1 << 18,
        EnemyAmongCharacters = 1 << 19,
        CinematicCharacter = 1 << 20,
        CharacterAmongObjects = 1 << 21,
        CharacterBones = 1 << 22,
        RagdollBone = 1 << 23,
        Portal = 1 << 24,
        Trigger = 1 << 25,
        LevelItem = 1 << 26,
        Camera = 1 << 27,
        Nothing = 1 << 28, // for bodies that collide with nothing at present

        AllCharacters = PlayerAmongCharacters | EnemyAmongCharacters
    };
};
