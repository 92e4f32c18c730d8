#pragma once

#include "kavro/rendering/MaterialState.h"
#include "outside/mathgfx/Color.h"
#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Vector2.h"
#include "render/dxshim/IBuffer.h"
#include "render/dxshim/VBuffer.h"

#include <vector>

// The markers of the editor are drawn with a few meshes that each view makes once.
class KV_PrimitiveMesh {
public:
    struct Shape {
        std::vector<M_Vector3> vertices;
        std::vector<int> indices; // three a triangle
    };
    static Shape cube();                         // of side 1 around the origin
    static Shape cone(int segments);             // tip at z = 1, radius 1 at z = 0
    static Shape sphere(int slices, int stacks); // radius 1, poles on the y axis

    explicit KV_PrimitiveMesh(const Shape& shape);

    // In one flat colour. Translucent ones are added to the picture.
    void draw(const M_Matrix4x3& localToWorld, const G_Color& colour, bool translucent);
    void draw(const M_Vector3& position, float scale, const G_Color& colour, bool translucent);

private:
    D::VBuffer m_vertices;
    D::IBuffer m_indices;
    int m_vertexCount, m_triangleCount;
};

// Coloured triangles that are collected during a frame and shine through what lies behind them.
class KV_MarkerMesh {
public:
    KV_MarkerMesh();

    void addTriangle(const M_Vector3& a, const M_Vector3& b, const M_Vector3& c, const G_Color& colour);
    void clear() { m_triangles.clear(); }
    void draw();

private:
    static constexpr int Limit = 4096;

    struct Triangle {
        M_Vector3 corners[3];
        G_Color colour;
    };
    std::vector<Triangle> m_triangles;
    D::VBuffer m_vertices;
};

// Pictures that face the screen.
class KV_SpriteBatch {
public:
    KV_SpriteBatch();
    // Both in viewport units: 0 to 1 across and down.
    void draw(const M_Vector2& position, const M_Vector2& size, const G_Color& colour,
              KV_RenderTexture* texture);

private:
    D::VBuffer m_vertices;
};
