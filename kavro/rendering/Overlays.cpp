/*
 * Draws lines and marks over the picture through the shared line renderer, and turns the
 * profiler's measurements into text. The 2D helpers end in drawLine2D, which makes fractions of
 * places on the camera's screen; those for the world end in drawPulledLine. A profiled frame runs
 * from beginProfiledFrame to endProfiledFrame, which stores rows of text with m_textY as a cursor
 * that moves down. draw shows the stored rows, which stay until the next profiled frame ends or
 * the overlay is switched.
 */
#include "kavro/rendering/Overlays.h"

#include "bedrock/Profile.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/rendering/RenderingContext.h"
#include "platform/services/DiskPath.h"
#include "render/drawkit/Camera.h"
#include "render/drawkit/Font.h"
#include "render/drawkit/LineRenderer.h"
#include "render/drawkit/TextRenderer.h"
#include "render/dxshim/Stats.h"

#include <algorithm>
#include <cstdio>
#include <vector>

static M_Vector2 screenSize() { return KV_RenderingContext::getCurrent()->getCamera()->getScreenSize(); }

// The viewport coordinate is a fraction: 0.5 on a screen 640 wide becomes 320. The place is
// written even when the result is false, so test the result before using it.
bool findOnScreen(const R::Camera& camera, const M_Vector3d& point, M_Vector2& at) {
    bool clipped = false;
    const M_Vector2 screen = camera.getScreenSize();
    at = camera.getViewportCoordinate(M_Vector3(point), &clipped);
    at = {at.x * screen.x, at.y * screen.y};
    return !clipped;
}

void drawLine2D(const M_Vector2& a, const M_Vector2& b, const G_Color& colour) {
    R::LineRenderer* const lines = R::LineRenderer::getInstance();
    if (!lines) return;
    const M_Vector2 screen = screenSize();
    lines->setColor(colour);
    lines->drawLine(M_Vector2(a.x / screen.x, a.y / screen.y), M_Vector2(b.x / screen.x, b.y / screen.y));
}

void drawSquareMark(const M_Vector2& centre, const G_Color& colour) {
    constexpr float half = 4;
    const M_Vector2 corners[] = {{centre.x + half, centre.y + half},
                                 {centre.x - half, centre.y + half},
                                 {centre.x - half, centre.y - half},
                                 {centre.x + half, centre.y - half}};
    for (int i = 0; i < 4; ++i) drawLine2D(corners[i], corners[(i + 1) % 4], colour);
}

void drawCrossMark(const M_Vector2& centre, const G_Color& colour) {
    constexpr float half = 4;
    for (const float x : {-half, half})
        for (const float y : {-half, half}) drawLine2D(centre, {centre.x + x, centre.y + y}, colour);
}

// Lines are as wide as a pixel, and the screen has others than the picture.
void drawFrame2D(float width, const G_Color& colour) {
    const M_Vector2 end = screenSize();
    // The step is one pixel of the picture, in screen units. With a screen 640 wide and a picture
    // of 1280 it is 0.5, and a width of 2 gives four nested frames, at 0.25, 0.75, 1.25 and 1.75.
    // Starting at half a pixel keeps the lines on pixel centres.
    const float pixel = end.x / static_cast<float>(KV_RenderingContext::getCurrent()->getWidth());
    for (float in = pixel / 2; in < width; in += pixel) {
        const M_Vector2 corners[] = {{in, in}, {end.x - in, in}, {end.x - in, end.y - in}, {in, end.y - in}};
        for (int i = 0; i < 4; ++i) drawLine2D(corners[i], corners[(i + 1) % 4], colour);
    }
}

static constexpr G_Color axisColours[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};

// The z part of each row is dropped, so an axis that points along z shrinks to a point.
void drawAxes2D(const M_Matrix3d& matrix, const M_Vector2& position, float size) {
    for (int i = 0; i < 3; ++i)
        drawLine2D(position,
                   {position.x + size * static_cast<float>(matrix[i].x),
                    position.y - size * static_cast<float>(matrix[i].y)},
                   axisColours[i]);
}

void drawPulledLine(const M_Vector3d& a, const M_Vector3d& b, const G_Color& colour, float pull) {
    R::LineRenderer* const lines = R::LineRenderer::getInstance();
    const KV_Document* const level = MFC_KavroDoc::getActiveLevelDocument();
    if (!lines || !level) return;
    const M_Vector3 eye(level->getKVCamera()->readPosition());
    // Both ends move by the same distance, however far away they are: with the eye at the origin
    // and a pull of 0.1, (0, 0, 10) becomes (0, 0, 9.9).
    const auto pulled = [&](const M_Vector3d& point) {
        const M_Vector3 at(point);
        return at - (at - eye).normalizeSafe() * pull;
    };
    lines->setColor(colour);
    lines->drawLine(pulled(a), pulled(b));
}

void drawAxes3D(const M_Vector3d& position, const M_Matrix3d& matrix) {
    for (int i = 0; i < 3; ++i) drawPulledLine(position, position + matrix[i] * 0.5, axisColours[i], 0.1f);
}

// Corner i lies at the maximum of x, y and z where bits 0, 1 and 2 are set.
void drawBoxEdges(const M_Vector3d (&corners)[8], const G_Color& colour, float pull) {
    // Going from the corner without a bit to the one that has it draws each of the 12 edges once.
    // Corner 5 lacks only the bit of value 2, so its one line goes to corner 7.
    for (int corner = 0; corner < 8; ++corner)
        for (const int axis : {1, 2, 4})
            if (!(corner & axis)) drawPulledLine(corners[corner], corners[corner | axis], colour, pull);
}

// --- how long the parts of a frame take

KV_ProfilingOverlay& KV_ProfilingOverlay::instance() {
    static KV_ProfilingOverlay overlay;
    return overlay;
}

void KV_ProfilingOverlay::setProfilingOverlay(bool enable) {
    // The totals start afresh on the change from off to on; enabling it twice loses nothing.
    if (enable && !m_enabled) R_Profile::reset();
    m_enabled = enable;
    m_rows.clear();
}

void KV_ProfilingOverlay::beginProfiledFrame() {
    if (!m_enabled) return;
    R_Profile::enableProfiling(true);
    R_Profile::startFrame();
    m_frameOpen = true;
}

void KV_ProfilingOverlay::endProfiledFrame() {
    // Asks m_frameOpen, not m_enabled: a frame that was begun is closed even if the overlay was
    // switched off meanwhile.
    if (!m_frameOpen) return;
    m_frameOpen = false;
    R_Profile::endFrame();
    m_rows.clear();
    m_textY = 0.05f;
    drawProfileRows();
    advanceOverlayRow();
    advanceOverlayRow();
    drawStatistics();
    advanceOverlayRow();
    advanceOverlayRow();
    const double seconds = R_Profile::getLastFrameTime();
    char text[64];
    // A frame of 0.016 s reads 16.000ms and 62.5fps. A time of zero shows 0 instead of dividing by
    // it.
    std::snprintf(text, sizeof text, "Total: %6.3fms   %.1ffps", seconds * 1000,
                  seconds > 0 ? 1 / seconds : 0);
    drawOverlayText(text, 0.15f, R::TextRenderer::BottomLeft);
    R_Profile::disableProfiling();
}

void KV_ProfilingOverlay::drawOverlayText(const std::string& text, float x, int pivot) {
    m_rows.push_back({{x, m_textY}, text, pivot});
    advanceOverlayRow();
}

void KV_ProfilingOverlay::draw() const {
    R::TextRenderer* const renderer = R::TextRenderer::getInstance();
    if (!renderer || m_rows.empty()) return;
    renderer->setColor({0, 255, 255});
    // m_textY lies past the last row by now. At 1.94 the factor is 0.5: the rows move closer
    // together, but the letters keep their size.
    const float squeeze = std::min(0.97f / m_textY, 1.0f); // all of it fits
    for (const Row& row : m_rows)
        renderer->drawText(M_Vector2(row.place.x, row.place.y * squeeze), row.text,
                           static_cast<R::TextRenderer::Pivot>(row.pivot));
}

void KV_ProfilingOverlay::advanceOverlayRow() {
    const R::TextRenderer* const renderer = R::TextRenderer::getInstance();
    // Without a renderer or a font the cursor stays where it is, and rows share one place.
    if (renderer && renderer->getFont())
        m_textY += renderer->getFont()->getLineHeight() * renderer->getScale() * 1.1f * 480 / screenSize().y;
}

void KV_ProfilingOverlay::drawProfileRows() {
    std::vector<const R_Profile::R_PINFO*> rows;
    while (const R_Profile::R_PINFO* row = R_Profile::request()) rows.push_back(row);
    // By name, so that the order does not follow the timings, which change from frame to frame.
    std::sort(rows.begin(), rows.end(), [](const auto* a, const auto* b) {
        return platform::compareIgnoringCase(a->name, b->name) < 0;
    });
    const double frame = R_Profile::getLastFrameTime();

    // What was not called, or did not happen, stays blank.
    const auto number = [](int value) {
        char text[16] = "    ";
        if (value) std::snprintf(text, sizeof text, "%4d", value);
        return std::string(text);
    };
    for (const R_Profile::R_PINFO* row : rows) {
        // The blanks are as wide as the text that replaces them, 22 and 15 characters, so that the
        // columns stay in line.
        char calls[64] = "                      ", total[64] = "               ";
        // The frame is in seconds and the share in percent, hence the 10: 25% of 0.02 s is 0.02 *
        // 25 * 10 = 5 ms.
        if (row->calls)
            std::snprintf(calls, sizeof calls, "%6i %6.2fms %5.1f%%", row->calls,
                          frame * row->selfPercentage * 10, static_cast<double>(row->selfPercentage));
        if (row->totalCalls)
            std::snprintf(total, sizeof total, "%6lli%7.2fms", static_cast<long long>(row->totalCalls),
                          static_cast<double>(row->peakSelfTime) * 1000);
        drawOverlayText(std::string(row->name) + calls + " " + number(row->selfAllocations) +
                            number(row->selfDeallocations) + " / " + total +
                            number(row->peakSelfAllocations) + number(row->peakSelfDeallocations),
                        0.9f, R::TextRenderer::BottomRight);
    }
}

void KV_ProfilingOverlay::drawStatistics() {
    const D::Stats& stats = *D::Stats::getInstance();
    const auto column = [&](auto count, float x) {
        using Stat = decltype(count);
        for (int i = 0; i < count; ++i) {
            char text[64];
            std::snprintf(text, sizeof text, "%-25s %d", D::Stats::getName(static_cast<Stat>(i)),
                          stats.get(static_cast<Stat>(i)));
            drawOverlayText(text, x, R::TextRenderer::BottomLeft);
        }
    };
    const float top = m_textY;
    column(D::Stats::DynamicStatCount, 0.05f);
    const float bottom = m_textY;
    // The second column starts level with the first. Afterwards the cursor goes on below the
    // longer of the two.
    m_textY = top;
    column(D::Stats::StaticStatCount, 0.5f);
    m_textY = std::max(m_textY, bottom);
}
