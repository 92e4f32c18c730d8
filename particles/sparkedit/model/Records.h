#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector3.h"
#include "particles/sparklib/SetFormat.h"
#include "platform/mfc/Archive.h"
#include "platform/mfc/MemFile.h"

#include <vector>

// How the records of documents are written and read; all older versions are. Some bear the tags of the game's
// sets, but they have other fields and count their versions alone: games that are out refuse newer sets.

inline constexpr PS_RecordType PSE_BaseRecord{"PSE_Base", 16, 1, 1};
inline constexpr PS_RecordType PSE_ElementRecord{"PSE_Element", 32, 1, 3};
inline constexpr PS_RecordType PSE_EmitterRecord{"PSE_Emitter", 33, 1, 5};
inline constexpr PS_RecordType PSE_ParticleRecord{"PSE_Particle", 48, 1, 8};
inline constexpr PS_RecordType PSE_SystemRecord{"PSE_System", 49, 1, 1};
inline constexpr PS_RecordType PSE_ParticleEmitterRecord{"PSE_ParticleEmitter", 64, 1, 2};
inline constexpr PS_RecordType PSE_NamedPartRecord{"PSE_NamedPart", 80, 1, 1};
inline constexpr PS_RecordType PSE_EmissionRecord{"PSE_Emission", 81, 1, 2};
inline constexpr PS_RecordType PSE_ConfigurationRecord{"PSE_Configuration", 96, 1, 8};

[[noreturn]] inline void PSE_refuse(const CArchive& archive) {
    AfxThrowArchiveException(CArchiveException::genericException, archive.GetFile()->GetFilePath());
}

// Reads how a record begins and answers its version.
inline int PSE_readRecordStart(CArchive& archive, const PS_RecordType& type) {
    int tag, version;
    archive >> tag >> version;
    if (tag != type.tag || version < 1 || version > type.version) PSE_refuse(archive);
    return version;
}

// What follows has at least `smallest` bytes for each.
inline int PSE_readCount(CArchive& archive, int smallest) {
    int count;
    archive >> count;
    if (count < 0 || std::uint64_t(count) * smallest > archive.GetBytesLeft()) PSE_refuse(archive);
    return count;
}

inline CArchive& operator<<(CArchive& archive, const PS_RecordType& type) {
    return archive << type.tag << type.version;
}
template <PS_Choice T> CArchive& operator<<(CArchive& archive, T choice) { return archive << int(choice); }
template <PS_Choice T> CArchive& operator>>(CArchive& archive, T& choice) {
    int number;
    archive >> number;
    choice = T(number);
    return archive;
}
inline CArchive& operator<<(CArchive& archive, const M_Vector3& v) { return archive << v.x << v.y << v.z; }
inline CArchive& operator>>(CArchive& archive, M_Vector3& v) { return archive >> v.x >> v.y >> v.z; }
inline CArchive& operator<<(CArchive& archive, const G_Color& c) {
    return archive << c.r << c.g << c.b << c.a;
}
inline CArchive& operator>>(CArchive& archive, G_Color& c) { return archive >> c.r >> c.g >> c.b >> c.a; }

// Writing and reading pass through one list of a record's fields:
//
//     exchangeFields(*this, version, PSE_storeInto(archive));
inline auto PSE_storeInto(CArchive& archive) {
    return [&archive](const auto&... fields) { (archive << ... << fields); };
}
inline auto PSE_loadFrom(CArchive& archive) {
    return [&archive](auto&... fields) { (archive >> ... >> fields); };
}

// The bytes of an object that stores itself.
template <class Object> std::vector<unsigned char> PSE_store(Object& object) {
    CMemFile file(4096);
    CArchive archive(&file, CArchive::store);
    object.store(archive);
    archive.Close();
    return {file.GetBuffer(), file.GetBuffer() + file.GetLength()};
}
