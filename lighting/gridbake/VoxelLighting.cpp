/*
 * For each place it is given, draws the room around it six times, once for each cube face, and has
 * m_product reduce these pictures to one sum for intensity and one for colour. Openings are cut
 * against the view of each face, so that a neighbouring room is drawn only where a part of its
 * opening shows. The sums of all places are fetched together at the end and become records in the
 * order of the positions. The device's own render target and depth surface are held during this
 * and set again before the fetch.
 */
#include "lighting/gridbake/VoxelLighting.h"

#include "render/dxshim/Device.h"

#include <cmath>
#include <numbers>
#include <set>

namespace gridbake {

namespace {

// Whether a part of the polygon is seen. Else nothing is left of it when it is cut by what bounds the view.
bool isInView(std::vector<M_Vector3> outline, const M_Vector3& eye, const M_Matrix3& face) {
    // In the face's own space the view looks along z and spans 90 degrees each way, so its sides
    // are x = z, x = -z, y = z and y = -z. (1, 0, 1) keeps what has x + z >= 0: a point at x = -2,
    // z = 1 gives -1 and is cut off.
    for (const M_Vector3& inwards : {M_Vector3(0, 0, 1), M_Vector3(1, 0, 1), M_Vector3(-1, 0, 1),
                                     M_Vector3(0, 1, 1), M_Vector3(0, -1, 1)}) {
        const M_Vector3 normal = inwards * face;
        std::vector<M_Vector3> rest;
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const M_Vector3 &from = outline[i], &to = outline[(i + 1) % outline.size()];
            const float a = normal.dot(from - eye), b = normal.dot(to - eye);
            if (a >= 0) rest.push_back(from);
            // Where an edge changes sides its crossing point is kept: with a = 1 and b = -3 it
            // lies a quarter of the way along. Just one of both is negative here, so a - b is not
            // zero.
            if ((a < 0) != (b < 0)) rest.push_back(from + (to - from) * (a / (a - b)));
        }
        outline = std::move(rest);
    }
    return !outline.empty();
}

LightingData recordOf(const InnerProduct::Sum& intensity, const InnerProduct::Sum& light) {
    static const float everywhere = std::sqrt(1 / (4 * std::numbers::pi_v<float>));
    M_Vector3 direction(intensity[0], intensity[1], intensity[2]);
    // Taken before the direction is normalized, which loses the length.
    const float strength = direction.length();
    const G_FColor colour = G_FColor(light[0], light[1], light[2]) * (everywhere * 255);
    LightingData record;
    encodeLighting(record, colour, direction.normalizeSafe());
    record.intensity = strength;
    record.measured = 255;
    return record;
}

} // namespace

std::vector<LightingData> VoxelLighting::computeVoxelLighting(const Room& room,
                                                              const std::vector<M_Vector3>& positions) {
    const int count = int(positions.size());
    IDirect3DDevice9& device = *D::Device::getInstance()->getD3DDevice();
    direct3d::Pointer<IDirect3DSurface9> target, depth;
    D::check(device.GetRenderTarget(0, target.receive()), "GetRenderTarget failed");
    D::check(device.GetDepthStencilSurface(depth.receive()), "GetDepthStencilSurface failed");
    for (int cell = 0; cell < count; ++cell) {
        // Grids begin on the walls. From there, or from just before a wall, all that it covers would be dark.
        const M_Vector3 eye = room.clearOfWalls(positions[std::size_t(cell)], 1.75 * NearestSeen);
        m_product.beginCell(cell);
        for (int face = 0; face < 6; ++face) {
            m_product.beginFace(face);
            drawSurroundings(room, eye, cubeFaceBasis(face));
        }
        // Both sums are made of the same six faces, so they follow once all of these are drawn and
        // before the next cell begins.
        m_product.reduce(InnerProduct::Intensity);
        m_product.reduce(InnerProduct::Colour);
    }
    D::check(device.SetRenderTarget(0, target.get()), "SetRenderTarget failed");
    D::check(device.SetDepthStencilSurface(depth.get()), "SetDepthStencilSurface failed");
    m_product.fetchResults(count);
    std::vector<LightingData> records;
    for (int cell = 0; cell < count; ++cell)
        records.push_back(recordOf(m_product.result(cell, InnerProduct::Intensity),
                                   m_product.result(cell, InnerProduct::Colour)));
    return records;
}

void VoxelLighting::drawSurroundings(const Room& room, const M_Vector3& eye, const M_Matrix3& face) const {
    // The weights count with the middles of pixels, which the device has at their upper left corners.
    constexpr float half = 1.0f / PictureSize;
    // Clip space is 2 wide for 256 pixels, so 1 / 256 is half a pixel, here to the left and up.
    // The last row is multiplied by w, so the shift stays the same at every depth after the
    // division.
    const M_Matrix4 shift({1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {-half, half, 0, 1});
    m_scene.beginDrawing(worldToClip(eye, face) * shift);
    m_scene.draw(room);
    // Several openings may lead to one room, which is drawn once. The view is tested before the
    // insertion, so an opening out of view does not keep the room from being drawn for another
    // one. Links of the linked rooms are not followed.
    std::set<const Room*> drawn;
    for (const Room::Link& link : room.links)
        if (isInView(link.outline, eye, face) && drawn.insert(link.room).second) m_scene.draw(*link.room);
}

} // namespace gridbake
