/*
 * Turns the blocks of a model script into plain structs. Each reader hands the script a table that
 * ties a key to a variable and its default, and then works the raw values into what the loader
 * needs: full paths, flags and an interpolation mode. Errors leave as exceptions, so a returned
 * struct has passed the checks here.
 */
#include "models/qm2/ModelScript.h"

#include "bedrock/File.h"
#include "models/qm2/Exceptions.h"

#include <set>

namespace QM2 {

using Path = char[1024];

void checkObjectBlock(const R_Script& script) {
    // ~0u is the largest unsigned value, which leaves the number of animation blocks open, while
    // geometry is held to one.
    static constexpr R_Script::Blocks blocks[] = {{"geometry", 1, 1}, {"animation", 0, ~0u}, {nullptr, 0, 0}};
    script.blockCheck(blocks, false);
}

static Interpolation crossModeOf(const R_Script& script, const R_String& name) {
    if (name == "linear") return Interpolation::Linear;
    if (name == "normalized") return Interpolation::Normalized;
    if (name == "orthonormalized") return Interpolation::Orthonormalized;
    // No return follows, so R_throw must not come back.
    R_throw<QM_Exception_InvalidScriptParameter>(
        script.staticNesting(),
        "\"CrossMode\" can only take values \"linear\", \"normalized\" and \"orthonormalized\"!");
}

QM_GeometryKeys readGeometry(R_Script& script) {
    Path modelFile, skinFile, crossMode;
    int box, sphere;
    QM_GeometryKeys keys;
    const R_Script::Variables table[] = {
        {"exportdata", modelFile, nullptr, &R_Script::t_string, sizeof(Path)},
        {"skindata", skinFile, "", &R_Script::t_string, sizeof(Path)},
        {"crossmode", crossMode, "normalized", &R_Script::t_string, sizeof(Path)},
        {"distance", &keys.distance, "0.0", &R_Script::t_float},
        {"enableBoundingBox", &box, "1", &R_Script::t_int},
        {"boundingBoxMin", &keys.boxMin, "(-1,-1,-1)", &R_Script::t_float3},
        {"boundingBoxMax", &keys.boxMax, "(-1,-1,-1)", &R_Script::t_float3},
        {"enableBoundingSphere", &sphere, "1", &R_Script::t_int},
        {"boundingSphereRadius", &keys.radius, "-1", &R_Script::t_float},
        {nullptr, nullptr, nullptr, nullptr}};
    // The local variables have no values until this call fills them from the script or from the
    // defaults in the table.
    script.parse(table, "geometry", 0, true);

    keys.crossMode = crossModeOf(script, crossMode);
    keys.modelFile = R_File::getFullPathName(modelFile);
    if (*skinFile) keys.skinFile = R_File::getFullPathName(skinFile);
    // 0, which is also the default, means no limit.
    if (keys.distance == 0) keys.distance = FLT_MAX;
    const M_Vector3 automatic{-1, -1, -1};
    keys.hasBox = box == 1;
    keys.hasSphere = sphere == 1;
    // A box counts as given by hand as soon as one corner differs from the default: (-1,-1,-1) to
    // (1,2,1) is manual, while -1 in all six places leaves the bounds to the core.
    keys.manualBox = keys.hasBox && !(keys.boxMin == automatic && keys.boxMax == automatic);
    keys.manualSphere = keys.hasSphere && keys.radius != -1;
    return keys;
}

Vector<QM_AnimationKeys> readAnimations(R_Script& script) {
    // Sized in full beforehand, because the table in the loop points into the elements and parse()
    // writes through it.
    Vector<QM_AnimationKeys> animations(script.count("animation"));
    std::set<int> indices;
    for (unsigned i = 0; i < animations.size(); ++i) {
        Path fileName;
        const R_Script::Variables table[] = {
            {"index", &animations[i].index, nullptr, &R_Script::t_int},
            {"filename", fileName, nullptr, &R_Script::t_string, sizeof(Path)},
            {nullptr, nullptr, nullptr, nullptr}};
        script.parse(table, "animation", i, true);
        // insert() reports false for an index that is already in the set: with 0, 1, 1 the third
        // block throws. The object keeps its animations in a map by index, where two could not
        // stand side by side.
        if (!indices.insert(animations[i].index).second)
            R_throw<QM_Exception_DuplicateAnimationIndicesFound>(script.getScriptName(), animations[i].index);
        animations[i].fileName = R_File::getFullPathName(fileName);
    }
    return animations;
}

} // namespace QM2
