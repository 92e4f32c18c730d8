#include "gi/scene/Colour.h"
#include "lighting/bounceworker/RadiositySolver.h"
#include "lighting/exchange/LightmapGutter.h"
#include "lighting/exchange/SharedTexels.h"

#include <cmath>
#include <map>

// What the light maps show in the end.
namespace GI {

// Texels at a strip's edge were lit at the middle of what it covers of them, while a light map shows them at
// their own. There the light is what it would become from the next texel on, so that a wall shows no seam
// where another strip goes on.
void RadiositySolver::reachEdges(const StripSurface& strip) {
    ImageF& map = m_scene.lightMaps[strip.source->lightmapID].imagesF[0];
    const auto forTexels = [&](const auto& work) {
        for (int y = strip.rect.y0; y <= strip.rect.y1; ++y)
            for (int x = strip.rect.x0; x <= strip.rect.x1; ++x)
                if (m_surfaces.texels[strip.texelIndex(x, y)].weight > 0) work(x, y);
    };
    // How far a texel was lit from its middle.
    const auto shift = [&](int x, int y) {
        const M_Vector3& point = m_surfaces.texels[strip.texelIndex(x, y)].point;
        return M_Vector2(strip.toX.dot(point) + strip.xOffset - float(x) - 0.5f,
                         strip.toY.dot(point) + strip.yOffset - float(y) - 0.5f);
    };
    const auto change = [&](int x, int y, int nextX, int nextY, int axis) {
        const float in = shift(x, y)[axis];
        if (std::abs(in) < 0.01f || nextX < strip.rect.x0 || nextX > strip.rect.x1 || nextY < strip.rect.y0 ||
            nextY > strip.rect.y1 || m_surfaces.texels[strip.texelIndex(nextX, nextY)].weight == 0)
            return ColorF();
        const float way =
            std::abs(in < 0 ? shift(nextX, nextY)[axis] - 1 - in : shift(nextX, nextY)[axis] + 1 - in);
        return (map.pixel(x, y) + map.pixel(nextX, nextY) * -1) * std::min(std::abs(in) / way, 1.0f);
    };
    // On a curve, which is mostly made of small triangles, by the plane that comes the closest to the light
    // around.
    const auto changeOnCurve = [&](int x, int y, const M_Vector2& in) {
        float xx = 0.001f, xy = 0, yy = 0.001f; // a row of texels has a slope, too
        ColorF alongX, alongY;
        for (int j = std::max(y - 1, strip.rect.y0); j <= std::min(y + 1, strip.rect.y1); ++j) {
            for (int i = std::max(x - 1, strip.rect.x0); i <= std::min(x + 1, strip.rect.x1); ++i) {
                if (m_surfaces.texels[strip.texelIndex(i, j)].weight == 0) continue;
                const M_Vector2 way = shift(i, j) + M_Vector2(float(i - x), float(j - y)) - in;
                const ColorF more = map.pixel(i, j) + map.pixel(x, y) * -1;
                xx += way.x * way.x, xy += way.x * way.y, yy += way.y * way.y;
                alongX += more * way.x, alongY += more * way.y;
            }
        }
        return (alongX * (xy * in.y - yy * in.x) + alongY * (xy * in.x - xx * in.y)) *
               (1 / (xx * yy - xy * xy));
    };
    forTexels([&](int x, int y) {
        const M_Vector2 in = shift(x, y);
        const std::uint32_t texel = strip.texelIndex(x, y);
        m_texels[texel].received =
            m_surfaces.texels[texel].normal != strip.normal
                ? changeOnCurve(x, y, in)
                : change(x, y, in.x > 0 ? x + 1 : x - 1, y, 0) + change(x, y, x, in.y > 0 ? y + 1 : y - 1, 1);
    });
    forTexels([&](int x, int y) {
        ColorF& light = map.pixel(x, y);
        light += m_texels[strip.texelIndex(x, y)].received;
        light = {std::max(light.r, 0.0f), std::max(light.g, 0.0f), std::max(light.b, 0.0f)};
    });
}

Scene::Table<Texture> RadiositySolver::finishCell() {
    std::map<std::uint32_t, ImageIntensityF> lit; // 1 for the texels of each light map that have light
    for (std::uint32_t i = 0; i < m_strips.size(); ++i) {
        commitShooter(i);
        const StripSurface& strip = m_surfaces.strips[i];
        if (strip.rect.empty()) continue;
        reachEdges(strip);
        const std::uint32_t id = strip.source->lightmapID;
        const ImageF& map = m_scene.lightMaps[id].imagesF[0];
        ImageIntensityF& isLit = lit.try_emplace(id, map.width(), map.height()).first->second;
        for (int y = strip.rect.y0; y <= strip.rect.y1; ++y)
            for (int x = strip.rect.x0; x <= strip.rect.x1; ++x)
                if (m_surfaces.texels[strip.texelIndex(x, y)].weight > 0) isLit.pixel(x, y) = 1;
    }
    for (const auto& [id, isLit] : lit) fillLightmapGutter(m_scene.lightMaps[id].imagesF[0], isLit);

    for (const StripSurface& strip : m_surfaces.strips)
        for (const StripSurface::SharedTexel& texel : strip.shared)
            lit.at(strip.source->lightmapID).pixel(texel.x, texel.y) = sharedCoverage(texel.kept);
    Scene::Table<Texture> coverage = m_scene.coverageMaps;
    for (auto& [id, texels] : lit) coverage.at(id).intensityF[0] = std::move(texels);
    return coverage;
}

} // namespace GI
