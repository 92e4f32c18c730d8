/*
 * Offers the plug-in's two classes to the modelling program, which asks for their number, fetches
 * a descriptor for each index and creates objects through it.
 */
#include "maxplugins/qmmaterial/Material.h"
#include "maxplugins/qmmaterial/Resources.h"
#include "maxplugins/qmmaterial/Texture.h"

#include <new>

// What the modelling program looks for in the library.

namespace {

class QMMaterialClassDesc : public max::ClassDesc {
    int IsPublic() override { return TRUE; }
    void* Create(BOOL loading) override {
        // The pointer leaves as void*, so it is first turned into the base class that the
        // descriptor's super class stands for; another base could lie at another address. Without
        // memory the result is null.
        return static_cast<max::Mtl*>(new (std::nothrow) QMMaterial(loading));
    }
    const char* ClassName() override { return GetString(MaterialClassString); }
    max::SClass_ID SuperClassID() override { return max::MATERIAL_CLASS_ID; }
    max::Class_ID ClassID() override { return QMMATERIAL_CLASS_ID; }
    const char* Category() override { return GetString(CategoryString); }
};

class QMTextureClassDesc : public max::ClassDesc {
    int IsPublic() override { return TRUE; }
    void* Create(BOOL) override { return static_cast<max::Texmap*>(new (std::nothrow) QMTexture); }
    const char* ClassName() override { return GetString(TextureDescriptorString); }
    max::SClass_ID SuperClassID() override { return max::TEXMAP_CLASS_ID; }
    max::Class_ID ClassID() override { return QMTEXTURE_CLASS_ID; }
    const char* Category() override { return GetString(CategoryString); }
};

} // namespace

extern "C" {

const char* LibDescription() {
    // Kept in a static string because the caller gets a bare pointer, and GetString reuses its own
    // texts.
    static const std::string text = std::string(GetString(LibraryString)) + " [" __DATE__ "]";
    return text.c_str();
}

// Must agree with the indices that LibClassDesc answers.
int LibNumberClasses() { return 2; }

max::ClassDesc* LibClassDesc(int i) {
    // Static, so the descriptors outlive the call that hands out their addresses.
    static QMMaterialClassDesc material;
    static QMTextureClassDesc texture;
    if (i == 0) return &material;
    return i == 1 ? &texture : nullptr;
}

DWORD LibVersion() { return max::VERSION_3DSMAX; }
}
