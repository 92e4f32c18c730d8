/*
 * Stores and reads the colours of lines, and keeps the lines in a vector for P_Buffer. Setters go
 * through access, which marks the buffer as changed, while getters read the vector directly and
 * leave the mark alone.
 */
#include "outside/enginecore/geometry/LineBuffer.h"

#include "outside/enginecore/geometry/ColorBytes.h"

void P_LineBuffer::setStartDiffuseRGBA(unsigned line, const G_FColor& color) {
    access(line).startColor = P_toBytes(color);
}
void P_LineBuffer::setEndDiffuseRGBA(unsigned line, const G_FColor& color) {
    access(line).endColor = P_toBytes(color);
}
void P_LineBuffer::setStartDiffuseRGB(unsigned line, const G_FColor& color) {
    // The old colour is passed in for its alpha, which the new one takes over.
    access(line).startColor = P_withRGB(m_lines[line].startColor, color);
}
void P_LineBuffer::setEndDiffuseRGB(unsigned line, const G_FColor& color) {
    access(line).endColor = P_withRGB(m_lines[line].endColor, color);
}
// An alpha of 0.5 is stored as 0.5 * 255 + 0.5 = 128, and getStartAlpha then answers 128.
void P_LineBuffer::setStartAlpha(unsigned line, float alpha) { access(line).startColor.a = P_toByte(alpha); }
void P_LineBuffer::setEndAlpha(unsigned line, float alpha) { access(line).endColor.a = P_toByte(alpha); }

G_FColor P_LineBuffer::getStartDiffuseRGBA(unsigned line) const {
    return P_fromBytes(m_lines[line].startColor);
}
G_FColor P_LineBuffer::getEndDiffuseRGBA(unsigned line) const { return P_fromBytes(m_lines[line].endColor); }
G_FColor P_LineBuffer::getStartDiffuseRGB(unsigned line) const { return P_getRGB(m_lines[line].startColor); }
G_FColor P_LineBuffer::getEndDiffuseRGB(unsigned line) const { return P_getRGB(m_lines[line].endColor); }

void P_LineBuffer::alloc(unsigned count, const P_VertexFormat&) { m_lines.resize(count); }
// The vector keeps the lines in front by itself, so the number to keep is not needed.
void P_LineBuffer::realloc(unsigned count, const P_VertexFormat&, unsigned) { m_lines.resize(count); }
void P_LineBuffer::dealloc() { m_lines.clear(); }
void P_LineBuffer::copy(const P_Buffer& other, unsigned) {
    // The cast is unchecked, so the other buffer must hold lines too.
    m_lines = static_cast<const P_LineBuffer&>(other).m_lines;
}
