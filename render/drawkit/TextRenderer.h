#pragma once

#include "bedrock/Memory.h"
#include "render/dxshim/IBuffer.h"
#include "render/dxshim/Material.h"
#include "render/dxshim/VBuffer.h"

#include <string>
#include <vector>

namespace R {

class Camera;
class Font;

// Collects texts during a frame and draws them at its end. Font, colour and scale are those that are set when
// a text is added; fonts must live until the texts are drawn. The program makes the one instance and deletes
// it when the device is lost.
class TextRenderer {
public:
    // The point of the text that comes to lie on the given position.
    enum Pivot { Center = 0, TopLeft = 1, TopRight = 2, BottomLeft = 3, BottomRight = 4 };

    TextRenderer();
    ~TextRenderer();
    TextRenderer(const TextRenderer&) = delete;
    TextRenderer& operator=(const TextRenderer&) = delete;

    static TextRenderer* getInstance() { return sm_pInstance; } // null when there is none

    void setFont(Font* font) { m_font = font; } // without a font nothing is written
    void setColor(const G_Color& colour) { m_colour = colour; }
    void setScale(float scale) { m_scale = scale; }
    Font* getFont() const { return m_font; }
    const G_Color& getColor() const { return m_colour; }
    float getScale() const { return m_scale; }

    // In viewport units: 0 to 1 across and down, from the top-left corner.
    void drawText(const M_Vector2& screenPosition, const std::string& text, Pivot pivot);
    // At a point in the world, over everything; not when the camera does not see the point.
    void drawText(const M_Vector3& worldPosition, const std::string& text, Pivot pivot);

    void render(Camera* camera); // and forget

private:
    struct Text {
        M_Vector3 position; // in the world, or x and y in the viewport
        bool isInWorld;
        std::string text;
        Pivot pivot;
        Font* font;
        G_Color colour;
        float scale;
    };
    // One character on its way to the vertex buffer.
    struct Quad {
        M_Vector2 topLeft, bottomRight, uvTopLeft, uvBottomRight;
        G_Color colour;
    };

    void add(const M_Vector3& position, bool isInWorld, const std::string& text, Pivot pivot);
    void write(const Text& text, M_Vector2 position, const M_Vector2& scale);
    void flush(); // draws the batch

    static TextRenderer* sm_pInstance;

    D::VBuffer m_vertices;
    D::IBuffer m_indices;
    D::Material m_material;
    Font* m_font = nullptr;
    G_Color m_colour;
    float m_scale = 1;
    std::vector<Text, R_Allocator<Text>> m_texts;
    std::vector<Quad, R_Allocator<Quad>> m_batch; // all of one font
    Font* m_batchFont = nullptr;
};

} // namespace R
