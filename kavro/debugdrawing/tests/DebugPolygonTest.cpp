#include "kavro/debugdrawing/DebugPolygon.h"

#include "platform/windows/DC.h"
#include "platform/windows/tests/Gui.h"
#include "scenedoc/geometry/tests/MeshFixture.h"

#include <cmath>

// A picture of 100 by 50 millimetres, at 96 pixels to the inch, moved to where a corner must be.
static QImage pictureAround(const KV_Polygon* polygon, double u, double v) {
    QImage image(378, 189, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.translate(189 - u * 9.6 / 25.4, 94 + v * 9.6 / 25.4);
    CDC dc(painter);
    drawDebugPolygon(polygon, &dc);
    return image;
}

TEST_F(MeshFixture, ADebugPolygonReachesNineTenthsOfTheLargerExtent) {
    const KV_Polygon* const square = mesh->addFace({{5, 0, 5}, {5, 0, 7}, {7, 0, 7}, {7, 0, 5}});
    const double corner = 900 / std::sqrt(2.0);
    for (const auto& [u, v] : {std::pair{1, 1}, {1, -1}, {-1, -1}, {-1, 1}}) {
        const QImage image = pictureAround(square, u * corner, v * corner);
        const auto dark = [&](int x, int y) { return qGray(image.pixel(189 + x, 94 + y)) < 200; };
        EXPECT_TRUE(dark(0, 0)) << u << v;
        // The two sides lead from here towards the middle.
        EXPECT_TRUE(dark(-u * 50, 0)) << u << v;
        EXPECT_TRUE(dark(0, v * 50)) << u << v;
        EXPECT_FALSE(dark(u * 10, 0) || dark(0, -v * 10)) << u << v;
    }
    pictureAround(mesh->addPolygon(), 0, 0); // has no corners yet
}
