/*
 * Decides what sends light next, and keeps account of what texels and strips still have to send.
 * The constructor loads the lamps and cuts the surfaces into shares for the threads. Each step
 * then goes on until something has been shot: first squares of the incoming lumigraphs, later
 * regions of one strip, the shooter. A shooter is split into regions by energy and ended only when
 * all of them are gone; then its unshot light moves into the light map. The work ends when the
 * brightest strip holds too little.
 */
#include "lighting/bounceworker/RadiositySolver.h"

#include "gi/scene/Colour.h"
#include "gi/stream/Console.h"
#include "lighting/bounceworker/HiddenParts.h"

#include <cmath>
#include <map>

namespace GI {

namespace {

// The two limits below which no light is worth a shot, however little there is in all.
constexpr float LeastEnergy = 10;

} // namespace

RadiositySolver::RadiositySolver(Scene& scene, float totalEnergy, const Lumigraphs& incoming,
                                 Lumigraphs& outgoing)
    : m_scene(scene), m_cell(scene.cells.begin()->second), m_incoming(incoming), m_surfaces(scene, m_cell),
      m_tracer(m_surfaces), m_texels(m_surfaces.texels.size()), m_strips(m_surfaces.strips.size()) {
    setEnergyLimits(totalEnergy);
    m_hemicubeResolution = int(std::clamp(scene.viewportSize, 2u, 4096u));
    // Needs the tracer and may change the surfaces, so it stands before the lamps and shares that
    // read them.
    leaveOutHiddenParts(m_surfaces, m_tracer);

    lightLamps();
    shareWork();
    for (const std::uint32_t id : m_cell.portalIDs) {
        const auto portal = scene.portals.find(id);
        if (portal == scene.portals.end()) continue;
        const auto lumigraph = outgoing.find(portal->second.lumigraphID);
        // Incoming light is looked up through these exits as well, so a portal left out here
        // brings none in.
        if (lumigraph != outgoing.end()) m_exits.emplace_back(portal->second, lumigraph->second);
    }
}

// All light that lamps have waits to be sent.
void RadiositySolver::lightLamps() {
    for (std::uint32_t i = 0; i < m_strips.size(); ++i) {
        const StripSurface& strip = m_surfaces.strips[i];
        if (strip.rect.empty()) continue;
        const ColorF& emission = m_surfaces.facets[strip.firstFacet].source->radiosity;
        if (!(largest(emission) > 0) || !std::isfinite(largest(emission))) continue;
        m_lamps.push_back(i);
        m_strips[i].emission = emission;
        // The strip keeps an energy, its texels the light for each unit of area.
        m_strips[i].unshot = emission * strip.area;
        for (int y = strip.rect.y0; y <= strip.rect.y1; ++y)
            for (int x = strip.rect.x0; x <= strip.rect.x1; ++x)
                if (m_surfaces.texels[strip.texelIndex(x, y)].weight > 0)
                    m_texels[strip.texelIndex(x, y)].unshot = emission;
    }
    // The brightest goes first, and of equally bright ones the first.
    std::stable_sort(m_lamps.begin(), m_lamps.end(), [this](std::uint32_t a, std::uint32_t b) {
        return luminance(m_strips[a].unshot) > luminance(m_strips[b].unshot);
    });
    // With strips 3, 5 and 8 of luminance 20, 50 and 50, the sort gives 5, 8, 3 and the reversal
    // 3, 8, 5, so taking from the back starts with 5.
    std::reverse(m_lamps.begin(), m_lamps.end());
}

// Cuts large strips into bands, and puts small ones together.
void RadiositySolver::shareWork() {
    int texels = 0;
    for (std::uint32_t i = 0; i < m_strips.size(); ++i) {
        const StripSurface& strip = m_surfaces.strips[i];
        if (strip.rect.empty()) continue;
        m_usesPixels |= !strip.source->gathered && !strip.isCurved;
        // With nothing left over from before, a strip 100 texels wide and 25 high becomes bands of
        // 10, 10 and 5 rows. The first two have 1000 texels and close a share each; the last has
        // 500, less than half of ShareSize, and waits for the next strip. A strip wider than
        // ShareSize still gets one row a band.
        const int rows = std::max(ShareSize / strip.rect.width(), 1);
        for (int y = strip.rect.y0; y <= strip.rect.y1; y += rows) {
            const int end = std::min(y + rows - 1, strip.rect.y1);
            m_bands.push_back({i, y, end});
            texels += (end - y + 1) * strip.rect.width();
            if (texels < ShareSize / 2) continue;
            m_shares.push_back(m_bands.size());
            texels = 0;
        }
    }
    if (texels > 0) m_shares.push_back(m_bands.size());
}

void RadiositySolver::setEnergyLimits(float total) {
    // The scene's limits are percentages: of a total of 50000, 1 percent gives 500, and 0.01
    // percent gives 5, which is raised to LeastEnergy below. A NaN is caught there as well.
    m_maxEnergyPerShoot = total * m_scene.maxEnergyPerShoot / 100;
    m_minShootEnergy = total * m_scene.minShootEnergy / 100;
    consolePrintf("Total energy (initial lights + portals): %.0f\n", double(total));
    consolePrintf("==> MaxEnergyPerShoot at %.1f%%: %.1f\n", double(m_scene.maxEnergyPerShoot),
                  double(m_maxEnergyPerShoot));
    consolePrintf("==> MinShoot          at %.1f%%: %.1f\n", double(m_scene.minShootEnergy),
                  double(m_minShootEnergy));
    if (!(m_maxEnergyPerShoot >= LeastEnergy)) {
        m_maxEnergyPerShoot = LeastEnergy;
        consolePrintf("MaxEnergyPerShoot clamped to 10\n");
    }
    if (!(m_minShootEnergy >= LeastEnergy)) {
        m_minShootEnergy = LeastEnergy;
        consolePrintf("MinShootEnergy clamped to 10\n");
    }
}

bool RadiositySolver::step() {
    // Once the lumigraphs are through, this returns false at once. A region that yields no shot
    // does not end the step. The next shooter is chosen only when no region is left, because that
    // choice ends the current one.
    if (shootNextDirection()) return true;
    for (;;) {
        while (!m_regions.empty()) {
            const TexelRect region = m_regions.back();
            m_regions.pop_back();
            if (shootRegion(region)) return true;
        }
        if (!chooseShooter()) return false;
    }
}

// Goes on with the light that comes in. False when all of it has been shot.
bool RadiositySolver::shootNextDirection() {
    for (; m_lumigraph < m_exits.size(); ++m_lumigraph) {
        const std::uint32_t id = m_exits[m_lumigraph].portal().lumigraphID;
        const auto found = m_incoming.find(id);
        if (found == m_incoming.end() || found->second.energy() == 0) continue;
        const Lumigraph& lumigraph = found->second;
        const LumigraphSettings& s = lumigraph.settings();
        if (m_direction == 0) {
            m_lumigraphShotEnergy = 0;
            consolePrintf("\nstarted new lg #%d, (%d/%d), size %d x %d, total energy %.2f, pixA %.3f\n",
                          int(id), int(m_lumigraph), int(m_exits.size()), s.spatialResX, s.spatialResY,
                          lumigraph.energy(), double(lumigraph.cellArea()));
        }
        const int columns = s.dirResU - 1, rows = s.dirResV - 1;
        // A square between four directions is one piece of work. A grid of 5 by 3 directions has 4
        // by 2 squares, and number 6 is u = 2, v = 1. The call after the last square finds the
        // number at 8, resets it and goes on to the next lumigraph.
        if (m_direction < columns * rows) {
            emitDirectionCell(lumigraph, m_direction % columns, m_direction / columns);
            ++m_direction;
            consolePrintf("DIR lg %d %.1f%% done totE %.5f         \r", int(m_lumigraph),
                          100.0 * m_direction / (columns * rows), m_lumigraphShotEnergy);
            return true;
        }
        m_direction = 0;
        consolePrintf("\nfinished lg, shot %.2f of %.2f\n", m_lumigraphShotEnergy, lumigraph.energy());
    }
    return false;
}

// Ends the last shooter and finds the next one. False when there is none whose light is worth it.
bool RadiositySolver::chooseShooter() {
    if (m_shooter != NoID) {
        // Without its emission a lamp counts as an ordinary strip from now on, and may be chosen
        // again for what reaches it. Clearing the unshot energy also lets the loop in step get on
        // when a shooter had no region worth a shot.
        m_strips[m_shooter].emission = {};
        m_strips[m_shooter].unshot = {};
        commitShooter(m_shooter);
    } else {
        // What the cell's own lamps light shall not depend on what has come in before.
        m_random = {};
        for (Exit& exit : m_exits) exit.restart();
        if (m_lamps.empty()) consolePrintf("NO LIGHT SOURCES -- moving on to regular polygons\n");
    }
    if (!m_lamps.empty()) {
        m_shooter = m_lamps.back();
        m_lamps.pop_back();
    } else {
        m_shooter = brightestStrip();
        if (m_shooter == NoID) return false;
    }
    const ColorF& energy = m_strips[m_shooter].unshot;
    consolePrintf("\nNS%s, E (%.1f, %.1f, %.1f)\n", isEmitting(m_shooter) ? " LS" : "", double(energy.r),
                  double(energy.g), double(energy.b));
    // Lamps shine however weak they are; for other strips the work ends here. The strip turned
    // down stays m_shooter, and a further step would commit it, so callers stop at the first
    // false.
    if (!isEmitting(m_shooter) && largest(energy) < m_minShootEnergy) return false;
    splitShooter();
    return true;
}

bool RadiositySolver::isEmitting(std::uint32_t strip) const { return largest(m_strips[strip].emission) > 0; }

std::uint32_t RadiositySolver::brightestStrip() const {
    std::uint32_t brightest = NoID;
    float most = 0;
    for (std::uint32_t i = 0; i < m_strips.size(); ++i) {
        const float light = luminance(m_strips[i].unshot);
        // Zero and NaN fail the comparison, and of equally bright strips the first stays.
        if (!(light > most) || m_surfaces.strips[i].source->neverQueued) continue;
        most = light;
        brightest = i;
    }
    return brightest;
}

// Halves the shooter's texels until no part sends more than a shot may carry.
void RadiositySolver::splitShooter() {
    const float limit = shotLimit();
    std::multimap<float, TexelRect> regions;
    const auto insert = [&](const TexelRect& rect) {
        const float energy = largest(regionEnergy(rect));
        if (energy > 0) regions.emplace(energy, rect);
    };
    insert(m_surfaces.strips[m_shooter].rect);
    while (!regions.empty()) {
        const auto brightest = std::prev(regions.end());
        const TexelRect whole = brightest->second;
        // The map is ordered by energy, so once its last entry keeps the limit, all others do.
        if (!(brightest->first > limit) || (whole.width() == 1 && whole.height() == 1)) break;
        regions.erase(brightest);
        TexelRect first = whole, second = whole;
        if (whole.width() >= whole.height()) {
            // Columns 10 to 16 become 10 to 13 and 14 to 16.
            first.x1 = whole.x0 + (whole.x1 - whole.x0) / 2;
            second.x0 = first.x1 + 1;
        } else {
            first.y1 = whole.y0 + (whole.y1 - whole.y0) / 2;
            second.y0 = first.y1 + 1;
        }
        insert(first);
        insert(second);
    }
    m_regions.clear();
    for (const auto& [energy, rect] : regions) m_regions.push_back(rect);
}

float RadiositySolver::shotLimit() const {
    // When ordinary strips may send 500 a shot, the limit for lamps is 100, which cuts them into
    // finer regions.
    return isEmitting(m_shooter) ? m_maxEnergyPerShoot / 5 : m_maxEnergyPerShoot;
}

ColorF RadiositySolver::texelEnergy(std::uint32_t texel) const {
    const TexelSurface& surface = m_surfaces.texels[texel];
    // A texel of weight 0 gives nothing, so a rectangle may cover such texels.
    return m_texels[texel].unshot * Facet::reflection(surface.colour, isEmitting(m_shooter) ? 1 : 0.9f) *
           surface.weight;
}

// What the shooter's texels inside the rectangle would send.
ColorF RadiositySolver::regionEnergy(const TexelRect& rect) const {
    const StripSurface& strip = m_surfaces.strips[m_shooter];
    ColorF sum;
    for (int y = rect.y0; y <= rect.y1; ++y)
        for (int x = rect.x0; x <= rect.x1; ++x) sum += texelEnergy(strip.texelIndex(x, y));
    return sum;
}

// What has been shot stays in the light map.
void RadiositySolver::commitShooter(std::uint32_t index) {
    const StripSurface& strip = m_surfaces.strips[index];
    if (strip.rect.empty()) return;
    ImageF& map = m_scene.lightMaps[strip.source->lightmapID].imagesF[0];
    for (int y = strip.rect.y0; y <= strip.rect.y1; ++y) {
        for (int x = strip.rect.x0; x <= strip.rect.x1; ++x) {
            const std::uint32_t texel = strip.texelIndex(x, y);
            if (m_surfaces.texels[texel].weight == 0) continue;
            // Added, since a strip can be the shooter more than once; clearing the texel
            // afterwards keeps the same light from being counted twice.
            map.pixel(x, y) += m_texels[texel].unshot;
            m_texels[texel].unshot = {};
        }
    }
}

} // namespace GI
