#pragma once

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
