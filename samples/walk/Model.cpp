/*
 * Loads a model either as one animated object or as a skeleton that wears a skin, and plays its
 * animations one after the other. The object that is animated and the meshes that are drawn can
 * therefore differ: pass moves the first and updates textures and visibility on the second. Both
 * are settled in the constructor, which also lists the animations worth playing.
 */
#include "Model.h"

#include "bedrock/File.h"
#include "bedrock/Script.h"
#include "models/qm2/Exceptions.h"
#include "models/qm2/VertexAnimation.h"

#include <algorithm>
#include <cmath>

using namespace QM2;

// The first block that the one before it can wear; 0 when there is none.
static int findSkin(R_Script& script) {
    // Block 0 is the model itself, so the search starts at 1, and 0 is free to mean none. Each
    // lock holds for one turn of the loop.
    for (unsigned i = 1; i < script.count(); ++i) {
        const R_ScriptLock block(script, i);
        if (!script.count("geometry")) continue;
        const R_ScriptLock geometry(script, "geometry", 0);
        if (script.getAssignment("skindata", 0)) return int(i);
    }
    return 0;
}

Model::Model(const std::string& file) {
    R_String folder;
    R_File::getPath(file.c_str(), folder);
    const R_FileDirectoryChange current(folder);
    if (platform::matchesWildcard("*.qm2", file)) {
        m_object.reset(m_meshes = new QM_ObjectAnimation(file.c_str(), file.c_str(), nullptr, true));
    } else {
        R_Script script(file.c_str());
        if (const int skin = findSkin(script)) {
            auto* const dressed = new QM_VertexAnimation(&script, 0, &script, skin);
            // The figure owns its skin, so the skin is kept as a plain pointer beside it.
            m_object.reset(dressed);
            dressed->updateBoneMatrices(); // the bones tell how wide it is
            m_meshes = dressed->getSkin();
        } else {
            m_object.reset(m_meshes = new QM_ObjectAnimation(&script, 0, nullptr, true));
        }
    }
    bool isSeen = false;
    // A box whose corners coincide holds nothing; one mesh with any extent is enough.
    for (unsigned i = 0; i < m_meshes->getTotalMeshes(); ++i)
        isSeen |= m_meshes->getMesh(i)->getBoundingBoxMin() != m_meshes->getMesh(i)->getBoundingBoxMax();
    if (!isSeen) R_throw<QM_Exception_InvalidGeometry>("none of its meshes has a surface");
    // The list holds animation numbers and m_played a place in it: if 1 has no length, 0 and 2 are
    // played in turn.
    for (int i = 0; i <= m_object->getMaximumAnimationIndex(); ++i)
        if (m_object->getAnimationLength(i) > 0) m_animations.push_back(i);
}

float Model::getWidth() const {
    float half = 0;
    for (unsigned i = 0; i < m_meshes->getTotalMeshes(); ++i) {
        P_VirtualObject& mesh = *m_meshes->getMesh(i);
        const M_Vector3 &low = mesh.getBoundingBoxMin(), &high = mesh.getBoundingBoxMax();
        // The three bits pick the corner: 5 takes low x, high y and low z. All eight are needed,
        // as a turned mesh may reach farthest with any of them.
        for (int corner = 0; corner < 8; ++corner) {
            const M_Vector3 place(corner & 1 ? low.x : high.x, corner & 2 ? low.y : high.y,
                                  corner & 4 ? low.z : high.z);
            half = std::max(half, std::abs((place * mesh.getObjectToWorldMatrix()).x));
        }
    }
    // Measured from x = 0 to both sides, so a model from -1 to 3 is 6 wide, not 4.
    return 2 * half;
}

void Model::pass(float seconds) {
    // The age runs on when the animation changes, so textures do not jump, and they move even
    // without any animation.
    m_age += seconds;
    QM_MaterialManager& materials = *m_meshes->getMaterialManager();
    for (int i = 0; i < materials.getTotalTextureAnimationSets(); ++i) materials.animateTexture(i, m_age);

    if (m_animations.empty()) return;
    m_time += seconds;
    if (m_time > m_object->getAnimationLength(m_animations[m_played])) {
        m_played = (m_played + 1) % m_animations.size();
        m_time = 0;
    }
    m_object->animateObject(m_animations[m_played], m_time, nullptr);
    m_meshes->updateVisibility(m_animations[m_played], m_time);
}
