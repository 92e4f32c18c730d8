/*
 * Moves positions and normals on the processor and interleaves them with the unmoved attributes in
 * a locked device buffer. P_skin widens the matrices to rows of four numbers, fills a Job for the
 * loops, and picks one of four versions of skin by quality and by whether the buffer has normals.
 * Block by block it runs that version, which asks blend for the bone of a vertex, and then writes
 * the attributes. This order matters: a normal can spill into the attribute behind it, which the
 * later write puts right.
 */
#include "drivers/dx8drv/Skinning.h"

#include "bedrock/Profile.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/VertexArrays.h"
#include "outside/enginecore/geometry/SkinMesh.h"
#include "outside/mathgfx/FastInverseSqrt.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// Four numbers that the processor works on at once.
using Float4 = float __attribute__((vector_size(16)));

struct Bone {
    Float4 x{1, 0, 0, 0}, y{0, 1, 0, 0}, z{0, 0, 1, 0}, translation{0, 0, 0, 0};
};

// The index is the low byte of an influence word, hence 256, and the masks with 0xFF in blend keep
// a lookup inside the array.
constexpr int MAXIMUM_MATRICES = 256; // that a vertex can name

Float4 load(const M_Vector3& v) { return Float4{v.x, v.y, v.z, 0}; }
// Copies three of the four numbers, 12 bytes, so nothing behind the vector is touched. memcpy is
// used because vertices need not lie at multiples of 16.
void store(std::uint8_t* target, const Float4& v) { std::memcpy(target, &v, sizeof(M_Vector3)); }

// Since moving a point is linear in the matrix, the weights go onto the matrices: that costs less than moving
// the point with each of them.
template <bool WEIGHTED> [[gnu::always_inline]] inline Bone
blend(const Bone* bones, const std::uint32_t* const* influences, unsigned vertex, int count) {
    // One word holds both: its low byte is the bone, and the whole word read as a float is the
    // weight. The byte falls into the lowest bits of the fraction, so 0x3F000002 means bone 2 with
    // a weight of about 0.5000001.
    const std::uint32_t word = influences[0][vertex];
    const Bone& first = bones[word & 0xFF];
    if constexpr (!WEIGHTED) return first;
    float weight = std::bit_cast<float>(word);
    // The first influence counts whatever count is. Nothing divides by the sum of the weights, so
    // they must add up to 1 or the point is scaled.
    Bone sum{first.x * weight, first.y * weight, first.z * weight, first.translation * weight};
    for (int i = 1; i < count; ++i) {
        const std::uint32_t next = influences[i][vertex];
        const Bone& bone = bones[next & 0xFF];
        weight = std::bit_cast<float>(next);
        sum.x += bone.x * weight;
        sum.y += bone.y * weight;
        sum.z += bone.z * weight;
        sum.translation += bone.translation * weight;
    }
    return sum;
}

// Owns nothing: bones points into an array on the stack of P_skin, so a Job must not outlive that
// call.
struct Job {
    const P_SkinMesh& mesh;
    const Bone* bones;
    const std::uint32_t* influences[P_VertexFormat::MAXIMUM_BONES];
    std::uint8_t* vertices;
    unsigned vertexSize;
};

// The normal, if there is one, follows the position.
template <bool WEIGHTED, bool HAS_NORMAL> void skin(Job job, unsigned first, unsigned end) {
    const P_VertexBuffer& source = job.mesh.getVertexBuffer();
    const M_Vector3 *const positions = source.getPositions(), *const normals = source.getNormals();
    const bool hasAttributes = job.vertexSize > 2 * sizeof(M_Vector3);
    std::uint8_t* target = job.vertices + std::size_t(first) * job.vertexSize;
    for (unsigned i = first; i < end; ++i, target += job.vertexSize) {
        const Bone bone =
            blend<WEIGHTED>(job.bones, job.influences, i, WEIGHTED ? job.mesh.getInfluenceCount(i) : 1);
        const M_Vector3& p = positions[i];
        const Float4 position = bone.x * p.x + bone.y * p.y + bone.z * p.z + bone.translation;
        if constexpr (HAS_NORMAL) {
            const M_Vector3& n = normals[i];
            Float4 normal = bone.x * n.x + bone.y * n.y + bone.z * n.z;
            if constexpr (WEIGHTED) {
                // A blend of rotations can shorten a normal, so its length is brought back to
                // about 1. With a single bone it keeps the length that the bone gives it.
                const Float4 squares = normal * normal;
                normal *= M_fastInverseSqrt(squares[0] + squares[1] + squares[2]);
            }
            // The fourth number of each makes way for what follows, which is written afterwards.
            std::memcpy(target, &position, sizeof position);
            // Sixteen bytes from offset 12 reach to 28. In a vertex of 24 bytes they would run
            // into the next one, and at the last vertex past the end of the buffer, so there just
            // 12 are stored.
            if (hasAttributes)
                std::memcpy(target + sizeof(M_Vector3), &normal, sizeof normal);
            else
                store(target + sizeof(M_Vector3), normal);
        } else {
            store(target, position);
        }
    }
}

} // namespace

void P_skin(const P_SkinMesh& mesh, const std::vector<M_Matrix4x3>& matrices, int quality,
            P_D3DDDVertexBuffer& target) {
    R_Profile profile("Skinning");
    if (!target.getVertexAddress()) return;
    Bone bones[MAXIMUM_MATRICES]; // vertices that name one that is not there stay where they are
    for (std::size_t i = 0; i < std::min<std::size_t>(matrices.size(), MAXIMUM_MATRICES); ++i)
        bones[i] = {load(matrices[i][0]), load(matrices[i][1]), load(matrices[i][2]), load(matrices[i][3])};

    const P_VertexBuffer& source = mesh.getVertexBuffer();
    Job job{mesh, bones, {}, target.getVertexAddress(), target.getVertexSize()};
    for (int i = 0; i < P_VertexFormat::MAXIMUM_BONES; ++i) job.influences[i] = source.getInfluences(i);
    const bool hasNormal = target.getNormalAddress();
    // Chosen once for the mesh, so that the loop over the vertices need not test for weights or
    // normals.
    const auto weighted = hasNormal ? skin<true, true> : skin<true, false>;
    const auto single = hasNormal ? skin<false, true> : skin<false, false>;
    const auto move = quality > 0 ? weighted : single;

    P_VertexArrays attributes(target.getVertexSize());
    attributes.addAttributes(source, target);
    const unsigned count = mesh.getVertexCount();
    // The end is left out: 130 vertices go as 0 to 64, 64 to 128 and 128 to 130.
    for (unsigned first = 0; first < count; first += P_VertexArrays::BLOCK) {
        const unsigned end = std::min(first + P_VertexArrays::BLOCK, count);
        move(job, first, end);
        attributes.write(first, end);
    }
}
