#pragma once

#include "models/records/MaterialChunks.h"
#include "outside/maths/Matrix4.h"

#include <utility>

class P_Material;

namespace QM2 {

class QM_MaterialCallback;

// Which of a material's layers shows what.
struct QM_MaterialLayout {
    enum TextureType { Diffuse, Reflection, Gloss, Specular, TextureTypeCount };
    static constexpr int None = -1;

    int textures[TextureTypeCount] = {None, None, None, None};
    int solidTexture = None, solidCoordinates = None; // plain, for a colour without a picture
    G_Color solidColor{255, 255, 255};                // of that: white where light brings the colour
    int coordinateLayers = 0;                         // that meshes must have
    Vector<std::pair<int, M_Matrix4>> textureMatrices;
};

// A texture layer without a picture counts as none.
const TextureLayerChunk* getTextureLayer(const QMMaterialChunk& record, QM_MaterialLayout::TextureType type);

// Gives a new material its layers, colours and states, but for the textures themselves. Throws when the
// device cannot draw them.
QM_MaterialLayout buildMaterial(P_Material& material, const QMMaterialChunk& record,
                                QM_MaterialCallback* callback);

} // namespace QM2
