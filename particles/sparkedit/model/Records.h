#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector3.h"
#include "particles/sparklib/SetFormat.h"
#include "platform/mfc/Archive.h"
#include "platform/mfc/MemFile.h"

#include <vector>

// How the records of documents are written and read. They bear the tags and versions of their counterparts in
// the game's sets, but other fields; all older versions are read.

inline constexpr PS_RecordType PSE_BaseRecord{"PSE_Base", 16, 1, 1};
inline constexpr PS_RecordType PSE_NamedPartRecord{"PSE_NamedPart", 80, 1, 1};
inline constexpr PS_RecordType PSE_EmissionRecord{"PSE_Emission", 81, 1, 2};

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
