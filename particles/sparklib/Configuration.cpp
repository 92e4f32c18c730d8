/*
 * Reads a particle set and lists the materials that its pictures are drawn with. load() takes the
 * fields in file order and calls registerMaterials() last, since that walks through the loaded
 * emissions.
 */
#include "particles/sparklib/Configuration.h"

#include "particles/sparklib/Exceptions.h"
#include "particles/sparklib/RecordReading.h"
#include "platform/mfc/MessageBox.h"

void PS_Configuration::load(R_MemoryFile& file) {
    const int version = PS_readRecordStart(file, PS_ConfigurationRecord);
    file >> maxParticles;
    if (maxParticles > PS_MaximumParticles)
        R_throw<PS_FileFormatException>(PS_ConfigurationRecord, file.getFilename());
    file >> reservedFloat1 >> reservedUnsigned1 >> reservedFloat2 >> reservedUnsigned2;
    PS_readInt(file, localSpace);
    file >> renderMode;
    system.load(file);
    // Older files have no such fields; the defaults then leave both limits off.
    if (version >= 7) file >> useKillBox >> useKillRadius >> killRadius >> killBoxMin >> killBoxMax;
    registerMaterials();
}

// The engine's material is one for all pictures of a texture.
static void setAlphaReference(P_Material& material, int reference) {
    // 0 asks for nothing and leaves the material as it is. Otherwise the last value wins: 8 and
    // then 16 shows the message and leaves 16.
    if (!reference) return;
    if (material.getAlphaReference() && material.getAlphaReference() != reference)
        AfxMessageBox("Inconsistent alpha reference", MB_ICONEXCLAMATION);
    material.setAlphaReference((unsigned char)reference);
}

void PS_Configuration::registerMaterials() {
    std::map<std::pair<const PS_MaterialEntry*, const P_Material*>, int> indices;
    for (PS_Emission& emission : system.emissions) {
        for (PS_Particle::ImageSet& set : emission.particle.imageSets) {
            for (const PS_ParticleMaterialManager::Entry& entry : set.entries) {
                PS_CombinedTexture& texture = *entry->texture;
                P_Material& material = emission.particle.flags & PS_Lit ? texture.lit : texture.unlit;
                // The current size is the index that a new material will get, so the push_back
                // below must follow for each new key. The key includes the material, because the
                // same picture may be used both lit and unlit.
                const auto [found, isNew] =
                    indices.try_emplace({entry.get(), &material}, int(materials.size()));
                set.materialIndices.push_back(found->second);
                if (!isNew) continue;
                setAlphaReference(material, emission.particle.alphaReference);
                materials.push_back(
                    {entry->u, entry->v, entry->width, entry->height, &material, int(entry->blendMode)});
            }
        }
    }
}
