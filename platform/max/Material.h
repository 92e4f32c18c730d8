/*
 * Declares the common base of materials and texture maps, and the interfaces that both are used
 * through. MtlBase keeps the name and its saving, while ISubMap adds slots for texture maps; Mtl
 * and Texmap each join the two. MultiMtl holds a list of materials as its references and picks one
 * of them when it shades. Many virtual functions have a default that means "nothing here", so a
 * simple class overrides just what it supports.
 */
#pragma once

#include "platform/max/Animatable.h"
#include "platform/max/Bitmap.h"
#include "platform/max/Shading.h"

namespace max {

class Texmap;
class IMtlParams;
class ParamDlg;

// Separate bits, so that Requirements can return several of them combined with |.
inline constexpr DWORD MTLREQ_2SIDE = 1, MTLREQ_WIRE = 2, MTLREQ_TRANSP = 8, MTLREQ_PHONG = 0x400;

class MtlBase : public ReferenceTarget {
public:
    const std::string& GetName() const { return m_name; }
    void SetName(std::string name) { m_name = std::move(name); }
    virtual std::string GetFullName(); // "Skin (QM Material)"

    virtual DWORD Requirements(int /*subMaterial*/) { return 0; }
    virtual void Update(TimeValue, Interval&) {}
    virtual void Reset() {}
    // By default a material does not change over time, so one evaluation holds for all times.
    virtual Interval Validity(TimeValue) { return FOREVER; }
    virtual ParamDlg* CreateParamDlg(HWND /*editor*/, IMtlParams*) { return nullptr; }

    IOResult Save(ISave* file) override;
    IOResult Load(ILoad* file) override;

protected:
    // For derived classes that clone themselves: it copies the name alone, and references are left
    // to the caller.
    void copyBase(const MtlBase& other) { m_name = other.m_name; }

private:
    std::string m_name;
};

// Does not derive from ReferenceTarget, so Mtl and Texmap can inherit it beside MtlBase without
// getting that base twice.
class ISubMap {
public:
    virtual ~ISubMap() = default;
    virtual int NumSubTexmaps() { return 0; }
    virtual Texmap* GetSubTexmap(int) { return nullptr; }
    virtual void SetSubTexmap(int, Texmap*) {}
    virtual bool SubTexmapOn(int) { return true; }
    virtual std::string GetSubTexmapSlotName(int) { return {}; }
};

class Mtl : public MtlBase, public ISubMap {
public:
    SClass_ID SuperClassID() override { return MATERIAL_CLASS_ID; }

    // A material without parts reports none and returns null for any index.
    virtual int NumSubMtls() { return 0; }
    virtual Mtl* GetSubMtl(int) { return nullptr; }

    // The default arguments belong to this declaration. The overrides in MultiMtl have none, so a
    // call through a MultiMtl must pass both values, while one through Mtl may omit them.
    virtual Color GetAmbient(int /*subMaterial*/ = 0, bool /*backFace*/ = false) = 0;
    virtual Color GetDiffuse(int = 0, bool = false) = 0;
    virtual Color GetSpecular(int = 0, bool = false) = 0;
    virtual float GetShininess(int = 0, bool = false) = 0;
    virtual float GetShinStr(int = 0, bool = false) = 0;
    virtual float GetXParency(int = 0, bool = false) = 0;
    virtual float GetSelfIllum(int = 0, bool = false) { return 0; }
    virtual void SetAmbient(Color, TimeValue) = 0;
    virtual void SetDiffuse(Color, TimeValue) = 0;
    virtual void SetSpecular(Color, TimeValue) = 0;
    virtual void SetShininess(float, TimeValue) = 0;
    virtual void Shade(ShadeContext& context) = 0;
};

// One material for each group of a mesh's faces.
class MultiMtl : public Mtl {
public:
    // The references are let go here, while the overrides below and m_materials still exist; in a
    // base destructor, virtual calls would no longer reach them.
    ~MultiMtl() override { DeleteAllRefs(); }

    void AddSubMtl(Mtl* material); // null leaves a gap

    Class_ID ClassID() override { return {0x200, 0}; }
    // Reference i is sub-material i, so both counts are the same and gaps count too.
    int NumRefs() override { return NumSubMtls(); }
    RefTargetHandle GetReference(int i) override { return GetSubMtl(i); }
    // Only stores the pointer, in a slot that must already exist. The target has to be a Mtl or
    // null, as the cast does not check.
    void SetReference(int i, RefTargetHandle target) override {
        m_materials[std::size_t(i)] = static_cast<Mtl*>(target);
    }
    int NumSubMtls() override { return int(m_materials.size()); }
    // The index must be below NumSubMtls(); the result is null for a gap.
    Mtl* GetSubMtl(int i) override { return m_materials[std::size_t(i)]; }

    // The group has no surface of its own: the getters give black or zero whatever sub-material is
    // asked for, and the setters drop their value. Ask the material from GetSubMtl instead.
    Color GetAmbient(int, bool) override { return {}; }
    Color GetDiffuse(int, bool) override { return {}; }
    Color GetSpecular(int, bool) override { return {}; }
    float GetShininess(int, bool) override { return 0; }
    float GetShinStr(int, bool) override { return 0; }
    float GetXParency(int, bool) override { return 0; }
    void SetAmbient(Color, TimeValue) override {}
    void SetDiffuse(Color, TimeValue) override {}
    void SetSpecular(Color, TimeValue) override {}
    void SetShininess(float, TimeValue) override {}
    void Shade(ShadeContext& context) override;

private:
    // May contain null, so check each entry before use.
    std::vector<Mtl*> m_materials;
};

class Texmap : public MtlBase, public ISubMap {
public:
    SClass_ID SuperClassID() override { return TEXMAP_CLASS_ID; }

    virtual AColor EvalColor(ShadeContext& context) = 0;
    virtual float EvalMono(ShadeContext& context) = 0;
    virtual Point3 EvalNormalPerturb(ShadeContext& context) = 0;
    // Null unless a derived class has such a generator, so callers must check.
    virtual UVGen* GetTheUVGen() { return nullptr; }
    virtual TexHandle* GetActiveTexHandle(TimeValue, TexHandleMaker&) { return nullptr; }
};

class BitmapTex : public Texmap {
public:
    virtual void SetFilterType(int type) = 0;
    virtual void SetAlphaSource(int source) = 0;
    virtual void SetEndCondition(int condition) = 0;
    virtual void SetAlphaAsMono(bool on) = 0;
    virtual void SetAlphaAsRGB(bool on) = 0;
    virtual void SetPremultAlpha(bool on) = 0;
    virtual void SetMapName(const char* name) = 0;
    virtual void SetStartTime(TimeValue t) = 0;
    virtual void SetPlaybackRate(float rate) = 0;
    virtual int GetFilterType() = 0;
    virtual int GetAlphaSource() = 0;
    virtual int GetEndCondition() = 0;
    virtual bool GetAlphaAsMono() = 0;
    virtual bool GetAlphaAsRGB() = 0;
    virtual bool GetPremultAlpha() = 0;
    virtual const char* GetMapName() = 0;
    virtual TimeValue GetStartTime() = 0;
    virtual float GetPlaybackRate() = 0;
    virtual UVGen* GetUVGen() = 0;
    virtual TextureOutput* GetTexout() = 0;
    virtual void SetBitmap(Bitmap* bitmap) = 0;
    virtual Bitmap* GetBitmap(TimeValue t) = 0;
    virtual void ReloadBitmapAndUpdate() {}
};

} // namespace max
