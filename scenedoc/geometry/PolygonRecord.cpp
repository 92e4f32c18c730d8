/*
 * Writes a polygon as one versioned chunk and reads it back, repairing what it can on the way.
 * Loading follows the order of saving field by field, so a change to one needs the same change in
 * the other, with a new version or feature bit to tell older records apart. The parent mesh must
 * already hold its vertices, because ring and triangles are checked against them. A damaged
 * texture space, material or triangle list is replaced and reading goes on, while a ring index
 * outside the mesh is a data error.
 */
#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Stream.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Problems.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace {

using Vector = M_Vector3d;
using Matrix = M_Matrix3d;
using Space = M_PlanarSpace3d;

// What the feature masks of polygon records tell.
constexpr unsigned EdgesAreTrusted = 0x8, MoreUVSpaces = 0x4000, SpacesHaveIds = 0x20000;

bool spansSpace(const Space& space) {
    // Zero means that the three axes lie in one plane. NaN is not equal to zero, so it takes the
    // finite test to turn it away.
    const double volume = space.basis.determinant();
    return volume != 0 && std::isfinite(volume);
}

// False for a space whose axes span nothing; all of it has been read then.
bool readSpace(R_MemoryFile& file, Space& space) {
    try {
        file >> space;
        return spansSpace(space);
    } catch (M_PlanarSpace3Exception_Singular*) {
        return false;
    }
}

// Lays a lost texture space out along the polygon's first edge.
void resetSpace(Space& space, const KV_Polygon& polygon) {
    space = Space();
    for (const KV_Edge& edge : polygon.m_edges) {
        const Vector along = edge.dir();
        const Matrix basis = Matrix(along, along ^ polygon.m_normal, polygon.m_normal).orthonormalize();
        // An orthonormal basis has a determinant of 1 or -1, so 0.5 tells it from a collapsed one.
        // The negated comparison also skips NaN. If no edge passes, the default space stays.
        if (!(std::abs(basis.determinant()) > 0.5)) continue; // an edge without a length
        space = Space(basis, edge.getLocal(0));
        return;
    }
}

void readRing(R_MemoryFile& file, KV_Polygon& polygon) {
    KV_Mesh& mesh = *polygon.getParent();
    const int vertices = static_cast<int>(mesh.m_vertices.size());
    polygon.m_edges.clear();
    for (int i = 0; i < polygon.m_numVertices; ++i) {
        int a, b;
        file >> a >> b;
        if (a < 0 || a >= vertices || b < 0 || b >= vertices) file.throwDataError();
        // Two different indices at one position count as a null edge too. It is reported but kept,
        // so the edges still match m_numVertices.
        if (a == b || mesh.m_vertices[a] == mesh.m_vertices[b]) {
            CString text;
            text.Format("Polygon %d has a null edge", static_cast<int>(polygon.m_index));
            KV_RecordProblems::add(text);
        }
        polygon.m_edges.emplace_back(&polygon, a, b);
    }
    // Untrusted edges keep their starts, and their ends are ignored: starts 4, 7, 9 become 4-7,
    // 7-9, 9-4, one closed ring for the whole list. m_numVertices is known already, so the corners
    // bypass addVertex, which would count them again.
    if (!(KV_Polygon::m_loadFeatures & EdgesAreTrusted)) {
        for (const KV_Edge& edge : polygon.m_edges)
            polygon.m_vertices.push_back(&mesh.m_vertices[edge.index(0)]);
        if (!polygon.m_vertices.empty()) polygon.constructEdges();
    }
}

// False when the triangles refer to vertices that the mesh does not have. All of them have been read then.
bool readTriangles(R_MemoryFile& file, KV_Polygon& polygon) {
    const int vertices = static_cast<int>(polygon.getParent()->m_vertices.size());
    const int count = file.readCount();
    KV_Polygon::s_uiTriangleIndex += count;
    polygon.m_triangles.clear();
    bool sound = true;
    for (int i = 0; i < count; ++i) {
        KV_Triangle& triangle = polygon.m_triangles.emplace_back();
        triangle.setParent(&polygon);
        triangle.load(file);
        // The test follows the load, since leaving the loop early would put the stream out of step
        // for the fields after the list.
        sound = sound && triangle.size() >= 3 &&
                std::all_of(triangle.m_corners.begin(), triangle.m_corners.end(), [&](const auto& corner) {
                    return corner.vertex >= 0 && corner.vertex < vertices;
                });
    }
    return sound;
}

void readLightmap(R_MemoryFile& file, KV_Polygon& polygon) {
    KV_LightmapMapping& mapping = polygon.m_lightmapMapping;
    mapping.load(file);
    KV_Document* document = polygon.getParent()->getDocument();
    // Without valid IDs or a document the ID stays as it was read. Otherwise a known lightmap is
    // referenced, and an unknown one becomes NoLightmap.
    if (!KV_Polygon::s_bLightmapIDsAreValidAtLoadTime || !document) return;
    KV_LightmapPoolInterface* lightmaps = document->accessLightmaps();
    if (lightmaps->getLightmap(mapping.getLightmapID()))
        lightmaps->referenceLightmap(mapping.getLightmapID());
    else
        mapping.setLightmapID(KV_LightmapMapping::NoLightmap);
}

// The texture spaces after the base space. One that is lost, or lies in another plane, becomes the base
// space.
void readFurtherSpaces(R_MemoryFile& file, KV_Polygon& polygon) {
    const Space& base = polygon.m_uvSpaces.at(0);
    unsigned count;
    file >> count;
    // The count includes the base space, which stands earlier in the record: 3 means that two more
    // follow, 0 or 1 that none do.
    for (unsigned i = 1; i < count; ++i) {
        int id = static_cast<int>(i);
        if (KV_Polygon::m_loadFeatures & SpacesHaveIds) file >> id;
        Space& space = polygon.m_uvSpaces[id];
        // For unit normals, 0.9999 allows a tilt of about 0.8 degrees. The comparison is negated
        // so that NaN also falls back to the base space, which load has repaired by now.
        if (!readSpace(file, space) || !(space.basis[2].dot(base.basis[2]) >= 0.9999)) space = base;
    }
}

void findMaterial(KV_Polygon& polygon, const CString& category, const CString& name) {
    const KV_Mesh& mesh = *polygon.getParent();
    if (polygon.m_type == KV_Polygon::PT_EXIT || !mesh.getDocument()) return polygon.setMaterial(nullptr);

    const KV_MaterialWrapper* materials = mesh.getDocument()->getMaterials();
    KV_Material* material = nullptr;
    // A polygon without a material is saved with two empty names, so this case takes the default
    // without reporting a problem.
    if (!category.IsEmpty() || !name.IsEmpty()) {
        material = materials->find(category, name);
        if (!material) {
            CString text;
            text.Format("Poly %d in mesh %s : Material %s in category %s not found! Using default...",
                        static_cast<int>(polygon.m_index), mesh.getName().GetString(), name.GetString(),
                        category.GetString());
            KV_RecordProblems::add(text);
        } else if (material->getBlendType() != BLEND_NONE) {
            polygon.m_type = KV_Polygon::PT_SOLID;
        }
    }
    polygon.setMaterial(material ? material : materials->getDefaultMaterial());
}

} // namespace

void KV_Polygon::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_POLYGON_VERSION);
    file << m_index << static_cast<int>(m_edges.size()) << m_normal << m_referenceNormal;
    file << Matrix::identity(); // unused
    file << getUVSpace(0) << m_pointOnPlane << m_iUserValue;
    m_lightmapMapping.save(file);
    file << static_cast<unsigned>(m_type);
    // A linked exit writes the number that its target has now, which may differ from the one once
    // read. An unlinked exit passes its stored number on.
    file << (m_pExitDestination ? static_cast<int>(m_pExitDestination->m_index) : m_exitDestinationIndex);

    const KV_Material* material = getMaterial();
    const KV_MaterialsCategory* category = material ? material->getParent() : nullptr;
    file << (category ? category->name() : CString()) << (material ? material->name() : CString());

    for (const KV_Edge& edge : m_edges) file << edge.index(0) << edge.index(1);
    file << static_cast<int>(m_triangles.size());
    for (const KV_Triangle& triangle : m_triangles) triangle.save(file);

    if (m_saveFeatures & MoreUVSpaces) {
        if (m_saveFeatures & SpacesHaveIds) {
            // The size includes space 0, which is written above and skipped below. With four
            // spaces the record says 4 and three follow, as readFurtherSpaces expects.
            file << static_cast<unsigned>(m_uvSpaces.size());
            for (const auto& [id, space] : m_uvSpaces)
                if (id != 0) file << id << space;
        } else {
            file << 3 << getUVSpace(1) << getUVSpace(2);
        }
    }
    file.closeChunk();
}

void KV_Polygon::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_POLYGON_VERSION);
    const unsigned version = data.getVersion();
    if (version > 1)
        data >> m_index;
    else
        m_index = m_suiRunningDocIndex++;
    m_numVertices = data.readCount();
    data >> m_normal >> m_referenceNormal;
    const double length = m_referenceNormal.length();
    // A reference normal of length 0.3 gives way to the polygon's normal, while one of length 2 is
    // kept and scaled to 1 below.
    if (!std::isfinite(length) || length < 0.5) m_referenceNormal = m_normal;
    // One that is a unit vector already stays as it is, so that saving it again gives the same bytes.
    if (std::abs(m_referenceNormal.length() - 1) > 1e-12) m_referenceNormal.normalizeSafe();
    Matrix unused;
    data >> unused;

    Space& base = m_uvSpaces[0];
    // The repair has to wait for readRing, because resetSpace takes its direction from the edges.
    const bool baseLost = !readSpace(data, base);
    if (baseLost) {
        CString text;
        text.Format("Polygon %d has an invalid texture space. Resetting...", static_cast<int>(m_index));
        KV_RecordProblems::add(text);
    }
    data >> m_pointOnPlane >> m_iUserValue;
    readLightmap(data, *this);

    unsigned type;
    data >> type >> m_exitDestinationIndex;
    m_type = static_cast<int>(type);
    m_pExitDestination = nullptr; // until the document finds the polygon of that number
    if (m_exitDestinationIndex != NON_EXIT_INDEX)
        KV_ExitDestinationPointerDeserializer::instance()->addRelocatableExitPolygon(this);
    CString category, name;
    if (version == 1) data >> name; // unused
    data >> category >> name;

    readRing(data, *this);
    const bool trianglesAreSound = readTriangles(data, *this);
    m_worldNormal = m_normal;
    m_bSelected = m_bToolFlagA = false;
    if (baseLost) resetSpace(base, *this);
    findMaterial(*this, category, name); // which may copy the texture space

    if (m_loadFeatures & MoreUVSpaces) readFurtherSpaces(data, *this);
    for (auto& [id, space] : m_uvSpaces) {
        // A vanished axis gets a small x, which can be enough: if the other two are unit axes
        // along y and z, the determinant becomes 0.001. If the axes still span nothing, the space
        // is laid out anew.
        for (Vector& axis : space.basis.rows)
            if (axis.length() < 0.0001) axis.x = 0.001;
        if (spansSpace(space))
            space.updateInverse();
        else
            resetSpace(space, *this);
        // The bounds start inside out, so that the first coordinate merged in by minimum and
        // maximum would set both ends. Bounds that already exist for an ID are left as they are.
        m_uvMin.emplace(id, M_Vector2Template<float>(FLT_MAX, FLT_MAX));
        m_uvMax.emplace(id, M_Vector2Template<float>(-FLT_MAX, -FLT_MAX));
    }
    // Comes last, when edges and texture spaces have reached their final state.
    if (!trianglesAreSound) {
        m_triangles.clear(); // without an outline there are no new ones
        triangulize(true);
    }
}
