#pragma once

#include <compare>
#include <concepts>
#include <cstdarg>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>

// Text of 8-bit characters, kept byte for byte. Letter case folds for ASCII only, whatever the locale.
//
// Positions and lengths are ints, as callers count them; a position outside the text is taken as the nearest
// end, so that cutting a short text never fails. Texts of up to 15 characters, as most names are, live inside
// the object: copying them allocates nothing.
class CString {
    // Everything else that holds characters: standard strings over any allocator and views.
    template <class T> static constexpr bool isText =
        std::convertible_to<const T&, std::string_view> && !std::convertible_to<const T&, const char*>;

public:
    CString() = default;
    CString(const char* text) : m_text(text ? text : "") {} // null stands for the empty text
    CString(const char* text, int length) : m_text(text, length > 0 ? length : 0) {}
    explicit CString(char c, int repeat = 1) : m_text(repeat > 0 ? repeat : 0, c) {}
    template <class T>
    requires isText<T> CString(const T& text) : m_text(std::string_view(text)) {}

    operator const char*() const { return m_text.c_str(); }
    operator std::string_view() const { return m_text; }
    const char* GetString() const { return m_text.c_str(); }

    int GetLength() const { return static_cast<int>(m_text.size()); }
    bool IsEmpty() const { return m_text.empty(); }
    void Empty() { m_text.clear(); }

    char GetAt(int position) const { return m_text[position]; }
    void SetAt(int position, char c) { m_text[position] = c; }
    char operator[](std::integral auto position) const { return m_text[position]; }

    // The characters for writing, room for at least `length` of them; ReleaseBuffer ends it and takes the
    // text up to its first zero, or as many characters as it is told.
    char* GetBuffer(int length = 0);
    void ReleaseBuffer(int length = -1);

    CString& operator+=(const CString& text) { return m_text += text.m_text, *this; }
    CString& operator+=(const char* text) { return m_text += text ? text : "", *this; }
    CString& operator+=(char c) { return m_text += c, *this; }

    void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void AppendFormat(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void FormatV(const char* format, va_list arguments);

    CString Left(int count) const;
    CString Right(int count) const;
    CString Mid(int first, int count) const;
    CString Mid(int first) const { return Mid(first, GetLength()); }
    CString SpanIncluding(const char* characters) const; // the start of the text that consists of these
    CString SpanExcluding(const char* characters) const; // the start of the text up to the first of these

    // The next piece between any of the delimiters, empty pieces left out. `position` starts at 0, moves on
    // with each call, and is -1 when nothing was left.
    CString Tokenize(const char* delimiters, int& position) const;

    // -1 when there is none.
    int Find(char c, int from = 0) const;
    int Find(const char* text, int from = 0) const;
    int ReverseFind(char c) const;
    int FindOneOf(const char* characters) const;

    // Compare bytes as unsigned values; below 0, 0 or above 0.
    int Compare(const char* other) const { return m_text.compare(other ? other : ""); }
    int CompareNoCase(const char* other) const;

    int Replace(char old, char with);               // how many were replaced
    int Replace(const char* old, const char* with); // the same; an empty `old` replaces nothing
    int Remove(char c);                             // how many were removed
    int Insert(int position, char c);               // the new length
    int Insert(int position, const char* text);     // the new length
    int Delete(int position, int count = 1);        // the new length

    // White space, one character, or any of several.
    CString& Trim() { return TrimLeft().TrimRight(); }
    CString& Trim(char c) { return TrimLeft(c).TrimRight(c); }
    CString& Trim(const char* characters) { return TrimLeft(characters).TrimRight(characters); }
    CString& TrimLeft() { return TrimLeft(whiteSpace); }
    CString& TrimLeft(char c);
    CString& TrimLeft(const char* characters);
    CString& TrimRight() { return TrimRight(whiteSpace); }
    CString& TrimRight(char c);
    CString& TrimRight(const char* characters);

    CString& MakeLower();
    CString& MakeUpper();
    CString& MakeReverse();

    friend bool operator==(const CString& a, const CString& b) { return a.m_text == b.m_text; }
    friend bool operator==(const CString& a, const char* b) { return a.Compare(b) == 0; }
    friend std::strong_ordering operator<=>(const CString& a, const CString& b) {
        return a.m_text <=> b.m_text;
    }
    friend std::strong_ordering operator<=>(const CString& a, const char* b) { return a.Compare(b) <=> 0; }
    template <class T>
    requires isText<T>
    friend bool operator==(const CString& a, const T& b) { return a.m_text == std::string_view(b); }

    friend CString operator+(CString a, const CString& b) { return std::move(a += b); }
    friend CString operator+(CString a, const char* b) { return std::move(a += b); }
    friend CString operator+(CString a, char b) { return std::move(a += b); }
    friend CString operator+(const char* a, const CString& b) { return CString(a) += b; }
    friend CString operator+(char a, const CString& b) { return CString(a) += b; }

private:
    static constexpr const char* whiteSpace = " \t\n\v\f\r";

    std::string m_text;
};

template <> struct std::hash<CString> {
    std::size_t operator()(const CString& text) const noexcept { return std::hash<std::string_view>()(text); }
};
