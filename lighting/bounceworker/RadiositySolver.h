#pragma once

#include "gi/scene/Lumigraph.h"
#include "lighting/bounceworker/EmittingRegion.h"
#include "lighting/bounceworker/Exit.h"
#include "lighting/bounceworker/Hemicube.h"
#include "lighting/bounceworker/PortalBeam.h"
#include "lighting/bounceworker/RayTracer.h"
#include "lighting/bounceworker/SoftRenderer.h"

namespace GI {

// Computes the light of one cell by progressive radiosity: whatever holds the most light sends it on next.
//
// First comes the light that enters through portals, then that of the lamps, then what they have lit. Shots
// light strips in one of two ways: by the pixels of a hemicube, or by rays from each texel for strips that
// ask for it, are curved, look small or lie close to the light. What reaches a portal leaves the cell.
//
// RadiositySolver.cpp holds the order of the shots, Shots.cpp one shot, Transfer.cpp its pixels, Gather.cpp
// its rays, Finish.cpp what the light maps show in the end.
class RadiositySolver {
public:
    using Lumigraphs = std::map<std::uint32_t, Lumigraph>; // by the id that portals name

    // Lights the scene's first cell. The total energy is what its lamps and the incoming lumigraphs hold.
    RadiositySolver(Scene& scene, float totalEnergy, const Lumigraphs& incoming, Lumigraphs& outgoing);

    // A bounded piece of work. False when the cell is done.
    bool step();
    // Puts the light into the scene's light maps. Returns the coverage maps for the server, which tell what
    // it has to do in the end: see SharedTexels.h.
    Scene::Table<Texture> finishCell();

    // Lights the strips that ask for rays.
    void gather(const ShotLight& light);

private:
    // What a texel holds of the light, beside its place in the light map.
    struct TexelLight {
        ColorF unshot;
        // Of the current shot. The first two belong to the point where the texel touches the three before it.
        ColorF shot;
        float hitCoverage = 0;
        ColorF received;
    };
    struct StripLight {
        ColorF emission;
        ColorF unshot; // the energy that waits to be sent on
        unsigned lastHitStep = 0;
        bool byRays = false; // in the current shot
    };
    // Rows of a strip's texels, and what the current shot brings them.
    struct Band {
        std::uint32_t strip;
        int y0, y1;
        ColorF received = {};
        float sent = 0;
    };
    static constexpr int ShareSize = 1024; // texels that one thread takes at a time, about
    // Does the work on all bands, on all processors.
    template <class Work> void forBands(const Work& work);
    // Light that pixels bring to the point between four texels, of which this is the last.
    struct Hit {
        std::uint32_t texel, strip;
        ColorF light;
        float coverage;
    };

    class PixelHits;

    void setEnergyLimits(float total);
    void lightLamps();
    void shareWork();

    // --- order of the shots
    bool shootNextDirection();
    bool chooseShooter();
    bool isEmitting(std::uint32_t strip) const;
    std::uint32_t brightestStrip() const;
    float shotLimit() const;
    void splitShooter();
    ColorF texelEnergy(std::uint32_t texel) const;
    ColorF regionEnergy(const TexelRect& rect) const;
    void commitShooter(std::uint32_t strip);

    // --- shots
    bool shootRegion(const TexelRect& rect);
    void shootHemicube(EmittingRegion& light);
    void emitDirectionCell(const Lumigraph& lumigraph, int u, int v);

    // --- pixels
    void chooseByRays(const M_Vector3& centre, float radius, float pixel);
    void transferFace(const View& view, int face, const PortalBeam* beam);
    void estimateStrips(const EmittingRegion* light);
    void estimateBand(Band& band, const EmittingRegion* light);
    void keepReceived(const Band& band, float factor);

    // --- rays
    void gatherBand(Band& band, const ShotLight& light);
    void gatherPortals(const ShotLight& light);
    void gatherPortal(Exit& exit, const ShotLight& light);

    // --- light maps
    void reachEdges(const StripSurface& strip);

    Scene& m_scene;
    const Cell& m_cell;
    const Lumigraphs& m_incoming;
    CellSurfaces m_surfaces;
    RayTracer m_tracer;
    Random m_random;
    std::vector<TexelLight> m_texels;
    std::vector<StripLight> m_strips;
    std::vector<Band> m_bands;
    std::vector<std::size_t> m_shares; // the ends of what one thread takes at a time
    std::vector<Exit> m_exits;

    float m_maxEnergyPerShoot = 0, m_minShootEnergy = 0;
    int m_hemicubeResolution = 0;
    bool m_usesPixels = false;
    SoftRenderer m_pictures[Hemicube::Faces];
    std::vector<Hit> m_hits[Hemicube::Faces];
    unsigned m_stepCounter = 1;

    // Where the work stands: at a direction of a lumigraph first, at a region of the shooter later.
    std::size_t m_lumigraph = 0;
    int m_direction = 0;
    double m_lumigraphShotEnergy = 0;
    std::vector<std::uint32_t> m_lamps; // that have not shone yet, the brightest last
    std::uint32_t m_shooter = NoID;
    std::vector<TexelRect> m_regions; // of the shooter, the brightest last
};

} // namespace GI
