#pragma once

class CArchive;
class CObject;

// What a class of objects tells about itself while the program runs.
struct CRuntimeClass {
    static constexpr unsigned noSchema = 0xFFFF;

    const char* m_lpszClassName;
    CObject* (*m_pfnCreateObject)(); // null for classes that are not made by their class
    const CRuntimeClass* m_pBaseClass;
    unsigned m_wSchema = noSchema; // the version of the class's stored form

    // A new object that the caller owns, or null when the class cannot be made this way.
    CObject* CreateObject() const { return m_pfnCreateObject ? m_pfnCreateObject() : nullptr; }
    bool IsDerivedFrom(const CRuntimeClass* base) const;
};

// The root of documents, windows, exceptions and everything else that is asked for its class or stored in an
// archive.
class CObject {
public:
    static CRuntimeClass classCObject;
    static constexpr CRuntimeClass* GetThisClass() { return &classCObject; }

    virtual CRuntimeClass* GetRuntimeClass() const { return &classCObject; }
    virtual ~CObject() = default;
    virtual void Serialize(CArchive&) {}

    bool IsKindOf(const CRuntimeClass* wanted) const { return GetRuntimeClass()->IsDerivedFrom(wanted); }

    CObject(const CObject&) = delete;
    CObject& operator=(const CObject&) = delete;

protected:
    CObject() = default;
};

#define RUNTIME_CLASS(Class) (Class::GetThisClass())

// Each DECLARE_ stands in a class and its IMPLEMENT_ once in a source file. DYNAMIC: objects know their
// class. DYNCREATE: the class also makes objects, with its default constructor. SERIAL: and it has a stored
// form of the given version.
#define DECLARE_DYNAMIC(Class)                                                                               \
public:                                                                                                      \
    static CRuntimeClass class##Class;                                                                       \
    static constexpr CRuntimeClass* GetThisClass() { return &class##Class; }                                 \
    CRuntimeClass* GetRuntimeClass() const override { return &class##Class; }
#define DECLARE_DYNCREATE(Class) DECLARE_DYNAMIC(Class)

#define IMPLEMENT_DYNAMIC(Class, Base)                                                                       \
    constinit CRuntimeClass Class::class##Class = {#Class, nullptr, RUNTIME_CLASS(Base)};
#define IMPLEMENT_DYNCREATE(Class, Base) IMPLEMENT_SERIAL(Class, Base, CRuntimeClass::noSchema)
#define IMPLEMENT_SERIAL(Class, Base, schema)                                                                \
    constinit CRuntimeClass Class::class##Class = {#Class, []() -> CObject* { return new Class; },           \
                                                   RUNTIME_CLASS(Base), schema};
