#pragma once

// What bodies are to each other. Each belongs to some of these layers; PhysicalSimulation.cpp tells which
// layers collide, and questions name those that they care for.
struct X_CollisionLayers {
    // What the materials of rooms stop, as the game database says of each. Levels store that as
    // X_LevelCollision.
    static constexpr unsigned RoomGeneric = 1 << 0;
    static constexpr unsigned RoomPlayer = 1 << 1;
    static constexpr unsigned RoomEnemy = 1 << 2;
    static constexpr unsigned RoomProjectile = 1 << 3; // small or big ones
    static constexpr unsigned RoomCamera = 1 << 4;
    static constexpr unsigned RoomLineOfSight = 1 << 5;
    static constexpr unsigned RoomAllProjectiles = 1 << 6; // both
    // What those of dynamic objects stop.
    static constexpr unsigned ObjectGeneric = 1 << 7;
    static constexpr unsigned ObjectPlayer = 1 << 8;
    static constexpr unsigned ObjectEnemy = 1 << 9;
    static constexpr unsigned ObjectProjectile = 1 << 10;
    static constexpr unsigned ObjectCamera = 1 << 11;
    static constexpr unsigned ObjectLineOfSight = 1 << 12;
    static constexpr unsigned ObjectAllProjectiles = 1 << 13;

    static constexpr unsigned MovingObject = 1 << 14; // moved by forces and collisions
    static constexpr unsigned Object = 1 << 15;
    static constexpr unsigned Player = 1 << 16;
    static constexpr unsigned PlayerAmongCharacters =
        1 << 17; // one that does not pass through other characters
    static constexpr unsigned Enemy = 1 << 18;
    static constexpr unsigned EnemyAmongCharacters = 1 << 19;
    static constexpr unsigned CinematicCharacter = 1 << 20;
    static constexpr unsigned CharacterAmongObjects = 1 << 21;
    static constexpr unsigned CharacterBones = 1 << 22;
    static constexpr unsigned RagdollBone = 1 << 23;
    static constexpr unsigned Portal = 1 << 24;
    static constexpr unsigned Trigger = 1 << 25;
    static constexpr unsigned LevelItem = 1 << 26;
    static constexpr unsigned Camera = 1 << 27;
    static constexpr unsigned Nothing = 1 << 28; // for bodies that collide with nothing at present

    static constexpr unsigned AllCharacters = PlayerAmongCharacters | EnemyAmongCharacters;
};
