/*
 * Writes a material to a scene as a row of chunks and reads it back. Save and Load must agree on
 * the order and type of the fields within a chunk, because nothing in the data names them. The
 * maps are not written here: they are references, and only the switches of their layers are
 * stored. The version chunk comes before the layers chunk, whose length depends on it.
 */
#include "maxplugins/qmmaterial/Material.h"
#include "platform/max/SceneStream.h"

using namespace max;

// These numbers are in stored scenes, so they must not change or be used again for other contents.
enum : WORD {
    BaseChunk = 0x4000,
    VersionChunk = 0x5000,
    SurfaceChunk = 0x5010,
    LightChunk = 0x5020,
    LayersChunk = 0x5030,
    ViewChunk = 0x5040,
};

IOResult QMMaterial::Save(ISave* file) {
    file->BeginChunk(BaseChunk);
    const IOResult result = MtlBase::Save(file);
    file->EndChunk();
    if (result != IO_OK) return result;

    int activeLayers = 0;
    // One bit for each layer that is on and has a map: Diffuse and Specular give 1 + 8 = 9.
    for (int i = 0; i < LayerCount; ++i) activeLayers |= isActive(Layer(i)) << i;
    writeChunk(*file, VersionChunk, 0x103);
    writeChunk(*file, ViewChunk, m_unshaded, m_wireFrame, m_viewTransparency, m_viewTransparencyValue);
    writeChunk(*file, SurfaceChunk, m_twoSided, m_fogging, m_invisibleGeometry, m_addDiffuseColor,
               m_vertexAlpha, m_vertexAlphaValue);
    writeChunk(*file, LightChunk, m_ambient, m_diffuse, m_specular, m_diffuseLighting, m_specularLighting,
               m_specularExponent);
    writeChunk(*file, LayersChunk, activeLayers, m_reflectionMode, m_diffuseBlend, m_reflectionBlend,
               m_alphaReferenceFloat, m_maskChannel, m_reflectionLit, m_alphaCompare, m_edgeBlend,
               m_alphaReference);
    return result;
}

// Older files hold less.
IOResult QMMaterial::loadLayers(ILoad& file, int version) {
    int activeLayers;
    IOResult result = file.Read(activeLayers);
    if (result != IO_OK) return result;
    for (int i = 0; i < LayerCount; ++i) {
        // The shift binds before the mask, so 9 turns on layers 0 and 3 and turns off the rest.
        this->*layerFlags[i] = activeLayers >> i & 1;
        changed();
    }
    result = readAll(file, m_reflectionMode, m_diffuseBlend, m_reflectionBlend, m_alphaReferenceFloat);
    // Fields that an older version lacks keep the values they had before loading, normally the
    // defaults. A version of 0x102 reads these two but not the three below.
    if (result == IO_OK && version >= 0x102) result = readAll(file, m_maskChannel, m_reflectionLit);
    if (result == IO_OK && version >= 0x103)
        result = readAll(file, m_alphaCompare, m_edgeBlend, m_alphaReference);
    return result;
}

IOResult QMMaterial::Load(ILoad* file) {
    // Stays 0 if no version chunk comes first, and then only the oldest fields are read.
    int version = 0;
    for (IOResult result; (result = file->OpenChunk()) != IO_END; file->CloseChunk()) {
        if (result != IO_OK) return result;
        // An unknown chunk matches no case and is passed over when the loop closes it.
        switch (file->CurChunkID()) {
        case BaseChunk:
            result = MtlBase::Load(file);
            break;
        case VersionChunk:
            result = file->Read(version);
            break;
        case ViewChunk:
            result = readAll(*file, m_unshaded, m_wireFrame, m_viewTransparency, m_viewTransparencyValue);
            break;
        case SurfaceChunk:
            result = readAll(*file, m_twoSided, m_fogging, m_invisibleGeometry, m_addDiffuseColor,
                             m_vertexAlpha, m_vertexAlphaValue);
            break;
        case LightChunk:
            result = readAll(*file, m_ambient, m_diffuse, m_specular, m_diffuseLighting, m_specularLighting,
                             m_specularExponent);
            break;
        case LayersChunk:
            result = loadLayers(*file, version);
            break;
        }
        if (result != IO_OK) return result;
    }
    return IO_OK;
}
