/*
 * Turns computed light into shown colours by bending only the brightness, so that the hue stays.
 * The middle, the output range and the equalization come in through set, which also derives the
 * bend of the upper part; loading goes the same way.
 */
#include "scenedoc/materials/LightmapCurve.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/materials/Material.h"

#include <algorithm>
#include <cmath>

void KV_LightmapCurve::set(float middle, float outputMin, float outputMax, float equalization) {
    m_middle = middle == 0 ? 128 : middle; // which would divide by it
    m_outputMin = outputMin;
    m_outputMax = outputMax;
    m_equalization = equalization;
    // A maximum below the middle grey leaves nothing to approach: the bend stays what it was.
    if (!(outputMax > 128)) return;
    // Makes both parts meet at the middle with the same slope. With 128, 0 and 255 it is 128 /
    // (128 * -127), about -0.0079; being negative, it lets the exponential die away towards the
    // maximum.
    m_bend = (128 - outputMin) / (m_middle * (128 - outputMax));
}

float KV_LightmapCurve::mapColorExponential(float x) const {
    const float y = x < m_middle ? m_outputMin + x / m_middle * (128 - m_outputMin)
                                 : m_outputMax + (128 - m_outputMax) * std::exp(m_bend * (x - m_middle));
    // Equalization 1 gives the scaled curve, 0 gives x back unchanged.
    return y * m_scale * m_equalization + (1 - m_equalization) * x;
}

void KV_LightmapCurve::mapColor(G_Color& out, const GI::ColorF& light) const {
    G_FColor color(light.r, light.g, light.b);
    color.RGBtoHSV(); // r, g and b are the hue, the saturation and the value now
    color.g = std::min(color.g, 1.0f);
    // The scale and the unbent share of x can carry the value past the maximum, hence the second
    // limit.
    color.b = std::min(mapColorExponential(color.b * 255) / 255, m_outputMax / 255);
    color.HSVtoRGB();
    out = G_Color(color);
}

float KV_LightmapCurve::getEqualization(const KV_Polygon* polygon) {
    const KV_Material* material = polygon ? polygon->getMaterial() : nullptr;
    if (!material) return 1;
    const G_FColor& average = material->getAverageValue();
    const float brightness = (0.30f * average.r + 0.59f * average.g + 0.11f * average.b) / 255;
    // Up to half brightness gives 1; an average of 255 in each channel gives 0.5.
    return brightness > 0.5f ? 1 - (brightness - 0.5f) : 1;
}

void KV_LightmapCurve::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LIGHTMAPCURVE_VERSION);
    float middle, outputMin, outputMax, equalization;
    data >> middle >> outputMin >> outputMax >> equalization;
    set(middle, outputMin, outputMax, equalization);
}

void KV_LightmapCurve::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LIGHTMAPCURVE_VERSION);
    // The bend is not written, since set derives it again on loading; neither is the scale.
    file << m_middle << m_outputMin << m_outputMax << m_equalization;
    file.closeChunk();
}
