#include "lighting/gridbake/Scene.h"

#include "render/dxshim/Device.h"
#include "render/dxshim/Texture.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/materials/RenderTexture.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>

namespace gridbake {

namespace {

constexpr int TextureSampler = 0, LightmapSampler = 1;

constexpr const char* VertexProgram = R"(vs_2_0
dcl_position v0
dcl_texcoord0 v1
dcl_texcoord1 v2
m4x4 oPos, v0, c0
mov oT0, v1
mov oT1, v2
)";
constexpr const char* LightmappedProgram = R"(ps_2_0
dcl t0.xy
dcl t1.xy
dcl_2d s0
dcl_2d s1
texld r0, t0, s0
texld r1, t1, s1
mul r0, r0, r1
mov oC0, r0
)";
constexpr const char* EvenlyLitProgram = R"(ps_2_0
dcl t0.xy
dcl_2d s0
texld r0, t0, s0
mul r0, r0, c0
mov oC0, r0
)";

D::VFormat vertexFormat() {
    D::VFormat format;
    format.setPositionCount(1);
    format.setUVCount(2);
    format.validate();
    return format;
}

} // namespace

void Scene::prepareScene(KV_Document& document) {
    m_vertexProgram.compileString(VertexProgram);
    m_lightmapped.compileString(LightmappedProgram);
    m_evenlyLit.compileString(EvenlyLitProgram);
    G_Image white(1, 1);
    white.getPixel(0, 0) = {255, 255, 255};
    m_white = D::createTexture(white, false, false);

    findRooms(document);
    buildLightmapAtlases(document);
    linkRooms();
}

void Scene::findRooms(KV_Document& document) {
    for (KV_LevelEntity* const entity : document.accessLevel()->getTopLevelChildren()) {
        auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
        if (!mesh) continue;
        rooms.push_back(std::make_unique<Room>(*mesh));
        rooms.back()->buildScene();
        if (mesh->selected()) selectedRooms.push_back(rooms.back().get());
    }
}

void Scene::buildLightmapAtlases(const KV_Document& document) {
    LightmapAtlases atlases(*document.getLightmaps());
    for (const auto& room : rooms)
        for (const SceneTriangle& triangle : room->triangles) atlases.add(triangle.lightmap);
    m_lightmaps = atlases.createTextures();
    for (const auto& room : rooms) makeBatches(*room, atlases);
}

// Triangles that are drawn alike come to stand beside each other.
void Scene::makeBatches(Room& room, const LightmapAtlases& atlases) const {
    std::vector<SceneTriangle> triangles = std::move(room.triangles);
    room.triangleCount = int(triangles.size());
    const auto key = [&](const SceneTriangle& triangle) {
        return std::tuple(triangle.material, atlases.find(triangle.lightmap).atlas);
    };
    // Materials in the order in which the room has them, not in that of their addresses.
    std::unordered_map<const KV_Material*, std::size_t> order;
    for (const SceneTriangle& triangle : triangles) order.emplace(triangle.material, order.size());
    std::stable_sort(triangles.begin(), triangles.end(), [&](const SceneTriangle& a, const SceneTriangle& b) {
        return std::tuple(order[a.material], atlases.find(a.lightmap).atlas) <
               std::tuple(order[b.material], atlases.find(b.lightmap).atlas);
    });

    static const D::VFormat format = vertexFormat();
    constexpr std::ptrdiff_t Most = D::VBuffer::maxVertexCount / 3;
    for (auto first = triangles.begin(), end = first; first != triangles.end(); first = end) {
        end = std::find_if(first, first + std::min(Most, triangles.end() - first),
                           [&](const SceneTriangle& triangle) { return key(triangle) != key(*first); });
        auto vertices = std::make_unique<D::VBuffer>(int(end - first) * 3, 0, format);
        vertices->lock();
        for (auto triangle = first; triangle != end; ++triangle)
            for (int i = 0; i < 3; ++i) {
                const int vertex = int(triangle - first) * 3 + i;
                vertices->setPosition(vertex, 0, triangle->corners[i]);
                vertices->setUV(vertex, 0, triangle->textureUVs[i]);
                vertices->setUV(vertex, 1,
                                atlases.mapUV(triangle->lightmapUVs[i], atlases.find(triangle->lightmap)));
            }
        vertices->unlock();
        room.batches.push_back(
            {first->material, m_lightmaps[atlases.find(first->lightmap).atlas].get(), std::move(vertices)});
    }
}

void Scene::linkRooms() const {
    std::unordered_map<const KV_Mesh*, Room*> byMesh;
    for (const auto& room : rooms) byMesh.emplace(&room->mesh, room.get());
    for (const auto& room : rooms)
        for (const KV_LevelEntity* const child : room->mesh.getChildren()) {
            const auto* const portal = dynamic_cast<const KV_LevelEntityPortal*>(child);
            const KV_Polygon* const exit = portal ? portal->getPortalPolygon() : nullptr;
            const auto other = byMesh.find(exit ? exit->getExitDestinationMesh() : nullptr);
            if (other == byMesh.end() || other->second == room.get()) continue;
            Room::Link& link = room->links.emplace_back();
            link.room = other->second;
            for (const KV_Edge& edge : exit->m_edges) link.outline.emplace_back(edge.getWorld(0));
        }
}

void Scene::setStates() const {
    D::Device& device = *D::Device::getInstance();
    // The picture is added up: the nearest texel of the level that fits says as much as a blend of eight.
    device.setSamplerState(TextureSampler, D3DSAMP_MIPFILTER, D3DTEXF_POINT);
    // Lightmaps are not filtered: a lamp may lie beside a dark wall there, and is many times as bright.
    for (const D3DSAMPLERSTATETYPE address : {D3DSAMP_ADDRESSU, D3DSAMP_ADDRESSV})
        device.setSamplerState(LightmapSampler, address, D3DTADDRESS_CLAMP);
}

void Scene::beginDrawing(const M_Matrix4& worldToClip) const {
    D::Device& device = *D::Device::getInstance();
    device.setRenderState(D3DRS_ZENABLE, TRUE);
    device.setVShader(&m_vertexProgram);
    device.setPShader(&m_lightmapped);
    M_Vector4 registers[4];
    D::setConstantMatrix(registers, worldToClip);
    device.setVShaderConstants(0, registers, 4);
}

void Scene::useEvenLight(const M_Vector3& light) const {
    D::Device& device = *D::Device::getInstance();
    device.setPShader(&m_evenlyLit);
    const M_Vector4 constant(light, 1);
    device.setPShaderConstants(0, &constant, 1);
}

void Scene::draw(const Room& room) const {
    D::Device& device = *D::Device::getInstance();
    for (const Room::Batch& batch : room.batches) {
        const KV_Texture* const picture = batch.material->getTexture();
        device.setTexture(TextureSampler,
                          picture ? picture->getRenderTexture()->getTexture() : m_white.get());
        D::check(device.getD3DDevice()->SetTexture(LightmapSampler, batch.lightmaps), "SetTexture failed");
        device.setRenderState(D3DRS_CULLMODE, batch.material->isDoubleSided() ? D3DCULL_NONE : D3DCULL_CCW);
        device.setVBuffer(batch.vertices.get());
        device.drawPrimitive(D3DPT_TRIANGLELIST, 0, batch.vertices->getSize() / 3);
    }
}

} // namespace gridbake
