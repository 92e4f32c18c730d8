#pragma once

#include "kavro/rendering/EntityRenderer.h"
#include "kavro/rendering/MaterialState.h"
#include "outside/maths/Vector2.h"
#include "render/dxshim/VBuffer.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

class KV_Mesh;
class KV_LevelEntityTriMesh;
class KV_Material;
class KV_Polygon;
class KV_Triangle;
class LMCombiner;

// What the vertices of meshes hold: position, normal and three sets of coordinates.
const D::VFormat& KV_levelVertexFormat();

// Draws an editable mesh in batches of one material and the same textures. The batches are made anew only
// when the mesh has changed, and their vertices stay in the device until then.
class KV_MeshRenderer : public KV_EntityRenderer {
public:
    explicit KV_MeshRenderer(KV_Mesh* mesh);
    ~KV_MeshRenderer() override;

    bool isVisible() override;
    void renderOpaque() override { draw(m_opaque); }
    void renderTranslucent() override { draw(m_translucent); }
    bool isWithinHidingDistance() const override;
    bool isNear() const; // whether the distance alone would let it be seen

protected:
    M_Vector3d getMiddle() const override;

private:
    // How a polygon is drawn.
    struct Binding {
        KV_MaterialState* state = nullptr;
        KV_RenderTexture* textures[KV_MaterialState::Stages] = {};
        bool operator==(const Binding&) const = default;
    };
    struct Face { // a triangle of a convex piece: its corners 0, last - 1 and last
        const KV_Polygon* polygon;
        const KV_Triangle* piece;
        int last;
    };
    struct Batch {
        int firstFace, faceCount;
        const KV_Material* material;
        Binding binding;
    };
    // What is drawn in one half of the frame. Large meshes take several buffers.
    struct Pass {
        std::vector<Face> faces;
        std::vector<Batch> batches;
        std::vector<std::unique_ptr<D::VBuffer>> buffers;
        bool written = false;
    };

    void refresh();
    void rebuild();
    Binding bind(const KV_Polygon& polygon) const;
    template <class Bound> void makeBatches(Pass& pass, std::vector<Bound>& bound);
    // The row of the spectrum that tells how large the lightmap is, while the display filter asks for that.
    std::optional<float> getShownDensity(const KV_Polygon& polygon) const;
    M_Vector2 lightmapCoordinate(const KV_Polygon& polygon, int vertex) const;
    void write(Pass& pass);
    void draw(Pass& pass);

    KV_Mesh* m_mesh;
    std::unique_ptr<LMCombiner> m_combiner;
    std::map<KV_Polygon*, std::map<int, M_Vector3d>> m_normals;
    bool m_needsNormals = false;
    Pass m_opaque, m_translucent;
};

// Draws a mesh of triangles that came from another program: buffers for each of its materials.
class KV_TriMeshRenderer : public KV_EntityRenderer {
public:
    explicit KV_TriMeshRenderer(KV_LevelEntityTriMesh* mesh);
    ~KV_TriMeshRenderer() override;

    bool isVisible() override;
    void renderOpaque() override { draw(false); }
    void renderTranslucent() override { draw(true); }
    bool isWithinHidingDistance() const override;

protected:
    M_Vector3d getMiddle() const override;

private:
    struct Batch {
        std::vector<std::unique_ptr<D::VBuffer>> buffers;
        const KV_Material* material = nullptr;
        KV_MaterialState state;
    };

    void rebuild();
    void draw(bool translucent);

    KV_LevelEntityTriMesh* m_mesh;
    std::vector<Batch> m_batches;
    bool m_built = false;
};
