/*
 * Builds test scenes out of rectangles: add() turns one into a strip of two triangles with a
 * one-texel texture and maps of its own, addBox() joins six of them, and received() reads the
 * light back once a solver has filled the maps. A room works directly on the scene and on the cell
 * that it adds there, so the scene must outlive it. Strips are numbered in the order of the calls,
 * and the tests find surfaces by that order.
 */
#pragma once

#include "gi/scene/Colour.h"
#include "gi/scene/Scene.h"

#include <bit>
#include <cmath>

// Builds cells from rectangles, as the lighting server hands them out: a light map for each, with a border of
// one and a half texels.
class Room {
public:
    struct Surface {
        GI::Color8 colour = {179, 179, 179, 255}; // 70 %
        float emission = 0;
        float density = 4; // texels per unit
        // Chooses between light gathered by rays (true) and by the pixels of hemicubes (false).
        bool gathered = false;
        GI::Polygon::RenderSpec spec = GI::Polygon::Opaque;
    };

    // Each new room writes these settings again, so a test that needs other values has to set them
    // after it has built its rooms.
    explicit Room(GI::Scene& scene) : m_scene(scene), m_cell(scene.addCell()) {
        scene.viewportSize = 64;
        scene.maxEnergyPerShoot = 2;
        scene.minShootEnergy = 0.05f;
    }

    // The rectangle is seen from where u, v and the view from there make a left hand: u ^ v looks at the
    // viewer.
    std::uint32_t add(const M_Vector3& corner, const M_Vector3& u, const M_Vector3& v,
                      const Surface& surface) {
        GI::Texture& texture = m_scene.addTexture();
        texture.format = GI::Texture::Format8;
        texture.images8[0].create(1, 1);
        texture.images8[0].pixel(0, 0) = surface.colour;

        const auto index = std::uint32_t(m_cell.strips.size());
        // A side of 3 units at density 4 needs 12 texels and gets 16, the next power of two. A
        // lamp's side of 0.5 units needs 2 and is raised to 8. Other surfaces get at least 4, of
        // which the border leaves one.
        const auto size = [&](const M_Vector3& side) {
            const int texels = int(std::ceil(side.length() * surface.density));
            return std::clamp(int(std::bit_ceil(unsigned(std::max(texels, 1)))), surface.emission > 0 ? 8 : 4,
                              256);
        };
        const int width = size(u), height = size(v);
        GI::Strip strip;
        strip.lightmapID = addMaps(width, height, index);
        strip.gathered = surface.gathered;
        strip.neverQueued = surface.spec == GI::Polygon::Add || surface.spec == GI::Polygon::NoShadows;

        const auto first = std::uint32_t(m_cell.vertices.size());
        for (const M_Vector3& p : {corner, corner + u, corner + u + v, corner + v})
            m_cell.vertices.push_back(p);
        // In a map 16 texels wide the corners lie at 1.5 and 14.5, so a filtered lookup at the
        // very edge of the surface still finds both its texels inside the map.
        const M_Vector2 at[] = {{1.5f, 1.5f},
                                {float(width) - 1.5f, 1.5f},
                                {float(width) - 1.5f, float(height) - 1.5f},
                                {1.5f, float(height) - 1.5f}};
        // Both triangles start at corner 0: the first takes corners 0, 1, 2 and the second 0, 2,
        // 3. area() needs the first to span both sides.
        for (const std::uint32_t half : {0, 1}) {
            GI::Polygon polygon;
            polygon.textureLayers.resize(1);
            polygon.textureLayers[0].textureID = texture.id;
            polygon.lightmapLayer.textureID = strip.lightmapID;
            polygon.radiosity = {surface.emission, surface.emission, surface.emission};
            polygon.renderSpec = surface.spec;
            for (std::uint32_t i = 0; i < 3; ++i) {
                const std::uint32_t vertex = i == 0 ? 0 : i + half;
                polygon.vertexIndices[i] = first + vertex;
                polygon.lightmapLayer.coordinates[i] = {at[vertex].x / float(width),
                                                        at[vertex].y / float(height)};
            }
            strip.polygonIndices.push_back(std::uint32_t(m_cell.polygons.size()));
            m_cell.polygons.push_back(polygon);
        }
        m_cell.strips.push_back(strip);
        // A lamp of 0.5 by 0.5 with emission 10000 adds 2500. Changing the radiosity of a polygon
        // afterwards leaves this sum as it was.
        m_cell.energy += surface.emission * (u ^ v).length();
        return index;
    }

    // Six surfaces that look inwards, or outwards: low x, high x, low y, high y, low z, high z.
    std::uint32_t addBox(const M_Vector3& low, const M_Vector3& high, bool inwards, const Surface& surface) {
        const M_Vector3 size = high - low, x(size.x, 0, 0), y(0, size.y, 0), z(0, 0, size.z);
        // Exchanging u and v turns u ^ v round, so the same six calls serve for rooms and for
        // solid blocks.
        const auto side = [&](const M_Vector3& corner, const M_Vector3& u, const M_Vector3& v) {
            return inwards ? add(corner, u, v, surface) : add(corner, v, u, surface);
        };
        // Tests count on from the returned index: plus 2 is the floor of a room.
        const std::uint32_t first = side(low, y, z);
        side(low + x, z, y);
        side(low, z, x);
        side(low + y, x, z);
        side(low, x, y);
        side(low + z, y, x);
        return first;
    }

    GI::Cell& cell() const { return m_cell; }

    // What a surface has received in all, without its own light.
    double received(std::uint32_t strip) const {
        // The mean of the map is weighted by coverage, so texels at the rim count by their part
        // inside. A mean of 350 with emission 100 on an area of 12 gives 3000. Red stands for the
        // whole emission, as add() sets the three channels alike.
        const GI::Strip& s = m_cell.strips[strip];
        const GI::ImageF& light = m_scene.lightMaps.at(s.lightmapID).imagesF[0];
        const GI::ImageIntensityF& coverage = m_scene.coverageMaps.at(s.lightmapID).intensityF[0];
        double sum = 0, covered = 0;
        for (std::size_t i = 0; i < light.pixelCount(); ++i) {
            sum += double(GI::luminance(light.pixels()[i])) * coverage.pixels()[i];
            covered += coverage.pixels()[i];
        }
        return (sum / covered - m_cell.polygons[s.polygonIndices[0]].radiosity.r) * area(strip);
    }
    // The edges used are u and u + v, and u ^ (u + v) equals u ^ v, so the first triangle yields
    // the area of the whole rectangle. For a strip cut down to one triangle this is twice its
    // area.
    double area(std::uint32_t strip) const {
        const GI::Polygon& p = m_cell.polygons[m_cell.strips[strip].polygonIndices[0]];
        const M_Vector3* v = m_cell.vertices.data();
        return double(((v[p.vertexIndices[1]] - v[p.vertexIndices[0]]) ^
                       (v[p.vertexIndices[2]] - v[p.vertexIndices[0]]))
                          .length());
    }

private:
    std::uint32_t addMaps(int width, int height, std::uint32_t strip) {
        GI::Texture& light = m_scene.addLightMap();
        light.format = GI::Texture::FormatF;
        light.imagesF[0].create(width, height);
        // The three maps of a strip are later looked up under the id of the light map, so they
        // have to be added together, one of each.
        GI::ImageIntensityF& coverage = m_scene.addCoverageMap(light.id).intensityF[0];
        GI::ImageIntensity32& ids = m_scene.addStripIdMap().intensity32[0];
        coverage.create(width, height);
        ids.create(width, height);
        // Of the two texels around a texel's middle, the part inside the border.
        const auto covered = [](int i, int size) {
            // Across a map of 8 texels this gives 0, 0.5, 1, 1, 1, 1, 0.5, 0, and across one of 4
            // it gives 0, 0.5, 0.5, 0.
            return std::max(std::min(float(i) + 1.5f, float(size) - 1.5f) - std::max(float(i) - 0.5f, 1.5f),
                            0.0f) /
                   2;
        };
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                coverage.pixel(x, y) = covered(x, width) * covered(y, height);
                // The outermost ring has no coverage and so belongs to no strip.
                ids.pixel(x, y) = coverage.pixel(x, y) > 0 ? strip : GI::NoID;
            }
        }
        return light.id;
    }

    GI::Scene& m_scene;
    GI::Cell& m_cell;
};
