/*
 * Holds lines as pairs of coloured vertices in one array that a driver can read as it stands.
 * Setters write through a common accessor that marks the buffer, so that the device copy is
 * renewed at the next validation. Space comes first, from construct or resize, and setUsedCount
 * tells separately how many lines count.
 */
#pragma once

#include "outside/enginecore/geometry/Buffer.h"
#include "outside/mathgfx/Color.h"
#include "outside/maths/Vector3.h"

#include <vector>

// Coloured lines. Colours have channels of 0 to 1, but getStartAlpha and getEndAlpha answer 0 to 255.
class P_LineBuffer : public P_Buffer {
public:
    // Two vertices as the device takes them.
    struct Line {
        M_Vector3 start;
        G_Color startColor;
        M_Vector3 end;
        G_Color endColor;
    };

    // The line must be below getMaximumCount, as no index is checked here or in the other
    // accessors; setting a line does not raise the used count.
    void setStartPosition(unsigned line, const M_Vector3& position) { access(line).start = position; }
    void setEndPosition(unsigned line, const M_Vector3& position) { access(line).end = position; }
    void setStartDiffuseRGBA(unsigned line, const G_FColor& color);
    void setEndDiffuseRGBA(unsigned line, const G_FColor& color);
    void setStartDiffuseRGB(unsigned line, const G_FColor& color);
    void setEndDiffuseRGB(unsigned line, const G_FColor& color);
    void setStartAlpha(unsigned line, float alpha);
    void setEndAlpha(unsigned line, float alpha);

    const M_Vector3& getStartPosition(unsigned line) const { return m_lines[line].start; }
    const M_Vector3& getEndPosition(unsigned line) const { return m_lines[line].end; }
    G_FColor getStartDiffuseRGBA(unsigned line) const;
    G_FColor getEndDiffuseRGBA(unsigned line) const;
    G_FColor getStartDiffuseRGB(unsigned line) const;
    G_FColor getEndDiffuseRGB(unsigned line) const;
    float getStartAlpha(unsigned line) const { return m_lines[line].startColor.a; }
    float getEndAlpha(unsigned line) const { return m_lines[line].endColor.a; }

    // Valid until the buffer is constructed, resized, destructed or copied into, since the vector
    // may then move its lines.
    const Line* getLines() const { return m_lines.data(); }

protected:
    void alloc(unsigned count, const P_VertexFormat& format) override;
    void realloc(unsigned count, const P_VertexFormat& format, unsigned kept) override;
    void dealloc() override;
    void copy(const P_Buffer& other, unsigned count) override;

private:
    // Marks first and then hands out the line, so the caller has to write at once: a reference
    // kept for later would change the line without a mark.
    Line& access(unsigned line) { return setChanged(true), m_lines[line]; }

    std::vector<Line> m_lines;
};
// Two vertices of 16 bytes, a place and a colour each; padding or another field would shift what
// the device reads.
static_assert(sizeof(P_LineBuffer::Line) == 32);
