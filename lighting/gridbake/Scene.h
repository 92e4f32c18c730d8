#pragma once

#include "lighting/gridbake/LightmapAtlases.h"
#include "lighting/gridbake/Room.h"
#include "outside/maths/Matrix4.h"
#include "render/dxshim/Shader.h"

#include <memory>
#include <unordered_map>
#include <vector>

class KV_Document;
class KV_Texture;

namespace gridbake {

constexpr float NearestSeen = 0.1f; // straight ahead

// What is seen from a place, 90 degrees high. The rows of `axes` are what is right, up and ahead there.
M_Matrix4 worldToClip(const M_Vector3& eye, const M_Matrix3& axes, float aspect = 1);

// A level's rooms as the device draws them: in the light that their lightmaps hold.
class Scene {
public:
    // The document must outlive it.
    void prepareScene(KV_Document& document);
    void setStates() const; // which a reset of the device undoes

    void beginDrawing(const M_Matrix4& worldToClip) const;
    void useEvenLight(const M_Vector3& light) const; // for what follows, instead of the lightmaps
    void draw(const Room& room) const;

    std::vector<std::unique_ptr<Room>> rooms;
    std::vector<Room*> selectedRooms; // those to be lit

private:
    void findRooms(KV_Document& document);
    void buildLightmapAtlases(const KV_Document& document);
    void makeBatches(Room& room, const LightmapAtlases& atlases);
    void linkRooms() const;

    D::VShader m_vertexProgram;
    D::PShader m_lightmapped, m_evenlyLit;
    std::vector<direct3d::Pointer<IDirect3DTexture9>> m_lightmaps;
    std::unordered_map<const KV_Texture*, direct3d::Pointer<IDirect3DTexture9>> m_textures;
};

} // namespace gridbake
