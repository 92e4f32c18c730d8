#pragma once

#include "platform/max/Animatable.h"
#include "platform/max/Mesh.h"

#include <functional>

// What stands in a scene's nodes.
namespace max {

inline constexpr DWORD TRIOBJ_CLASS_ID = 9;

class Object : public ReferenceTarget {
public:
    // What becomes of the object once its modifiers have done their work.
    virtual Object* Eval(TimeValue) { return this; }
    virtual bool CanConvertToType(Class_ID type) { return type == ClassID(); }
    // The object itself when it is of that type; else one that the caller deletes.
    virtual Object* ConvertToType(TimeValue, Class_ID type) { return type == ClassID() ? this : nullptr; }
};

struct ObjectState {
    Object* obj = nullptr;
};

class TriObject : public Object {
public:
    Class_ID ClassID() override { return {TRIOBJ_CLASS_ID, 0}; }
    SClass_ID SuperClassID() override { return GEOMOBJECT_CLASS_ID; }
    void GetClassName(std::string& name) override { name = "Editable Mesh"; }

    Mesh mesh;
};

// Marks a place.
class HelperObject : public Object {
public:
    SClass_ID SuperClassID() override { return HELPER_CLASS_ID; }
    void GetClassName(std::string& name) override { name = "Dummy"; }
};

struct CameraState {
    DWORD cbStruct = sizeof(CameraState);
    float fov = 0; // radians
    float hither = 0, yon = 0;
};

class CameraObject : public Object {
public:
    explicit CameraObject(std::function<CameraState(TimeValue)> state) : m_state(std::move(state)) {}

    SClass_ID SuperClassID() override { return CAMERA_CLASS_ID; }
    void GetClassName(std::string& name) override { name = "Camera"; }
    virtual RefResult EvalCameraState(TimeValue t, Interval&, CameraState* state) {
        *state = m_state(t);
        return REF_SUCCEED;
    }

private:
    std::function<CameraState(TimeValue)> m_state;
};

enum LightType { OMNI_LGT, TSPOT_LIGHT, DIR_LIGHT, FSPOT_LIGHT };

struct LightState {
    int type = OMNI_LGT;
    Color color{1, 1, 1};
    float intens = 1;                   // below 0 the light takes light away
    float hotsize = 0, fallsize = 0;    // degrees
    float attenStart = 0, attenEnd = 0; // where it begins to fade, and where it ends
};

class LightObject : public Object {
public:
    explicit LightObject(std::function<LightState(TimeValue)> state) : m_state(std::move(state)) {}

    SClass_ID SuperClassID() override { return LIGHT_CLASS_ID; }
    void GetClassName(std::string& name) override { name = "Light"; }
    virtual RefResult EvalLightState(TimeValue t, Interval&, LightState* state) {
        *state = m_state(t);
        return REF_SUCCEED;
    }

private:
    std::function<LightState(TimeValue)> m_state;
};

// Changes the mesh below it.
class Modifier : public ReferenceTarget {
public:
    SClass_ID SuperClassID() override { return OSM_CLASS_ID; }
    virtual void ModifyObject(TimeValue, TriObject&) {}
};

// An object with modifiers over it, the last one on top. Holds both as references, the object as the first.
class IDerivedObject : public Object {
public:
    explicit IDerivedObject(Object* base) { ReplaceReference(0, base); }
    ~IDerivedObject() override;

    SClass_ID SuperClassID() override { return GEN_DERIVOB_CLASS_ID; }
    int NumRefs() override { return 1 + NumModifiers(); }
    RefTargetHandle GetReference(int i) override;
    void SetReference(int i, RefTargetHandle target) override;

    int NumModifiers() const { return int(m_modifiers.size()); }
    Modifier* GetModifier(int i) const { return m_modifiers[std::size_t(i)]; }
    void AddModifier(Modifier* modifier);
    Object* GetObjRef() const { return m_base; }

    Object* Eval(TimeValue t) override;

private:
    Object* m_base = nullptr;
    std::vector<Modifier*> m_modifiers;
    TriObject m_result;
};

} // namespace max
