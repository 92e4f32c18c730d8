#pragma once

#include "gi/scene/Image.h"
#include "gi/scene/PortalFrame.h"

namespace GI {

struct LumigraphSettings {
    explicit LumigraphSettings(int dirResU = 16, int dirResV = 16) : dirResU(dirResU), dirResV(dirResV) {}

    // The portal whose frame is to be fitted. Without vertices the resolutions below are taken as they stand,
    // and the frame is copied from another lumigraph.
    std::span<const M_Vector3> vertices;
    M_Vector3 normal;
    float density = 8; // samples per unit of length

    int dirResU, dirResV;
    int spatialResX = 1, spatialResY = 1; // computed when there are vertices

    int splatCapacity = 10000;
    float tuning1 = 0.25f, tuning2 = 0.25f; // only carried
    bool noStorage = false;                 // counts the energy, but keeps no radiance and is not stored

    std::size_t cellCount() const { return std::size_t(spatialResX) * std::size_t(spatialResY); }
    std::size_t sampleCount() const { return cellCount() * std::size_t(dirResU) * std::size_t(dirResV); }
};

// Light waiting to be spread over a lumigraph's direction grid.
struct LumigraphSplat {
    int cellX, cellY;
    float dirU, dirV;
    ColorF colour;
};

// The light that crosses a portal: for each point of a grid on the portal, the radiance from each direction
// of a second grid.
//
// While it holds no light, its samples take no room, neither in memory nor in a file.
class Lumigraph {
public:
    // The samples that a lumigraph may have at most, 800 MB of them. A larger portal gets a coarser grid.
    static constexpr std::uint64_t MaxSamples = std::uint64_t(1) << 26;
    static constexpr int MaxResolution = 1 << 15; // along one side of either grid
    static constexpr int MaxSplats = 1 << 20;

    // Starts over, empty. The frame stays unless the settings have vertices to fit one.
    void build(const LumigraphSettings& settings);
    // Becomes empty; the grids and the frame stay.
    void clear();

    // Adds light that crosses the portal at one point and comes from another.
    void addLight(const M_Vector3& portalPoint, const M_Vector3& sourcePoint, const ColorF& colour);
    // Light that is added waits in a queue, and reaches the samples in batches.
    void queueSplat(int cellX, int cellY, float weight, float dirU, float dirV, const ColorF& colour);
    void flushSplats();

    // Adds another's light. When the grids differ it says so, changes nothing and returns false.
    bool accumulate(const Lumigraph& other);

    // From a world point on the portal to the spatial grid, and from a world direction to the direction grid.
    M_Vector2 spatialCoords(const M_Vector3& point) const;
    M_Vector2 directionCoords(const M_Vector3& direction) const;
    // The world point on the portal sphere where light of a grid direction comes out, on the far side.
    M_Vector3 directionPoint(float u, float v) const;

    ColorF radiance(int x, int y, int u, int v) const;
    // What the whole portal sends along one grid direction: a pixel for each spatial grid point.
    void directionImage(int u, int v, ImageF& image) const;
    // The luminance that arrived at a spatial grid point.
    float cellLuminance(int x, int y) const;

    double energy() const { return m_energy; } // the luminance of all light that was added
    bool empty() const { return m_cellLuminance.empty(); }
    std::size_t queuedSplats() const { return m_splats.size(); }
    const LumigraphSettings& settings() const { return m_settings; }
    float cellArea() const; // of one cell of the spatial grid

    const PortalFrame& getFrame() const { return m_frame; }
    void setFrame(const PortalFrame& frame) { m_frame = frame; }
    void copyFrame(const Lumigraph& other) { m_frame = other.m_frame; }
    void move(const M_Vector3& way) { m_frame.centre += way; } // with its portal

    // Both throw a StreamError. Writing flushes the queue first.
    void write(BinStream& stream);
    void read(BinStream& stream);
    // The energy alone, from the start of a stored lumigraph.
    static double readEnergy(BinStream& stream);

private:
    std::size_t cellIndex(int x, int y) const {
        return std::size_t(y) * std::size_t(m_settings.spatialResX) + std::size_t(x);
    }
    std::size_t sampleIndex(int x, int y, int u, int v) const;
    void makeSamples();
    void spread(const LumigraphSplat& splat);

    double m_energy = 0;
    LumigraphSettings m_settings;
    PortalFrame m_frame;
    std::vector<LumigraphSplat> m_splats;
    // Without elements as long as no light arrived.
    std::vector<ColorF> m_radiance;
    std::vector<float> m_cellLuminance;
};

} // namespace GI
