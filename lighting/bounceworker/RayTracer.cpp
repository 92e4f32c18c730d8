/*
 * Answers two questions about the cell's triangles with Embree: how much light gets from one place
 * to another, and which points lie inside something solid. Opaque and translucent facets become
 * two geometries of one scene, told apart by their filters. For light, opaque facets stop a ray,
 * while layers dim it and let it on. For the inside test, layers are ignored and opaque facets are
 * only noted, so that entries and exits can be counted afterwards. Rays go in packets of 16, and
 * their ids lead the filters back to the place in the batch.
 */
#include "lighting/bounceworker/RayTracer.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

namespace GI {

namespace {

constexpr int Size = PointBatch::Size;
static_assert(Size == 16, "the points of a batch are one packet of rays");

// What a packet of rays takes along.
struct Context : RTCIntersectContext {
    ColourBatch* arriving;
};

// The facets of the translucent geometry, in its order.
using Layers = std::vector<const Facet*>;

// Dims the light instead of ending the ray.
void passLayers(const RTCFilterFunctionNArguments* arguments) {
    const Layers& layers = *static_cast<const Layers*>(arguments->geometryUserPtr);
    // The cast holds because trace passes a Context. The ray's id names the point, not its place
    // in the arguments, as a filter can get the rays in another grouping than they were sent.
    ColourBatch& arriving = *static_cast<Context*>(arguments->context)->arriving;
    for (unsigned i = 0; i < arguments->N; ++i) {
        if (arguments->valid[i] == 0) continue;
        RTCRayN* const ray = arguments->ray;
        const unsigned n = arguments->N, point = RTCRayN_id(ray, n, i);
        const float way = RTCRayN_tfar(ray, n, i);
        const M_Vector3 at(RTCRayN_org_x(ray, n, i) + RTCRayN_dir_x(ray, n, i) * way,
                           RTCRayN_org_y(ray, n, i) + RTCRayN_dir_y(ray, n, i) * way,
                           RTCRayN_org_z(ray, n, i) + RTCRayN_dir_z(ray, n, i) * way);
        const ColorF passed = layers[RTCHitN_primID(arguments->hit, n, i)]->transmission(at);
        // Multiplied, so two layers that each pass half the red leave a quarter.
        arriving.r[point] *= passed.r;
        arriving.g[point] *= passed.g;
        arriving.b[point] *= passed.b;
        arguments->valid[i] = 0;
    }
}

// Where one of some rays gets into something, or out of it.
struct Crossing {
    unsigned ray;
    float distance;
    int step; // 1 or -1

    // Sorts by ray, then distance, then step, which findInside relies on to follow each ray from
    // its start.
    auto operator<=>(const Crossing&) const = default;
};
struct Crossings : RTCIntersectContext {
    std::vector<Crossing> found;
};

void noteCrossings(const RTCFilterFunctionNArguments* arguments) {
    // Nobody looks into a gap that is narrower, such as below a crate that does not quite stand.
    constexpr float Gap = 0.01f;
    std::vector<Crossing>& found = static_cast<Crossings*>(arguments->context)->found;
    RTCRayN* const ray = arguments->ray;
    RTCHitN* const hit = arguments->hit;
    const unsigned n = arguments->N;
    for (unsigned i = 0; i < n; ++i) {
        if (arguments->valid[i] == 0) continue;
        arguments->valid[i] = 0; // the ray goes on
        const float distance = RTCRayN_tfar(ray, n, i);
        // Positive when the ray runs with the facet's normal, which means out of the thing.
        // Distances count in lengths of the ray's direction. A cloth with both sides at 5 has its
        // exit noted at 5 + Lift, so the depths are 1 and 0; the other order would reach -1 and
        // count as inside.
        const float along = RTCHitN_Ng_x(hit, n, i) * RTCRayN_dir_x(ray, n, i) +
                            RTCHitN_Ng_y(hit, n, i) * RTCRayN_dir_y(ray, n, i) +
                            RTCHitN_Ng_z(hit, n, i) * RTCRayN_dir_z(ray, n, i);
        // Where two things touch, or a cloth has two sides, the way in comes first.
        if (along > 0)
            found.push_back({RTCRayN_id(ray, n, i), distance + CellSurfaces::Lift, -1});
        else if (distance > Gap)
            found.push_back({RTCRayN_id(ray, n, i), distance, 1});
    }
}

} // namespace

RayTracer::RayTracer(const CellSurfaces& surfaces) : m_device(rtcNewDevice(nullptr)) {
    if (!m_device) throw std::runtime_error("the ray tracer does not start");
    m_scene = rtcNewScene(m_device);
    // Rays must not slip through between two triangles.
    rtcSetSceneFlags(m_scene, RTC_SCENE_FLAG_ROBUST);
    // Both lists point into the surfaces' facets, and m_layers is used in every later trace, so
    // the facets must stay in place as long as the tracer lives. Facets of other kinds enter
    // neither list and do not affect the rays.
    std::vector<const Facet*> opaque;
    for (const Facet& facet : surfaces.facets) {
        if (facet.opaque())
            opaque.push_back(&facet);
        else if (facet.source->renderSpec == Polygon::Mul || facet.source->renderSpec == Polygon::Blend)
            m_layers.push_back(&facet);
    }
    add(opaque);
    add(m_layers);
    rtcCommitScene(m_scene);
}

RayTracer::~RayTracer() {
    rtcReleaseScene(m_scene);
    rtcReleaseDevice(m_device);
}

void RayTracer::add(const std::vector<const Facet*>& facets) {
    if (facets.empty()) return;
    const RTCGeometry geometry = rtcNewGeometry(m_device, RTC_GEOMETRY_TYPE_TRIANGLE);
    auto* corners = static_cast<M_Vector3*>(rtcSetNewGeometryBuffer(
        geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, sizeof(M_Vector3), 3 * facets.size()));
    auto* indices = static_cast<unsigned*>(rtcSetNewGeometryBuffer(
        geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 3 * sizeof(unsigned), facets.size()));
    if (!corners || !indices) throw std::bad_alloc();
    // Facets share no corners: facet 2 owns corners 6, 7 and 8. So a triangle's number is the
    // facet's place in the list, which passLayers uses as its index.
    for (const Facet* facet : facets) corners = std::copy_n(facet->corners, 3, corners);
    for (unsigned i = 0; i < 3 * facets.size(); ++i) indices[i] = i;
    // The address tells the layers from the opaque list. Embree keeps the pointer, so m_layers has
    // to stay where it is.
    if (&facets == &m_layers) {
        rtcSetGeometryUserData(geometry, &m_layers);
        rtcSetGeometryOccludedFilterFunction(geometry, passLayers);
        // Refuses each hit, so that layers do not count in findInside.
        rtcSetGeometryIntersectFilterFunction(geometry, [](const RTCFilterFunctionNArguments* arguments) {
            std::fill_n(arguments->valid, arguments->N, 0);
        });
    } else {
        // Set for intersection only: without a filter for occlusion, an opaque facet ends a ray of
        // trace.
        rtcSetGeometryIntersectFilterFunction(geometry, noteCrossings);
    }
    rtcCommitGeometry(geometry);
    rtcAttachGeometry(m_scene, geometry);
    rtcReleaseGeometry(geometry);
}

void RayTracer::trace(const PointBatch& points, std::span<const RayEnds> ends, const int* wanted,
                      ColourBatch* arriving) const {
    Context context;
    rtcInitIntersectContext(&context);
    // Rays that start together are faster this way, but meet each layer twice.
    if (m_layers.empty()) context.flags = RTC_INTERSECT_CONTEXT_FLAG_COHERENT;

    RTCRay16 rays;
    for (int i = 0; i < Size; ++i) {
        rays.tnear[i] = rays.time[i] = 0;
        rays.mask[i] = ~0u;
        rays.id[i] = unsigned(i);
        rays.flags[i] = 0;
    }
    for (const RayEnds& end : ends) {
        ColourBatch& light = *arriving++;
        context.arriving = &light;
        for (int i = 0; i < Size; ++i) {
            rays.org_x[i] = end.x[i];
            rays.org_y[i] = end.y[i];
            rays.org_z[i] = end.z[i];
            // The ray runs from the light's end to the point, and its direction spans the whole
            // way, so 1 is its far end. That is set anew for each entry, as a stopped ray loses
            // it.
            rays.dir_x[i] = points.x[i] - end.x[i];
            rays.dir_y[i] = points.y[i] - end.y[i];
            rays.dir_z[i] = points.z[i] - end.z[i];
            rays.tfar[i] = 1;
            light.r[i] = light.g[i] = light.b[i] = wanted[i] != 0 ? 1.0f : 0.0f;
        }
        rtcOccluded16(wanted, m_scene, &context, &rays);
        // A ray that was stopped has lost its end.
        for (float* channel : {light.r, light.g, light.b})
            for (int i = 0; i < Size; ++i) channel[i] = rays.tfar[i] >= 0 ? channel[i] : 0;
    }
}

std::uint32_t RayTracer::findInside(const PointBatch& points, std::span<const M_Vector3> ways) const {
    Crossings context;
    rtcInitIntersectContext(&context);
    context.flags = RTC_INTERSECT_CONTEXT_FLAG_COHERENT;
    alignas(64) int wanted[Size];
    for (int i = 0; i < Size; ++i) wanted[i] = i < points.count ? -1 : 0;
    std::uint32_t inside = 0;
    for (const M_Vector3& way : ways) {
        RTCRayHit16 rays = {};
        for (int i = 0; i < Size; ++i) {
            rays.ray.org_x[i] = points.x[i], rays.ray.org_y[i] = points.y[i], rays.ray.org_z[i] = points.z[i];
            rays.ray.dir_x[i] = way.x, rays.ray.dir_y[i] = way.y, rays.ray.dir_z[i] = way.z;
            rays.ray.tfar[i] = std::numeric_limits<float>::max();
            rays.ray.mask[i] = ~0u;
            rays.ray.id[i] = unsigned(i);
            rays.hit.geomID[i] = RTC_INVALID_GEOMETRY_ID;
        }
        context.found.clear();
        rtcIntersect16(wanted, m_scene, &context, &rays);
        // The rays pass through all opaque facets, which are met in no fixed order.
        std::sort(context.found.begin(), context.found.end());
        int depths[Size] = {};
        // Steps of 1, -1, -1 give depths 1, 0, -1: the ray has left something it never entered, so
        // it began inside, and the depth then stays negative whatever follows. Steps of 1, -1, 1
        // end at 1, in a wall, so the point is in the air.
        for (const Crossing& crossing : context.found)
            if (depths[crossing.ray] >= 0) depths[crossing.ray] += crossing.step;
        for (int i = 0; i < points.count; ++i) {
            // From the air, a ray only leaves what it has entered, and ends in a wall of the room.
            if (depths[i] > 0) wanted[i] = 0;
            if (depths[i] < 0) inside |= 1u << i;
        }
        // Only points found in the air are settled; the others try the next way too.
        if (std::count(wanted, wanted + Size, 0) == Size) break;
    }
    // One way that shows air outweighs those that showed the inside. What remains is bit i for
    // each point i that is inside.
    for (int i = 0; i < Size; ++i)
        if (wanted[i] == 0) inside &= ~(1u << i);
    return inside;
}

} // namespace GI
