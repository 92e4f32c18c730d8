/*
 * Defines the exceptions of the QM2 models, one class for each kind of failure, so that callers
 * can catch them separately or together as R_Exception. Each constructor takes the details and
 * formats the message at once through setError().
 */
#pragma once

#include "bedrock/Exception.h"
#include "platform/services/DiskPath.h"

namespace QM2 {

// PARAMETERS is the constructor's list with its own parentheses, which keep its commas from
// splitting the macro's arguments. The values after it fill the placeholders of FORMAT in order,
// so their number and types must match; at least one is needed, or a stray comma is left in the
// call.
#define QM_EXCEPTION(NAME, FORMAT, PARAMETERS, ...)                                                          \
    class QM_Exception_##NAME : public R_Exception {                                                         \
    public:                                                                                                  \
        explicit QM_Exception_##NAME PARAMETERS { setError(FORMAT, __VA_ARGS__); }                           \
    };
// File names pass through platform::shownName() before they are printed. The string it returns is
// a temporary, which lives until setError() has finished with it.
QM_EXCEPTION(NoAnimation, "QM2: File \"%s\" did not have a valid keyframe animation chunk",
             (const char* fileName), platform::shownName(fileName).c_str())
QM_EXCEPTION(InvalidAnimationChunk, "QM2: File \"%s\" had more than one or other than animation chunks",
             (const char* fileName), platform::shownName(fileName).c_str())
QM_EXCEPTION(AnimationTargetNotFound,
             "QM2: Animation target not found and callback not set %s: Target name \"%s\"",
             (const char* nesting, const char* target), nesting, target)
QM_EXCEPTION(InvalidScriptParameter, "QM2: Invalid parameter in %s: %s",
             (const char* nesting, const char* text), nesting, text)
QM_EXCEPTION(BoneNotFound, "QM2: Bone \"%s\" not found from object \"%s\"",
             (const char* bone, const char* object), bone, object)
QM_EXCEPTION(MaterialNotFound, "QM2: File \"%s\" didn't contain any materials", (const char* fileName),
             platform::shownName(fileName).c_str())
QM_EXCEPTION(DuplicateAnimationIndicesFound, "QM2: File \"%s\" defines animation index %i more than once.",
             (const char* fileName, int index), platform::shownName(fileName).c_str(), index)
QM_EXCEPTION(InvalidGeometry, "QM2: Invalid Geometry: %s", (const char* text), text)
QM_EXCEPTION(TextureNotFound, "QM2: Texture \"%s\" not found", (const char* name),
             platform::shownName(name).c_str())
QM_EXCEPTION(UnableToUseTextureModulate2XMaterial, "QM2: Unable to use texture * gouraud^2 for material '%s'",
             (const char* material), material)
QM_EXCEPTION(UnableToUseTextureEnvModulate2XMaterial,
             "QM2: Unable to use texture * (gouraud+env)^2 for material '%s'", (const char* material),
             material)
#undef QM_EXCEPTION

} // namespace QM2
