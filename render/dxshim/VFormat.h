#pragma once

#include <array>

namespace D {

// What a vertex holds. Set how many elements of each kind there are, then call validate, which lays them out:
// positions, tangents, binormals, normals (three floats each), colours (one 32-bit number each) and sets of
// texture coordinates (one to four floats each).
class VFormat {
public:
    static constexpr int maxUVCount = 8;

    void setPositionCount(int count) { m_positionCount = count; }
    void setNormalCount(int count) { m_normalCount = count; }
    void setBinormalCount(int count) { m_binormalCount = count; }
    void setTangentCount(int count) { m_tangentCount = count; }
    void setColorCount(int count) { m_colorCount = count; }
    void setUVCount(int count) { m_uvCount = count; }
    void setUVSize(int set, int floats) { m_uvSizes[std::size_t(set)] = floats; }

    int getPositionCount() const { return m_positionCount; }
    int getNormalCount() const { return m_normalCount; }
    int getBinormalCount() const { return m_binormalCount; }
    int getTangentCount() const { return m_tangentCount; }
    int getColorCount() const { return m_colorCount; }
    int getUVCount() const { return m_uvCount; }
    int getUVSize(int set) const { return m_uvSizes[std::size_t(set)]; }

    void validate();
    bool isValidated() const { return m_validated; }

    // In bytes.
    int getSize() const { return m_size; }
    int getPositionOffset(int i) const { return vectorSize * i; }
    int getNormalOffset(int i) const { return m_normalOffset + vectorSize * i; }
    int getBinormalOffset(int i) const { return m_binormalOffset + vectorSize * i; }
    int getTangentOffset(int i) const { return m_tangentOffset + vectorSize * i; }
    int getColorOffset(int i) const { return m_colorOffset + colorSize * i; }
    int getUVOffset(int set) const { return m_uvOffsets[std::size_t(set)]; }

private:
    static constexpr int vectorSize = 12, colorSize = 4;

    bool m_validated = false;
    int m_size = 0;
    int m_positionCount = 0, m_normalCount = 0, m_binormalCount = 0, m_tangentCount = 0, m_colorCount = 0,
        m_uvCount = 0;
    int m_normalOffset = 0, m_binormalOffset = 0, m_tangentOffset = 0, m_colorOffset = 0;
    std::array<int, maxUVCount> m_uvOffsets{};
    std::array<int, maxUVCount> m_uvSizes{2, 2, 2, 2, 2, 2, 2, 2};
};

} // namespace D
