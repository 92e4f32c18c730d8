#pragma once

#include "models/records/SkinChunk.h"

#include <span>

namespace QM2 {

class QM_VertexAnimation;

// Which bones hold the vertices of a skin's meshes. Mesh i of the skin is primitive i here.
class QM_Skin {
public:
    QM_Skin() = default;
    explicit QM_Skin(const SkinChunk& record) { construct(record); }
    explicit QM_Skin(const R_String& fileName) { construct(fileName); }

    // These throw QM_Exception_InvalidGeometry, and stay as they were, when the record refers to what it does
    // not hold.
    void construct(const SkinChunk& record);
    void construct(const R_String& fileName);

    // Throws when the skin and the skeleton of the object are not those that this was made for.
    void checkDataValidity(const QM_VertexAnimation* object) const;

    const SkinChunk& getSkinChunk() const { return m_record; }
    bool isSortedByPrimitive() const { return m_record.sortedByPrimitive; }
    unsigned getPrimitiveCount() const { return unsigned(m_record.primitiveVertexCount.size()); }
    unsigned getPrimitiveVertexCount(unsigned primitive) const {
        return m_record.primitiveVertexCount[primitive];
    }
    // How many bones hold each vertex of the primitive.
    std::span<const int> getVertexBoneCountList(unsigned primitive) const {
        return {m_record.boneCount.data() + m_record.primitiveFirstVertex[primitive],
                getPrimitiveVertexCount(primitive)};
    }
    int getVertexBoneCount(unsigned primitive, unsigned vertex) const {
        return m_record.boneCount[m_record.primitiveFirstVertex[primitive] + vertex];
    }
    int getVertexBone(unsigned primitive, unsigned vertex, int influence) const {
        return m_record.boneIndices[firstInfluence(primitive, vertex) + influence];
    }
    float getVertexWeight(unsigned primitive, unsigned vertex, int influence) const {
        return m_record.weights[firstInfluence(primitive, vertex) + influence];
    }
    // Letter case does not count.
    bool boneHasVerticesWeighted(const R_String& name) const;

private:
    int firstInfluence(unsigned primitive, unsigned vertex) const {
        return m_record.firstInfluence[m_record.primitiveFirstVertex[primitive] + vertex];
    }

    SkinChunk m_record;
};

} // namespace QM2
