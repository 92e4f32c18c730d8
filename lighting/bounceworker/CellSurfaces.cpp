/*
 * Turns a cell into triangles, strip planes and light map texels that have a place, a normal and
 * an area. The steps build on each other: the facets come first, then a strip with a light map
 * takes its plane from its own range of them, then the strip ID maps tell which texels belong to
 * it, and at last those texels get their weight and place. A strip whose normal stays zero drops
 * out on the way and gets no texels.
 */
#include "lighting/bounceworker/CellSurfaces.h"

#include "lighting/bounceworker/ConvexPolygon.h"

#include <tbb/parallel_for.h>

#include <cmath>
#include <set>
#include <span>
#include <stdexcept>

namespace GI {

namespace {

// One test does for three numbers: a NaN or an infinity lasts through the additions, and two
// infinities of opposite sign make a NaN.
bool finite(const M_Vector3& v) { return std::isfinite(v.x + v.y + v.z); }

template <class T> const T& entry(const Scene::Table<T>& table, std::uint32_t id) {
    const auto found = table.find(id);
    if (found == table.end()) throw std::runtime_error("a light map or one of its companions is missing");
    return found->second;
}

} // namespace

CellSurfaces::CellSurfaces(const Scene& scene, const Cell& cell) {
    addFacets(scene, cell);
    for (StripSurface& strip : strips) layOut(strip, scene);
    findTexels(scene);
    // The strips can run side by side because each writes only to itself and to its own range of
    // texels, which already has its final size.
    tbb::parallel_for(std::size_t(0), strips.size(), [&](std::size_t i) { weighTexels(strips[i], scene); });
}

// A polygon becomes a facet once at the most, under the first strip that names it.
void CellSurfaces::addFacets(const Scene& scene, const Cell& cell) {
    std::vector<bool> added(cell.polygons.size());
    const auto add = [&](std::uint32_t index, std::uint32_t strip) {
        const Polygon& polygon = cell.polygons[index];
        if (added[index]) return;
        // Marked before the checks below, so that a polygon they refuse is not tried again by the
        // last loop.
        added[index] = true;
        Facet facet;
        for (int i = 0; i < 3; ++i) {
            if (polygon.vertexIndices[i] == NoID) return;
            facet.corners[i] = cell.vertices[polygon.vertexIndices[i]];
        }
        facet.normal = (facet.corners[1] - facet.corners[0]) ^ (facet.corners[2] - facet.corners[0]);
        facet.normal.normalize();
        if (!finite(facet.normal)) return;
        // What is laid onto another surface stands a little in front of it.
        for (M_Vector3& corner : facet.corners) corner += facet.normal * polygon.detailOffset;
        // Taken after the corners have moved, so that the plane is that of the shifted triangle.
        facet.distance = facet.normal.dot(facet.corners[0]);
        if (!std::isfinite(facet.distance)) return;
        facet.strip = strip;
        facet.source = &polygon;
        if (!polygon.textureLayers.empty()) {
            const auto texture = scene.textures.find(polygon.textureLayers[0].textureID);
            if (texture != scene.textures.end() && !texture->second.images8.empty() &&
                texture->second.images8[0].pixelCount() != 0)
                facet.texture = &texture->second.images8[0];
        }
        facets.push_back(facet);
    };

    strips.resize(cell.strips.size());
    for (std::uint32_t i = 0; i < strips.size(); ++i) {
        strips[i].source = &cell.strips[i];
        // The range is measured by the growth of the list, since polygons can be refused. With 10
        // facets so far and 4 polygons, one of them already added, it starts at 10 and has 3.
        strips[i].firstFacet = std::uint32_t(facets.size());
        for (const std::uint32_t polygon : cell.strips[i].polygonIndices) add(polygon, i);
        strips[i].facetCount = std::uint32_t(facets.size()) - strips[i].firstFacet;
    }
    // These get no light, but they are in its way.
    for (std::uint32_t i = 0; i < cell.polygons.size(); ++i) add(i, NoID);
}

// Takes the strip's plane and its place in the light map from its largest triangle.
void CellSurfaces::layOut(StripSurface& strip, const Scene& scene) {
    // Without a light map the normal stays zero and the rectangle empty, so the later steps pass
    // over the strip.
    if (strip.source->lightmapID == NoID) return;
    const ImageF& map = entry(scene.lightMaps, strip.source->lightmapID).imagesF.at(0);
    const float width = float(map.width()), height = float(map.height());
    float largest = 0;
    for (std::uint32_t i = 0; i < strip.facetCount; ++i) {
        const Facet& facet = facets[strip.firstFacet + i];
        const M_Vector3 u = facet.corners[1] - facet.corners[0], v = facet.corners[2] - facet.corners[0];
        const float area = (u ^ v).length() / 2;
        // Counts also the triangles whose coordinates turn out to be of no use below, because the
        // texels have to share the area of the whole strip.
        strip.area += area;
        if (!(area > largest)) continue;
        M_Vector2 at[3];
        for (int k = 0; k < 3; ++k) {
            at[k] = facet.source->lightmapLayer.coordinates[k];
            at[k] = {at[k].x * width, at[k].y * height};
        }
        const M_Vector2 s = at[1] - at[0], t = at[2] - at[0];
        // Twice the triangle's area in texels, with a sign. For u = (2, 0, 0) over s = (4, 0) and
        // v = (0, 3, 0) over t = (0, 6) it is 24, so across is (0.5, 0, 0) and down is (0, 0.5,
        // 0): half a unit for each texel.
        const float whole = s.x * t.y - s.y * t.x;
        const M_Vector3 across = (u * t.y - v * s.y) / whole, down = (v * s.x - u * t.x) / whole;
        const float scale = (across ^ down).dot(facet.normal);
        // Coordinates that fall into a line or a point give no usable scale. Such a triangle is
        // passed over before it counts as the largest, so a smaller one can still give the plane.
        if (!std::isfinite(1 / scale) || scale == 0) continue;

        largest = area;
        strip.normal = facet.normal;
        strip.distance = facet.distance;
        strip.across = across;
        strip.down = down;
        strip.origin = facet.corners[0] - across * at[0].x - down * at[0].y;
        // The inverse of across and down within the plane. In the example above scale is 0.25 and
        // toX is (2, 0, 0), two texels for each unit. A mirrored map has a negative scale, and
        // dividing by it keeps the directions right.
        strip.toX = (down ^ facet.normal) / scale;
        strip.toY = (facet.normal ^ across) / scale;
        strip.xOffset = at[0].x - strip.toX.dot(facet.corners[0]);
        strip.yOffset = at[0].y - strip.toY.dot(facet.corners[0]);
    }
    // No triangle was usable. Past this line the strip has at least one facet, which the access to
    // the first one below needs.
    if (largest == 0) return;
    const auto stripFacets = std::span(facets).subspan(strip.firstFacet, strip.facetCount);
    M_Vector3 low = stripFacets[0].corners[0], high = low;
    for (const Facet& facet : stripFacets) {
        for (const M_Vector3& p : facet.corners) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
    }
    // The sphere goes around the box of all corners, so it holds the strip but need not be the
    // smallest that does.
    strip.centre = (low + high) * 0.5f;
    strip.radius = (high - low).length() / 2;
}

void CellSurfaces::findTexels(const Scene& scene) {
    // Strips can share a map; the set has each map scanned once.
    std::set<std::uint32_t> maps;
    for (const StripSurface& strip : strips)
        if (strip.source->lightmapID != NoID) maps.insert(strip.source->lightmapID);
    for (const std::uint32_t map : maps) {
        const ImageF& light = entry(scene.lightMaps, map).imagesF.at(0);
        const ImageIntensityF& coverage = entry(scene.coverageMaps, map).intensityF.at(0);
        const ImageIntensity32& ids = entry(scene.stripIDMaps, map).intensity32.at(0);
        // weighTexels reads the coverage and the IDs at the same coordinates without checking
        // again, so the sizes have to agree here.
        if (ids.width() != light.width() || ids.height() != light.height() ||
            coverage.width() != light.width() || coverage.height() != light.height())
            throw std::runtime_error("the maps of a light map differ in size");
        for (int y = 0; y < ids.height(); ++y) {
            for (int x = 0; x < ids.width(); ++x) {
                const std::uint32_t id = ids.pixel(x, y);
                // An ID counts only if it names a strip of this cell that uses this very map and
                // has a plane.
                if (id < strips.size() && strips[id].source->lightmapID == map &&
                    strips[id].normal != M_Vector3())
                    strips[id].rect.include(x, y);
            }
        }
    }
    std::size_t count = 0;
    for (StripSurface& strip : strips) {
        if (strip.rect.empty()) continue;
        strip.firstTexel = std::uint32_t(count);
        // A rectangle of 4 by 2 texels has a stride of 5 and 3 rows, so it takes 15 places. The
        // sum is kept in a size_t so that the check below sees it before it could wrap.
        count += std::size_t(strip.stride()) * std::size_t(strip.rect.height() + 1);
    }
    if (count >= NoID) throw std::runtime_error("a cell has too many light map texels");
    texels.resize(count);
}

void CellSurfaces::weighTexels(StripSurface& strip, const Scene& scene) {
    if (strip.rect.empty()) return;
    const ImageIntensityF& coverage = entry(scene.coverageMaps, strip.source->lightmapID).intensityF[0];
    const ImageIntensity32& ids = entry(scene.stripIDMaps, strip.source->lightmapID).intensity32[0];
    // The strip ID map names a strip by its place in the vector, so the strip passed in has to be
    // an element of it.
    const std::uint32_t id = std::uint32_t(&strip - strips.data());
    double sum = 0;
    for (int y = strip.rect.y0; y <= strip.rect.y1; ++y) {
        for (int x = strip.rect.x0; x <= strip.rect.x1; ++x) {
            const float covered = coverage.pixel(x, y);
            if (ids.pixel(x, y) != id || !(covered > 0)) continue;
            texels[strip.texelIndex(x, y)].weight = covered;
            sum += covered;
        }
    }
    // What the map covers amounts to the strip's own area.
    const float scale = sum > 0 ? float(strip.area / sum) : 0;
    // With an area of 6 and coverages of 1, 1, 0.5 and 0.5 the scale is 2, and the weights 2, 2, 1
    // and 1 add up to 6 again.
    for (int y = strip.rect.y0; y <= strip.rect.y1; ++y)
        for (int x = strip.rect.x0; x <= strip.rect.x1; ++x) texels[strip.texelIndex(x, y)].weight *= scale;

    placeTexels(strip, 0);
    // A texel that the strip only comes near to lies at the nearby edge.
    placeTexels(strip, 0.5f);
    // What neither pass could place loses its weight, which makes forTexels skip it. Its area is
    // not passed on to the others.
    for (int y = strip.rect.y0; y <= strip.rect.y1; ++y) {
        for (int x = strip.rect.x0; x <= strip.rect.x1; ++x) {
            TexelSurface& texel = texels[strip.texelIndex(x, y)];
            if (texel.normal == M_Vector3()) texel.weight = 0;
        }
    }
}

// Finds the middle of what the strip covers of each texel, or of the texel with a margin around it. Skips
// texels that have their place.
void CellSurfaces::placeTexels(StripSurface& strip, float margin) {
    // Sums over the pieces of the facets in one texel. The facet with the largest piece later
    // gives the colour and the curve.
    struct Place {
        float area = 0, largest = 0;
        M_Vector3 centre, normal; // times the area
        const Facet* facet = nullptr;
    };
    const TexelRect& rect = strip.rect;
    std::vector<Place> places(std::size_t(strip.stride()) * std::size_t(rect.height() + 1));

    for (std::uint32_t f = 0; f < strip.facetCount; ++f) {
        const Facet& facet = facets[strip.firstFacet + f];
        ConvexPolygon outline(facet.corners[0], facet.corners[1], facet.corners[2]);
        // The box starts inside out at the ends of the rectangle, so low is never past the last
        // texel and high never before the first.
        M_Vector3 low(float(rect.x1), float(rect.y1), 0), high(float(rect.x0), float(rect.y0), 0);
        for (M_Vector3& p : std::span(outline.points, 3)) {
            p = {strip.toX.dot(p) + strip.xOffset, strip.toY.dot(p) + strip.yOffset, 0};
            low = {std::min(low.x, p.x), std::min(low.y, p.y), 0};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), 0};
        }
        // Negative numbers and NaN become 0 before the conversion to int. A low end of 5.7 with a
        // margin of 0.5 gives texel 5, unless the rectangle starts later.
        const auto first = [](float value, int least) {
            return std::max(int(std::fmax(value, 0.0f)), least);
        };
        const int x0 = first(low.x - margin, rect.x0), y0 = first(low.y - margin, rect.y0);
        const int x1 = std::min(first(high.x + margin, 0), rect.x1),
                  y1 = std::min(first(high.y + margin, 0), rect.y1);
        for (int y = y0; y <= y1; ++y) {
            // The row is cut once and then shared by its texels. A triangle and four cuts make 7
            // points at the most, which fits into MaxPoints.
            ConvexPolygon row = outline;
            row.clip({0, 1, 0}, float(y) - margin);
            row.clip({0, -1, 0}, -(float(y + 1) + margin));
            for (int x = x0; x <= x1; ++x) {
                const std::uint32_t index = strip.texelIndex(x, y);
                // Normals are written only after all facets are through, so within one pass no
                // facet hides a texel from the next one.
                if (texels[index].weight == 0 || texels[index].normal != M_Vector3()) continue;
                ConvexPolygon piece = row;
                piece.clip({1, 0, 0}, float(x) - margin);
                piece.clip({-1, 0, 0}, -(float(x + 1) + margin));
                const float area = piece.area();
                if (!(area > 0)) continue;
                Place& place = places[index - strip.firstTexel];
                const M_Vector3 centre = piece.centroid(), point = strip.pointAt(centre.x, centre.y);
                place.area += area;
                place.centre += point * area;
                if (area > place.largest) {
                    place.largest = area;
                    place.facet = &facet;
                }
                // The normals of the corners, mixed as far as the corners are away.
                const M_Vector2 at = facet.sideCoords(point);
                const M_Vector3* normals = facet.source->cornerVectors;
                place.normal +=
                    (normals[0] * (1 - at.x - at.y) + normals[1] * at.x + normals[2] * at.y) * area;
            }
        }
    }
    for (std::size_t i = 0; i < places.size(); ++i) {
        const Place& place = places[i];
        if (!place.facet) continue;
        TexelSurface& texel = texels[strip.firstTexel + i];
        const M_Vector3 point = place.centre / place.area;
        texel.colour = place.facet->surfaceTexel(point);
        texel.point = point + strip.normal * Lift;
        texel.normal = place.normal;
        texel.normal.normalize();
        // Most surfaces are flat, also where rounding has bent their normals or none were given.
        const float likeness = texel.normal.dot(strip.normal);
        // Also catches a NaN and normals that point away. The limit of 0.9999 is an angle of about
        // 0.8 degrees.
        if (!(likeness > 0) || likeness > 0.9999f) {
            texel.normal = strip.normal;
            continue;
        }
        // Facets that meet on a curve have to get the same light there. So each texel is lit close to its
        // middle, where the light map shows it.
        const M_Vector3 middle = strip.pointAt(float(rect.x0 + int(i) % strip.stride()) + 0.5f,
                                               float(rect.y0 + int(i) / strip.stride()) + 0.5f);
        const M_Vector3 close = place.facet->pulledInside(middle);
        const Facet::Curve curve = place.facet->curveAt(close + (point - close) * 0.3f);
        // Where the curve turns away from the strip, the texel keeps the flat point and the mixed
        // normal from above.
        if (!(curve.normal.dot(strip.normal) > 0)) continue;
        texel.point = curve.point + strip.normal * Lift;
        texel.normal = curve.normal;
        strip.isCurved = true;
    }
}

} // namespace GI
