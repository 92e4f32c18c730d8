#pragma once

#include "gi/scene/ID.h"
#include "gi/stream/BinStream.h"
#include "outside/maths/Vector3.h"

#include <ostream>
#include <vector>

// What the records of a scene have in common: lists, and the forms in which dumps print ids and points.
namespace GI {

inline void check(BinStream& stream) {
    if (!stream.good()) throw StreamError();
}
// For a value that no writer stores: it fails the stream as if the data had ended.
inline void require(BinStream& stream, bool condition) {
    if (!condition) stream.fail();
    check(stream);
}

// A list of records that are nothing but 32-bit numbers.
template <class T> void writeWordList(BinStream& stream, const std::vector<T>& list) {
    stream << std::uint32_t(list.size());
    stream.writeWords(list.data(), list.size());
}
template <class T> void readWordList(BinStream& stream, std::vector<T>& list) {
    list.resize(stream.readCount(sizeof(T)));
    stream.readWords(list.data(), list.size());
}

// Each record type names the size of its smallest record, so that a damaged count never makes a reader
// allocate much more than the stream holds.
template <class T> void writeList(BinStream& stream, const std::vector<T>& list) {
    stream << std::uint32_t(list.size());
    for (const T& record : list) record.write(stream);
}
template <class T> void readList(BinStream& stream, std::vector<T>& list) {
    list = std::vector<T>(stream.readCount(T::SmallestRecord));
    for (T& record : list) record.read(stream);
}

struct DumpedID {
    std::uint32_t id;
};
inline std::ostream& operator<<(std::ostream& out, DumpedID id) {
    return id.id == NoID ? out << "NULL" : out << id.id;
}

struct DumpedPoint {
    M_Vector3 point;
};
inline std::ostream& operator<<(std::ostream& out, const DumpedPoint& p) {
    return out << "( " << p.point.x << " , " << p.point.y << " , " << p.point.z << " ) ";
}

} // namespace GI
