/*
 * Turns a level into vertex buffers and textures and draws it room by room. prepareScene builds
 * the rooms, packs their lightmaps into atlases, sorts the triangles into batches by material and
 * atlas, and links rooms that open into each other. To draw, beginDrawing sets the view and the
 * programs, useEvenLight may then replace the lightmaps with one colour, and draw issues a room's
 * batches. The batches hold plain pointers to textures that the scene owns, so they are of use
 * only as long as it lives.
 */
#include "lighting/gridbake/Scene.h"

#include "platform/direct3d/Utilities.h"
#include "render/dxshim/Device.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"

#include <algorithm>
#include <map>
#include <span>
#include <unordered_map>
#include <utility>

namespace gridbake {

namespace {

// These must agree with s0 and s1 in the pixel programs below.
constexpr int TextureSampler = 0, LightmapSampler = 1;

// The matrix takes the four registers c0 to c3, which beginDrawing fills.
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
// Here c0 is the light that useEvenLight sets. The second texture coordinates are left unread, so
// both programs work with the same vertices.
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

// Each triangle gets three vertices of its own, without an index buffer. Lightmap coordinates are
// turned into atlas coordinates here, so the atlases' layout must be final by now and is not
// needed for drawing.
std::unique_ptr<D::VBuffer> makeVertices(std::span<const SceneTriangle* const> triangles,
                                         const LightmapAtlases& atlases) {
    static const D::VFormat format = vertexFormat();
    auto vertices = std::make_unique<D::VBuffer>(int(triangles.size()) * 3, 0, format);
    int vertex = vertices->lock();
    for (const SceneTriangle* const triangle : triangles)
        for (int i = 0; i < 3; ++i, ++vertex) {
            vertices->setPosition(vertex, 0, triangle->corners[i]);
            vertices->setUV(vertex, 0, triangle->textureUVs[i]);
            vertices->setUV(vertex, 1,
                            atlases.mapUV(triangle->lightmapUVs[i], atlases.find(triangle->lightmap)));
        }
    vertices->unlock();
    return vertices;
}

using Texture = direct3d::Pointer<IDirect3DTexture9>;

Texture createTexture(const G_Image& image) {
    Texture texture;
    direct3d::Pointer<IDirect3DSurface9> surface;
    const RECT whole{0, 0, image.getWidth(), image.getHeight()};
    // Zero levels ask for the whole chain down to one texel. Only the first is filled from the
    // image, and the others are filtered from it. Managed textures outlive a reset of the device.
    D::check(D::Device::getInstance()->getD3DDevice()->CreateTexture(UINT(whole.right), UINT(whole.bottom), 0,
                                                                     0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED,
                                                                     texture.receive()),
             "Cannot create a texture");
    D::check(texture->GetSurfaceLevel(0, surface.receive()), "GetSurfaceLevel failed");
    D::check(D3DXLoadSurfaceFromMemory(surface.get(), nullptr, image.getPixels(), D3DFMT_A8R8G8B8,
                                       UINT(whole.right) * sizeof(G_Color), &whole, D3DX_FILTER_NONE),
             "Cannot fill a texture");
    D::check(D3DXFilterTexture(texture.get(), D3DX_FILTER_BOX), "Cannot fill a texture");
    return texture;
}

// Of any size, unlike the textures that the editor draws with.
Texture createTexture(const KV_Texture& picture) {
    Texture texture;
    // When there is no usable source, or it cannot be decoded, the picture's image is used
    // instead.
    if (picture.hasSource() && !picture.isPlaceholder() && // a damaged one may claim any size
        SUCCEEDED(D3DXCreateTextureFromFileInMemoryEx(
            D::Device::getInstance()->getD3DDevice(), picture.getSource(), UINT(picture.getSourceSize()),
            D3DX_DEFAULT, D3DX_DEFAULT, D3DX_DEFAULT, 0, D3DFMT_UNKNOWN, D3DPOOL_MANAGED, D3DX_DEFAULT,
            D3DX_DEFAULT, texture.receive())))
        return texture;
    return createTexture(G_Image(*picture.getImage(), true));
}

} // namespace

M_Matrix4 worldToClip(const M_Vector3& eye, const M_Matrix3& axes, float aspect) {
    // Nothing scales y, so at a distance of 1 the view reaches 1 up and 1 down, which makes 90
    // degrees. Depth is 100 / 99.9 = 1.001: a point 0.1 ahead gets a z of 0, and one 100 ahead
    // gets 100, which divided by its w of 100 is 1.
    constexpr float farthest = 100, depth = farthest / (farthest - NearestSeen);
    // The transpose is the inverse only while the axes are at right angles and of length 1.
    const M_Matrix3 rotation = M_Matrix3(axes).transpose();
    return M_Matrix4(M_Matrix4x3(rotation, -(eye * rotation))) *
           M_Matrix4({1 / aspect, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, depth, 1}, {0, 0, -depth * NearestSeen, 0});
}

void Scene::prepareScene(KV_Document& document) {
    m_vertexProgram.compileString(VertexProgram);
    m_lightmapped.compileString(LightmappedProgram);
    m_evenlyLit.compileString(EvenlyLitProgram);

    // The order matters: the atlases are made from the triangles that findRooms collects, and
    // linkRooms looks up rooms that must all exist by then.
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
    // All lightmaps of all rooms go in before the textures are made, and the textures before the
    // batches, which point to them.
    for (const auto& room : rooms)
        for (const SceneTriangle& triangle : room->triangles) atlases.add(triangle.lightmap);
    m_lightmaps = atlases.createTextures();
    // Materials without a picture are white.
    G_Image white(1, 1);
    white.getPixel(0, 0) = {255, 255, 255};
    // The entry for null also keeps makeBatches from reading a picture that is not there: it finds
    // this texture and creates none.
    m_textures.emplace(nullptr, createTexture(white));
    for (const auto& room : rooms) makeBatches(*room, atlases);
}

// Puts triangles together that are drawn alike.
void Scene::makeBatches(Room& room, const LightmapAtlases& atlases) {
    // The groups below point into this vector, which frees the triangles when the method ends. The
    // room's own list is empty from here on.
    const std::vector<SceneTriangle> triangles = std::move(room.triangles);
    room.triangleCount = int(triangles.size());
    // Materials are numbered as the room has them: their addresses differ from run to run.
    std::unordered_map<const KV_Material*, std::size_t> numbers;
    std::map<std::pair<std::size_t, std::size_t>, std::vector<const SceneTriangle*>> groups;
    // A material that is new gets the count so far as its number: A, B, A become 0, 1, 0. The map
    // is sorted by these numbers and the atlas, so the batches come in the same order each time.
    for (const SceneTriangle& triangle : triangles)
        groups[{numbers.emplace(triangle.material, numbers.size()).first->second,
                atlases.find(triangle.lightmap).atlas}]
            .push_back(&triangle);

    constexpr std::size_t most = D::VBuffer::maxVertexCount / 3;
    for (const auto& [key, group] : groups) {
        const KV_Material& material = *group[0]->material;
        Texture& texture = m_textures[material.getTexture()];
        if (!texture) texture = createTexture(*material.getTexture());
        // Groups too large for one buffer are split between triangles: with room for 10, a group
        // of 25 gives batches of 10, 10 and 5.
        for (std::size_t first = 0; first < group.size(); first += most)
            room.batches.push_back(
                {texture.get(), m_lightmaps[key.second].get(), material.isDoubleSided(),
                 makeVertices(std::span(group).subspan(first, std::min(most, group.size() - first)),
                              atlases)});
    }
}

void Scene::linkRooms() const {
    std::unordered_map<const KV_Mesh*, Room*> byMesh;
    for (const auto& room : rooms) byMesh.emplace(&room->mesh, room.get());
    for (const auto& room : rooms)
        for (const KV_LevelEntity* const child : room->mesh.getChildren()) {
            const auto* const portal = dynamic_cast<const KV_LevelEntityPortal*>(child);
            const KV_Polygon* const exit = portal ? portal->getPortalPolygon() : nullptr;
            // Null is no room's mesh, so a child that is no portal, or a portal without a polygon,
            // finds nothing and is skipped. Past the next line exit is therefore set.
            const auto other = byMesh.find(exit ? exit->getExitDestinationMesh() : nullptr);
            if (other == byMesh.end() || other->second == room.get()) continue;
            Room::Link& link = room->links.emplace_back();
            link.room = other->second;
            // One end of each edge is enough, since isNear only looks at the extremes and not at
            // the order of the corners.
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

// Call this before each view. It also brings the lightmaps back after useEvenLight, which
// therefore has to come after it.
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
        D::check(device.getD3DDevice()->SetTexture(TextureSampler, batch.texture), "SetTexture failed");
        D::check(device.getD3DDevice()->SetTexture(LightmapSampler, batch.lightmaps), "SetTexture failed");
        // Set for each batch, because the state would otherwise carry over from the one before.
        device.setRenderState(D3DRS_CULLMODE, batch.isDoubleSided ? D3DCULL_NONE : D3DCULL_CCW);
        device.setVBuffer(batch.vertices.get());
        device.drawPrimitive(D3DPT_TRIANGLELIST, 0, batch.vertices->getSize() / 3);
    }
}

} // namespace gridbake
