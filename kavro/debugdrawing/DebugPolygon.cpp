/*
 * Projects the start of each edge into the polygon's own plane, shifts the corners so that their
 * average is the origin, and scales them by the farthest one. The number is written before the map
 * mode changes, so its place and size follow the units the context came with. A polygon without
 * edges, or with all corners in one place, ends after the number, which also keeps zero out of the
 * divisions.
 */
#include "kavro/debugdrawing/DebugPolygon.h"

#include "platform/mfc/String.h"
#include "platform/windows/DC.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>

void drawDebugPolygon(const KV_Polygon* polygon, CDC* dc) {
    CFont font;
    font.CreatePointFont(100, "Arial");
    CFont* const oldFont = dc->SelectObject(&font);
    CString number;
    number.Format("Polygon %d", static_cast<int>(polygon->m_index));
    dc->TextOut(0, 0, number);
    // The font has to leave the context before it goes out of scope.
    dc->SelectObject(oldFont);

    dc->SetMapMode(MM_LOMETRIC);
    dc->SetWindowOrg(0, 0);
    const CSize extent = dc->GetWindowExt();
    if (polygon->m_edges.empty()) return;

    const auto space = polygon->getSpace();
    std::vector<M_Vector2d> corners;
    M_Vector2d center;
    for (const KV_Edge& edge : polygon->m_edges) {
        corners.push_back(space.project(edge.getLocal(0)));
        center += corners.back();
    }
    center /= static_cast<double>(corners.size());
    double radius = 0;
    for (auto& corner : corners) {
        corner -= center;
        radius = std::max(radius, corner.length());
    }
    if (radius == 0) return;

    // With an extent of 1000 by 500 and a square of side 2, the radius is 1.414 and the scale
    // about 636, so each corner lies 900 from the middle.
    const double scale = std::max(extent.cx, extent.cy) / radius * 0.9;
    const auto place = [scale](const M_Vector2d& corner) {
        return CPoint(static_cast<int>(std::lround(corner.x * scale)),
                      static_cast<int>(std::lround(corner.y * scale)));
    };
    for (std::size_t i = 0; i != corners.size(); ++i) {
        const CPoint from = place(corners[i]), to = place(corners[(i + 1) % corners.size()]);
        dc->MoveTo(from.x, from.y);
        dc->FillSolidRect({from.x - 2, from.y - 2, from.x + 2, from.y + 2}, 0);
        dc->LineTo(to.x, to.y);
    }
}
