/*
 * Appends numbers as their raw bytes and texts behind a length byte, so a chain of << spells out
 * an old level field by field.
 */
#pragma once

#include <cstring>
#include <string>

// Writes what the old editor wrote.
struct Old : std::string {
    // The operand's type sets the width: 1u takes four bytes, 2.0 eight and char(1) one, so a
    // literal must match its field.
    template <class Number> Old& operator<<(Number number) {
        append(reinterpret_cast<const char*>(&number), sizeof number);
        return *this;
    }
    Old& operator<<(const char* text) {
        push_back(static_cast<char>(std::strlen(text)));
        append(text);
        return *this;
    }
    Old& operator<<(const std::string& bytes) {
        append(bytes);
        return *this;
    }
    Old& common(const char* name, const std::string& machine = {}) {
        for (const double part : {1, 2, 3, 1, 0, 0, 0, 1, 0, 0, 0, 1, -1, -1, -1, 1, 1, 1}) *this << part;
        *this << 0.5 << 1 << name << char(!machine.empty());
        if (!machine.empty()) *this << unsigned(machine.size()) << machine;
        return *this;
    }
    Old& sphere(unsigned kind, const char* database) { return *this << kind << database << 2.5; }
};
