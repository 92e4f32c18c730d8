#pragma once

#include "scenedoc/materials/Lightmap.h"

class KV_Polygon;

// The tone curve of a document: linear up to the middle, then approaching the output maximum.
class KV_LightmapCurve : public KV_Lightmap::ColorMap {
public:
    static constexpr int KAVRO_LIGHTMAPCURVE_VERSION = 1;

    KV_LightmapCurve() { set(128, 0, 255, 0); }

    void set(float middle, float outputMin, float outputMax, float equalization);
    void setScale(float scale) { m_scale = scale; }
    float getMiddle() const { return m_middle; }
    float getOutputMin() const { return m_outputMin; }
    float getOutputMax() const { return m_outputMax; }
    float getEqualization() const { return m_equalization; }
    static float getEqualization(const KV_Polygon* polygon); // less for bright materials

    void mapColor(G_Color& out, const GI::ColorF& light) const override;
    float mapColorExponential(float x) const; // 0 to 255

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    float m_middle = 128, m_outputMin = 0, m_outputMax = 255, m_equalization = 0, m_scale = 1;
    float m_bend = 0;
};
