#include "lighting/bounceworker/SoftRenderer.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace GI {

namespace {

using Vector = M_Vector3d;

// In which part of its pixel each of 32 rows has its sample. Fewer rows use the first entries.
constexpr int Columns[32] = {24, 8, 16, 0, 28, 12, 20, 4, 26, 10, 18, 2, 30, 14, 22, 6,
                             25, 9, 17, 1, 29, 13, 21, 5, 27, 11, 19, 3, 31, 15, 23, 7};

// One side of a triangle: where it meets a row.
struct Side {
    double position, slope;

    double at(double y) const { return position + slope * y; }
};

// The first pixel whose sample lies at or behind the position.
int firstPixel(double position, int width) {
    const double inside = std::min(position > 0 ? position : 0.0, double(width));
    const int whole = int(inside);
    return whole + (inside > whole);
}

// Turns places into the coordinates (x w, y w, w), of which w is 1 on the picture plane.
class Projection {
public:
    explicit Projection(const View& view) : m_eye(view.eye) {
        const Vector right(view.right), down(view.down), corner(view.corner);
        const double volume = right.dot(down ^ corner);
        m_toX = (down ^ corner) / volume;
        m_toY = (corner ^ right) / volume;
        m_toW = (right ^ down) / volume;
    }
    Vector operator()(const M_Vector3& place) const {
        const Vector d(place - m_eye);
        return {m_toX.dot(d), m_toY.dot(d), m_toW.dot(d)};
    }

private:
    M_Vector3 m_eye;
    Vector m_toX, m_toY, m_toW;
};

} // namespace

void SoftRenderer::init(int width, int height, int samples) {
    m_width = width;
    m_height = height;
    m_samples = std::clamp(int(std::bit_floor(unsigned(std::max(samples, 1)))), 1, 32);
    clear();
}

void SoftRenderer::clear() {
    const std::size_t size = index(rows());
    m_nearness.assign(size, 0.0f);
    m_facets.assign(size, NoID);
    m_layers.clear();
    m_fragments.clear();
}

float SoftRenderer::sampleX(int row) const {
    if (m_samples == 1) return 0.5f;
    const int shift = 5 - std::countr_zero(unsigned(m_samples));
    return (float(Columns[row % m_samples] >> shift) + 0.5f) / float(m_samples);
}

// How near a triangle is at a pixel, and how that changes.
struct SoftRenderer::Nearness {
    float atCorner, perX, perY;

    Nearness(const View& view, const Facet& facet, float depth) {
        // Walls can stand back to back in one plane: the one that faces the eye is the nearer one.
        const M_Vector3 plane = facet.normal * ((depth < 0 ? 1 : 0.9999f) / depth);
        atCorner = plane.dot(view.corner);
        perX = plane.dot(view.right);
        perY = plane.dot(view.down);
    }
};

// What a triangle takes up of the picture: in each row what lies between its sides.
//
// Nothing is cut. In the coordinates of the projection the sides are planes through the eye, also where the
// triangle reaches behind the eye; and neighbours compute the same side.
struct SoftRenderer::Outline {
    double top = 0, bottom = 0;
    Side starts[4], ends[4];
    int startCount = 0, endCount = 0;
    bool reachesEye = false, empty = false;

    // Finds the rows. False when the triangle lies beside the picture or behind the eye.
    bool findRows(const View& view, const Vector (&corners)[3]) {
        const double width = view.width, height = view.height;
        bool behind = true, before = true, left = true, beyond = true, above = true, below = true;
        for (const Vector& p : corners) {
            behind &= p.z <= view.nearest;
            before &= p.z > view.nearest;
            left &= p.x <= 0;
            beyond &= p.x >= width * p.z;
            above &= p.y <= 0;
            below &= p.y >= height * p.z;
        }
        if (behind || left || beyond || above || below) return false;
        reachesEye = !before;
        top = before ? height : 0;
        bottom = before ? 0 : height;
        if (before) {
            for (const Vector& p : corners) {
                top = std::min(top, p.y / p.z);
                bottom = std::max(bottom, p.y / p.z);
            }
        }
        return true;
    }

    void findSides(const Vector (&corners)[3]) {
        const double side = corners[0].dot(corners[1] ^ corners[2]) < 0 ? -1 : 1;
        for (int i = 0; i < 3; ++i) {
            const Vector edge = (corners[i] ^ corners[(i + 1) % 3]) * side;
            bound(edge.x, edge.y, edge.z);
        }
    }

    void endBeforeEye(const View& view, const Nearness& nearness) {
        if (reachesEye) bound(-nearness.perX, -nearness.perY, 1 / double(view.nearest) - nearness.atCorner);
    }

private:
    // What is seen has a x + b y + c > 0.
    void bound(double a, double b, double c) {
        if (a > 0)
            starts[startCount++] = {-c / a, -b / a};
        else if (a < 0)
            ends[endCount++] = {-c / a, -b / a};
        else if (b > 0)
            top = std::max(top, -c / b);
        else if (b < 0)
            bottom = std::min(bottom, -c / b);
        else
            empty |= c <= 0;
    }
};

void SoftRenderer::render(const View& view, std::span<const Facet> facets) {
    const Projection project(view);
    for (std::uint32_t i = 0; i < facets.size(); ++i) {
        const Facet& facet = facets[i];
        // Seen from within its plane a triangle is a line.
        const float depth = -facet.height(view.eye);
        if (std::abs(depth) < 1e-6f) continue;

        const Vector corners[3] = {project(facet.corners[0]), project(facet.corners[1]),
                                   project(facet.corners[2])};
        Outline outline;
        if (!outline.findRows(view, corners)) continue;
        const Nearness nearness(view, facet, depth);
        outline.findSides(corners);
        outline.endBeforeEye(view, nearness);
        if (!outline.empty) fill(outline, nearness, i, facet.opaque());
    }
}

void SoftRenderer::fill(const Outline& outline, const Nearness& nearness, std::uint32_t facet, bool opaque) {
    if (!opaque && m_layers.empty()) m_layers.assign(index(rows()), -1);
    const int first = firstPixel(outline.top * m_samples - 0.5, rows()),
              last = firstPixel(outline.bottom * m_samples - 0.5, rows());
    const double step = 1.0 / m_samples; // exact: the number is a power of two
    for (int row = first; row < last; ++row) {
        const double y = (row + 0.5) * step;
        const float x = sampleX(row);
        double from = 0, to = m_width;
        for (int i = 0; i < outline.startCount; ++i) from = std::max(from, outline.starts[i].at(y) - x);
        for (int i = 0; i < outline.endCount; ++i) to = std::min(to, outline.ends[i].at(y) - x);
        const int start = firstPixel(from, m_width), end = firstPixel(to, m_width);
        if (start >= end) continue;
        const float near = nearness.atCorner + nearness.perX * (float(start) + x) + nearness.perY * float(y);
        if (opaque)
            drawSpan(row, start, end, facet, near, nearness.perX);
        else
            addLayers(row, start, end, facet, near, nearness.perX);
    }
}

void SoftRenderer::drawSpan(int row, int from, int to, std::uint32_t facet, float nearness, float step) {
    float* const nearest = &m_nearness[index(row) + std::size_t(from)];
    std::uint32_t* const seen = &m_facets[index(row) + std::size_t(from)];
    // The facet is chosen by a mask: of a condition the compiler makes a jump, and no vector instructions.
    for (int i = 0; i < to - from; ++i) {
        const float value = nearness + step * float(i);
        const std::uint32_t nearer = value > nearest[i] ? ~0u : 0;
        nearest[i] = std::max(nearest[i], value);
        seen[i] = (facet & nearer) | (seen[i] & ~nearer);
    }
}

void SoftRenderer::addLayers(int row, int from, int to, std::uint32_t facet, float nearness, float step) {
    for (int i = from; i < to; ++i) {
        const std::size_t sample = index(row) + std::size_t(i);
        const float value = nearness + step * float(i - from);
        if (value <= m_nearness[sample]) continue;
        std::int32_t* place = &m_layers[sample];
        while (*place >= 0 && m_fragments[std::size_t(*place)].nearness >= value)
            place = &m_fragments[std::size_t(*place)].next;
        const std::int32_t next = *place;
        *place = std::int32_t(m_fragments.size());
        m_fragments.push_back({value, facet, next});
    }
}

Image8 SoftRenderer::shade(const View& view, std::span<const Facet> facets, const ColorF& background,
                           const Colour& colour) const {
    Image8 picture(m_width, m_height);
    for (int y = 0; y < m_height; ++y) {
        for (int x = 0; x < m_width; ++x) {
            ColorF sum;
            for (int row = y * m_samples; row < (y + 1) * m_samples; ++row) {
                const M_Vector3 way =
                    view.direction(float(x) + sampleX(row), (float(row) + 0.5f) / float(m_samples));
                ColorF through = {1, 1, 1};
                const auto see = [&](std::uint32_t index, float nearness) {
                    const M_Vector3 point = view.eye + way / nearness;
                    const ColorF seen = colour(facets[index], point),
                                 passed = facets[index].transmission(point);
                    sum = {sum.r + seen.r * through.r, sum.g + seen.g * through.g,
                           sum.b + seen.b * through.b};
                    through = {through.r * passed.r, through.g * passed.g, through.b * passed.b};
                };
                const std::size_t sample = index(row) + std::size_t(x);
                if (!m_layers.empty())
                    for (std::int32_t i = m_layers[sample]; i >= 0; i = fragment(i).next)
                        if (fragment(i).nearness > m_nearness[sample])
                            see(fragment(i).facet, fragment(i).nearness);
                if (m_facets[sample] != NoID)
                    see(m_facets[sample], m_nearness[sample]);
                else
                    sum = {sum.r + background.r * through.r, sum.g + background.g * through.g,
                           sum.b + background.b * through.b};
            }
            const auto channel = [&](float value) {
                return std::uint8_t(std::clamp(value / float(m_samples), 0.0f, 1.0f) * 255);
            };
            picture.pixel(x, y) = {channel(sum.r), channel(sum.g), channel(sum.b), 255};
        }
    }
    return picture;
}

} // namespace GI
