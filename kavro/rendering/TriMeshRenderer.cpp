/*
 * Draws a triangle mesh from vertex buffers that are kept until its geometry changes. isVisible()
 * is where they are brought up to date: it calls rebuild(), which sorts the triangles by material
 * and makes a batch with its own state, textures and buffers for each. draw() submits the batches
 * that suit the pass, opaque or translucent. It does not rebuild anything, so isVisible() has to
 * come first in a frame.
 */
#include "bedrock/Profile.h"
#include "kavro/rendering/MeshRenderer.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>

KV_TriMeshRenderer::KV_TriMeshRenderer(KV_LevelEntityTriMesh* mesh) : KV_EntityRenderer(mesh), m_mesh(mesh) {}
KV_TriMeshRenderer::~KV_TriMeshRenderer() = default;

bool KV_TriMeshRenderer::isVisible() {
    // m_built covers a new renderer for a mesh whose dirty flag is already cleared.
    if (m_mesh->isGeometryDirty() || !m_built) {
        rebuild();
        m_mesh->setGeometryDirty(false);
    }
    KV_RenderingContext::getCurrent()->drawBoundingBoxHull(m_mesh, m_mesh->getObjectBBoxMin(),
                                                           m_mesh->getObjectBBoxMax(), {0, 160, 160});
    return KV_EntityRenderer::isVisible();
}

void KV_TriMeshRenderer::rebuild() {
    m_batches.clear();
    // Kept apart from m_batches, since a mesh without triangles leaves that empty and would
    // otherwise be rebuilt at each call.
    m_built = true;
    const std::vector<KV_TMTriangle>& triangles = m_mesh->getTriangles();
    // In the order in which the mesh first uses them, so that every run draws alike.
    std::vector<std::pair<const KV_Material*, std::vector<const KV_TMTriangle*>>> groups;
    for (const KV_TMTriangle& triangle : triangles) {
        const KV_Material* const material = triangle.getMaterial();
        // Triangles without a material share a group under the null pointer. The groups hold
        // pointers into the mesh's own list, which are needed no longer than this method runs.
        auto group =
            std::find_if(groups.begin(), groups.end(), [&](const auto& g) { return g.first == material; });
        if (group == groups.end()) group = groups.insert(groups.end(), {material, {}});
        group->second.push_back(&triangle);
    }

    KV_RenderTexture* lightmapTexture = nullptr;
    KV_LightmapPoolInterface& lightmaps = *m_mesh->getDocument()->accessLightmaps();
    const bool isLit = m_mesh->getLightmapID() != KV_LightmapMapping::NoLightmap && showsLightmaps();
    KV_Lightmap* const lightmap = isLit ? lightmaps.getLightmap(m_mesh->getLightmapID()) : nullptr;
    // Without a usable lightmap the texture stays null and is passed on like that to
    // assignTextures().
    if (lightmap && !lightmap->isEmpty()) {
        KV_LightmapCurve& curve = *lightmaps.getLightmapCurve();
        curve.setScale(1);
        lightmap->lock();
        lightmapTexture = lightmap->getRenderTexture(curve);
        lightmap->unlock();
    }

    // Rounded down to whole triangles, so that none is split between two buffers. If a buffer held
    // 1000 vertices, this would be 333, and 700 triangles would go into buffers of 333, 333 and
    // 34.
    constexpr int perBuffer = D::VBuffer::maxVertexCount / 3;
    KV_RenderingContext& context = *KV_RenderingContext::getCurrent();
    for (const auto& [material, faces] : groups) {
        Batch& batch = m_batches.emplace_back();
        batch.material = material;
        const KV_SurfaceKind kind = KV_RenderingContext::determineMaterialType(material, false, false);
        // A copy, so that the settings of this material below do not reach other batches of the
        // same kind.
        batch.state = *context.getMaterialState(kind);
        if (material) {
            batch.state.setTwoSided(material->isDoubleSided());
            batch.state.setAlphaRef(static_cast<int>(material->getAlphaTestValue()));
        }
        context.assignTextures(batch.state.textures, kind, material, lightmapTexture);
        for (std::size_t first = 0; first < faces.size(); first += perBuffer) {
            const std::size_t count = std::min<std::size_t>(perBuffer, faces.size() - first);
            auto buffer =
                std::make_unique<D::VBuffer>(static_cast<int>(3 * count), 0, KV_levelVertexFormat());
            buffer->lock();
            int vertex = 0;
            // Each triangle gets three vertices of its own. The second set of coordinates belongs
            // to the triangle's corner and not to the mesh vertex, so neighbours cannot share one.
            for (std::size_t i = first; i < first + count; ++i)
                for (int corner = 0; corner < 3; ++corner, ++vertex) {
                    const KV_TMVertex& at = m_mesh->getVertices()[std::size_t(faces[i]->m_vertices[corner])];
                    buffer->setPosition(vertex, 0, M_Vector3(at.m_position));
                    buffer->setNormal(vertex, 0, M_Vector3(at.m_normal));
                    buffer->setUV(vertex, 0, M_Vector2(at.m_texture));
                    buffer->setUV(vertex, 1, faces[i]->m_texture[corner]);
                    buffer->setUV(vertex, 2, M_Vector2(0.5f, 0.5f));
                }
            buffer->unlock();
            batch.buffers.push_back(std::move(buffer));
        }
    }
}

void KV_TriMeshRenderer::draw(bool translucent) {
    KV_RenderingContext& context = *KV_RenderingContext::getCurrent();
    for (const Batch& batch : m_batches) {
        // A batch is drawn in exactly one of the two passes, depending on whether its state
        // blends.
        if (batch.state.isBlended() != translucent) continue;
        for (const auto& buffer : batch.buffers) {
            // Carries a bare pointer to a buffer that m_batches owns; a rebuild frees that buffer.
            const KV_RenderingContext::Batch triangles{
                batch.state, batch.material, m_mesh, buffer.get(), 0, buffer->getSize() / 3};
            if (translucent)
                context.draw(triangles);
            else
                context.drawLater(triangles);
        }
    }
}

M_Vector3d KV_TriMeshRenderer::getMiddle() const { return (m_mesh->getBBoxMin() + m_mesh->getBBoxMax()) / 2; }

bool KV_TriMeshRenderer::isWithinHidingDistance() const {
    // Only min and max are references; diagonal is a value. The base class is given the square of
    // its length, for example 169 for a box of 3 by 4 by 12.
    const M_Vector3d &min = m_mesh->getBBoxMin(), &max = m_mesh->getBBoxMax(), diagonal = max - min;
    return KV_EntityRenderer::isWithinHidingDistance(diagonal.dot(diagonal)) && isInView(min, max);
}
