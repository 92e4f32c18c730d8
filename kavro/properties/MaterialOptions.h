#pragma once

#include "platform/mfc/String.h"

#include <vector>

// The rows of the sheet of materials. Commands behind its buttons ask for them.
namespace material_options {
enum : int {
    Name = 400,
    DiffuseName,
    DiffuseWidth,
    DiffuseHeight,
    AlphaCompare,
    Normal,
    Additive,
    RefreshDiffuse,
    LightName,
    LightWidth,
    LightHeight,
    RefreshLight,
    DetailName,
    DetailScale,
    RefreshDetail,
    DoubleSided,
    AdultContent,
    EdgeBlend,
    ReferenceValue,
    AlphaBlend,
    WithDetail,
    Reflection,
    Gloss,
    ReflectionName,
    GlossName,
    RefreshReflection,
    RefreshGloss,
    VisibleFrame,
    Framerate
};
}

// The row of the diffuse texture names all frames of an animation, with ";" between them.
std::vector<CString> KV_splitFileNames(const CString& names);
CString KV_joinFileNames(const std::vector<CString>& names);
