#pragma once

#include <cstddef>
#include <utility>

namespace direct3d {

// Everything that a device hands out is counted: it comes with one reference, which its receiver owns and
// gives back with Release. What is bound to a device stays alive through the device.
class Object {
public:
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    unsigned AddRef() { return ++m_references; }
    // Returns how many references are left; with none the object is gone.
    unsigned Release() {
        unsigned left = --m_references;
        if (left == 0) delete this;
        return left;
    }

protected:
    Object() = default;
    virtual ~Object() = default;

private:
    unsigned m_references = 1;
};

// Owns one reference.
template <class T> class Pointer {
public:
    Pointer() = default;
    explicit Pointer(T* object) : m_object(object) { // shares an object that somebody else owns too
        if (m_object) m_object->AddRef();
    }
    Pointer(const Pointer& other) : Pointer(other.m_object) {}
    Pointer(Pointer&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    ~Pointer() {
        if (m_object) m_object->Release();
    }
    Pointer& operator=(Pointer other) noexcept {
        std::swap(m_object, other.m_object);
        return *this;
    }

    // Takes over the reference that came with a new object.
    static Pointer adopt(T* object) {
        Pointer result;
        result.m_object = object;
        return result;
    }
    // For functions that leave a new object behind a T**.
    T** receive() {
        *this = Pointer();
        return &m_object;
    }
    T* detach() { return std::exchange(m_object, nullptr); }

    T* get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object != nullptr; }

private:
    T* m_object = nullptr;
};

} // namespace direct3d
