#pragma once

#include "gi/scene/Colour.h"
#include "lighting/bounceworker/CellSurfaces.h"
#include "lighting/bounceworker/Embree.h"
#include "lighting/bounceworker/Random.h"

#include <tbb/parallel_for.h>

#include <cmath>
#include <numbers>
#include <span>
#include <vector>

namespace GI {

// Finds a cell's light in the plainest way, which shares nothing with the solver but the surfaces: paths that
// begin on a surface, bounce at random, and look at a lamp from wherever they touch something. Lamps shine to
// all sides, and what does not cast shadows sends nothing back.
class PathTracer {
public:
    explicit PathTracer(std::span<const CellSurfaces> cells)
        : m_device(rtcNewDevice(nullptr)), m_scene(rtcNewScene(m_device)) {
        const RTCGeometry geometry = rtcNewGeometry(m_device, RTC_GEOMETRY_TYPE_TRIANGLE);
        for (const CellSurfaces& cell : cells)
            for (const Facet& facet : cell.facets) {
                if (facet.opaque()) m_opaque.push_back(&facet);
                const float power = luminance(facet.source->radiosity) * areaOf(facet);
                if (power > 0) m_lamps.push_back({&facet, m_power += power});
            }
        const std::size_t count = m_opaque.size();
        auto* corners = static_cast<M_Vector3*>(
            rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, 12, 3 * count));
        auto* indices = static_cast<unsigned*>(
            rtcSetNewGeometryBuffer(geometry, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 12, count));
        for (unsigned i = 0; i < 3 * count; ++i) {
            corners[i] = m_opaque[i / 3]->corners[i % 3];
            indices[i] = i;
        }
        rtcSetGeometryUserData(geometry, &m_opaque);
        rtcSetGeometryIntersectFilterFunction(geometry, passBacks);
        rtcSetGeometryOccludedFilterFunction(geometry, passBacks);
        rtcCommitGeometry(geometry);
        rtcAttachGeometry(m_scene, geometry);
        rtcReleaseGeometry(geometry);
        rtcCommitScene(m_scene);
    }
    ~PathTracer() {
        rtcReleaseScene(m_scene);
        rtcReleaseDevice(m_device);
    }
    PathTracer(const PathTracer&) = delete;
    PathTracer& operator=(const PathTracer&) = delete;

    // What arrives on each strip of a cell for its area, as in the light maps.
    std::vector<float> light(const CellSurfaces& cell) const {
        std::vector<float> light(cell.strips.size());
        tbb::parallel_for(std::size_t(0), light.size(),
                          [&](std::size_t i) { light[i] = lightOn(cell, cell.strips[i]); });
        return light;
    }

private:
    struct Lamp {
        const Facet* facet;
        float power; // with all lamps before it
    };

    float lightOn(const CellSurfaces& cell, const StripSurface& strip) const {
        constexpr float Paths = 16000; // which leave an error of one or two per cent
        Random random;
        ColorF sum;
        float area = 0;
        for (std::uint32_t i = 0; i < strip.facetCount; ++i) {
            const Facet& facet = cell.facets[strip.firstFacet + i];
            // As many paths for each area, wherever it lies.
            const float share = areaOf(facet);
            const int count = int(std::ceil(Paths * share / strip.area));
            for (int path = 0; path < count; ++path)
                sum += arriving(pointOn(facet, random), facet.normal, random) * (share / float(count));
            area += share;
        }
        return luminance(sum) / area;
    }

    static float areaOf(const Facet& facet) {
        return ((facet.corners[1] - facet.corners[0]) ^ (facet.corners[2] - facet.corners[0])).length() / 2;
    }
    static M_Vector3 pointOn(const Facet& facet, Random& random) {
        const float s = std::sqrt(random.next()), t = random.next();
        return facet.corners[0] * (1 - s) + facet.corners[1] * (s * (1 - t)) + facet.corners[2] * (s * t) +
               facet.normal * CellSurfaces::Lift;
    }

    ColorF arriving(M_Vector3 point, M_Vector3 normal, Random& random) const {
        ColorF sum, through = {1, 1, 1};
        for (;;) {
            sum += through * fromLamp(point, normal, random);
            const Facet* const facet = bounce(point, normal, random);
            if (!facet) return sum;
            through *= Facet::reflection(facet->surfaceTexel(point));
            // Goes on as often as light would.
            const float left = largest(through);
            if (random.next() >= left) return sum;
            through = through * (1 / left);
            normal = facet->normal;
            point += normal * CellSurfaces::Lift;
        }
    }

    // From one point of one lamp, in place of all.
    ColorF fromLamp(const M_Vector3& point, const M_Vector3& normal, Random& random) const {
        const float choice = random.next() * m_power;
        auto lamp = m_lamps.begin();
        while (lamp->power <= choice && lamp + 1 != m_lamps.end()) ++lamp;
        const Facet& facet = *lamp->facet;
        const M_Vector3 end = pointOn(facet, random), way = end - point;
        const float squared = way.dot(way), cosines = normal.dot(way) * -facet.normal.dot(way);
        if (!(normal.dot(way) > 0) || !(cosines > 0)) return {};
        RTCRay ray = {};
        aim(ray, point, way, 1);
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        rtcOccluded1(m_scene, &context, &ray);
        if (ray.tfar < 0) return {};
        const ColorF colour = Facet::reflection(facet.surfaceTexel(end), 1) * facet.source->radiosity;
        return colour * (cosines / (squared * squared * std::numbers::pi_v<float>)*m_power /
                         luminance(facet.source->radiosity));
    }

    // On to what lies in a random direction, straight ahead more often. Null when nothing sends light back.
    const Facet* bounce(M_Vector3& point, const M_Vector3& normal, Random& random) const {
        M_Vector3 side = normal ^ (std::abs(normal.x) < 0.7f ? M_Vector3::unitX() : M_Vector3::unitY());
        side.normalize();
        const float angle = 2 * std::numbers::pi_v<float> * random.next(), sine = std::sqrt(random.next());
        const M_Vector3 way = side * (std::cos(angle) * sine) + (normal ^ side) * (std::sin(angle) * sine) +
                              normal * std::sqrt(1 - sine * sine);
        RTCRayHit ray = {};
        aim(ray.ray, point, way, std::numeric_limits<float>::max());
        ray.hit.geomID = RTC_INVALID_GEOMETRY_ID;
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        rtcIntersect1(m_scene, &context, &ray);
        if (ray.hit.geomID == RTC_INVALID_GEOMETRY_ID) return nullptr;
        point += way * ray.ray.tfar;
        return m_opaque[ray.hit.primID];
    }

    // Rays pass faces that look away from them: a wall between two rooms has two faces in one place, and the
    // one of the other room must not stop the light of this one.
    static void passBacks(const RTCFilterFunctionNArguments* hit) {
        const auto& opaque = *static_cast<const std::vector<const Facet*>*>(hit->geometryUserPtr);
        const M_Vector3 way(RTCRayN_dir_x(hit->ray, 1, 0), RTCRayN_dir_y(hit->ray, 1, 0),
                            RTCRayN_dir_z(hit->ray, 1, 0));
        if (opaque[RTCHitN_primID(hit->hit, 1, 0)]->normal.dot(way) >= 0) hit->valid[0] = 0;
    }

    static void aim(RTCRay& ray, const M_Vector3& from, const M_Vector3& way, float end) {
        ray.org_x = from.x, ray.org_y = from.y, ray.org_z = from.z;
        ray.dir_x = way.x, ray.dir_y = way.y, ray.dir_z = way.z;
        ray.tfar = end;
        ray.mask = ~0u;
    }

    std::vector<const Facet*> m_opaque;
    std::vector<Lamp> m_lamps;
    float m_power = 0; // of all lamps
    RTCDevice m_device;
    RTCScene m_scene;
};

} // namespace GI
