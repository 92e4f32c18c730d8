#pragma once

#include "platform/windows/Resource.h"

// Texts and pages of the plug-in. Whatever is called from outside and uses them says first:
//
//     AFX_MANAGE_STATE(&qmMaterialModule);
extern const AFX_MODULE_STATE qmMaterialModule;

enum StringId : unsigned {
    MaterialClassString = 1,
    LibraryString = 2,
    CategoryString = 3,
    BasicParametersString = 4,
    TexturesString = 5,
    AdditiveString = 7,
    MultiplicativeString = 8,
    NoLightingString = 9,
    ColorString = 10,
    GouraudString = 12,
    NoMapString = 13,
    TextureClassString = 14,
    TextureDescriptorString = 15,
    SelectBitmapString = 16,
    TextureBasicString = 17,
    AnimationString = 18,
    FileNotFoundString = 19,
    ErrorCaptionString = 20,
    InvalidFileString = 21,
    PhongString = 22,
    EnvironmentString = 23,
    Uvw2String = 24,
    CopyString = 25,
    ModelingString = 26,
    Uvw1String = 27,
};

enum PageId : unsigned {
    MaterialBasicPage = 130,
    MaterialTexturesPage = 134,
    TextureBasicPage = 137,
    TextureAnimationPage = 138,
    MaterialModelingPage = 142,
};

// Stays readable until eight further texts have been asked for. Empty when there is none.
const char* GetString(int id);
