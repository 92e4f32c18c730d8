/*
 * Keeps a mesh's triangles in vertex buffers, split into an opaque and a translucent pass, and
 * hands them to the rendering context in batches. isVisible calls refresh, which acts on the
 * mesh's dirty flags: changed geometry or lighting rebuilds faces, lightmaps and batches, while
 * changed coordinates only mark the buffers as unwritten. draw fills such buffers when they are
 * next needed. Faces are ordered by state, material and textures, so that each batch is one run of
 * vertices in one buffer.
 */
#include "kavro/rendering/MeshRenderer.h"

#include "bedrock/Profile.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/rendering/LMCombiner.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/Triangle.h"

#include <algorithm>
#include <array>
#include <bit>
#include <tuple>

// What the level's vertices hold: position, normal and three sets of coordinates.
const D::VFormat& KV_levelVertexFormat() {
    // Built on the first call and shared from then on.
    static const D::VFormat format = [] {
        D::VFormat f;
        f.setPositionCount(1);
        f.setNormalCount(1);
        f.setUVCount(3);
        f.validate();
        return f;
    }();
    return format;
}

// Rounded down so that no triangle is split between buffers: room for 10 vertices would give 3
// triangles and leave one vertex unused.
static constexpr int TrianglesPerBuffer = D::VBuffer::maxVertexCount / 3;

KV_MeshRenderer::KV_MeshRenderer(KV_Mesh* mesh) : KV_EntityRenderer(mesh), m_mesh(mesh) {}
KV_MeshRenderer::~KV_MeshRenderer() = default;

// Besides answering, this brings the mesh up to date and draws its box, even if the answer is no.
bool KV_MeshRenderer::isVisible() {
    refresh();
    KV_RenderingContext& context = *KV_RenderingContext::getCurrent();
    context.drawBoundingBoxHull(m_mesh, m_mesh->getObjectBBoxMin(), m_mesh->getObjectBBoxMax(),
                                {0, 160, 160});
    return KV_EntityRenderer::isVisible();
}

// A rebuild recalculates the coordinates as well, so it settles all three flags. Coordinates alone
// do not change which textures a face uses, so the batches remain valid and only the vertices are
// written again.
void KV_MeshRenderer::refresh() {
    if (m_mesh->m_bGeometryDirty || m_mesh->m_bLightingDirty) {
        rebuild();
        m_mesh->m_bGeometryDirty = m_mesh->m_bUVDirty = m_mesh->m_bLightingDirty = false;
        m_mesh->getDocument()->advanceWaitCursor();
    } else if (m_mesh->m_bUVDirty) {
        for (KV_Polygon& polygon : m_mesh->m_polygons)
            if (std::exchange(polygon.m_bUVDirty, false)) polygon.calculateUVCoordinates();
        m_mesh->m_bUVDirty = false;
        m_opaque.written = m_translucent.written = false;
    }
}

// The light is the polygon's placed lightmap, or the checker if it needs light and has none, or
// null, which assignTextures turns into grey. The density display overrides all three.
// lightmapCoordinate must decide in the same order, or the coordinates would belong to another
// texture.
KV_MeshRenderer::Binding KV_MeshRenderer::bind(const KV_Polygon& polygon) const {
    KV_RenderingContext& context = *KV_RenderingContext::getCurrent();
    Binding binding;
    const KV_SurfaceKind kind = KV_RenderingContext::determineMaterialType(
        polygon.getMaterial(), polygon.isExitPolygon(), m_mesh->isTrigger());
    binding.state = context.getMaterialState(kind);
    KV_RenderTexture* light = nullptr;
    if (const LMCombiner::Placement* const lightmap = m_combiner ? m_combiner->find(&polygon) : nullptr)
        light = lightmap->texture;
    else if (m_combiner && polygon.needsToBeLit())
        light = context.getCheckerTexture();
    if (getShownDensity(polygon)) light = context.getSpectrumTexture();
    context.assignTextures(binding.textures, kind, polygon.getMaterial(), light);
    return binding;
}

void KV_MeshRenderer::rebuild() {
    const R_Profile profile("Mesh rebuild");
    m_needsNormals = false;
    for (KV_Polygon& polygon : m_mesh->m_polygons) {
        // Triangles come first, since the faces gathered below are made from them.
        if (polygon.m_triangles.empty()) polygon.triangulize(true);
        m_needsNormals = m_needsNormals || (polygon.getMaterial() && polygon.getMaterial()->usesReflection());
    }
    m_normals.clear();
    // Calculated only if some material reflects; otherwise write uses the polygon's flat normal.
    if (m_needsNormals) m_mesh->calculateVertexNormals(m_normals, false);

    // The combiner must be ready before bind asks it for placements. It stays null for triggers
    // and while lightmaps are not shown.
    m_combiner.reset();
    if (!m_mesh->isTrigger() && showsLightmaps()) {
        m_combiner = std::make_unique<LMCombiner>();
        m_combiner->combine(*m_mesh);
    }

    m_opaque = {};
    m_translucent = {};
    struct Bound {
        Face face;
        Binding binding;
    };
    std::vector<Bound> opaque, translucent;
    const MFC_DisplayFilterDlg& filter = MFC_DisplayFilterDlg::instance();
    for (KV_Polygon& polygon : m_mesh->m_polygons) {
        // Done before the filter is asked, because the flags are cleared for hidden polygons too.
        polygon.calculateUVCoordinates();
        polygon.m_bUVDirty = polygon.m_bLightingDirty = false;
        if (filter.isPolygonFilteredOut(&polygon, polygon.getMaterial(), m_mesh->isDynamic())) continue;
        const Binding binding = bind(polygon);
        auto& to = binding.state->isBlended() ? translucent : opaque;
        // A piece is cut as a fan around corner 0, giving size - 2 faces: four corners give 0, 1,
        // 2 and 0, 2, 3.
        for (const KV_Triangle& piece : polygon.m_triangles)
            for (int last = 2; last < piece.size(); ++last) to.push_back({{&polygon, &piece, last}, binding});
    }
    makeBatches(m_opaque, opaque);
    makeBatches(m_translucent, translucent);
}

// Gathers equal faces without disturbing their order within a group. Bindings A, B, A are numbered
// 0, 1, 0, so the faces come out as A, A, B in two batches.
template <class Bound> void KV_MeshRenderer::makeBatches(Pass& pass, std::vector<Bound>& bound) {
    // Numbered as they first appear, not by address, so that every run draws in one order.
    std::map<std::tuple<const KV_MaterialState*, const KV_Material*, std::array<KV_RenderTexture*, 4>>, int>
        groups;
    std::vector<int> order(bound.size());
    for (std::size_t i = 0; i < bound.size(); ++i) {
        const auto& textures = bound[i].binding.textures;
        order[i] = groups
                       .try_emplace({bound[i].binding.state,
                                     bound[i].face.polygon->getMaterial(),
                                     {textures[0], textures[1], textures[2], textures[3]}},
                                    static_cast<int>(groups.size()))
                       .first->second;
    }
    std::vector<std::vector<const Bound*>> sorted(groups.size());
    for (std::size_t i = 0; i < bound.size(); ++i) sorted[std::size_t(order[i])].push_back(&bound[i]);

    for (const auto& group : sorted)
        for (const Bound* face : group) {
            const Bound& b = *face;
            const int index = static_cast<int>(pass.faces.size());
            pass.faces.push_back(b.face);
            const KV_Material* const material = b.face.polygon->getMaterial();
            // A batch lies in one buffer.
            if (pass.batches.empty() || index % TrianglesPerBuffer == 0 ||
                pass.batches.back().binding != b.binding || pass.batches.back().material != material)
                pass.batches.push_back({index, 0, material, b.binding});
            ++pass.batches.back().faceCount;
        }
}

// Log2, as levels of a picture are counted.
static int sizeExponent(int size) {
    // Subtracting 1 lets a power of two count exactly: 128 gives 7, 129 gives 8. Sizes 1 and 2
    // both give 1, and anything above 256 stays at 8.
    return std::clamp(static_cast<int>(std::bit_width(unsigned(std::max(size - 1, 1)))), 1, 8);
}

std::optional<float> KV_MeshRenderer::getShownDensity(const KV_Polygon& polygon) const {
    const std::uint32_t id = polygon.m_lightmapMapping.getLightmapID();
    if (!MFC_DisplayFilterDlg::instance().showLightmapDensity() || id == KV_LightmapMapping::NoLightmap)
        return std::nullopt;
    const KV_Lightmap* const lightmap = m_mesh->getDocument()->getLightmaps()->getLightmap(id);
    if (!lightmap) return std::nullopt;
    const int size = sizeExponent(lightmap->width()) * sizeExponent(lightmap->height());
    // The product runs from 1 to 64. 256 by 128 gives 8 * 7 = 56 and so 0.875. 256 by 256 would
    // give 1, which wraps round to the other end of the spectrum, hence the upper limit.
    return std::clamp(static_cast<float>(size * 4) / 256, 0.004f, 0.996f);
}

M_Vector2 KV_MeshRenderer::lightmapCoordinate(const KV_Polygon& polygon, int vertex) const {
    if (const std::optional<float> density = getShownDensity(polygon)) return {0, *density};
    if (!m_combiner) return {}; // which is not shown
    const M_Vector3d& position = m_mesh->m_vertices[std::size_t(vertex)].m_local;
    // Maps the polygon's own coordinates to its place in the combined texture.
    if (const LMCombiner::Placement* const placement = m_combiner->find(&polygon))
        return placement->map(polygon.m_lightmapMapping.getRenderingUV(position));
    // Where light is missing, each texel of the lightmap to come is a square of the checker. Its own frame
    // may be missing too, until somebody chooses a resolution.
    const double checkers = polygon.m_lightmapMapping.getResolution() / 2;
    return M_Vector2(polygon.getFrame().project(position) * checkers);
}

// Replaces all buffers of the pass, so batches that still wait in the context must be drawn before
// this runs.
void KV_MeshRenderer::write(Pass& pass) {
    const R_Profile profile("VB write");
    pass.buffers.clear();
    const int faces = static_cast<int>(pass.faces.size());
    for (int first = 0; first < faces; first += TrianglesPerBuffer) {
        const int count = std::min(TrianglesPerBuffer, faces - first);
        auto buffer = std::make_unique<D::VBuffer>(3 * count, 0, KV_levelVertexFormat());
        buffer->lock();
        for (int i = 0; i < 3 * count; ++i) {
            const Face& face = pass.faces[std::size_t(first + i / 3)];
            // Undoes the fan: the three vertices take corners 0, last - 1 and last, so last = 3
            // gives 0, 2, 3.
            const int corner = i % 3 == 0 ? 0 : face.last - 2 + i % 3;
            const KV_Triangle::Corner& at = face.piece->m_corners[std::size_t(corner)];
            buffer->setPosition(i, 0, M_Vector3(m_mesh->m_vertices[std::size_t(at.vertex)].m_local));
            M_Vector3d normal = face.polygon->m_normal;
            if (m_needsNormals) {
                // The cast only matches the map's key type; the polygon is not changed. A vertex
                // without an entry keeps the polygon's normal.
                const auto polygon = m_normals.find(const_cast<KV_Polygon*>(face.polygon));
                if (polygon != m_normals.end())
                    if (const auto found = polygon->second.find(at.vertex); found != polygon->second.end())
                        normal = found->second;
            }
            buffer->setNormal(i, 0, M_Vector3(normal));
            buffer->setUV(i, 0, at.texture);
            buffer->setUV(i, 1, lightmapCoordinate(*face.polygon, at.vertex));
            buffer->setUV(i, 2, at.detail);
        }
        buffer->unlock();
        pass.buffers.push_back(std::move(buffer));
    }
    pass.written = true;
}

void KV_MeshRenderer::draw(Pass& pass) {
    if (pass.faces.empty()) return;
    if (!pass.written) write(pass);
    KV_RenderingContext& context = *KV_RenderingContext::getCurrent();
    for (const Batch& batch : pass.batches) {
        // Face numbers count through the whole pass, vertices within one buffer. With 1000
        // triangles per buffer, face 2500 lies in buffer 2 at vertex 3 * 500 = 1500.
        KV_RenderingContext::Batch triangles{
            *batch.binding.state,
            pass.faces[std::size_t(batch.firstFace)].polygon->getMaterial(),
            m_mesh,
            pass.buffers[std::size_t(batch.firstFace / TrianglesPerBuffer)].get(),
            3 * (batch.firstFace % TrianglesPerBuffer),
            batch.faceCount};
        std::copy(std::begin(batch.binding.textures), std::end(batch.binding.textures),
                  triangles.state.textures);
        // Read at each draw and not kept in the batch, so changes to these two values show without
        // a rebuild.
        if (triangles.material) {
            triangles.state.setTwoSided(triangles.material->isDoubleSided());
            triangles.state.setAlphaRef(static_cast<int>(triangles.material->getAlphaTestValue()));
        }
        // Solid batches wait for drawWaiting, blended ones are drawn at once; the waiting ones
        // must be drawn before the translucent pass for blending to have them as its background.
        if (&pass == &m_opaque)
            context.drawLater(triangles);
        else
            context.draw(triangles);
    }
}

M_Vector3d KV_MeshRenderer::getMiddle() const { return (m_mesh->getBBoxMin() + m_mesh->getBBoxMax()) / 2; }

bool KV_MeshRenderer::isNear() const {
    const M_Vector3d diagonal = m_mesh->getBBoxMax() - m_mesh->getBBoxMin();
    // The dot product of the diagonal with itself is its squared length, which is handed on as the
    // size of the mesh.
    return KV_EntityRenderer::isWithinHidingDistance(diagonal.dot(diagonal));
}

bool KV_MeshRenderer::isWithinHidingDistance() const {
    // A mesh that is too far away is not tested against the view.
    return isNear() && isInView(m_mesh->getBBoxMin(), m_mesh->getBBoxMax());
}
