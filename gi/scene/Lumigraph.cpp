/*
 * Collects light that crosses a portal in two linked grids, one of points on the portal and one of
 * directions. A ray given to addLight is followed to the portal sphere, turned into grid positions
 * and shared among the neighbouring points as splats, which wait in a queue until flushSplats
 * spreads them over the directions. Energy and cell luminance are counted at once, while radiance
 * lags behind until the flush, so radiance and directionImage miss what is still queued. The
 * arrays are made when first needed and must fit the resolutions in the settings, which is why
 * build ends by emptying everything.
 */
#include "gi/scene/Lumigraph.h"

#include "gi/stream/Console.h"

#include <bit>
#include <numbers>

namespace GI {

namespace {

using Vector = M_Vector3d;

constexpr double QuarterPi = std::numbers::pi / 4;

// The weights add up to 1, so a grey of 0.5 has a luminance of 0.5.
float luminance(const ColorF& c) { return 0.3f * c.r + 0.59f * c.g + 0.11f * c.b; }

// The smallest power of two that gives the density along a side.
int gridSize(float halfExtent, float density) {
    // For a half extent of 1.5 and a density of 8 this is 24, which becomes 32. An extent of 0
    // gives one sample.
    const float samples = std::fmin(std::abs(2 * halfExtent * density), Lumigraph::MaxResolution);
    return int(std::bit_ceil(unsigned(samples)));
}

// Into the grid, also for what a damaged frame gives.
float toGrid(double value, int size) { return float(std::fmax(0.0, std::fmin(size - 1.0, value))); }

// The grid points around a position on one axis, and their weights. At the last point there is only one.
struct Neighbours {
    int first, count;
    float weight[2];

    // Position 3.25 gives first 3 with the weights 0.75 and 0.25. The count is worked out from
    // first, which has to stay declared before it.
    Neighbours(float position, int size) : first(int(position)), count(first + 1 < size ? 2 : 1) {
        weight[1] = position - float(first);
        weight[0] = 1 - weight[1];
    }
};

} // namespace

void Lumigraph::build(const LumigraphSettings& settings) {
    // The fit comes first because it throws for an unusable portal, and then the old settings and
    // light are still whole.
    if (!settings.vertices.empty()) m_frame.fit(settings.vertices, settings.normal);
    m_settings = settings;
    LumigraphSettings& s = m_settings;
    if (!s.vertices.empty()) {
        s.spatialResX = gridSize(m_frame.halfExtentU, s.density);
        s.spatialResY = gridSize(m_frame.halfExtentV, s.density);
        s.vertices = {}; // they are the caller's and may go
    }
    s.splatCapacity = std::clamp(s.splatCapacity, 4, MaxSplats);
    int* const sides[] = {&s.spatialResX, &s.spatialResY, &s.dirResU, &s.dirResV};
    for (int* side : sides) *side = std::clamp(*side, 1, MaxResolution);
    // Halves the longest side, the first of equals, until the product fits. 1024 x 1024 points
    // with 16 x 16 directions are 2^28 samples; both spatial sides drop to 512, which makes 2^26
    // and is allowed. Four sides at their limit give 2^60, which still fits a 64-bit size.
    const auto shorter = [](const int* a, const int* b) { return *a < *b; };
    while (s.sampleCount() > MaxSamples) **std::max_element(std::begin(sides), std::end(sides), shorter) /= 2;
    // Arrays made for the former resolutions would be indexed wrongly with the new ones.
    clear();
}

void Lumigraph::clear() {
    m_energy = 0;
    m_splats.clear();
    // Not {}, which would keep the memory.
    m_radiance = std::vector<ColorF>();
    m_cellLuminance = std::vector<float>();
}

void Lumigraph::addLight(const M_Vector3& portalPoint, const M_Vector3& sourcePoint, const ColorF& colour) {
    // Where the ray, followed back to the source, leaves the portal sphere.
    const Vector start = Vector(portalPoint) - Vector(m_frame.centre);
    const Vector ray = Vector(sourcePoint) - Vector(portalPoint);
    const double radius = m_frame.sphereRadius;
    // Solves |start + t * ray| = radius for t, with t = 1 at the source. From a portal point
    // inside the sphere the roots have opposite signs, and the larger one is towards the source.
    // With start 0, a ray of length 2 and radius 1.1, d is 19.36 and t is 4.4 / 8 = 0.55.
    const double a = ray.dot(ray), b = 2 * ray.dot(start), c = start.dot(start) - radius * radius;
    const double d = b * b - 4 * a * c;
    // A NaN passes this comparison and the next, and is stopped by the distance test after them.
    if (d < 0) {
        consolePrintf("d < 0!\n");
        return;
    }
    if (std::sqrt(d) - b < 0) {
        consolePrintf("t < 0!\n");
        return;
    }
    const Vector source = start + ray * ((std::sqrt(d) - b) / (2 * a));
    // Written so that a ray without a length is refused too.
    if (!(std::abs(std::sqrt(source.dot(source)) - radius) < 0.0001)) {
        consolePrintf("projection not on portal sphere!\n");
        return;
    }
    // Light has to come from the side that the normal points to, since the direction grid covers
    // just that hemisphere.
    if (source.dot(Vector(m_frame.axes[2])) < 0) {
        consolePrintf("wrong side of portal!\n");
        return;
    }

    // Done after the refusals, so that a refused ray leaves an empty lumigraph empty.
    makeSamples();
    const float light = luminance(colour), area = cellArea();
    m_energy += light;
    // The direction is that of the exit point as seen from the portal's centre, not that of the
    // ray itself.
    const M_Vector2 cell = spatialCoords(portalPoint), direction = directionCoords(M_Vector3(source));
    const ColorF perArea{colour.r / area, colour.g / area, colour.b / area};
    const Neighbours xs(cell.x, m_settings.spatialResX), ys(cell.y, m_settings.spatialResY);
    for (int j = 0; j < ys.count; ++j) {
        for (int i = 0; i < xs.count; ++i) {
            const int x = xs.first + i, y = ys.first + j;
            // The weights add up to 1 over the neighbours, so no light is gained or lost. A cell
            // position of (3.25, 7.5) gives 0.375 twice and 0.125 twice.
            const float weight = xs.weight[i] * ys.weight[j];
            queueSplat(x, y, weight, direction.x, direction.y, perArea);
            m_cellLuminance[cellIndex(x, y)] += light * weight;
        }
    }
}

// Flushes before it adds, so the queue never outgrows its capacity. The cell and direction must
// lie within the grids, as nothing checks them later on.
void Lumigraph::queueSplat(int cellX, int cellY, float weight, float dirU, float dirV, const ColorF& colour) {
    if (m_splats.size() >= std::size_t(m_settings.splatCapacity)) flushSplats();
    m_splats.push_back({cellX, cellY, dirU, dirV, {weight * colour.r, weight * colour.g, weight * colour.b}});
}

void Lumigraph::flushSplats() {
    // Splats can be queued without addLight, so the arrays may not exist yet. They are made even
    // for an empty queue, after which empty() is false.
    makeSamples();
    for (const LumigraphSplat& splat : m_splats) spread(splat);
    m_splats.clear();
}

void Lumigraph::spread(const LumigraphSplat& splat) {
    // Without storage m_radiance has no elements to index.
    if (m_settings.noStorage) return;
    const Neighbours us(splat.dirU, m_settings.dirResU), vs(splat.dirV, m_settings.dirResV);
    for (int j = 0; j < vs.count; ++j) {
        for (int i = 0; i < us.count; ++i) {
            const float weight = us.weight[i] * vs.weight[j];
            ColorF& sample = m_radiance[sampleIndex(splat.cellX, splat.cellY, us.first + i, vs.first + j)];
            sample.r += weight * splat.colour.r;
            sample.g += weight * splat.colour.g;
            sample.b += weight * splat.colour.b;
        }
    }
}

bool Lumigraph::accumulate(const Lumigraph& other) {
    const LumigraphSettings &s = m_settings, &o = other.m_settings;
    // Equal grids make the arrays below match index by index. The frames are not compared.
    if (s.spatialResX != o.spatialResX || s.spatialResY != o.spatialResY || s.dirResU != o.dirResU ||
        s.dirResV != o.dirResV) {
        consolePrintf("\n\n\n\nAccumulate: Size mismatch! (%d, %d, %d, %d) vs. (%d, %d, %d, %d)\n\n\n",
                      s.spatialResX, s.spatialResY, s.dirResU, s.dirResV, o.spatialResX, o.spatialResY,
                      o.dirResU, o.dirResV);
        return false;
    }
    makeSamples();
    m_energy += other.m_energy;
    for (std::size_t i = 0; i < other.m_cellLuminance.size(); ++i)
        m_cellLuminance[i] += other.m_cellLuminance[i];
    if (m_settings.noStorage) return true;
    for (std::size_t i = 0; i < other.m_radiance.size(); ++i) {
        m_radiance[i].r += other.m_radiance[i].r;
        m_radiance[i].g += other.m_radiance[i].g;
        m_radiance[i].b += other.m_radiance[i].b;
    }
    // The other is const and cannot flush its queue, so its waiting splats are spread straight
    // into these samples.
    for (const LumigraphSplat& splat : other.m_splats) spread(splat);
    return true;
}

M_Vector2 Lumigraph::spatialCoords(const M_Vector3& point) const {
    const M_Vector2 portal = m_frame.portalCoords(point);
    // A point on the far edge stays just inside the last cell.
    const auto coordinate = [](float position, int size) {
        // Maps -1..1 to 0..size - 1. With 32 points the centre gives 15.5, and the far edge 31 *
        // 0.999 = 30.97, which still has two neighbours.
        const float share = (position + 1) * 0.5f;
        return float(size - 1) * (share == 1 ? 0.999f : share);
    };
    return {coordinate(portal.x, m_settings.spatialResX), coordinate(portal.y, m_settings.spatialResY)};
}

// The hemisphere becomes a disk of the same area, and the disk a square by Shirley's and Chiu's concentric
// map.
M_Vector2 Lumigraph::directionCoords(const M_Vector3& direction) const {
    const M_Vector3 local = m_frame.toLocal(direction * (1 / std::sqrt(direction.lengthSquared())));
    // For a unit vector r * r comes to 1 - z: the normal lands in the middle of the disk, and
    // directions within the portal's plane on its rim.
    const double k = std::sqrt(1.0 + local.z), a = local.x / k, b = local.y / k, r = std::hypot(a, b);
    double angle = std::atan2(b, a);
    // Angles now run from -1 to 7 quarters of pi, so the four wedges can be tested in rising
    // order.
    if (angle < -QuarterPi) angle += 8 * QuarterPi;
    double p, q;
    // In each wedge one coordinate is r or -r, and the other grows evenly with the angle. For r =
    // 0.5 and an angle of pi / 8, p is 0.5 and q is 0.25, which is (11.25, 9.375) on a 16 x 16
    // grid.
    if (angle < QuarterPi) {
        p = r;
        q = angle * r / QuarterPi;
    } else if (angle < 3 * QuarterPi) {
        p = -(angle - 2 * QuarterPi) * r / QuarterPi;
        q = r;
    } else if (angle < 5 * QuarterPi) {
        p = -r;
        q = -(angle - 4 * QuarterPi) * r / QuarterPi;
    } else {
        p = (angle - 6 * QuarterPi) * r / QuarterPi;
        q = -r;
    }
    // A NaN ends up at size - 1, because fmin passes over it.
    return {toGrid((m_settings.dirResU - 1) / 2.0 * (p + 1), m_settings.dirResU),
            toGrid((m_settings.dirResV - 1) / 2.0 * (q + 1), m_settings.dirResV)};
}

// Undoes the square and disk maps of directionCoords, but with the sign of z turned, which puts
// the point on the other side of the portal's plane.
M_Vector3 Lumigraph::directionPoint(float u, float v) const {
    const auto fromGrid = [](float position, int size) {
        // A grid of one point stands for the middle, where the division would be 0 / 0.
        return size > 1 ? 2.0 * position / (size - 1) - 1 : 0.0;
    };
    const double a = fromGrid(u, m_settings.dirResU), b = fromGrid(v, m_settings.dirResV);
    double r, angle;
    // Angles are counted in quarters of pi here. Grid position (11.25, 9.375) of 16 x 16 gives a =
    // 0.5 and b = 0.25, hence r = 0.5 and angle 0.5.
    if (a > -b) {
        r = a > b ? a : b;
        angle = a > b ? b / a : 2 - a / b;
    } else {
        r = a < b ? -a : -b;
        // In this branch b is 0 only in the middle of the grid, where the angle does not matter.
        angle = a < b ? 4 + b / a : b != 0 ? 6 - a / b : 0;
    }
    const double x = r * std::cos(angle * QuarterPi), y = r * std::sin(angle * QuarterPi);
    // The stretch gives the vector unit length: m * (2 - m) + (m - 1)^2 = 1.
    const double m = x * x + y * y, stretch = std::sqrt(2 - m);
    const Vector local = Vector(x * stretch, y * stretch, m - 1) * m_frame.sphereRadius;
    return m_frame.centre + m_frame.toWorld(M_Vector3(local));
}

ColorF Lumigraph::radiance(int x, int y, int u, int v) const {
    return m_radiance.empty() ? ColorF() : m_radiance[sampleIndex(x, y, u, v)];
}

void Lumigraph::directionImage(int u, int v, ImageF& image) const {
    const int width = m_settings.spatialResX, height = m_settings.spatialResY;
    // Clearing matters for a lumigraph without radiance, which returns before any pixel is written
    // and would leave the former picture.
    if (image.width() != width || image.height() != height)
        image.create(width, height);
    else
        image.clear();
    if (m_radiance.empty()) return;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) image.pixel(x, y) = m_radiance[sampleIndex(x, y, u, v)];
}

// Not divided by the cell's area, and queued light is already in it.
float Lumigraph::cellLuminance(int x, int y) const {
    return m_cellLuminance.empty() ? 0 : m_cellLuminance[cellIndex(x, y)];
}

float Lumigraph::cellArea() const {
    // Grid points lie on the edges too, so 32 points span 31 cells. An extent of 0 over 0 cells
    // gives NaN, which also fails the comparison below.
    const float area = (2 * m_frame.halfExtentV / float(m_settings.spatialResY - 1)) *
                       (2 * m_frame.halfExtentU / float(m_settings.spatialResX - 1));
    // A grid of a single row has no cells: its light spreads until nothing is left.
    return area > 0 ? area : std::numeric_limits<float>::infinity();
}

std::size_t Lumigraph::sampleIndex(int x, int y, int u, int v) const {
    // Here y runs faster than x, the reverse of cellIndex, so the two arrays number cells
    // differently. On 4 x 8 points with 16 x 16 directions, (1, 2, 3, 4) is cell 10 and sample
    // 2612, while cellIndex(1, 2) is 9. Stored files hold the samples in this order.
    const std::size_t cell = std::size_t(x) * std::size_t(m_settings.spatialResY) + std::size_t(y);
    return (cell * std::size_t(m_settings.dirResU) + std::size_t(u)) * std::size_t(m_settings.dirResV) +
           std::size_t(v);
}

// New elements start at zero and existing ones stay, so repeated calls change nothing while the
// resolutions are the same.
void Lumigraph::makeSamples() {
    m_cellLuminance.resize(m_settings.cellCount());
    if (!m_settings.noStorage) m_radiance.resize(m_settings.sampleCount());
}

} // namespace GI
