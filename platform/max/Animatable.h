#pragma once

#include "platform/max/Math.h"
#include "platform/max/Time.h"
#include "platform/services/PlainTypes.h"

#include <map>
#include <string>
#include <vector>

// What everything in a scene is: it has a class, and it refers to others and hears when they change.
namespace max {

struct Class_ID {
    DWORD a = 0, b = 0;

    constexpr bool operator==(const Class_ID&) const = default;
};
using SClass_ID = DWORD;

inline constexpr SClass_ID GEN_DERIVOB_CLASS_ID = 0x2, GEOMOBJECT_CLASS_ID = 0x10, CAMERA_CLASS_ID = 0x20,
                           LIGHT_CLASS_ID = 0x30, SHAPE_CLASS_ID = 0x40, HELPER_CLASS_ID = 0x50,
                           OSM_CLASS_ID = 0x810, SCENE_EXPORT_CLASS_ID = 0xA20, MATERIAL_CLASS_ID = 0xC00,
                           TEXMAP_CLASS_ID = 0xC10;

class Animatable {
public:
    Animatable() = default;
    Animatable(const Animatable&) = delete;
    Animatable& operator=(const Animatable&) = delete;
    virtual ~Animatable() = default;

    virtual Class_ID ClassID() { return {}; }
    virtual SClass_ID SuperClassID() = 0;
    virtual void GetClassName(std::string& name) { name.clear(); }
    virtual void* GetInterface(DWORD) { return nullptr; }
    virtual int NumSubs() { return 0; }
    virtual Animatable* SubAnim(int) { return nullptr; }
    virtual std::string SubAnimName(int) { return {}; }
    virtual void FreeCaches() {}
    virtual void DeleteThis() { delete this; }
};

using RefMessage = unsigned;
inline constexpr RefMessage REFMSG_CHANGE = 0x50, REFMSG_GET_PARAM_NAME = 0x60, REFMSG_GET_PARAM_DIM = 0x61;
enum RefResult { REF_FAIL, REF_SUCCEED, REF_STOP };
using PartID = std::uintptr_t; // carries an address in some messages

class ReferenceTarget;
using RefTargetHandle = ReferenceTarget*;
class ISave;
class ILoad;
enum IOResult { IO_OK, IO_END, IO_ERROR };

// Refers to others under numbers. Whoever is referred to no more deletes itself, as the objects of a scene
// belong to nobody else. Classes with references let go of them in their destructor, with DeleteAllRefs.
class ReferenceMaker : public Animatable {
public:
    virtual int NumRefs() { return 0; }
    virtual RefTargetHandle GetReference(int) { return nullptr; }
    virtual void SetReference(int, RefTargetHandle) {}
    virtual RefResult NotifyRefChanged(const Interval&, RefTargetHandle, PartID&, RefMessage) {
        return REF_SUCCEED;
    }
    virtual IOResult Save(ISave*) { return IO_OK; }
    virtual IOResult Load(ILoad*) { return IO_OK; }

    void ReplaceReference(int index, RefTargetHandle target);
    void DeleteAllRefs();
};

// Copies a set of objects so that what they share is shared by the copies too.
class RemapDir {
public:
    RefTargetHandle CloneRef(RefTargetHandle original); // null stays null

private:
    std::map<RefTargetHandle, RefTargetHandle> m_copies;
};

class ReferenceTarget : public ReferenceMaker {
public:
    virtual RefTargetHandle Clone(RemapDir&) { return nullptr; }
    void BaseClone(ReferenceTarget*, ReferenceTarget*, RemapDir&) {}

    RefResult NotifyDependents(const Interval& changed, PartID part, RefMessage message);

private:
    friend class ReferenceMaker;

    std::vector<ReferenceMaker*> m_dependents; // one entry for each reference
};

// What a plug-in says about one of its classes.
class ClassDesc {
public:
    virtual ~ClassDesc() = default;

    virtual int IsPublic() = 0;
    virtual void* Create(BOOL loading = FALSE) = 0; // null when there is no memory for it
    virtual const char* ClassName() = 0;
    virtual SClass_ID SuperClassID() = 0;
    virtual Class_ID ClassID() = 0;
    virtual const char* Category() = 0;
};

// The interface that a plug-in's LibVersion names.
inline constexpr DWORD VERSION_3DSMAX = 0x13EC0800;

// What a plug-in exports.
extern "C" {
using LibDescriptionFunction = const char*();
using LibNumberClassesFunction = int();
using LibClassDescFunction = ClassDesc*(int);
using LibVersionFunction = DWORD();
}

} // namespace max
