/*
 * Stores texts with their settings until render(), which turns each into quads and gathers these
 * in a batch. Control runs from render() through write() to flush(), which copies the batch into
 * the vertex buffer and draws it with the texture of m_batchFont. A batch therefore holds
 * characters of one font only, and is flushed before the font changes. The last batch is flushed
 * before the texts are cleared.
 */
#include "render/drawkit/TextRenderer.h"

#include "render/drawkit/Camera.h"
#include "render/drawkit/Font.h"
#include "render/drawkit/Overlay.h"

#include <algorithm>

// A batch must not exceed quadCount, since both buffers are sized by it.
static constexpr int quadCount = 2048, batchSize = quadCount - 1; // in characters

R::TextRenderer* R::TextRenderer::sm_pInstance = nullptr;

static D::VFormat textFormat() {
    D::VFormat format;
    format.setPositionCount(1);
    format.setColorCount(1);
    format.setUVCount(1);
    format.validate();
    return format;
}

// Tells which characters get a quad. The count in write() and its loop must agree on this, or the
// batch would be flushed at the wrong moment.
static bool isPrintable(char c) { return c != ' ' && c != '\n'; }

R::TextRenderer::TextRenderer()
    : m_vertices(4 * quadCount, D::VBuffer::Dynamic, textFormat()), m_indices(6 * quadCount, 0),
      m_colour(255, 255, 255) {
    m_indices.lock();
    for (int i = 0; i < quadCount; ++i) {
        // The pattern never changes, so it is written once. Quad 1 uses vertices 4, 5, 6 and 4, 6,
        // 7, which relies on flush() going around the corners in order.
        m_indices.setTriangle(2 * i, 4 * i, 4 * i + 1, 4 * i + 2);
        m_indices.setTriangle(2 * i + 1, 4 * i, 4 * i + 2, 4 * i + 3);
    }
    m_indices.unlock();
    m_material.setBlendMode(D::Material::Transparent);
    m_material.setCullMode(D3DCULL_NONE);
    m_material.setZWrite(false);
    m_texts.reserve(512);
    m_batch.reserve(batchSize);
    sm_pInstance = this;
}

R::TextRenderer::~TextRenderer() {
    if (sm_pInstance == this) sm_pInstance = nullptr;
}

void R::TextRenderer::drawText(const M_Vector2& screenPosition, const std::string& text, Pivot pivot) {
    add({screenPosition.x, screenPosition.y, 0}, false, text, pivot);
}

void R::TextRenderer::drawText(const M_Vector3& worldPosition, const std::string& text, Pivot pivot) {
    add(worldPosition, true, text, pivot);
}

void R::TextRenderer::add(const M_Vector3& position, bool isInWorld, const std::string& text, Pivot pivot) {
    // Font, colour and scale are copied into the entry, so later setters do not touch texts
    // already added.
    if (m_font) m_texts.push_back({position, isInWorld, text, pivot, m_font, m_colour, m_scale});
}

void R::TextRenderer::render(Camera* camera) {
    if (m_texts.empty()) return;
    D::Device* device = D::Device::getInstance();
    prepareOverlay(*device);
    setViewportTransforms(*device);
    // Glyph sizes are fractions of a 4:3 picture, and this keeps their form on others: a screen of
    // 960 by 480 shrinks the widths to two thirds.
    const M_Vector2 screen = camera->getScreenSize(), unit(640 / screen.x, 480 / screen.y);
    for (const Text& text : m_texts) {
        bool clipped = false;
        const M_Vector2 position = text.isInWorld ? camera->getViewportCoordinate(text.position, &clipped)
                                                  : M_Vector2(text.position.x, text.position.y);
        // Texts in the viewport are never clipped. Those in the world are left out by depth alone.
        if (!clipped) write(text, position, unit * text.scale);
    }
    flush();
    m_texts.clear();
}

// How much room a text takes: its widest line and all its lines.
static M_Vector2 measure(const std::string& text, const R::Font& font, const M_Vector2& scale) {
    float widest = 0, width = 0;
    // An empty text is one line high, and a line break at the end adds a further line.
    int lines = 1;
    for (char c : text) {
        if (c == '\n') {
            ++lines;
            width = 0;
            continue;
        }
        M_Vector2 size;
        font.getGlyphSize(c, size);
        width += size.x * scale.x;
        widest = std::max(widest, width);
    }
    return {widest, float(lines) * font.getLineHeight() * scale.y};
}

// Moves the position from the pivot to the top-left corner, where writing starts. A centred text
// of size (0.2, 0.1) at (0.5, 0.5) starts at (0.4, 0.45).
static void pivotOffset(R::TextRenderer::Pivot pivot, const M_Vector2& size, M_Vector2& position) {
    switch (pivot) {
    case R::TextRenderer::Center:
        position -= size / 2;
        break;
    case R::TextRenderer::TopLeft:
        break;
    case R::TextRenderer::TopRight:
        position.x -= size.x;
        break;
    case R::TextRenderer::BottomLeft:
        position.y -= size.y;
        break;
    case R::TextRenderer::BottomRight:
        position -= size;
        break;
    }
}

// Texts of one font share a batch as long as they fit; only a text that is longer than a batch is split.
void R::TextRenderer::write(const Text& text, M_Vector2 position, const M_Vector2& scale) {
    const auto characters = std::count_if(text.text.begin(), text.text.end(), isPrintable);
    // This must come before m_batchFont changes, as flush() takes the texture from it. With 2000
    // characters waiting, a text of 100 would pass 2047 and so starts a new batch.
    if (text.font != m_batchFont || std::ptrdiff_t(m_batch.size()) + characters > batchSize) flush();
    m_batchFont = text.font;

    pivotOffset(text.pivot, measure(text.text, *text.font, scale), position);
    M_Vector2 pen = position;
    for (char c : text.text) {
        if (c == '\n') {
            // Each line starts at the same left edge, whatever the pivot: it places the block as a
            // whole.
            pen = {position.x, pen.y + text.font->getLineHeight() * scale.y};
            continue;
        }
        M_Vector2 size;
        text.font->getGlyphSize(c, size);
        size = {size.x * scale.x, size.y * scale.y};
        if (isPrintable(c)) {
            // Reached only by a text longer than a batch: 3000 characters go out as 2047 and 953.
            if (int(m_batch.size()) == batchSize) flush();
            Quad& quad = m_batch.emplace_back();
            quad.topLeft = pen;
            quad.bottomRight = pen + size;
            quad.colour = text.colour;
            text.font->getGlyphUV(c, quad.uvTopLeft, quad.uvBottomRight);
        }
        // Spaces move the pen too, though they have no quad.
        pen.x += size.x;
    }
}

void R::TextRenderer::flush() {
    // Returning here also keeps a font pointer left from an earlier frame from being followed.
    if (m_batch.empty()) return;
    D::Device* device = D::Device::getInstance();
    m_material.setTexture(0, m_batchFont->getTexture());
    m_material.use();
    device->setTextureStageState(0, D3DTSS_COLOROP, D3DTOP_MODULATE);
    // Alpha comes from the texture alone, so the alpha of the text's colour has no effect, while
    // its colour tints the glyphs.
    device->setTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    device->setTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TEXTURE);
    device->setTextureStageState(0, D3DTSS_ALPHAARG1, D3DTA_TEXTURE);
    device->setTextureStageState(0, D3DTSS_COLORARG2, D3DTA_DIFFUSE);
    device->setTextureStageState(0, D3DTSS_ALPHAARG2, D3DTA_DIFFUSE);
    device->setTextureStageState(1, D3DTSS_COLOROP, D3DTOP_DISABLE);
    device->setTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_DISABLE);

    const int count = int(m_batch.size());
    const int first = m_vertices.lock(4 * count);
    int vertex = 0;
    for (const Quad& quad : m_batch) {
        const M_Vector2 &a = quad.topLeft, &b = quad.bottomRight, &s = quad.uvTopLeft,
                        &t = quad.uvBottomRight;
        const auto corner = [&](float x, float y, float u, float v) {
            m_vertices.setPosition(vertex, 0, {x, y, 0});
            m_vertices.setColor(vertex, 0, quad.colour);
            m_vertices.setUV(vertex, 0, M_Vector2(u, v));
            ++vertex;
        };
        // Clockwise from the top left, as the indices expect.
        corner(a.x, a.y, s.x, s.y);
        corner(b.x, a.y, t.x, s.y);
        corner(b.x, b.y, t.x, t.y);
        corner(a.x, b.y, s.x, t.y);
    }
    m_vertices.unlock();
    m_batch.clear();
    device->setVBuffer(&m_vertices);
    device->setIBuffer(&m_indices);
    // The indices start at 0 for every batch; first is added to each of them to reach the locked
    // vertices. The count was taken before the batch was cleared.
    device->drawIndexedPrimitive(D3DPT_TRIANGLELIST, first, 0, 4 * count, 0, 2 * count);
}
