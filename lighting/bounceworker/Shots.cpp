/*
 * Sends out waiting light, either from a region of the strip m_shooter or from a direction cell of
 * a lumigraph. Each shot first chooses which strips are left to rays, then draws pictures for the
 * others, gathers, and last turns the pixel hits into unshot light. m_stepCounter marks the strips
 * hit by the current shot, so it may only advance after estimateStrips.
 */
#include "gi/scene/Colour.h"
#include "gi/stream/Console.h"
#include "lighting/bounceworker/RadiositySolver.h"
#include "lighting/bounceworker/StepTimer.h"

#include <tbb/parallel_for.h>

#include <cmath>
#include <numbers>

namespace GI {

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

// The limits are cosines, as the light that leaves at an angle is compared with them.
EmittingRegion::Cone coneOf(const Strip& strip) {
    // Negated tests, so that NaN also ends in the default cone.
    if (!(strip.cutoffConeAngle > 0) || !(strip.fullConeAngle < 180)) return {};
    // The angles span the whole cone: 90 degrees gives the cosine of 45, about 0.71.
    const auto limit = [](float degrees) { return std::cos(degrees / 2 * Pi / 180); };
    return {limit(strip.fullConeAngle), limit(strip.cutoffConeAngle)};
}

} // namespace

// False when nothing is there to shoot.
bool RadiositySolver::shootRegion(const TexelRect& rect) {
    const StripSurface& strip = m_surfaces.strips[m_shooter];
    std::vector<ColorF> energy;
    for (int y = rect.y0; y <= rect.y1; ++y)
        for (int x = rect.x0; x <= rect.x1; ++x) energy.push_back(texelEnergy(strip.texelIndex(x, y)));
    EmittingRegion light(m_surfaces, strip, rect, energy,
                         isEmitting(m_shooter) ? coneOf(*strip.source) : EmittingRegion::Cone());
    if (!(largest(light.energy()) > 0)) return false;

    consolePrintf("%c\r", "\\|/-"[m_stepCounter % 4]);
    // An energy of 3.7 limits makes 3 shots. Clamping comes before the conversion, as a huge ratio
    // would not fit an int.
    const int shots = int(std::clamp(largest(light.energy()) / shotLimit(), 1.0f, 100.0f));
    light.divide(shots);
    for (int i = 0; i < shots; ++i) shootHemicube(light);
    return true;
}

void RadiositySolver::shootHemicube(EmittingRegion& light) {
    const M_Vector3 normal = m_surfaces.strips[m_shooter].normal;
    Hemicube cube;
    cube.eye = light.aim(m_random);
    cube.forward = normal;
    // Turned differently each time, so that the pattern of its pixels is lost among the shots.
    const float angle = m_random.next() * Pi;
    // The axis must not be parallel to the normal, or the cross product would vanish.
    M_Vector3 side = normal ^ (std::abs(normal.x) < 0.7f ? M_Vector3::unitX() : M_Vector3::unitY());
    side.normalize();
    cube.right = side * std::cos(angle) + (normal ^ side) * std::sin(angle);
    cube.up = normal ^ cube.right;

    chooseByRays(light.centre(), light.radius(), 2 / float(m_hemicubeResolution));
    StepTimer timer;
    if (m_usesPixels) {
        // Faces can run at once because each writes only its own picture and hit list.
        tbb::parallel_for(0, Hemicube::Faces, [&](int face) {
            transferFace(cube.view(face, m_hemicubeResolution), face, nullptr);
        });
    }
    const double pixels = timer.seconds();
    gather(light);
    gatherPortals(light);
    const double rays = timer.seconds() - pixels;
    estimateStrips(&light);
    const double total = std::max(timer.seconds(), 1e-9);
    consolePrintf("Shoot %.1f%%, smooth %.1f%%, estimate %.1f%%\n", 100 * pixels / total, 100 * rays / total,
                  100 * (total - pixels - rays) / total);
    ++m_stepCounter;
}

// The light between four directions, from four points between them.
void RadiositySolver::emitDirectionCell(const Lumigraph& lumigraph, int u, int v) {
    for (int i = 0; i < 4; ++i) {
        // Each i has its own quarter of the cell: for i = 1, a random 0.5 gives fractionU 0.75,
        // and for fractionV 0.25.
        const float fractionU = (float(i % 2) + m_random.next()) / 2,
                    fractionV = (float(i / 2) + m_random.next()) / 2;
        const PortalBeam beam(lumigraph, u, v, fractionU, fractionV, 0.25f);
        if (!(beam.energy() > 0)) continue;
        m_lumigraphShotEnergy += beam.energy();
        const View view = beam.view(m_hemicubeResolution / 2);
        chooseByRays(view.eye, 0,
                     std::max(view.right.length(), view.down.length()) / lumigraph.getFrame().sphereRadius);
        if (m_usesPixels) transferFace(view, 0, &beam);
        gather(beam);
        gatherPortals(beam);
        // No light is passed, since the beam's density has already weighted the pixels.
        estimateStrips(nullptr);
        ++m_stepCounter;
    }
}

} // namespace GI
