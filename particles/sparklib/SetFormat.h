#pragma once

#include "bedrock/MemoryFile.h"

#include <type_traits>

// What the editor that writes particle sets and the library that plays them both know. A set is one stream of
// typed values; each record in it begins with its tag and its version:
//
//     file << PS_ElementRecord << gravityFactor << ...

struct PS_RecordType {
    const char* name;
    int tag;
    int oldestVersion; // that is still read
    int version;       // that is written
};

inline constexpr PS_RecordType PS_ElementRecord{"PS_Element", 32, 3, 3};
inline constexpr PS_RecordType PS_EmitterRecord{"PS_Emitter", 33, 5, 5};
inline constexpr PS_RecordType PS_ParticleRecord{"PS_Particle", 48, 4, 8};
inline constexpr PS_RecordType PS_SystemRecord{"PS_System", 49, 1, 1};
inline constexpr PS_RecordType PS_ParticleEmitterRecord{"PS_ParticleEmitter", 64, 2, 2};
inline constexpr PS_RecordType PS_ConfigurationRecord{"PS_Configuration", 96, 5, 8};

inline R_MemoryFile& operator<<(R_MemoryFile& file, const PS_RecordType& type) {
    return file << type.tag << type.version;
}

// Choices stand there as ints.
template <class T>
concept PS_Choice = std::is_enum_v<T> && !std::is_convertible_v<T, int>;
template <PS_Choice T> R_MemoryFile& operator<<(R_MemoryFile& file, T choice) { return file << int(choice); }

// Of one system: drivers number the four corners of each with 16 bits.
inline constexpr unsigned PS_MaximumParticles = 16384;
inline constexpr int PS_MaximumBlurStages = 8;

// How the share of its speed that the air takes from a particle grows with that speed, and with its size.
enum class PS_Resistance : int { Constant = 0, Linear = 1, Squared = 2 };

enum class PS_Animation : int {
    Looping = 0,     // at the particle's frame rate
    OverLifetime = 1 // all frames once
};

enum class PS_BlendMode : int { Alpha = 0, Additive = 1, Multiplicative = 2, AlphaTest = 3 };
// Whether the pictures of such particles come with a second one each, whose brightness is their alpha.
constexpr bool PS_hasAlphaPictures(PS_BlendMode mode) {
    return mode == PS_BlendMode::Alpha || mode == PS_BlendMode::AlphaTest;
}

enum class PS_EmitterShape : int { Box = 0, Sphere = 1 }; // any other is a point

// "Random" ones are drawn for each particle, with an even chance.
enum PS_ParticleFlag : unsigned {
    PS_RandomRotationDirection = 0x01,
    PS_RandomMirrorU = 0x02, // left becomes right
    PS_RandomMirrorV = 0x04, // upside down
    PS_Lit = 0x08,
    PS_AlignToVelocity = 0x10, // stretched along its motion
    PS_Trail = 0x20,           // with the one before: drawn from its previous place
    PS_RandomReverse = 0x40,   // of the frames, when they loop
    PS_HalfIntensity = 0x8000  // of particles from before version 8
};
