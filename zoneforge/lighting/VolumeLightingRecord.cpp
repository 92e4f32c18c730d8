/*
 * Converts the light grids of a room into the cells the game reads and appends them to the body of
 * the file.
 */
#include "zoneforge/lighting/VolumeLightingRecord.h"

#include "runtime/zonert/LevelFormat.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/VolumeLighting.h"
#include "zoneforge/export/LevelExport.h"

#include <algorithm>
#include <cstring>

namespace zoneforge {
namespace {

using Cell = X_LevelLightCell;

Cell makeCell(const KV_VolumeLighting::LightingData& data, const KV_LightmapCurve& curve) {
    float ambient[3], intensity; // the stored ones lie at any address
    std::memcpy(ambient, data.ambient, sizeof ambient);
    std::memcpy(&intensity, &data.intensity, sizeof intensity);
    G_Color color;
    curve.mapColor(color, {ambient[0], ambient[1], ambient[2]});
    Cell cell{{color.r, color.g, color.b}, data.hue, data.saturation, {}, 0};
    std::copy(std::begin(data.direction), std::end(data.direction), cell.direction);
    cell.intensity = curve.mapColorExponential(intensity * 255) / 255;
    return cell;
}

} // namespace

void writeVolumeLighting(LevelExport& level, const KV_LevelEntityMesh& room) {
    // A copy, so that setting the scale leaves the document's curve as it was.
    KV_LightmapCurve curve = *level.document.getLightmaps()->getLightmapCurve();
    curve.setScale(1);
    // Lets a room without lighting take the same path: it writes a count of 0 and nothing more.
    static const std::vector<KV_VolumeLighting::Grid> none;
    const KV_VolumeLighting* const lighting = room.getVolumeLighting();
    const std::vector<KV_VolumeLighting::Grid>& grids = lighting ? lighting->getGrids() : none;

    R_MemoryFile& body = level.body;
    body << unsigned(grids.size());
    for (const KV_VolumeLighting::Grid& grid : grids) {
        for (const int count : grid.count) body << count;
        body << grid.min << grid.max;
        std::vector<Cell> cells;
        cells.reserve(grid.cells.size());
        for (const KV_VolumeLighting::LightingData& data : grid.cells) cells.push_back(makeCell(data, curve));
        // The cells go out as they lie in memory, so the layout of X_LevelLightCell is the file
        // format. Their number is not written; it has to follow from the grid's counts.
        body.write(cells.data(), unsigned(cells.size() * sizeof(Cell)));
        level.statistics.volumeLightingBytes += int(cells.size() * sizeof(Cell));
    }
}

} // namespace zoneforge
