#pragma once

// The typed values of R_MemoryFile: `file << value` and `file >> value`. Included by MemoryFile.h.
//
// A value is taken by its exact type and never converted, since the type decides what stands in the file. So
// long, std::size_t and pointers do not compile, and an enumeration says with a cast what it is stored as.

#include "bedrock/MemoryFile.h"

#include <concepts>
#include <list>
#include <map>
#include <set>
#include <string>
#include <type_traits>
#include <utility>

#ifndef BEDROCK_PLAIN
#include "platform/mfc/String.h"
#endif

template <class T> inline constexpr int R_basicType = -1;
template <> inline constexpr int R_basicType<R_Long> = R_MemoryFile::TypeLong;
template <> inline constexpr int R_basicType<R_ULong> = R_MemoryFile::TypeUnsignedLong;
template <> inline constexpr int R_basicType<int> = R_MemoryFile::TypeInt;
template <> inline constexpr int R_basicType<unsigned> = R_MemoryFile::TypeUnsignedInt;
template <> inline constexpr int R_basicType<short> = R_MemoryFile::TypeShort;
template <> inline constexpr int R_basicType<unsigned short> = R_MemoryFile::TypeUnsignedShort;
template <> inline constexpr int R_basicType<char> = R_MemoryFile::TypeChar;
template <> inline constexpr int R_basicType<signed char> = R_MemoryFile::TypeSignedChar;
template <> inline constexpr int R_basicType<unsigned char> = R_MemoryFile::TypeUnsignedChar;
template <> inline constexpr int R_basicType<float> = R_MemoryFile::TypeFloat;
template <> inline constexpr int R_basicType<double> = R_MemoryFile::TypeDouble;
template <> inline constexpr int R_basicType<bool> = R_MemoryFile::TypeBool;
template <> inline constexpr int R_basicType<M_Vector2Template<float>> = R_MemoryFile::TypeVector2;
template <> inline constexpr int R_basicType<M_Vector3Template<float>> = R_MemoryFile::TypeVector3;
template <> inline constexpr int R_basicType<M_Vector4Template<float>> = R_MemoryFile::TypeVector4;
template <> inline constexpr int R_basicType<M_Matrix2Template<float>> = R_MemoryFile::TypeMatrix2;
template <> inline constexpr int R_basicType<M_Matrix3Template<float>> = R_MemoryFile::TypeMatrix3;
template <> inline constexpr int R_basicType<M_Matrix4x3Template<float>> = R_MemoryFile::TypeMatrix4x3;
template <> inline constexpr int R_basicType<M_Matrix4Template<float>> = R_MemoryFile::TypeMatrix4;
template <> inline constexpr int R_basicType<M_Float16> = R_MemoryFile::TypeFloat16;

template <class T>
requires(R_basicType<T> >= 0) R_MemoryFile& operator<<(R_MemoryFile& file, const T& value) {
    if constexpr (std::same_as<T, int> || std::same_as<T, unsigned>)
        file.writeInteger(value);
    else
        file.writeTagged(R_MemoryFile::BasicType(R_basicType<T>), &value, sizeof(value));
    return file;
}

template <class T>
requires(R_basicType<T> >= 0) R_MemoryFile& operator>>(R_MemoryFile& file, T& value) {
    if constexpr (std::same_as<T, int> || std::same_as<T, unsigned>) {
        file.readInteger(value);
    } else if constexpr (std::same_as<T, bool>) {
        std::uint8_t byte; // files hold other values than 0 and 1 too
        file.readTagged(R_MemoryFile::TypeBool, &byte, 1);
        value = byte != 0;
    } else {
        file.readTagged(R_MemoryFile::BasicType(R_basicType<T>), &value, sizeof(value));
    }
    return file;
}

// Deleted rather than missing, so that no record with a converting constructor takes them in.
template <class T>
concept R_NeverStreamed = R_basicType<T> < 0 && (std::is_arithmetic_v<T> || std::is_null_pointer_v<T> ||
                                                 std::is_pointer_v<std::decay_t<T>>);
template <R_NeverStreamed T> R_MemoryFile& operator<<(R_MemoryFile&, const T&) = delete;
template <R_NeverStreamed T> R_MemoryFile& operator>>(R_MemoryFile&, T&) = delete;

// Texts: the length as an int, then the characters.
template <class Traits, class Allocator>
R_MemoryFile& operator<<(R_MemoryFile& file, const std::basic_string<char, Traits, Allocator>& text) {
    file.writeText(text.data(), text.size());
    return file;
}

template <class Traits, class Allocator>
R_MemoryFile& operator>>(R_MemoryFile& file, std::basic_string<char, Traits, Allocator>& text) {
    text.resize(file.readTextLength());
    file.read(text.data(), text.size());
    return file;
}

#ifndef BEDROCK_PLAIN
inline R_MemoryFile& operator<<(R_MemoryFile& file, const CString& text) {
    file.writeText(text.GetString(), text.GetLength());
    return file;
}

inline R_MemoryFile& operator>>(R_MemoryFile& file, CString& text) {
    const unsigned length = file.readTextLength();
    file.read(text.GetBuffer(length), length);
    text.ReleaseBuffer(length);
    return file;
}
#endif

template <class Number> unsigned R_MemoryFile::readCount(unsigned smallestRecord) {
    Number count;
    *this >> count;
    if (count < 0 || std::uint64_t(count) * smallestRecord > getRemaining()) throwDataError();
    return static_cast<unsigned>(count);
}

// Collections: the tag of their kind, the count, the elements. Reading replaces what they held.
template <class First, class Second>
R_MemoryFile& operator<<(R_MemoryFile& file, const std::pair<First, Second>& pair) {
    file.writeTag(R_MemoryFile::TypePair);
    return file << pair.first << pair.second;
}

template <class First, class Second>
R_MemoryFile& operator>>(R_MemoryFile& file, std::pair<First, Second>& pair) {
    file.readTag(R_MemoryFile::TypePair);
    return file >> pair.first >> pair.second;
}

template <class T> inline constexpr int R_collectionType = -1;
template <class T, class Allocator> inline constexpr int R_collectionType<std::vector<T, Allocator>> =
    R_MemoryFile::TypeList;
template <class T, class Allocator> inline constexpr int R_collectionType<std::list<T, Allocator>> =
    R_MemoryFile::TypeList;
template <class T, class Less, class Allocator>
inline constexpr int R_collectionType<std::set<T, Less, Allocator>> = R_MemoryFile::TypeSet;

template <class Collection>
requires(R_collectionType<Collection> >= 0) R_MemoryFile& operator<<(R_MemoryFile& file,
                                                                     const Collection& elements) {
    file.writeTag(R_MemoryFile::BasicType(R_collectionType<Collection>));
    file.writeCount(elements.size());
    for (const typename Collection::value_type& element : elements) file << element;
    return file;
}

template <class Collection>
requires(R_collectionType<Collection> >= 0) R_MemoryFile& operator>>(R_MemoryFile& file,
                                                                     Collection& elements) {
    file.readTag(R_MemoryFile::BasicType(R_collectionType<Collection>));
    const std::size_t count = file.readCount();
    elements.clear();
    // Never more memory than there is file left: a damaged count must not take gigabytes.
    if constexpr (requires { elements.reserve(count); })
        elements.reserve(std::min(count, file.getRemaining() / sizeof(typename Collection::value_type)));
    for (std::size_t i = 0; i < count; ++i) {
        typename Collection::value_type element{};
        file >> element;
        elements.insert(elements.end(), std::move(element));
    }
    return file;
}

// The entries of a map are a key and a value each, without the tag of a pair.
template <class Key, class Value, class Less, class Allocator>
R_MemoryFile& operator<<(R_MemoryFile& file, const std::map<Key, Value, Less, Allocator>& entries) {
    file.writeTag(R_MemoryFile::TypeMap);
    file.writeCount(entries.size());
    for (const auto& [key, value] : entries) file << key << value;
    return file;
}
template <class Key, class Value, class Less, class Allocator>
R_MemoryFile& operator>>(R_MemoryFile& file, std::map<Key, Value, Less, Allocator>& entries) {
    file.readTag(R_MemoryFile::TypeMap);
    const int count = file.readCount();
    entries.clear();
    for (int i = 0; i < count; ++i) {
        Key key{};
        file >> key;
        file >> entries.emplace_hint(entries.end(), std::move(key), Value{})->second;
    }
    return file;
}
